/*
 * Shows what a typed sample price comes to under a tax mode and a category. The mode, the
 * categories and the chosen id come from the parent, while the price text and the tax total option
 * live here. On each render the price is read, the active rates of the category are sorted, and
 * both go to the shared calculation, whose result the ledger below lays out. Nothing is sent to
 * the service.
 */
import { useState } from "react";
import { calculateTaxes, sortRates, type TaxMode, type TaxResult } from "../../../shared/pricing/taxes.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { taxLineLabel } from "../../shell/format.ts";
import {
  AmountField,
  Card,
  Check,
  Ledger,
  LedgerLine,
  Money,
  NamedOptions,
  Notice,
  SelectField,
} from "../../shell/kit/index.ts";
import { readAmount } from "../../shell/typed-numbers.ts";
import { isActive, type TaxCategory } from "./records.ts";
import styles from "./taxes.module.css";

/**
 * Both the first value and the placeholder of the price field, so it is text as a user would type
 * it and not a number of cents.
 */
const samplePrice = "100.00";

interface TaxPreviewPanelProps {
  mode: TaxMode;
  categories: readonly TaxCategory[];
  /** Empty for none. */
  categoryId: string;
  /**
   * The choice is owned by the parent, so that a category can also be picked from outside this
   * panel.
   */
  onCategory: (categoryId: string) => void;
}

/** What the till would charge for one item, worked out by the till's own arithmetic. */
export function TaxPreviewPanel({ mode, categories, categoryId, onCategory }: TaxPreviewPanelProps) {
  const { t } = useI18n();
  const [price, setPrice] = useState(samplePrice);
  const [showsTaxTotal, setShowsTaxTotal] = useState(false);
  const offered = categories.filter(isActive);
  // Undefined for the empty id and also for an inactive or unknown category, as the search covers
  // the offered ones only. The rates then fall back to an empty list.
  const category = offered.find(({ id }) => id === categoryId);
  // Inactive rates are left out before the calculation: a category with three rates, one of them
  // inactive, is taxed by two.
  const rates = sortRates(category?.rates.filter(isActive) ?? []);
  const priceLabel = t("taxes.preview.samplePrice");
  // An empty field counts as 0. When the text gives no value, the field shows the fault and the
  // ledger is worked out for 0 cents, so the panel still draws.
  const typed = readAmount(price, { empty: 0, invalid: t("validation.invalidMoney", { field: priceLabel }) });
  const taxes = calculateTaxes({ mode, rates, amountCents: typed.value ?? 0 });

  // The order matters: with taxes disabled, neither the category nor its rates make a difference,
  // so that reason comes first. Null means that at least one active rate applies and no notice is
  // shown.
  function whyUntaxed() {
    if (mode === "DISABLED") return t("taxes.preview.disabledReason");
    if (!category) return t("taxes.preview.noCategoryReason");
    return rates.length === 0 ? t("taxes.preview.noRateReason") : null;
  }
  const note = whyUntaxed();

  return (
    <Card heading={t("taxes.preview.title")}>
      <div className="stack">
        <div className={styles.sample}>
          <AmountField
            label={priceLabel}
            fault={typed.fault}
            placeholder={samplePrice}
            maxLength={13}
            value={price}
            onValue={setPrice}
          />
          <SelectField label={t("taxes.preview.category")} value={categoryId} onValue={onCategory}>
            <option value="">{t("taxes.preview.noCategory")}</option>
            <NamedOptions of={offered} />
          </SelectField>
        </div>
        <Check bare label={t("taxes.preview.showTaxTotal")} checked={showsTaxTotal} onCheck={setShowsTaxTotal} />
        <div className={styles.sampleHead}>
          <span className="soft">{t("taxes.preview.sampleProduct")}</span>
          <span className="soft">{t(`taxes.mode.${mode}.title`)}</span>
          <b>{t("taxes.preview.taxableProduct")}</b>
          <b className="cut">{category?.name ?? t("taxes.preview.withoutCategory")}</b>
        </div>
        {note && (
          <Notice slim tone="neutral">
            {note}
          </Notice>
        )}
        <TaxLedger taxes={taxes} isIncluded={mode === "INCLUDED"} showsTaxTotal={showsTaxTotal} />
      </div>
      <p className="footnote">{t("taxes.preview.description")}</p>
    </Card>
  );
}

interface TaxLedgerProps {
  taxes: TaxResult;
  isIncluded: boolean;
  showsTaxTotal: boolean;
}

/**
 * With included taxes the displayed total leads and the net amount follows the tax lines;
 * otherwise the subtotal leads. The tax total line needs a sum above zero, and then either the
 * option or a lack of single lines: 1000 cents over two lines show it only on request, but 1000
 * cents without lines show it regardless.
 */
function TaxLedger({ taxes, isIncluded, showsTaxTotal }: TaxLedgerProps) {
  const { t } = useI18n();
  const { subtotalBeforeTaxCents, taxTotalCents, totalCents, taxLines } = taxes;
  const amount = (cents: number) => <Money cents={cents} />;
  return (
    <Ledger>
      {isIncluded ? (
        <LedgerLine label={t("taxes.preview.displayedTotal")}>{amount(totalCents)}</LedgerLine>
      ) : (
        <LedgerLine label={t("taxes.preview.subtotal")}>{amount(subtotalBeforeTaxCents)}</LedgerLine>
      )}
      {isIncluded && taxLines.length > 0 && (
        <LedgerLine label={<b>{t("taxes.preview.includedTaxes")}</b>}>{null}</LedgerLine>
      )}
      {taxLines.map((line) => (
        <LedgerLine
          key={line.taxCode}
          label={<span className={isIncluded ? styles.included : undefined}>{taxLineLabel(line)}</span>}
        >
          {amount(line.taxAmountCents)}
        </LedgerLine>
      ))}
      {isIncluded && <LedgerLine label={t("taxes.preview.netBeforeTax")}>{amount(subtotalBeforeTaxCents)}</LedgerLine>}
      {taxTotalCents > 0 && (showsTaxTotal || taxLines.length === 0) && (
        <LedgerLine label={t("taxes.preview.taxTotal")}>{amount(taxTotalCents)}</LedgerLine>
      )}
      <LedgerLine sum label={t("taxes.preview.total")}>
        {amount(totalCents)}
      </LedgerLine>
    </Ledger>
  );
}
