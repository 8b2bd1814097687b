// Campaigns of promotion codes: reading, pausing, archiving and exporting them. Nothing makes one active again.
// Tables and channels call a campaign a "batch".

import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { now } from "../../runtime/clock.ts";
import { assertFound } from "../../runtime/errors.ts";
import { idSchema } from "../../runtime/schemas.ts";
import { findBatchCodes } from "./campaign-codes.ts";
import { buildCsv, type PromotionCodeCsv } from "./campaign-csv.ts";
import type * as figures from "./campaign-figures.ts";
import { mapBatchToDto, type PromotionCodeBatchDto, type StoredBatch } from "./campaign-figures.ts";

/**
 * The campaign list goes through this reader, while the functions for a single campaign call
 * mapBatchToDto from the same module directly.
 */
const reader = readInWorker<typeof figures>(new URL("./campaign-figures.ts", import.meta.url));

const entityType = "PromotionCodeBatch";

export const listBatches = async (token: string): Promise<figures.PromotionCodeBatchList> =>
  reader.readBatchList(requireAuth(token, "promotions.read").storeId);

export const getBatch = (token: string, batchId: string): PromotionCodeBatchDto =>
  readBatch(requireAuth(token, "promotions.read").storeId, batchId);

/**
 * Takes a store id and checks no permission itself, so a caller must have settled the session
 * first, as getBatch does.
 */
export const readBatch = (storeId: string, batchId: string): PromotionCodeBatchDto =>
  mapBatchToDto(loadBatch(storeId, batchId));

export const pauseBatch = (token: string, batchId: string): PromotionCodeBatchDto =>
  changeBatch(requireAuth(token, "promotions.update"), batchId, { status: "PAUSED" }, "promotionCodes.batchPaused");

/**
 * Archiving asks for promotions.disable, where pausing asks for promotions.update, and it also
 * records the moment in archivedAt.
 */
export function archiveBatch(token: string, batchId: string): PromotionCodeBatchDto {
  const session = requireAuth(token, "promotions.disable");
  return changeBatch(session, batchId, { status: "ARCHIVED", archivedAt: now() }, "promotionCodes.batchArchived");
}

/** With masks only: the plain codes were handed out once, when they were generated. */
export function exportBatchCsv(token: string, batchId: string): PromotionCodeCsv {
  const { storeId, userId } = requireAuth(token, "reports.export");
  const { id, name, promotion } = loadBatch(storeId, batchId);
  // These three fields are picked by name, so nothing else that findBatchCodes returns can reach
  // the CSV.
  const codes = findBatchCodes(storeId, id).map(({ codeMasked, expiresAt, maxRedemptions }) => ({
    codeMasked,
    expiresAt: expiresAt.toISOString(),
    maxRedemptions,
  }));
  const csv = buildCsv(promotion.name, name, codes);
  const metadata = { includesPlainCodes: false, promotionId: promotion.id };
  // Written after the CSV is built, so an export that throws before this point leaves no audit
  // entry.
  writeAuditLog({ storeId, userId, action: "promotionCodes.exported", entityType, entityId: id, metadata });
  return { ...csv, includesPlainCodes: false };
}

function loadBatch(storeId: string, batchId: string): StoredBatch {
  // A campaign belongs to a store through its promotion, so the store is matched there. Another
  // store's campaign gives the same "introuvable" error as an unknown id.
  const where = { id: idSchema.parse(batchId), promotion: { storeId } };
  const batch = getDatabaseClient().one("PromotionCodeBatch", where, { with: { promotion: true } });
  return assertFound(batch, "Campagne promo introuvable.");
}

/**
 * The common path of pausing and archiving. The caller checks the permission and passes the
 * columns to change with the audit action that names the change.
 */
function changeBatch(
  { storeId, userId }: SessionContext,
  batchId: string,
  changes: Partial<Row<"PromotionCodeBatch">>,
  action: string,
): PromotionCodeBatchDto {
  // The lookup, the update and the audit entry share one transaction, so that a failing audit
  // write does not leave a changed campaign without its trace.
  return transaction(() => {
    const { id, promotion } = loadBatch(storeId, batchId);
    // The user id is spread in last, so it wins over any updatedByUserId in the changes.
    const batch = getDatabaseClient().updateOne("PromotionCodeBatch", { id }, { ...changes, updatedByUserId: userId });
    writeAuditLog({ storeId, userId, action, entityType, entityId: id, metadata: { promotionId: promotion.id } });
    // The DTO needs the promotion too. The one loaded above still holds, since this update touches
    // the campaign's row alone.
    return mapBatchToDto({ ...batch, promotion });
  });
}
