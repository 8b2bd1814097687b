// The single codes of a campaign. They are shown masked, unless somebody who may do so reveals one.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import type { OfferState } from "../../../shared/pricing/offer-state.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { oldestFirst } from "../../database/layer/index.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { idSchema } from "../../runtime/schemas.ts";
import { campaignState, codeState } from "../promotions/offer-states.ts";
import { usableUntil } from "./campaign-figures.ts";
import { hashPromotionCode } from "./code-lookup.ts";
import { decryptPromotionCode, loadPromotionCodeKey } from "./promotion-code-key.ts";

export interface PromotionCodeListItem
  extends Pick<
    Row<"PromotionCode">,
    | "id"
    | "codeMasked"
    | "status"
    | "startsAt"
    | "expiresAt"
    | "maxRedemptions"
    | "redeemedCount"
    | "assignedCustomerId"
  > {
  /** Whether it can be revealed: codes from another till come without their encrypted text. */
  recoverable: boolean;
  /**
   * Worked out on reading from the code and the state of its campaign, whereas `status` is the
   * stored column.
   */
  state: OfferState;
}

export interface RevealedPromotionCode {
  id: string;
  code: string;
  codeMasked: string;
  promotionId: string;
  promotionName: string;
  batchId: string;
  batchName: string;
  startsAt: Date | null;
  expiresAt: Date;
  maxRedemptions: number;
}

/** In the order in which they were generated: two codes can share a mask, and only their place tells them apart. */
export const findBatchCodes = (storeId: string, batchId: string): Row<"PromotionCode">[] =>
  getDatabaseClient()
    .many("PromotionCode", { batchId, promotion: { storeId } }, { with: { promotion: true }, orderBy: oldestFirst })
    .map(withinPromotion);

/**
 * An unknown campaign gives an empty list instead of an error, and so does one of another store,
 * because the condition goes through the store of the promotion.
 */
export function listBatchCodes(token: string, batchId: string): PromotionCodeListItem[] {
  const { storeId } = requireAuth(token, "promotions.read");
  const id = z.string().parse(batchId);
  const where = { id, promotion: { storeId } };
  const campaign = getDatabaseClient().one("PromotionCodeBatch", where, { with: { promotion: true } });
  if (!campaign) return [];
  // Worked out once for the campaign and shared by all its codes.
  const state = campaignState(campaign);
  return findBatchCodes(storeId, id).map((code) => mapCodeToListItem(code, state));
}

/**
 * Needs the right to export, not merely to read promotions. The audit row is written after the
 * code was recovered and before it is returned: a failed attempt leaves no row, and a failure to
 * write the row keeps the code from being returned.
 */
export function revealCode(token: string, codeId: string): RevealedPromotionCode {
  const session = requireAuth(token, "reports.export");
  const stored = loadCode(session.storeId, codeId);
  const code = recoverCode(stored);
  auditCode(session, stored, "promotionCodes.revealed");
  const { id, codeMasked, promotion, batch, startsAt, expiresAt, maxRedemptions } = stored;
  return {
    id,
    code,
    codeMasked,
    promotionId: promotion.id,
    promotionName: promotion.name,
    batchId: batch.id,
    batchName: batch.name,
    startsAt,
    expiresAt,
    maxRedemptions,
  };
}

export function disableCode(token: string, codeId: string): PromotionCodeListItem {
  const session = requireAuth(token, "promotions.disable");
  // The new status and its audit row are stored together; if the audit fails, the code keeps its
  // old status.
  return transaction(() => {
    const { id, expiresAt, batch, promotion } = loadCode(session.storeId, codeId);
    const disabled = getDatabaseClient().updateOne("PromotionCode", { id }, { status: "DISABLED" });
    auditCode(session, disabled, "promotionCodes.disabled");
    // The updated row carries the code's own expiry, so the one limited by the promotion is put
    // back. A code valid until 2099 whose promotion ends in 2098 is thus returned with 2098, as in
    // the list.
    return mapCodeToListItem({ ...disabled, expiresAt }, campaignState({ ...batch, promotion }));
  });
}

/**
 * A code of another store fails exactly like one that does not exist. The check for a missing row
 * has to come first, since `withinPromotion` reads the promotion.
 */
function loadCode(storeId: string, codeId: string) {
  const where = { id: idSchema.parse(codeId), promotion: { storeId } };
  const code = getDatabaseClient().one("PromotionCode", where, { with: { promotion: true, batch: true } });
  return withinPromotion(assertFound(code, "Code promo introuvable."));
}

/**
 * Returns a copy for display; the stored expiry stays as it is, so a later change of the
 * promotion's end takes effect on the next read.
 */
const withinPromotion = <Code extends { expiresAt: Date; promotion: Row<"Promotion"> }>(code: Code): Code => ({
  ...code,
  expiresAt: usableUntil(code.expiresAt, code.promotion),
});

/**
 * Tells three failures apart: no encrypted text, a text that cannot be decrypted, and a decrypted
 * code that does not belong to this row.
 */
function recoverCode({ codeEncrypted, codeHash }: Row<"PromotionCode">): string {
  if (!codeEncrypted) {
    throw new AppError(
      "PROMOTION_CODE_NOT_RECOVERABLE",
      "Le code complet n’est pas disponible pour cet ancien code promo.",
    );
  }
  let code: string;
  // Loading the key is inside the `try` as well, so a missing key gives the same error as an
  // unreadable text.
  try {
    code = decryptPromotionCode(codeEncrypted, loadPromotionCodeKey());
  } catch {
    throw new AppError("PROMOTION_CODE_REVEAL_FAILED", "Impossible de récupérer ce code promo.");
  }
  // Decryption can succeed with the text of another code. Comparing the lookup key ensures that
  // the code returned is the one this row stands for.
  if (hashPromotionCode(code) === codeHash) return code;
  throw new AppError("PROMOTION_CODE_REVEAL_FAILED", "Impossible de vérifier ce code promo.");
}

/**
 * Records the mask and the ids, so the plain code does not end up in the audit log.
 */
function auditCode({ storeId, userId }: SessionContext, code: Row<"PromotionCode">, action: string): void {
  const { id, codeMasked, batchId, promotionId } = code;
  const metadata = { codeMasked, batchId, promotionId };
  writeAuditLog({ storeId, userId, action, entityType: "PromotionCode", entityId: id, metadata });
}

/**
 * Fields are picked one by one to keep the lookup key and the encrypted text out of the reply.
 */
const mapCodeToListItem = (code: Row<"PromotionCode">, campaign: OfferState): PromotionCodeListItem => ({
  id: code.id,
  codeMasked: code.codeMasked,
  recoverable: Boolean(code.codeEncrypted),
  status: code.status,
  state: codeState(code, campaign),
  startsAt: code.startsAt,
  expiresAt: code.expiresAt,
  maxRedemptions: code.maxRedemptions,
  redeemedCount: code.redeemedCount,
  assignedCustomerId: code.assignedCustomerId,
});
