import type { PromotionCodeStatus, PromotionStatus } from "./promotion.ts";

/**
 * What lists call a promotion, a campaign or a code today, whatever status was stored. Only what is ACTIVE works at the
 * till.
 */
export type OfferState = PromotionStatus | PromotionCodeStatus | "UPCOMING" | "EXPIRED" | "WITHOUT_ITEMS";

interface Offer {
  status: PromotionStatus | PromotionCodeStatus;
  startsAt: Date | null;
  endsAt: Date | null;
}

const isOver = (status: Offer["status"]) => status === "ARCHIVED" || status === "DISABLED" || status === "REDEEMED";

/** A code needs its campaign, a campaign its promotion, and a promotion its items: `needed` is the state of that. */
export function offerState({ status, startsAt, endsAt }: Offer, needed: OfferState, now: Date): OfferState {
  if (endsAt && endsAt < now && !isOver(status)) return "EXPIRED";
  if (status !== "ACTIVE") return status;
  if (needed !== "ACTIVE") return needed;
  return startsAt && startsAt > now ? "UPCOMING" : "ACTIVE";
}
