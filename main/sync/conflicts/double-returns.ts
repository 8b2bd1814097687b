// Two workstations can take back the same article before either knows of the other. Money has then gone out twice, so a
// person decides whether one of the returns is cancelled. The workstation with the later return asks.
import type { Row } from "../../../schema/tables.ts";
import { hasExcessReturns } from "../../cash/returns/returnable-sale.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { type Conflict, closeAsConverged, conflictReasonOf } from "./version-conflict.ts";

const conflictReason = "RETURNED_TWICE";

export const isDoubleReturn = (conflict: Pick<Conflict, "remotePayloadJson">): boolean =>
  conflictReasonOf(conflict) === conflictReason;

/** Call it after a received return was written. Nobody is asked about it twice. */
export function askAboutDoubleReturn({ id, saleId, createdAt }: Row<"SaleReturn">): void {
  const db = getDatabaseClient();
  const question = { eventType: "RETURN_AGGREGATE_V1", aggregateType: "SaleReturn", aggregateId: id, outboxId: null };
  if (!hasExcessReturns(saleId) || db.count("SyncConflict", question) > 0) return;
  const laterOwnReturns = sql`
    SaleReturn WHERE saleId = ${saleId} AND status <> 'CANCELLED' AND syncStatus <> 'SYNCED'
      AND (createdAt, id) > (${createdAt}, ${id})`;
  if (db.countFrom(laterOwnReturns) === 0) return;
  const remotePayloadJson = JSON.stringify({ conflictReason });
  db.insert("SyncConflict", { ...question, localPayloadJson: "{}", remotePayloadJson, detectedAt: now() });
}

/** The sale that the question is about. */
export const saleOfDoubleReturn = ({ aggregateId }: Conflict): Row<"Sale"> | null =>
  getDatabaseClient().one("Sale", { returns: { id: aggregateId } });

/** Ends the question once one of the returns was cancelled. */
export function settleDoubleReturn(conflict: Conflict): void {
  const { saleId } = getDatabaseClient().get("SaleReturn", { id: conflict.aggregateId });
  if (!hasExcessReturns(saleId)) closeAsConverged(conflict, "RETURN_CANCELLED", {});
}
