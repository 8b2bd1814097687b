// Store settings, suppliers, customers and audit entries: the types whose payloads have a strict form of their own.
import type { z } from "zod";
import { isSupportedCurrencyCode } from "../../../shared/settings/currencies.ts";
import { getDatabaseClient } from "../../database/client.ts";
import {
  auditLogEventSchema,
  customerSnapshotSchema,
  mergeSyncedReceiptConfig,
  storeSettingsSnapshotSchema,
  supplierSnapshotSchema,
} from "../contract/snapshots.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";
import { resolveLocalCloudStore } from "../identity/local-store.ts";
import { optionalLink } from "../identity/optional-links.ts";
import { assertSameStore, type ReceivedEvent } from "./received-event.ts";
import { codeBeside, fieldsOf, rowExists, synced, writeRow } from "./row-writing.ts";

function openSnapshot<Payload extends { cloudStoreId: string }>(
  event: ReceivedEvent,
  schema: z.ZodType<Payload>,
  otherStoreMessage: string,
) {
  const payload = schema.parse(JSON.parse(event.payloadJson));
  assertSameStore(event, payload.cloudStoreId, otherStoreMessage);
  return { ...payload, storeId: resolveLocalCloudStore(payload.cloudStoreId).id };
}

export function applyStoreSettingsSnapshot(event: ReceivedEvent): void {
  const { storeId, store, settings } = openSnapshot(
    event,
    storeSettingsSnapshotSchema,
    "L’événement reçu ne correspond pas au magasin cloud configuré.",
  );
  const db = getDatabaseClient();
  // No receipt prints with an unknown currency.
  const currency = isSupportedCurrencyCode(settings.currency)
    ? settings.currency
    : db.get("Store", { id: storeId }).currency;
  db.update("Store", { id: storeId }, { ...store, currency, ...synced });
  const storedReceipt = db.one("CompanySettings", { storeId })?.receiptConfig ?? null;
  const receiptConfig = mergeSyncedReceiptConfig(settings.receiptConfig, storedReceipt);
  const changes = { ...settings, currency, receiptConfig, ...synced };
  db.upsert("CompanySettings", ["storeId"], { storeId, ...changes }, changes);
}

export function applySupplierSnapshot(event: ReceivedEvent): void {
  const { storeId, rows } = openSnapshot(
    event,
    supplierSnapshotSchema,
    "Le snapshot fournisseurs ne correspond pas au magasin configuré.",
  );
  for (const { id, createdAt, ...supplier } of rows) {
    const { localId, code } = placeReceived("Supplier", storeId, { id, ...supplier }, supplier.supplierCode);
    writeRow("Supplier", localId, { storeId, ...supplier, supplierCode: code, ...synced }, { createdAt });
    rememberCloudEntityId("Supplier", id, localId);
  }
}

export function applyCustomerSnapshot(event: ReceivedEvent): void {
  const { storeId, rows } = openSnapshot(
    event,
    customerSnapshotSchema,
    "Le snapshot clients ne correspond pas au magasin configuré.",
  );
  for (const { id, createdAt, ...customer } of rows) {
    const { localId, code } = placeReceived("Customer", storeId, { id, ...customer }, customer.customerCode);
    const choices = fieldsOf("Customer", customer, ["salutation", "customerType"]);
    writeRow("Customer", localId, { storeId, ...customer, ...choices, customerCode: code, ...synced }, { createdAt });
    rememberCloudEntityId("Customer", id, localId);
  }
}

export function applyAuditLogEvent(event: ReceivedEvent): void {
  const { storeId, row } = openSnapshot(
    event,
    auditLogEventSchema,
    "Le log d’audit ne correspond pas au magasin configuré.",
  );
  if (rowExists("AuditLog", row.id)) return;
  const userId = optionalLink("AuditLog", "userId", row.id, row.userId, { storeId });
  getDatabaseClient().insert("AuditLog", { ...row, storeId, userId });
}

/** A record that each workstation gives a code by counting on from its own. */
interface CodedRecord {
  id: string;
  name: string;
  phone: string | null;
}

const codeColumns = { Supplier: "supplierCode", Customer: "customerCode" } as const;

/** Two customers can share a name, but must not share a debt. */
const identityOf = (table: keyof typeof codeColumns, { name, phone }: CodedRecord): string =>
  `${name.trim().toLowerCase()} ${table === "Customer" ? phone?.replaceAll(/\D/g, "") : ""}`;

/**
 * The local id and the code under which a received supplier or customer is written. Every workstation counts its
 * suppliers from F001, and a restored one counts its customers on from the backup, so an unknown record is the local
 * one with its code only if both describe the same one.
 */
function placeReceived(table: keyof typeof codeColumns, storeId: string, received: CodedRecord, code: string) {
  const db = getDatabaseClient().byName;
  const column = codeColumns[table];
  // A customer's code is unique in the whole table.
  const holder = db.one(table, { [column]: code, ...(table === "Supplier" && { storeId }) }) as CodedRecord | null;
  const twin = holder && identityOf(table, holder) === identityOf(table, received) ? holder : null;
  const knownId = mappedLocalId(table, received.id) ?? (rowExists(table, received.id) ? received.id : null);
  const localId = knownId ?? twin?.id ?? received.id;
  return { localId, code: codeBeside(holder, { table, column, localId, code }) };
}
