import { dayOf, endOfDay, startOfDay } from "../../../shared/days.ts";
import { enrolledDeviceId } from "../../access/operational-store.ts";
import { type ReferenceOptions, saleReferenceScope, saleReferenceV2 } from "../../catalog/references.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { assertFound } from "../../runtime/errors.ts";

/** The next reference of the register's day. Drawn in the sale's transaction, so a refused sale leaves no gap. */
export function generateSaleReference(storeId: string, registerCode: string, at: Date): string {
  const db = getDatabaseClient();
  const codes = referenceCodes(storeId, registerCode);
  const scope = saleReferenceScope(codes, at);
  const last = db.one("SaleReferenceSequence", scope)?.lastSequence ?? 0;
  // The counter is local, so sales that came from the cloud can be ahead of it. Their numbers are skipped.
  for (let lastSequence = Math.max(last, lastNumberBeforeRestore(at)) + 1; ; lastSequence++) {
    const reference = saleReferenceV2({ ...codes, sequence: lastSequence }, at);
    if (db.count("Sale", { reference }) > 0) continue;
    const unique = ["storeCode", "registerCode", "businessDate"] as const;
    db.upsert("SaleReferenceSequence", unique, { ...scope, lastSequence }, { lastSequence });
    return reference;
  }
}

/** What the references of sales and returns name: the store, the register and, once enrolled, the workstation. */
export function referenceCodes(storeId: string, registerCode: string): ReferenceOptions {
  const store = assertFound(getDatabaseClient().one("Store", { id: storeId }), "Magasin introuvable.");
  return { storeCode: store.code, registerCode, deviceId: enrolledDeviceId(store) };
}

/**
 * After a restore, receipts have been printed that the database doesn't know. No register sells or takes back more often
 * than once a second, so the numbers of that day go on with the second of the restore. It is 0 on other days.
 */
export function lastNumberBeforeRestore(at: Date): number {
  const day = dayOf(at);
  const midnight = startOfDay(day);
  const [restore] = getDatabaseClient().many(
    "BackupRecord",
    { status: "RESTORED", createdAt: is({ gte: midnight, lte: endOfDay(day) }) },
    { orderBy: { createdAt: "desc" }, take: 1 },
  );
  return restore ? Math.floor((restore.createdAt.getTime() - midnight.getTime()) / 1000) : 0;
}
