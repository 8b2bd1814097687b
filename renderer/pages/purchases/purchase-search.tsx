/*
 * Shows the search form of the purchase lists and, when opened, a section with the other filters.
 * The filters belong to the caller: each change hands back a complete new set through onFilters,
 * and the new values return as props. Only the search text being typed and the open state of the
 * section are kept here. The text goes into the filters when the form is sent, while the other
 * fields write on each change. Amounts and dates remain text throughout, and are turned into
 * numbers where the orders are filtered.
 */
import { useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import {
  AmountField,
  Button,
  classNames,
  DateField,
  FiltersButton,
  NamedOptions,
  SearchForm,
  SelectField,
} from "../../shell/kit/index.ts";
import { readAmount } from "../../shell/typed-numbers.ts";
import type { SupplierDetail } from "../catalog/records.ts";
import { activeFilterCount, noFilters, type PurchaseFilters, statusOptions } from "./purchase-rules.ts";
import styles from "./purchases.module.css";

interface PurchaseSearchProps {
  filters: PurchaseFilters;
  /**
   * Receives the whole set, with the unchanged filters copied into it.
   */
  onFilters: (filters: PurchaseFilters) => void;
  suppliers: readonly SupplierDetail[];
  isLoading: boolean;
}

/** The search applies when it is sent, each filter as soon as it changes. */
export function PurchaseSearch({ filters, onFilters, suppliers, isLoading }: PurchaseSearchProps) {
  const { t } = useI18n();
  // Starts empty and does not read filters.search, so the typed text lasts only as long as this
  // component's state. The page hides the component instead of removing it, which keeps the text.
  const [text, setText] = useState("");
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  const count = activeFilterCount(filters);
  // Gives a control its value and its handler in one piece. The handler copies the filters of the
  // current render, so two handlers called one after the other in the same render would lose the
  // first change. That is why reset sends one complete set.
  const field = (name: keyof PurchaseFilters) => ({
    value: filters[name],
    onValue: (value: string) => onFilters({ ...filters, [name]: value }),
  });

  // Reads the amount just for its fault, which is shown at the field. The filter itself keeps the
  // text as typed, so a half-typed amount is not rewritten under the cursor.
  function amountField(name: "amountMin" | "amountMax", label: string) {
    const invalid = t("validation.invalidMoney", { field: label });
    return { ...field(name), label, fault: readAmount(filters[name], { empty: 0, invalid }).fault };
  }

  // The typed text is separate from filters.search, so both have to be cleared. Whether the
  // section is open does not change.
  function reset() {
    setText("");
    onFilters(noFilters);
  }

  return (
    <>
      <SearchForm
        label={t("purchases.list.searchAria")}
        placeholder={t("purchases.list.searchPlaceholder")}
        value={text}
        onValue={setText}
        applied={filters.search}
        busy={isLoading}
        onSearch={field("search").onValue}
      >
        <FiltersButton count={count} isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("common.actions.filter")}
        </FiltersButton>
      </SearchForm>
      {areFiltersOpen && (
        <section className={classNames("filters", styles.filters)} aria-label={t("purchases.list.filtersAria")}>
          <SelectField label={t("purchases.list.status")} {...field("status")}>
            {statusOptions.map((status) => (
              <option key={status} value={status}>
                {t(`purchases.filters.${status}`)}
              </option>
            ))}
          </SelectField>
          <SelectField className={styles.supplierFilter} label={t("purchases.list.supplier")} {...field("supplierId")}>
            <option value="ALL">{t("purchases.filters.ALL")}</option>
            <NamedOptions of={suppliers} />
          </SelectField>
          <DateField label={t("purchases.list.from")} {...field("dateFrom")} />
          <DateField label={t("purchases.list.to")} {...field("dateTo")} />
          <AmountField className={styles.amountFilter} {...amountField("amountMin", t("purchases.list.minAmount"))} />
          <AmountField className={styles.amountFilter} {...amountField("amountMax", t("purchases.list.maxAmount"))} />
          <div className={classNames("push", styles.reset)}>
            <span className="soft">
              {count === 0 ? t("purchases.list.noFilter") : t("purchases.list.activeFilters", { count })}
            </span>
            <Button variant="ghost" onClick={reset}>
              {t("purchases.list.reset")}
            </Button>
          </div>
        </section>
      )}
    </>
  );
}
