/*
 * Decides which lines the totals of a sale have and in what order, and gives promotions their
 * label and list key. The promotion helpers are shared by the card of promotions and the table of
 * articles, so both name a promotion alike.
 */
import { creditCents, handedOverCents } from "../../../../shared/sales/payments.ts";
import type { SaleDetail, SalePromotionSnapshotView } from "../../../../shared/sales/sale-detail.ts";
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";

/**
 * `cents` is positive for a deduction too; `kind` tells the ledger to show it with a minus. Rows
 * without a kind are plain amounts.
 */
interface TotalRow {
  label: LabelKey;
  cents: number;
  kind?: "deduction" | "sum";
}

/** The lines of a sale's totals; those that have nothing to say are left out. */
export function totalRows(sale: SaleDetail): TotalRow[] {
  // Gives false for 0 or less, which the filter at the end removes. A discount of 0 thus has no
  // line, while the subtotal, total, paid and remaining amounts do not pass through here and show
  // even at 0.
  const ifAny = (row: TotalRow) => row.cents > 0 && row;
  const rows: (TotalRow | false)[] = [
    { label: "sales.subtotal", cents: sale.subtotalCents },
    ifAny({ label: "sales.discount", cents: sale.discountTotalCents, kind: "deduction" }),
    ifAny({ label: "sales.detail.promotions", cents: sale.promotionTotalCents, kind: "deduction" }),
    sale.taxMode !== "DISABLED" && { label: "sales.detail.totalRows.totalBeforeTax", cents: sale.totalBeforeTaxCents },
    ifAny({ label: "sales.taxes", cents: sale.taxTotalCents }),
    { label: "sales.total", cents: sale.totalCents, kind: "sum" },
    { label: "tables.columns.paid", cents: handedOverCents(sale) },
    ifAny({ label: "sales.paymentMethods.CUSTOMER_CREDIT", cents: creditCents(sale) }),
    { label: "sales.remaining", cents: sale.amountRemainingCents },
    ifAny({ label: "sales.detail.totalRows.changeGiven", cents: sale.changeAmountCents }),
    ifAny({ label: "sales.detail.totalRows.alreadyReturnedAmount", cents: sale.returnedAmountCents }),
    sale.returnStatus !== "NONE" && {
      label: "sales.detail.totalRows.returnableAmount",
      cents: sale.returnableAmountCents,
    },
  ];
  // Removes only the false entries, so the order of the list above is the order on screen.
  return rows.filter((row) => row !== false);
}

export function promotionSnapshotLabel(
  { promotionName, promotionCodeMasked: code }: SalePromotionSnapshotView,
  t: Translate,
): string {
  // The code arrives already masked and is added after the name only if there is one.
  return code ? `${promotionName} · ${t("sales.detail.promotionCode", { code })}` : promotionName;
}

/**
 * One promotion can apply to several articles, so the article is part of the key: promotion 12 on
 * items 7 and 8 gives "12 7" and "12 8". Without an id the name takes its place.
 */
export const promotionSnapshotKey = ({ promotionId, promotionName, saleItemId }: SalePromotionSnapshotView): string =>
  `${promotionId ?? promotionName} ${saleItemId}`;
