// Campaigns with the counts of their codes.

import type { Row } from "../../../schema/tables.ts";
import type { OfferState } from "../../../shared/pricing/offer-state.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { newestFirst, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { campaignState } from "../promotions/offer-states.ts";
import { getPromotionStats, isUsedCode, type PromotionStats } from "../promotions/promotion-stats.ts";

export interface PromotionCodeBatchDto extends Omit<Row<"PromotionCodeBatch">, "createdByUserId" | "updatedByUserId"> {
  promotionName: string;
  state: OfferState;
  usedCount: number;
  /** Disabled codes count as remaining. */
  remainingCount: number;
  /** A code that was used some of its times and has expired counts here and as used. */
  expiredCount: number;
  totalDiscountCents: number;
}

export interface PromotionCodeBatchList {
  items: PromotionCodeBatchDto[];
  stats: PromotionStats;
}

export type StoredBatch = Row<"PromotionCodeBatch"> & { promotion: Row<"Promotion"> };

/** Newest first. It goes through every code of the store: read it in a worker thread. */
export function readBatchList(storeId: string): PromotionCodeBatchList {
  const batches = getDatabaseClient().many(
    "PromotionCodeBatch",
    { promotion: { storeId } },
    { with: { promotion: true }, orderBy: newestFirst },
  );
  return { items: batches.map(mapBatchToDto), stats: getPromotionStats(storeId) };
}

/** The last moment at which a code works: its own, or the end of its promotion where that comes first. */
export const usableUntil = (expiresAt: Date, { endsAt }: Pick<Row<"Promotion">, "endsAt">): Date =>
  endsAt && endsAt < expiresAt ? endsAt : expiresAt;

interface Counts extends Pick<PromotionCodeBatchDto, "usedCount" | "expiredCount" | "totalDiscountCents"> {
  /** Neither used up nor deactivated. */
  openCount: number;
  usedUpCount: number;
}

export function mapBatchToDto(stored: StoredBatch): PromotionCodeBatchDto {
  const { promotion, createdByUserId, updatedByUserId, ...batch } = stored;
  const expiresAt = usableUntil(batch.expiresAt, promotion);
  const [{ openCount, usedUpCount, ...counts }] = getDatabaseClient().query<Counts>(sql`
    SELECT count(*) FILTER (WHERE c.status = 'ACTIVE') AS openCount,
      count(*) FILTER (WHERE c.status = 'REDEEMED') AS usedUpCount,
      count(*) FILTER (WHERE ${isUsedCode}) AS usedCount,
      count(*) FILTER (WHERE min(c.expiresAt, ${expiresAt}) < ${now()} AND c.status <> 'REDEEMED') AS expiredCount,
      (SELECT coalesce(sum(r.discountAmountCents), 0) FROM PromotionCodeRedemption r JOIN Sale s ON s.id = r.saleId
        WHERE r.batchId = ${batch.id} AND s.status <> 'CANCELLED') AS totalDiscountCents
    FROM PromotionCode c WHERE c.batchId = ${batch.id}`) as [Counts];
  const remainingCount = Math.max(0, batch.quantityGenerated - counts.usedCount - counts.expiredCount);
  const state = campaignState(stored);
  const stateWithoutCodes = usedUpCount > 0 ? "REDEEMED" : "DISABLED";
  return {
    ...batch,
    expiresAt,
    promotionName: promotion.name,
    state: state === "ACTIVE" && openCount === 0 ? stateWithoutCodes : state,
    ...counts,
    remainingCount,
  };
}
