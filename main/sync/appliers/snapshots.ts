// Store settings, suppliers, customers and audit entries: the types whose payloads have a strict form of their own.
import type { z } from "zod";
import { getDatabaseClient } from "../../database/client.ts";
import { mergeSyncedReceiptConfig } from "../contract/receipt-config.ts";
import {
  auditLogEventSchema,
  customerSnapshotSchema,
  storeSettingsSnapshotSchema,
  supplierSnapshotSchema,
} from "../contract/snapshots.ts";
import { rememberCloudEntityId } from "../identity/entity-map.ts";
import { resolveLocalCloudStore } from "../identity/local-store.ts";
import { optionalLink } from "../identity/optional-links.ts";
import { assertSameStore, type ReceivedEvent } from "./received-event.ts";
import { fieldsOf, localIdOf, rowExists, synced, writeRow } from "./row-writing.ts";
import { placeReceivedSupplier } from "./supplier-codes.ts";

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
  db.update("Store", { id: storeId }, { ...store, currency: settings.currency, ...synced });
  const storedReceipt = db.one("CompanySettings", { storeId })?.receiptConfig ?? null;
  const receiptConfig = mergeSyncedReceiptConfig(settings.receiptConfig, storedReceipt);
  const changes = { ...settings, receiptConfig, ...synced };
  db.upsert("CompanySettings", ["storeId"], { storeId, ...changes }, changes);
}

export function applySupplierSnapshot(event: ReceivedEvent): void {
  const { storeId, rows } = openSnapshot(
    event,
    supplierSnapshotSchema,
    "Le snapshot fournisseurs ne correspond pas au magasin configuré.",
  );
  for (const { id, createdAt, ...supplier } of rows) {
    const { id: localId, supplierCode } = placeReceivedSupplier(storeId, { id, ...supplier });
    writeRow("Supplier", localId, { storeId, ...supplier, supplierCode, ...synced }, { createdAt });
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
    const localId = localIdOf("Customer", { id }, { customerCode: customer.customerCode });
    const choices = fieldsOf("Customer", customer, ["salutation", "customerType"]);
    writeRow("Customer", localId, { storeId, ...customer, ...choices, ...synced }, { createdAt });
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
