import { dayOf, startOfDay } from "../../../shared/days.ts";
import { enrolledDeviceId } from "../../access/operational-store.ts";
import { type ReferenceOptions, saleReferenceScope, saleReferenceV2 } from "../../catalog/references.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { increment } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { assertFound } from "../../runtime/errors.ts";

/** The next reference of the register's day. Drawn in the sale's transaction, so a refused sale leaves no gap. */
export function generateSaleReference(storeId: string, registerCode: string, at: Date): string {
  const db = getDatabaseClient();
  const codes = referenceCodes(storeId, registerCode);
  // The counter is local, so sales that came from the cloud can be ahead of it. Their numbers are skipped.
  while (true) {
    const { lastSequence } = db.upsert(
      "SaleReferenceSequence",
      ["storeCode", "registerCode", "businessDate"],
      { ...saleReferenceScope(codes, at), lastSequence: 1 },
      { lastSequence: increment(1) },
    );
    const reference = saleReferenceV2({ ...codes, sequence: lastSequence }, at);
    if (db.count("Sale", { reference }) === 0) return reference;
  }
}

/** What the references of sales and returns name: the store, the register and, once enrolled, the workstation. */
export function referenceCodes(storeId: string, registerCode: string): ReferenceOptions {
  const store = assertFound(getDatabaseClient().one("Store", { id: storeId }), "Magasin introuvable.");
  return { storeCode: store.code, registerCode, deviceId: enrolledDeviceId(store) };
}

/**
 * After a restore, receipts have been printed that the database doesn't know. No register has sold more often today than
 * once a second, so its next number is that of the present second.
 */
export function skipNumbersOfToday(): void {
  const db = getDatabaseClient();
  const at = now();
  const lastSequence = Math.floor((at.getTime() - startOfDay(dayOf(at)).getTime()) / 1000);
  for (const { storeId, code } of db.many("Register")) {
    const scope = saleReferenceScope(referenceCodes(storeId, code), at);
    db.upsert(
      "SaleReferenceSequence",
      ["storeCode", "registerCode", "businessDate"],
      { ...scope, lastSequence },
      { lastSequence },
    );
  }
}
