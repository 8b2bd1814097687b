/*
 * Turns the applied promotions of a priced cart into the rows kept with a sale, one for each and
 * in the same order. Amounts are copied, not recalculated, and cart line keys become sale item
 * ids, so those ids must exist first.
 */
import type { PromotionDiscountType, PromotionPricing, PromotionScope } from "./promotion.ts";

/** The snapshot of a promotion that is stored with a sale and survives later changes to the promotion. */
export interface SalePromotionSnapshotRow {
  saleId: string;
  /**
   * Null for a cart promotion, but also when the line key has no entry in the map.
   */
  saleItemId: string | null;
  promotionId: string;
  promotionName: string;
  scope: PromotionScope;
  discountType: PromotionDiscountType;
  discountValue: number;
  discountAmountCents: number;
  /**
   * The builder leaves this and the batch id null; of the code, the pricing result carries just
   * its masked form.
   */
  promotionCodeId: string | null;
  promotionCodeBatchId: string | null;
  promotionCodeMasked: string | null;
  promotionCodeLabel: string | null;
  metadata: string | null;
}

export function buildSalePromotionSnapshots({
  saleId,
  saleItemIdsByLineKey,
  pricing,
}: {
  saleId: string;
  saleItemIdsByLineKey: ReadonlyMap<string, string>;
  pricing: PromotionPricing;
}): SalePromotionSnapshotRow[] {
  return pricing.appliedPromotions.map((applied) => ({
    saleId,
    saleItemId: applied.lineKey === null ? null : (saleItemIdsByLineKey.get(applied.lineKey) ?? null),
    promotionId: applied.promotionId,
    promotionName: applied.promotionName,
    scope: applied.scope,
    discountType: applied.discountType,
    discountValue: applied.discountValue,
    discountAmountCents: applied.discountAmountCents,
    promotionCodeId: null,
    promotionCodeBatchId: null,
    promotionCodeMasked: applied.codeMasked,
    promotionCodeLabel: applied.codeMasked ? `Code ${applied.codeMasked}` : null,
    metadata: null,
  }));
}
