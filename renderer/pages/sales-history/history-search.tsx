import { useState } from "react";
import { returnFilterValues, type SaleListItem } from "../../../shared/sales/sale-detail.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, Check, ChoiceField, FilterForm, FiltersButton, SearchForm } from "../../shell/kit/index.ts";
import { periodOf } from "../../shell/period/period.ts";
import { PeriodFields } from "../../shell/period/period-fields.tsx";
import { offeredPaymentMethods, paymentMethodLabel } from "../../shell/statuses.ts";
import { initialFilters, type SalesHistoryFilters, withQuery } from "./history-filters.ts";

const datePresets = ["RECENT", "TODAY", "YESTERDAY", "THIS_WEEK", "THIS_MONTH", "ALL", "CUSTOM"] as const;
const saleStatuses = ["ALL", "PAID", "PARTIAL", "UNPAID", "CANCELLED", "PARTIALLY_REFUNDED", "REFUNDED"] as const;
const paymentMethods = ["ALL", ...offeredPaymentMethods] as const;

interface HistorySearchProps {
  /** The page that is shown: its cashiers can be chosen. */
  sales: readonly SaleListItem[];
  isLoading: boolean;
  offersRecentSales: boolean;
  onApply: (filters: SalesHistoryFilters) => void;
}

export function HistorySearch({ sales, isLoading, offersRecentSales, onApply }: HistorySearchProps) {
  const { t } = useI18n();
  const [filters, setFilters] = useState(initialFilters);
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  const change = (changed: Partial<SalesHistoryFilters>) => setFilters({ ...filters, ...changed });

  function apply(next: SalesHistoryFilters) {
    setFilters(next);
    onApply(next);
  }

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
          <CashierFilter sales={sales} value={filters.cashierId} onValue={(cashierId) => change({ cashierId })} />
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

interface CashierFilterProps {
  sales: readonly SaleListItem[];
  value: string;
  onValue: (cashierId: string) => void;
}

function CashierFilter({ sales, value, onValue }: CashierFilterProps) {
  const { t } = useI18n();
  const names = new Map(sales.map(({ cashierId, cashierName }) => [cashierId, cashierName]));
  // The chosen cashier stays on offer when no sale is found, or the field would read "Tous" while it still filters.
  const [chosenName, setChosenName] = useState("-");
  if (value !== "ALL" && !names.has(value)) names.set(value, chosenName);
  const nameOf = (id: string) => names.get(id) ?? t("sales.all");
  return (
    <ChoiceField
      label={t("sales.cashier")}
      values={["ALL", ...[...names.keys()].sort((one, other) => nameOf(one).localeCompare(nameOf(other)))]}
      labelOf={nameOf}
      value={value}
      onValue={(id) => {
        setChosenName(nameOf(id));
        onValue(id);
      }}
    />
  );
}
