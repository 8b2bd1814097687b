// Settles a submission whose outcome is unknown by looking for its sale. It never creates a sale.
import type { Row } from "../../../schema/tables.ts";
import type { SaleDetail } from "../../../shared/sales/sale-detail.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { newCorrelationId } from "../../runtime/correlation.ts";
import { AppError } from "../../runtime/errors.ts";
import { loadSaleRequestHash } from "../checkout/sale-audit.ts";
import { logRecovery, refusalCode } from "./log.ts";
import type { CartRecoveryRecord } from "./record.ts";
import { defaultStore } from "./record-store.ts";

export const payloadMismatch = (message: string): AppError => new AppError("RECOVERY_PAYLOAD_MISMATCH", message);

/** Completes a SUBMITTING record whose sale is committed. Any other record comes back as it is. */
export async function reconcileRecord(record: CartRecoveryRecord): Promise<CartRecoveryRecord> {
  if (record.state !== "SUBMITTING") return record;
  const correlationId = newCorrelationId();
  logRecovery("reconciled", "A submitting cart recovery is being reconciled.", { record, correlationId });
  try {
    const completed = await completeIfSold(record);
    if (completed) {
      logRecovery("sale_found", "The persisted submission already has a committed sale.", {
        record: completed,
        correlationId,
      });
    } else logRecovery("sale_not_found", "No sale was found for the persisted submission.", { record, correlationId });
    return completed ?? record;
  } catch (error) {
    if (refusalCode(error) === "RECOVERY_PAYLOAD_MISMATCH") throw error;
    const code = "RECOVERY_RECONCILIATION_FAILED";
    logRecovery("reconciliation_failed", "Cart recovery reconciliation failed.", {
      record,
      correlationId,
      error,
      code,
    });
    throw new AppError(code, `Impossible de confirmer cette vente. Référence support : ${correlationId}`);
  }
}

/** The completed record, or null when the submission has no sale. */
export async function completeIfSold(record: CartRecoveryRecord): Promise<CartRecoveryRecord | null> {
  const sale = findSaleForRecord(record);
  if (!sale) return null;
  await verifyFoundSale(record, sale);
  return markCompleted(record, { ...sale, createdAt: sale.createdAt.toISOString() });
}

export const findSaleForRecord = ({ storeId, clientRequestId }: CartRecoveryRecord): Row<"Sale"> | null =>
  clientRequestId ? getDatabaseClient().one("Sale", { storeId, clientRequestId }) : null;

/** A sale that has the record's key but is not its sale is left alone. The record goes into quarantine. */
export async function verifyFoundSale(record: CartRecoveryRecord, sale: Row<"Sale">): Promise<void> {
  const error = findMismatch(record, sale);
  if (!error) return;
  const correlationId = newCorrelationId();
  // If the move fails, the next reconciliation finds the same mismatch and tries again.
  await defaultStore.archive(record.draftId, record.revision, "RECOVERY_PAYLOAD_MISMATCH").catch(() => {});
  logRecovery("payload_mismatch", "A recovered sale payload did not match its persisted fingerprint.", {
    record,
    correlationId,
    error,
    code: error.code,
  });
  throw payloadMismatch(`La reprise de cette vente est bloquée. Référence support : ${correlationId}`);
}

function findMismatch(record: CartRecoveryRecord, sale: Row<"Sale">): AppError | null {
  const context = ["storeId", "registerId", "cashSessionId", "userId"] as const;
  if (!record.requestHash || context.some((member) => sale[member] !== record[member])) {
    return payloadMismatch("La vente trouvée ne correspond pas au contexte du panier sauvegardé.");
  }
  if (loadSaleRequestHash(sale) === record.requestHash) return null;
  return payloadMismatch("La vente trouvée ne correspond pas à la requête sauvegardée.");
}

export function markCompleted(
  { draftId, revision }: CartRecoveryRecord,
  sale: Pick<SaleDetail, "id" | "reference" | "totalCents" | "createdAt">,
): Promise<CartRecoveryRecord> {
  return defaultStore.update(draftId, revision, () => ({
    state: "COMPLETED",
    saleId: sale.id,
    saleReference: sale.reference,
    saleTotalCents: sale.totalCents,
    saleCreatedAt: sale.createdAt,
  }));
}

/** A cash day cannot close while one of its submissions, of whichever user, may still become a sale. */
export async function assertNoAmbiguousRecoveryForCashSession(storeId: string, cashSessionId: string): Promise<void> {
  for (const record of (await defaultStore.readAll()).records) {
    if (record.storeId !== storeId || record.cashSessionId !== cashSessionId) continue;
    if ((await reconcileRecord(record)).state !== "SUBMITTING") continue;
    throw new AppError(
      "RECOVERY_SUBMISSION_PENDING",
      "Une vente en cours doit être confirmée avant de fermer la caisse.",
    );
  }
}
