// The figures above the lists of promotions and campaigns. They go through every code: read them in a worker thread.
import { dayOf, startOfDay, startOfMonth } from "../../../shared/days.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";

export interface PromotionStats {
  /** Without those that have ended. */
  activePromotions: number;
  activeCodes: number;
  usedCodes: number;
  discountThisMonthCents: number;
}

/** SQL condition on the promotion code `c`: it has lowered at least one ticket. */
export const isUsedCode = sql`(c.status = 'REDEEMED' OR c.redeemedCount > 0)`;

export function getPromotionStats(storeId: string): PromotionStats {
  const monthStart = startOfDay(startOfMonth(dayOf(now())));
  const [stats] = getDatabaseClient().query<PromotionStats>(sql`
    SELECT
      (SELECT count(*) FROM Promotion WHERE storeId = ${storeId} AND active AND status = 'ACTIVE'
        AND (endsAt IS NULL OR endsAt >= ${now()})) AS activePromotions,
      count(*) FILTER (WHERE c.status = 'ACTIVE' AND min(c.expiresAt, coalesce(p.endsAt, c.expiresAt)) > ${now()})
        AS activeCodes,
      count(*) FILTER (WHERE ${isUsedCode}) AS usedCodes,
      (SELECT coalesce(sum(promotionTotalCents), 0) FROM Sale
        WHERE storeId = ${storeId} AND createdAt >= ${monthStart} AND status <> 'CANCELLED') AS discountThisMonthCents
    FROM PromotionCode c JOIN Promotion p ON p.id = c.promotionId WHERE p.storeId = ${storeId}`);
  return stats as PromotionStats;
}
