/*
 * Keeps a draft of the sales filters and hands it on when the user asks for it. Typing and the
 * fields of the filter form change the draft alone, so the list does not move while someone is
 * still choosing. Submitting the search, applying, resetting and asking for recent sales all pass
 * through one function, which stores the new filters as the draft and gives the same object to the
 * page.
 */
import { useState } from "react";
import { returnFilterValues } from "../../../shared/sales/sale-detail.ts";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { Button, Check, ChoiceField, FilterForm, FiltersButton, SearchForm } from "../../shell/kit/index.ts";
import { periodOf } from "../../shell/period/period.ts";
import { PeriodFields } from "../../shell/period/period-fields.tsx";
import { service } from "../../shell/service.ts";
import { offeredPaymentMethods, paymentMethodLabel } from "../../shell/statuses.ts";
import { hasFilters, initialFilters, type SalesHistoryFilters, withQuery } from "./history-filters.ts";

const datePresets = ["RECENT", "TODAY", "YESTERDAY", "THIS_WEEK", "THIS_MONTH", "ALL", "CUSTOM"] as const;
const saleStatuses = ["ALL", "PAID", "PARTIAL", "UNPAID", "CANCELLED", "PARTIALLY_REFUNDED", "REFUNDED"] as const;
/**
 * "ALL" is a value of the filter and not a payment method, so it is added here and gets its own
 * label below.
 */
const paymentMethods = ["ALL", ...offeredPaymentMethods] as const;

interface HistorySearchProps {
  /** Those that the page opens with. */
  first: SalesHistoryFilters;
  isLoading: boolean;
  offersRecentSales: boolean;
  onApply: (filters: SalesHistoryFilters) => void;
}

export function HistorySearch({ first, isLoading, offersRecentSales, onApply }: HistorySearchProps) {
  const { t } = useI18n();
  const token = useToken();
  // Without data the list is empty, which leaves "ALL" as the one cashier to choose.
  const cashiers = useLatest(() => service.users.names({ token }), [token]).data ?? [];
  // Read on mounting only. The page passes other filters after a search, but they do not overwrite
  // what is being typed here.
  const [filters, setFilters] = useState(first);
  // Opens at once for filters that would otherwise go unseen: a status of "PAID" opens the form,
  // while a mere period of "YESTERDAY" leaves it closed.
  const [areFiltersOpen, setFiltersOpen] = useState(() => hasFilters(first));
  // Merges into the draft of this render, so of two calls in one event the second would drop the
  // first.
  const change = (changed: Partial<SalesHistoryFilters>) => setFilters({ ...filters, ...changed });

  // Takes the filters as an argument because the state set here can be read only in the next
  // render.
  function apply(next: SalesHistoryFilters) {
    setFilters(next);
    onApply(next);
  }

  // Submitting the search looks through all dates, even if a period was chosen after typing: with
  // "YESTERDAY" in the draft it sends "ALL". Applying the filter form keeps "YESTERDAY".
  return (
    <>
      <SearchForm
        label={t("sales.history.searchLabel")}
        data-touch-label={t("sales.history.searchTouchLabel")}
        placeholder={t("sales.history.searchPlaceholder")}
        value={filters.query}
        onValue={(query) => setFilters(withQuery(filters, query))}
        applied=""
        busy={isLoading}
        onSearch={() => apply({ ...filters, ...periodOf("ALL") })}
      >
        <FiltersButton isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("common.actions.filter")}
        </FiltersButton>
      </SearchForm>
      {areFiltersOpen && (
        <FilterForm
          label={t("sales.history.filtersTitle")}
          busy={isLoading}
          onApply={() => apply(filters)}
          onReset={() => apply(initialFilters())}
          actions={
            offersRecentSales && (
              <Button
                type="button"
                variant="secondary"
                onClick={() => apply({ ...initialFilters(), ...periodOf("RECENT") })}
              >
                {t("sales.history.recentFallback")}
              </Button>
            )
          }
        >
          <PeriodFields presets={datePresets} period={filters} onChange={change} />
          <ChoiceField
            label={t("tables.columns.status")}
            values={saleStatuses}
            labelOf={(status) => t(status === "ALL" ? "sales.all" : `sales.saleStatus.${status}`)}
            value={filters.status}
            onValue={(status) => change({ status })}
          />
          <ChoiceField
            label={t("sales.payment")}
            values={paymentMethods}
            labelOf={(method) => (method === "ALL" ? t("sales.all") : paymentMethodLabel(method, t))}
            value={filters.paymentMethod}
            onValue={(paymentMethod) => change({ paymentMethod })}
          />
          <ChoiceField
            label={t("sales.detail.returns")}
            values={returnFilterValues}
            labelOf={(value) => t(`sales.history.returnFilter.${value}`)}
            value={filters.returnFilter}
            onValue={(returnFilter) => change({ returnFilter })}
          />
          <ChoiceField
            label={t("sales.cashier")}
            values={["ALL", ...cashiers.map(({ id }) => id)]}
            labelOf={(cashier) => cashiers.find(({ id }) => id === cashier)?.name ?? t("sales.all")}
            value={filters.cashierId}
            onValue={(cashierId) => change({ cashierId })}
          />
          <Check
            label={t("sales.history.creditOnly")}
            checked={filters.creditOnly}
            onCheck={(creditOnly) => change({ creditOnly })}
          />
        </FilterForm>
      )}
    </>
  );
}
