// The automatic promotions as one ticket needs them. This runs at every scan, and a promotion can list thousands of
// products, so of its targets only those are read that tell what it does to these lines.
import type { PricingLine, PromotionRecord, PromotionTargetRecord } from "../../../shared/pricing/promotion.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { mapPromotionToRecord, mostUrgentFirst, pricableIn } from "../promotions/promotion-records.ts";

type Target = PromotionTargetRecord & { promotionId: string };

/** The most urgent first. They price these lines as the complete records would, and no other lines. */
export function automaticPromotionsFor(storeId: string, lines: readonly PricingLine[]): PromotionRecord[] {
  const where = { ...pricableIn(storeId), triggerType: "AUTOMATIC" } as const;
  const promotions = getDatabaseClient().many("Promotion", where, { orderBy: mostUrgentFirst });
  const ids = promotions.map(({ id }) => id);
  const targets = Map.groupBy(readDecidingTargets(ids, lines), ({ promotionId }) => promotionId);
  return promotions.map((promotion) =>
    mapPromotionToRecord({ ...promotion, targets: targets.get(promotion.id) ?? [] }),
  );
}

/** Those on the ticket, and any one of each promotion: without a single target it would apply to everything. */
function readDecidingTargets(promotionIds: readonly string[], lines: readonly PricingLine[]): Target[] {
  const onTicket = (field: "productId" | "variantId" | "categoryId") =>
    among(lines.flatMap((line) => line[field] ?? []));
  return getDatabaseClient().query<Target>(sql`
    SELECT id, promotionId, productId, variantId, categoryId FROM PromotionTarget
    WHERE productId ${onTicket("productId")} OR variantId ${onTicket("variantId")} OR categoryId ${onTicket("categoryId")}
      OR rowid IN (
        SELECT (SELECT t.rowid FROM PromotionTarget t WHERE t.promotionId = p.id LIMIT 1)
        FROM Promotion p WHERE p.id ${among(promotionIds)})`);
}
