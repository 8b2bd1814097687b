/*
 * Applies a snapshot of registers and devices to the local store. A row is matched by its
 * remembered id, else by its code within the store, else it takes the received id; then it is
 * upserted and its mapping remembered. A register that was matched to another id can first be
 * renamed to the received one, but only during enrolment.
 */
import { getDatabaseClient } from "../../database/client.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { optionalLinks } from "../identity/optional-links.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, rowsTagged } from "./received-event.ts";
import { fieldsOf, localIdOf, rowExists, synced, writeRecord } from "./row-writing.ts";

export function applyRegistersDevices(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "REGISTERS_DEVICES_SNAPSHOT_V1");
  for (const row of rowsTagged("REGISTER", rows)) applyRegister(row, storeId);
  for (const row of rowsTagged("DEVICE", rows)) applyDevice(row, storeId);
}

function applyRegister(row: ReceivedRow, storeId: string): void {
  let id = localIdOf("Register", row, { storeId, code: row.code });
  // The rename comes before the write, and id follows it: an upsert under the old id would find no
  // row and try to insert a second register with the same code.
  if (id !== row.id && canTakeReceivedId(id, row.id)) {
    getDatabaseClient().update("Register", { id }, { id: row.id });
    id = row.id;
  }
  const fields = fieldsOf("Register", row, ["code", "name", "active", "deletedAt"]);
  writeRecord("Register", row, id, { ...fields, ...synced }, { storeId });
}

/**
 * A workstation that is being enrolled gives up the id of its first-run register. Its sales then name the register as
 * the snapshot does, and a workstation that is enrolled later can place them.
 */
function canTakeReceivedId(registerId: string, receivedId: string): boolean {
  const db = getDatabaseClient();
  // A received id that is taken, or a mapping, session or sale that names the old id, rules the
  // rename out. The register then keeps its id, and the mapping that writeRecord stores links the
  // two.
  return (
    ensureLocalSettings().bootstrapState === "APPLYING" &&
    !rowExists("Register", receivedId) &&
    !db.one("CloudEntityMap", { entityType: "Register", localId: registerId }) &&
    !db.one("CashSession", { registerId }) &&
    !db.one("Sale", { registerId })
  );
}

function applyDevice(row: ReceivedRow, storeId: string): void {
  const id = localIdOf("StoreDevice", row, { storeId, code: row.code });
  const fields = fieldsOf("StoreDevice", row, [
    "name",
    "code",
    "type",
    "status",
    "cloudExternalId",
    "lastSeenAt",
    "lastSyncAt",
    "notes",
    "deletedAt",
  ]);
  const links = optionalLinks("StoreDevice", id, row, { storeId });
  writeRecord("StoreDevice", row, id, { ...fields, ...links, ...synced }, { storeId });
}
