// Saving a promotion and changing its status. None is ever deleted: sales refer to them.

import type { Row } from "../../../schema/tables.ts";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import type { PromotionRecord, PromotionStatus } from "../../../shared/pricing/promotion.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuthToChange, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { buildPromotionPersistedData, type PromotionInput, type TargetChoice } from "./promotion-form.ts";
import { mapPromotionToRecord, type StoredPromotion } from "./promotion-records.ts";
import { loadPromotion, type PromotionDetail, readPromotionDetail } from "./promotions.ts";

/**
 * Checks the form before the transaction opens, so a form that is refused writes nothing. The
 * reply is read back from the stored rows once the transaction is over, not put together from the
 * input.
 */
export function createPromotion(token: string, promotion: PromotionInput): PromotionDetail {
  const session = requireAuthToChange(token, "promotions.create", "promotions.read");
  const { storeId, userId } = session;
  const { values, targets } = buildPromotionPersistedData(promotion);
  const id = transaction(() => {
    // Runs ahead of the insert: an unknown target throws before there is a promotion to undo.
    validateTargetsBelongToStore(storeId, targets);
    const row = { ...values, storeId, createdByUserId: userId, updatedByUserId: userId };
    const { id } = getDatabaseClient().insert("Promotion", row);
    finishSave(session, id, targets, { action: "promotions.created" });
    return id;
  });
  return readPromotionDetail(storeId, id);
}

/** Replaces the whole promotion, its targets included. */
export function updatePromotion(token: string, promotionId: string, promotion: PromotionInput): PromotionDetail {
  const session = requireAuthToChange(token, "promotions.update", "promotions.read");
  const { values, targets } = buildPromotionPersistedData(promotion);
  const { id } = transaction(() => {
    validateTargetsBelongToStore(session.storeId, targets);
    // Hands back the row and targets as loaded before the update. They have to be taken here,
    // because finishSave then deletes those targets, and the audit row needs them as its "before".
    const before = changePromotion(session, promotionId, values);
    finishSave(session, before.id, targets, { action: "promotions.updated", before: mapPromotionToRecord(before) });
    return before;
  });
  return readPromotionDetail(session.storeId, id);
}

/**
 * Builds the function behind each status action. Activating and pausing go by the update
 * permission and archiving by "promotions.disable", so a user who may edit promotions can still be
 * refused the archive.
 */
const statusChange =
  (status: PromotionStatus, permission: PermissionKey, action: string) =>
  (token: string, promotionId: string): PromotionDetail => {
    const session = requireAuthToChange(token, permission, "promotions.read");
    const { storeId, userId } = session;
    // The status and its audit row share one transaction: when the audit write throws, the status
    // change is undone with it.
    transaction(() => {
      const before = changePromotion(session, promotionId, { status });
      // Targets and amounts stay as they are here, so the audit row holds just the two statuses,
      // not whole records as after a save.
      const change = { before: { status: before.status }, after: { status } };
      writeAuditLog({ storeId, userId, action, entityType: "Promotion", entityId: before.id, ...change });
    });
    return readPromotionDetail(storeId, promotionId);
  };

export const activatePromotion = statusChange("ACTIVE", "promotions.update", "promotions.activated");
export const pausePromotion = statusChange("PAUSED", "promotions.update", "promotions.paused");
export const archivePromotion = statusChange("ARCHIVED", "promotions.disable", "promotions.archived");

/** Returns the promotion as it was before. */
function changePromotion(
  { storeId, userId }: SessionContext,
  promotionId: string,
  changes: Partial<Row<"Promotion">> & { status: PromotionStatus },
): StoredPromotion {
  // Looks in the caller's store and throws when nothing is found. The update below goes by id
  // alone and relies on this check.
  const before = loadPromotion(storeId, promotionId);
  const active = changes.status === "ACTIVE";
  const archivedAt = changes.status === "ARCHIVED" ? now() : null;
  // The derived columns come after the spread and so win over what `changes` holds. They follow
  // the status on each write: ARCHIVED gives active false and a fresh archive date, ACTIVE gives
  // true and clears that date, and DRAFT or PAUSED gives false and null.
  const row = { ...changes, active, archivedAt, updatedByUserId: userId };
  getDatabaseClient().updateOne("Promotion", { id: before.id }, row);
  return before;
}

/** Writes the targets and the audit row. */
function finishSave(
  { storeId, userId }: SessionContext,
  id: string,
  targets: readonly TargetChoice[],
  entry: { action: string; before?: PromotionRecord },
): void {
  const db = getDatabaseClient();
  // Old targets go and the chosen ones are inserted anew, so even a target that stays gets a new
  // row. For a new promotion there is nothing to delete.
  db.delete("PromotionTarget", { promotionId: id });
  for (const target of targets) db.insert("PromotionTarget", { ...target, promotionId: id });
  // Read back after the inserts, so that the audit row shows what is stored, with the new target
  // ids.
  const after = mapPromotionToRecord(loadPromotion(storeId, id));
  writeAuditLog({ storeId, userId, entityType: "Promotion", entityId: id, ...entry, after });
}

/** Inactive targets are allowed, deleted ones are not. */
function validateTargetsBelongToStore(storeId: string, targets: readonly TargetChoice[]): void {
  const db = getDatabaseClient();
  // Serves products and categories directly, and variants through their product. A variant that is
  // not deleted itself is still refused when its product is deleted or belongs to another store.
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
