// The figures above the lists of promotions and campaigns. They go through every code: read them in a worker thread.
import { dayOf, startOfDay, startOfMonth } from "../../../shared/days.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { campaignState, promotionState, promotionsWithItems } from "./offer-states.ts";

export interface PromotionStats {
  /** As the lists call them, like the codes. */
  activePromotions: number;
  activeCodes: number;
  usedCodes: number;
  discountThisMonthCents: number;
}

/** SQL condition on the promotion code `c`: it has lowered at least one ticket. */
export const isUsedCode = sql`(c.status = 'REDEEMED' OR c.redeemedCount > 0)`;

export function getPromotionStats(storeId: string): PromotionStats {
  const db = getDatabaseClient();
  const monthStart = startOfDay(startOfMonth(dayOf(now())));
  const withItems = promotionsWithItems({ storeId });
  const promotions = db
    .many("Promotion", { storeId })
    .filter((promotion) => promotionState(promotion, withItems) === "ACTIVE");
  const campaigns = db
    .many("PromotionCodeBatch", { promotion: { storeId } }, { with: { promotion: true } })
    .filter((campaign) => campaignState(campaign, withItems) === "ACTIVE");
  const [stats] = db.query<Omit<PromotionStats, "activePromotions">>(sql`
    SELECT
      count(*) FILTER (WHERE c.batchId ${among(campaigns.map(({ id }) => id))} AND c.status = 'ACTIVE'
        AND ${now()} BETWEEN coalesce(c.startsAt, 0) AND c.expiresAt) AS activeCodes,
      count(*) FILTER (WHERE ${isUsedCode}) AS usedCodes,
      (SELECT coalesce(sum(promotionTotalCents), 0) FROM Sale
        WHERE storeId = ${storeId} AND createdAt >= ${monthStart} AND status <> 'CANCELLED') AS discountThisMonthCents
    FROM PromotionCode c JOIN Promotion p ON p.id = c.promotionId WHERE p.storeId = ${storeId}`);
  return { activePromotions: promotions.length, ...stats } as PromotionStats;
}
