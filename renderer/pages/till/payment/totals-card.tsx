/*
 * Shows the total of the current ticket and, above it, the amounts that lead to it. The till state
 * goes through totalsOf, and breakdownRows turns the result into pairs of label and cents, without
 * the steps that don't apply. A ticket without lines gets no rows at all. The styles of the card
 * depend on whether the total stands alone and whether the ticket is empty.
 */
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { taxLineLabel } from "../../../shell/format.ts";
import { classNames, Money } from "../../../shell/kit/index.ts";
import type { TillState } from "../store/state.ts";
import { useTillState } from "../store/use-till.ts";
import { type Totals, totalsOf } from "../ticket/totals.ts";
import styles from "./totals-card.module.css";

export function TotalsCard() {
  const { t } = useI18n();
  const state = useTillState();
  const totals = totalsOf(state);
  const isIdle = state.ticket.lines.length === 0;
  const rows = isIdle ? [] : breakdownRows(state, totals, t);
  // With taxes on, the total keeps its place also while no line is taxed.
  const isAlone = rows.length === 0 && (isIdle || !state.settings.taxesEnabled);
  return (
    <section className={classNames(styles.totals, isAlone && styles.alone, isIdle && styles.idle)}>
      {!isAlone && (
        <dl>
          {rows.map(([label, cents]) => (
            <div key={label}>
              <dt className="cut">{label}</dt>
              <dd>
                <Money cents={cents} className={classNames(cents < 0 && "good")} />
              </dd>
            </div>
          ))}
        </dl>
      )}
      <div className={styles.total}>
        <span id="ticket-total">{t("sales.total")}</span>
        <output aria-labelledby="ticket-total">
          <Money cents={totals.totalCents} className={styles.amount} />
        </output>
      </div>
    </section>
  );
}

/**
 * What reduces the total has negative cents, which also gives it the "good" class. The label is
 * the React key of its row, so the labels of one ticket have to differ.
 */
type Row = [label: string, cents: number];

function breakdownRows({ ticket, settings }: TillState, totals: Totals, t: Translate): Row[] {
  const { subtotalCents, manualDiscountCents, promotionCents, taxCents, taxLines } = totals;
  // A taxable article makes the tax row appear even when the tax comes to 0. Amounts of tax that
  // are there anyway show too, whatever the setting says.
  const expectsTaxes = settings.taxesEnabled && ticket.lines.some((line) => line.sellable.product.taxable);
  const showsTaxes = expectsTaxes || taxCents > 0 || taxLines.length > 0;
  const hasBenefits = manualDiscountCents > 0 || promotionCents > 0;
  // Below the total before tax, an included tax adds up like any other.
  const isPartOfSubtotal = !hasBenefits && totals.totalCents === subtotalCents;
  const taxLabel = (tax: string) => (isPartOfSubtotal ? t("sales.posUi.totals.includedTax", { tax }) : tax);
  // The order is that of the calculation, from the subtotal down to the taxes. A subtotal of 2000
  // with a discount of 200 and no tax gives just the rows 2000 and -200. The total before tax
  // needs both a benefit and taxes, or it would only repeat another row. The general tax row
  // stands in when there are no separate tax lines.
  const rows: (Row | false)[] = [
    (showsTaxes || hasBenefits) && [t("sales.subtotal"), subtotalCents],
    manualDiscountCents > 0 && [t("sales.discount"), -manualDiscountCents],
    promotionCents > 0 && [t("sales.posUi.totals.promotion"), -promotionCents],
    showsTaxes && hasBenefits && [t("sales.posUi.totals.beforeTax"), totals.totalBeforeTaxCents],
    showsTaxes && taxLines.length === 0 && [t("sales.taxes"), taxCents],
    ...taxLines.map((tax): Row => [taxLabel(taxLineLabel(tax)), tax.taxAmountCents]),
  ];
  // Comparing with false, instead of testing for truth, lets TypeScript infer that only rows are
  // left.
  return rows.filter((row) => row !== false);
}
