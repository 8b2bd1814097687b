// The rows of one sale. Names, prices, costs and rates are copied, so that later changes leave the sale as it was.
import type { Row } from "../../../schema/tables.ts";
import type { AppliedPromotion } from "../../../shared/pricing/promotion.ts";
import { buildSalePromotionSnapshots } from "../../../shared/pricing/promotion-snapshots.ts";
import type { TaxLine, TaxMode } from "../../../shared/pricing/taxes.ts";
import type { NormalizedPayments } from "../../../shared/sales/payments.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { CalculatedSale, CalculatedSaleLine } from "./sale-totals.ts";

/**
 * Only identity and the time come from the caller. The amounts and the status are left out of this
 * type because writeSaleRows takes them from the calculation and the payments.
 */
type SaleHeader = Pick<
  Row<"Sale">,
  "reference" | "clientRequestId" | "storeId" | "registerId" | "cashSessionId" | "userId" | "customerId" | "createdAt"
>;

/**
 * A calculated line stays paired with the row inserted for it, which is how the promotion
 * snapshots find the item's id without another query.
 */
export interface WrittenSale {
  sale: Row<"Sale">;
  lines: { line: CalculatedSaleLine; item: Row<"SaleItem"> }[];
  payments: Row<"Payment">[];
}

/**
 * The sale goes in first because the other rows carry its id, and the promotion snapshots go last
 * because they need the item ids. No transaction is opened here, so a failure halfway undoes the
 * earlier rows only if the caller holds one.
 */
export function writeSaleRows(header: SaleHeader, calculated: CalculatedSale, paid: NormalizedPayments): WrittenSale {
  const db = getDatabaseClient();
  const { customerId, userId, createdAt } = header;
  const { taxMode, pricing } = calculated;
  // Status and remaining amount are fixed at PAID and 0 without comparing the payments to the
  // total, so the payments must already cover it.
  const sale = db.insert("Sale", {
    ...header,
    updatedAt: createdAt,
    subtotalCents: pricing.subtotalCents,
    discountTotalCents: calculated.discountTotalCents,
    promotionTotalCents: pricing.promotionTotalCents,
    taxTotalCents: calculated.taxTotalCents,
    totalCents: calculated.totalCents,
    amountPaidCents: paid.totalAppliedCents,
    amountRemainingCents: 0,
    status: "PAID",
    taxModeSnapshot: taxMode,
    promotionSnapshot: JSON.stringify(pricing.appliedPromotions),
  });
  const saleId = sale.id;
  const lines = calculated.lines.map((line) => ({ line, item: writeItem(sale, line, taxMode) }));
  for (const taxLine of calculated.taxLines) {
    db.insert("SaleTaxLine", { saleId, ...taxSnapshot(taxLine), baseAmountCents: taxLine.baseAmountCents, createdAt });
  }
  // The saleId, customerId, status and author stand after the spread, so they win over fields of
  // the same name in the payment.
  const payments = paid.payments.map((payment) =>
    db.insert("Payment", { ...payment, saleId, customerId, status: "VALIDATED", createdBy: userId, createdAt }),
  );
  writePromotionSnapshots({ sale, lines, payments }, calculated);
  return { sale, lines, payments };
}

function writeItem(
  { id: saleId, createdAt }: Row<"Sale">,
  line: CalculatedSaleLine,
  taxMode: TaxMode,
): Row<"SaleItem"> {
  const db = getDatabaseClient();
  const { product, variant, quantity } = line;
  // A variant without its own SKU or barcode takes the product's. The fallback replaces only null
  // and undefined, so an empty text in the variant is kept.
  const item = db.insert("SaleItem", {
    saleId,
    productId: line.productId,
    variantId: line.variantId,
    productNameSnapshot: variant ? `${product.name} - ${variant.name}` : product.name,
    skuSnapshot: variant?.sku ?? product.sku,
    barcodeSnapshot: variant?.barcode ?? product.barcode,
    quantity,
    unitPriceCents: line.unitPriceCents,
    discountCents: line.discountCents,
    promotionTotalCents: line.promotionTotalCents,
    taxAmountCents: line.taxAmountCents,
    totalCents: line.totalCents,
    ...productCostSnapshot(product, quantity),
    costSnapshotCreatedAt: createdAt,
    promotionSnapshot: JSON.stringify(line.appliedPromotions.map(withoutTrigger)),
    createdAt,
  });
  for (const taxLine of line.taxLines) {
    db.insert("SaleItemTaxLine", {
      saleItemId: item.id,
      ...taxSnapshot(taxLine),
      taxableAmountCents: taxLine.baseAmountCents,
      taxModeSnapshot: taxMode,
      createdAt,
    });
  }
  return item;
}

/** A service costs nothing, and a variant costs what its product does. Goods at 0 have a cost that nobody has entered. */
function productCostSnapshot({ kind, purchasePriceCents }: Row<"Product">, quantity: number) {
  if (kind === "SERVICE") {
    return { unitCostSnapshotCents: 0, costTotalSnapshotCents: 0, costSnapshotSource: "ZERO_COST" } as const;
  }
  // Only the source is given here, not an amount of 0, which keeps an unknown cost apart from the
  // real zero of a service.
  if (purchasePriceCents <= 0) return { costSnapshotSource: "MISSING_COST" } as const;
  // Three pieces bought at 250 are stored as a unit cost of 250 and a total of 750.
  return {
    unitCostSnapshotCents: purchasePriceCents,
    costTotalSnapshotCents: purchasePriceCents * quantity,
    costSnapshotSource: "PRODUCT_PURCHASE_PRICE",
  } as const;
}

/**
 * Applies to the JSON of an item only; the sale's own promotionSnapshot is written without this
 * step.
 */
const withoutTrigger = ({ triggerType: _, ...promotion }: AppliedPromotion) => promotion;

/**
 * The base amount is left to the callers, because SaleTaxLine and SaleItemTaxLine store it under
 * different names.
 */
const taxSnapshot = ({ taxName, taxCode, rateBps, taxAmountCents }: TaxLine) => ({
  taxNameSnapshot: taxName,
  taxCodeSnapshot: taxCode,
  rateBpsSnapshot: rateBps,
  taxAmountCents,
});

function writePromotionSnapshots({ sale, lines }: WrittenSale, { pricing, codeContext: code }: CalculatedSale): void {
  // A lineKey must be unique within the sale: with a duplicate, the map would keep only the last
  // item's id.
  const saleItemIdsByLineKey = new Map(lines.map(({ line, item }) => [line.lineKey, item.id]));
  for (const snapshot of buildSalePromotionSnapshots({ saleId: sale.id, saleItemIdsByLineKey, pricing })) {
    // Without a code this is falsy and the spread below adds nothing. With one, only the snapshots
    // showing the same masked code get its ids.
    const isOfCode = code && snapshot.promotionCodeMasked === code.codeMasked;
    getDatabaseClient().insert("SalePromotionSnapshot", {
      ...snapshot,
      ...(isOfCode && { promotionCodeId: code.id, promotionCodeBatchId: code.batchId }),
      createdAt: sale.createdAt,
    });
  }
}
