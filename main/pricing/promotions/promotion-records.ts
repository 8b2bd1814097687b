// Loads the promotions of a store and maps them to the records that pricing uses.
import type { Row } from "../../../schema/tables.ts";
import type {
  PromotionCodeContext,
  PromotionRecord,
  PromotionTargetRecord,
} from "../../../shared/pricing/promotion.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { newestFirst, oldestFirst } from "../../database/layer/index.ts";

/**
 * Shared by the queries that feed the mappers below, so that the targets are loaded and keep one
 * order wherever a promotion is read.
 */
export const promotionInclude = { targets: { orderBy: oldestFirst } } as const;

/**
 * A promotion row read with `promotionInclude`; a plain row has no `targets`, and the mapper would
 * fail on it.
 */
export interface StoredPromotion extends Row<"Promotion"> {
  targets: Row<"PromotionTarget">[];
}

/** With its batch and its promotion, read with `promotionInclude`. */
export interface StoredPromotionCode extends Row<"PromotionCode"> {
  batch: Row<"PromotionCodeBatch">;
  promotion: StoredPromotion;
}

/**
 * Asks for both the flag and the status, so a row switched off with status ACTIVE is left out. The
 * start and end dates are not looked at: a promotion that has ended is still listed.
 */
export const pricableIn = (storeId: string) => ({ storeId, active: true, status: "ACTIVE" }) as const;
/**
 * A lower number is more urgent: 5 comes before 100. The order of the keys is the order of
 * sorting, so the priority has to stand before the spread, which settles ties by age.
 */
export const mostUrgentFirst = { priority: "asc", ...oldestFirst } as const;

/** Lists the promotions that may apply to a ticket, highest priority first. */
export const listPricablePromotions = (storeId: string): StoredPromotion[] =>
  getDatabaseClient().many("Promotion", pricableIn(storeId), { with: promotionInclude, orderBy: mostUrgentFirst });

/**
 * For the screens: takes every status, grouped by it, and settles equal priorities newest first,
 * the reverse of the pricing list.
 */
export const listPromotionsByStore = (storeId: string): StoredPromotion[] =>
  getDatabaseClient().many(
    "Promotion",
    { storeId },
    { with: promotionInclude, orderBy: { status: "asc", priority: "asc", ...newestFirst } },
  );

type PromotionWithTargets = Row<"Promotion"> & { targets: readonly PromotionTargetRecord[] };

/**
 * Copies four fields by name, so that the other columns of a target row, such as promotionId, stay
 * out of the record.
 */
const targetRecords = (row: PromotionWithTargets): PromotionTargetRecord[] =>
  row.targets.map(({ id, productId, variantId, categoryId }) => ({ id, productId, variantId, categoryId }));

/**
 * Lists its fields instead of spreading the row: `active`, `archivedAt` and the timestamps do not
 * get into pricing or audit records. Code that needs them takes them from the row, and a new
 * column has to be added here to be seen.
 */
export const mapPromotionToRecord = (row: PromotionWithTargets): PromotionRecord => ({
  id: row.id,
  name: row.name,
  description: row.description,
  type: row.type,
  triggerType: row.triggerType,
  status: row.status,
  scope: row.scope,
  discountType: row.discountType,
  discountValue: row.discountValue,
  minCartSubtotalCents: row.minCartSubtotalCents,
  startsAt: row.startsAt,
  endsAt: row.endsAt,
  priority: row.priority,
  stackPolicy: row.stackPolicy,
  requiresManager: row.requiresManager,
  percentageBps: row.percentageBps,
  amountCents: row.amountCents,
  specialPriceCents: row.specialPriceCents,
  buyQuantity: row.buyQuantity,
  getQuantity: row.getQuantity,
  minQuantity: row.minQuantity,
  productId: row.productId,
  categoryId: row.categoryId,
  targets: targetRecords(row),
});

/**
 * Needs the batch and the promotion loaded with the code. The batch's status and dates stand
 * beside the code's own under separate names, and neither is merged into the other here.
 */
export const mapPromotionCodeToContext = (row: StoredPromotionCode): PromotionCodeContext => ({
  id: row.id,
  promotionId: row.promotionId,
  batchId: row.batchId,
  codeMasked: row.codeMasked,
  status: row.status,
  startsAt: row.startsAt,
  expiresAt: row.expiresAt,
  maxRedemptions: row.maxRedemptions,
  redeemedCount: row.redeemedCount,
  assignedCustomerId: row.assignedCustomerId,
  batchStatus: row.batch.status,
  batchStartsAt: row.batch.startsAt,
  batchExpiresAt: row.batch.expiresAt,
  promotion: mapPromotionToRecord(row.promotion),
});
