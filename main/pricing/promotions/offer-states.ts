// What the stored promotions, campaigns and codes are today.
import type { Row } from "../../../schema/tables.ts";
import { type OfferState, offerState } from "../../../shared/pricing/offer-state.ts";
import { type Filter, getDatabaseClient } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";

const sold = { active: true, deletedAt: null };

/** Without targets, a promotion is for the cart or for every item. */
const hasItems: Filter<"Promotion">[] = [
  { not: { targets: {} } },
  { targets: { product: sold } },
  { targets: { category: { products: sold } } },
  { targets: { variant: { ...sold, product: sold } } },
];

export function promotionState(promotion: Row<"Promotion">): OfferState {
  const items = getDatabaseClient().count("Promotion", { id: promotion.id, or: hasItems });
  return offerState(promotion, items > 0 ? "ACTIVE" : "WITHOUT_ITEMS", now());
}

export const campaignState = (batch: Row<"PromotionCodeBatch"> & { promotion: Row<"Promotion"> }): OfferState =>
  offerState({ ...batch, endsAt: batch.expiresAt }, promotionState(batch.promotion), now());

export const codeState = (code: Row<"PromotionCode">, campaign: OfferState): OfferState =>
  offerState({ ...code, endsAt: code.expiresAt }, campaign, now());
