/*
 * Holds the filters of the return history: their shape, their neutral values, the form that edits
 * them and the request made from them. The form keeps a draft of its own and passes it on through
 * `onApply` when it is submitted, reset or given another status. `listRequest` then turns applied
 * filters and a page number into what the service is asked.
 */
import { useState } from "react";
import { endOfDayIso, startOfDayIso } from "../../../shared/days.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { ChoiceField, DateField, Field, FilterForm, Segmented } from "../../shell/kit/index.ts";
import { offeredPaymentMethods, paymentMethodLabel } from "../../shell/statuses.ts";
import styles from "./returns.module.css";

export interface ReturnFilters {
  query: string;
  dateFrom: string;
  dateTo: string;
  method: PaymentMethod | "ALL";
  status: "ALL" | "COMPLETED" | "CANCELLED";
}

/**
 * Serves as the first draft, as the target of a reset and as the measure for `activeFilterCount`.
 */
export const emptyFilters: ReturnFilters = { query: "", dateFrom: "", dateTo: "", method: "ALL", status: "ALL" };

/**
 * Counts the fields that differ from their neutral value. A query "R-12" with the status
 * "CANCELLED" and the rest untouched gives 2; a start and an end date count separately.
 */
export const activeFilterCount = (filters: ReturnFilters): number =>
  Object.entries(emptyFilters).filter(([name, value]) => filters[name as keyof ReturnFilters] !== value).length;

/**
 * An empty query is sent as undefined. `page`, `method` and `status` pass through unchanged, "ALL"
 * included.
 */
export const listRequest = ({ query, dateFrom, dateTo, ...others }: ReturnFilters & { page: number }) => ({
  ...others,
  query: query || undefined,
  dateFrom: startOfDayIso(dateFrom),
  dateTo: endOfDayIso(dateTo),
  pageSize: 14,
});

interface ReturnFilterFormProps {
  /** Hidden while the filters are closed, and not removed, so that what was typed stays. */
  hidden: boolean;
  onApply: (filters: ReturnFilters) => void;
}

/** What is typed here changes nothing until it is applied. */
export function ReturnFilterForm({ hidden, onApply }: ReturnFilterFormProps) {
  const { t } = useI18n();
  const [filters, setFilters] = useState(emptyFilters);
  // Has to come after the hooks: React needs the same hooks on every render, and the draft lives
  // on in the state while nothing is drawn.
  if (hidden) return null;
  const field = (name: "query" | "dateFrom" | "dateTo") => ({
    value: filters[name],
    onValue: (text: string) => setFilters({ ...filters, [name]: text }),
  });

  // Passes `next` on directly, because `filters` keeps its old value until the next render.
  function apply(next: ReturnFilters) {
    setFilters(next);
    onApply(next);
  }

  // Choosing a status applies at once and takes along whatever else has been typed so far. The
  // other fields wait for the form to be submitted.
  return (
    <FilterForm label={t("returns.filters.aria")} onApply={() => onApply(filters)} onReset={() => apply(emptyFilters)}>
      <Segmented
        label={t("returns.columns.status")}
        choices={[
          { value: "ALL", label: t("returns.filters.all") },
          { value: "COMPLETED", label: t("returns.filters.completed") },
          { value: "CANCELLED", label: t("returns.filters.cancelled") },
        ]}
        value={filters.status}
        onValue={(status) => apply({ ...filters, status })}
      />
      <Field
        {...field("query")}
        className={styles.query}
        label={t("returns.filters.history")}
        placeholder={t("returns.filters.historyPlaceholder")}
        maxLength={160}
        takesCodes
      />
      <DateField {...field("dateFrom")} label={t("returns.filters.startDate")} />
      <DateField {...field("dateTo")} label={t("returns.filters.endDate")} />
      <ChoiceField<ReturnFilters["method"]>
        label={t("returns.filters.refund")}
        values={["ALL", ...offeredPaymentMethods]}
        labelOf={(method) => (method === "ALL" ? t("returns.filters.all") : paymentMethodLabel(method, t))}
        value={filters.method}
        onValue={(method) => setFilters({ ...filters, method })}
      />
    </FilterForm>
  );
}
