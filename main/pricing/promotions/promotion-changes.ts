// Saving a promotion and changing its status. None is ever deleted: sales refer to them.

import type { Row } from "../../../schema/tables.ts";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import type { PromotionStatus } from "../../../shared/pricing/promotion.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuthToChange, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { buildPromotionPersistedData, type PromotionInput, type TargetChoice } from "./promotion-form.ts";
import { loadPromotion, type PromotionDetail, readPromotionDetail } from "./promotions.ts";

export function createPromotion(token: string, promotion: PromotionInput): PromotionDetail {
  const session = requireAuthToChange(token, "promotions.create", "promotions.read");
  const { storeId, userId } = session;
  const { values, targets } = buildPromotionPersistedData(promotion);
  const id = transaction(() => {
    validateTargetsBelongToStore(storeId, targets);
    const row = { ...values, storeId, createdByUserId: userId, updatedByUserId: userId };
    return finishSave(session, getDatabaseClient().insert("Promotion", row), targets, "promotions.created");
  });
  return readPromotionDetail(storeId, id);
}

/** Replaces the whole promotion, its targets included. */
export function updatePromotion(token: string, promotionId: string, promotion: PromotionInput): PromotionDetail {
  const session = requireAuthToChange(token, "promotions.update", "promotions.read");
  const { values, targets } = buildPromotionPersistedData(promotion);
  const id = transaction(() => {
    validateTargetsBelongToStore(session.storeId, targets);
    return finishSave(session, changePromotion(session, promotionId, values), targets, "promotions.updated");
  });
  return readPromotionDetail(session.storeId, id);
}

const statusChange =
  (status: PromotionStatus, permission: PermissionKey, action: string) =>
  (token: string, promotionId: string): PromotionDetail => {
    const session = requireAuthToChange(token, permission, "promotions.read");
    const { storeId, userId } = session;
    transaction(() => {
      changePromotion(session, promotionId, { status });
      writeAuditLog({ storeId, userId, action, entityType: "Promotion", entityId: promotionId, after: { status } });
    });
    return readPromotionDetail(storeId, promotionId);
  };

export const activatePromotion = statusChange("ACTIVE", "promotions.update", "promotions.activated");
export const pausePromotion = statusChange("PAUSED", "promotions.update", "promotions.paused");
export const archivePromotion = statusChange("ARCHIVED", "promotions.disable", "promotions.archived");

function changePromotion(
  { storeId, userId }: SessionContext,
  promotionId: string,
  changes: Partial<Row<"Promotion">> & { status: PromotionStatus },
): Row<"Promotion"> {
  const { id } = loadPromotion(storeId, promotionId);
  const active = changes.status === "ACTIVE";
  const archivedAt = changes.status === "ARCHIVED" ? now() : null;
  return getDatabaseClient().updateOne(
    "Promotion",
    { id },
    { ...changes, active, archivedAt, updatedByUserId: userId },
  );
}

/** Writes the targets and the audit row; returns the promotion's id. */
function finishSave(
  { storeId, userId }: SessionContext,
  { id, name, status, scope, triggerType }: Row<"Promotion">,
  targets: readonly TargetChoice[],
  action: string,
): string {
  const db = getDatabaseClient();
  db.delete("PromotionTarget", { promotionId: id });
  for (const target of targets) db.insert("PromotionTarget", { ...target, promotionId: id });
  const after = { name, status, scope, triggerType };
  writeAuditLog({ storeId, userId, action, entityType: "Promotion", entityId: id, after });
  return id;
}

/** Inactive targets are allowed, deleted ones are not. */
function validateTargetsBelongToStore(storeId: string, targets: readonly TargetChoice[]): void {
  const db = getDatabaseClient();
  const inStore = { storeId, deletedAt: null };
  const notFound = (message: string) => new AppError("PROMOTION_TARGET_NOT_FOUND", message);
  for (const { productId, variantId, categoryId } of targets) {
    if (productId && !db.count("Product", { id: productId, ...inStore })) throw notFound("Produit cible introuvable.");
    if (categoryId && !db.count("Category", { id: categoryId, ...inStore }))
      throw notFound("Catégorie cible introuvable.");
    if (variantId && !db.count("ProductVariant", { id: variantId, deletedAt: null, product: inStore })) {
      throw notFound("Variante cible introuvable.");
    }
  }
}
