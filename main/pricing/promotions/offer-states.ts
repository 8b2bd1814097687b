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

/** The ids of those that reach something. A list reads them once for all its promotions. */
export const promotionsWithItems = (which: Filter<"Promotion">): ReadonlySet<string> =>
  new Set(
    getDatabaseClient()
      .many("Promotion", { ...which, or: hasItems })
      .map(({ id }) => id),
  );

export const promotionState = (
  promotion: Row<"Promotion">,
  withItems = promotionsWithItems({ id: promotion.id }),
): OfferState => offerState(promotion, withItems.has(promotion.id) ? "ACTIVE" : "WITHOUT_ITEMS", now());

export const campaignState = (
  batch: Row<"PromotionCodeBatch"> & { promotion: Row<"Promotion"> },
  withItems?: ReadonlySet<string>,
): OfferState => offerState({ ...batch, endsAt: batch.expiresAt }, promotionState(batch.promotion, withItems), now());

export const codeState = (code: Row<"PromotionCode">, campaign: OfferState): OfferState =>
  offerState({ ...code, endsAt: code.expiresAt }, campaign, now());
