/*
 * Shows the search line and filters above the customer list, and the store's figures in a card of
 * their own. Typed text is kept in local state and handed on at each keystroke through onType,
 * while submitting the search line or choosing a filter goes out through onSearch with just the
 * field that changed. Status and page size are not kept here: they come back in through filters,
 * so the parent decides what is in force.
 */
import { useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../shell/format.ts";
import { Card, ChoiceField, Figure, Figures, FiltersButton, SearchForm } from "../../shell/kit/index.ts";
import type { ReplyOf } from "../../shell/service.ts";
import { NumberOrMasked } from "./customer-marks.tsx";

/**
 * Its keys are the statuses a filter can hold and its values the endings of the common.filters
 * texts, so a new status needs an entry here and in the choices below.
 */
const statusLabels = { ALL: "all", ACTIVE: "active", INACTIVE: "inactive" } as const;

interface CustomerFilters {
  query: string;
  status: keyof typeof statusLabels;
  pageSize: number;
}

/**
 * The filters the page starts with; its pageSize of 10 is also what the count of active filters
 * compares against.
 */
export const everyCustomer: CustomerFilters = { query: "", status: "ALL", pageSize: 10 };

interface CustomerSearchProps {
  filters: CustomerFilters;
  isLoading: boolean;
  onType: (query: string) => void;
  onSearch: (change: Partial<CustomerFilters>) => void;
}

export function CustomerSearch({ filters, isLoading, onType, onSearch }: CustomerSearchProps) {
  const { t } = useI18n();
  const [query, setQuery] = useState("");
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  // Blank text, ALL and the default page size count as nothing. Searching "ann" among ACTIVE
  // customers at 10 rows gives 2; at 20 rows it gives 3.
  const count = [query.trim(), filters.status !== "ALL", filters.pageSize !== everyCustomer.pageSize].filter(
    Boolean,
  ).length;

  function type(text: string) {
    setQuery(text);
    onType(text);
  }

  return (
    <>
      <SearchForm
        label={t("customers.search.label")}
        placeholder={t("customers.search.placeholder")}
        value={query}
        onValue={type}
        busy={isLoading}
        onSearch={() => onSearch({ query })}
      >
        <FiltersButton count={Number(filters.status !== "ALL")} isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("customers.filters.title")}
        </FiltersButton>
      </SearchForm>
      {areFiltersOpen && (
        <section className="filters" aria-label={t("customers.filters.label")}>
          <ChoiceField<CustomerFilters["status"]>
            label={t("customers.filters.status")}
            values={["ALL", "ACTIVE", "INACTIVE"]}
            labelOf={(status) => t(`common.filters.${statusLabels[status]}`)}
            value={filters.status}
            onValue={(status) => onSearch({ status })}
          />
          <ChoiceField
            label={t("customers.filters.show")}
            values={[10, 20, 50]}
            labelOf={(size) => t("customers.filters.rows", { count: size })}
            value={filters.pageSize}
            onValue={(pageSize) => onSearch({ pageSize })}
          />
          <span className="small soft push">
            {count === 0 ? t("customers.filters.none") : t("customers.filters.active", { count })}
          </span>
        </section>
      )}
    </>
  );
}

/** Of the whole store, whatever is searched. */
export function CustomerFigures({ metrics }: { metrics: ReplyOf<"customers:list">["metrics"] | undefined }) {
  // NumberOrMasked tests for null alone, so the two figures that may be withheld fall back to
  // null, not undefined, when metrics is absent.
  const { t } = useI18n();
  return (
    <Card>
      <Figures across={4}>
        <Figure label={t("customers.metrics.total")}>{formatNumber(metrics?.totalCustomers ?? 0)}</Figure>
        <Figure label={t("customers.metrics.active")}>{formatNumber(metrics?.activeCustomers ?? 0)}</Figure>
        <Figure label={t("customers.metrics.openCredit")}>
          <NumberOrMasked value={metrics?.customersWithOpenCredit ?? null} />
        </Figure>
        <Figure label={t("customers.metrics.loyaltyPoints")}>
          <NumberOrMasked value={metrics?.totalLoyaltyPoints ?? null} />
        </Figure>
      </Figures>
    </Card>
  );
}
