// Store settings, suppliers, customers and audit entries: the types whose payloads have a strict form of their own.
import type { z } from "zod";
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
import { fieldsOf, idSuffix, localIdOf, rowExists, synced, writeRow } from "./row-writing.ts";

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

interface Supplier {
  id: string;
  supplierCode: string;
  name: string;
}

const comparable = (name: string) => name.trim().toLowerCase();

const withSuffix = (supplierCode: string, id: string) => `${supplierCode}-${idSuffix(id)}`;

/**
 * The local id and the code under which a received supplier is written. Every workstation counts its suppliers from
 * F001, so an unknown one is the local supplier with its code only if their names agree. Of two different suppliers
 * with one code, the later id gets a suffix, even if it is the local one: every workstation then arrives at the same
 * codes, in whatever order it meets the two.
 */
function placeReceivedSupplier(storeId: string, received: Supplier): Omit<Supplier, "name"> {
  const db = getDatabaseClient();
  const { supplierCode } = received;
  const holder = db.one("Supplier", { storeId, supplierCode });
  const namesake = holder && comparable(holder.name) === comparable(received.name) ? holder : null;
  const knownId = mappedLocalId("Supplier", received.id) ?? db.one("Supplier", { id: received.id })?.id;
  const id = knownId ?? namesake?.id ?? received.id;
  if (!holder || holder.id === id) return { id, supplierCode };
  if (id > holder.id) return { id, supplierCode: withSuffix(supplierCode, id) };
  db.update("Supplier", { id: holder.id }, { supplierCode: withSuffix(supplierCode, holder.id) });
  return { id, supplierCode };
}
