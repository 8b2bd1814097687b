// Store settings, suppliers, customers and audit entries send exactly the members that their readers accept.
import { getDatabaseClient } from "../../../database/client.ts";
import { assertFound } from "../../../runtime/errors.ts";
import { stablePayloadHash } from "../../contract/digests.ts";
import { payloadHead } from "../../contract/envelope.ts";
import { eventTypes } from "../../contract/event-types.ts";
import {
  auditLogEventSchema,
  customerSnapshotSchema,
  receiptConfigForSync,
  storeSettingsSnapshotSchema,
  supplierSnapshotSchema,
} from "../../contract/snapshots.ts";
import type { EventBuilder } from "../aggregates.ts";
import type { RecordKind } from "../record-kind.ts";
import { picked, tableKind } from "./table-kind.ts";

/**
 * The member lists come from the schemas, so a member added to a schema is picked here without
 * another edit.
 */
const storeMembers = Object.keys(storeSettingsSnapshotSchema.shape.store.shape);
const settingsMembers = Object.keys(storeSettingsSnapshotSchema.shape.settings.shape);
const supplierMembers = Object.keys(supplierSnapshotSchema.shape.rows.element.shape);
const customerMembers = Object.keys(customerSnapshotSchema.shape.rows.element.shape);
const auditMembers = Object.keys(auditLogEventSchema.shape.row.shape);

export const supplierKind = tableKind("Supplier", { shape: (row) => picked(row, supplierMembers) });
export const customerKind = tableKind("Customer", { shape: (row) => picked(row, customerMembers) });

/** Synchronisation's own entries stay here: sending them would never end. */
export const auditEntryKind = tableKind("AuditLog", {
  // A null shape keeps the entry out; an action such as "cloud_api.push" is matched by its prefix.
  shape: (row) => (String(row.action).startsWith("cloud_api.") ? null : picked(row, auditMembers)),
});

/**
 * One record is put together from two tables, so both are marked, each with the column that holds
 * the store's id.
 */
export const storeSettingsKind: RecordKind = {
  name: "StoreSettings",
  table: "Store",
  markings: [
    { table: "Store", id: "ROW.id" },
    { table: "CompanySettings", id: "ROW.storeId" },
  ],
  read(ids, storeId) {
    // The store's own id is the only one that yields a record; a page without it gives an empty
    // list.
    if (!ids.includes(storeId)) return [];
    // Missing settings throw instead of giving an empty list, which would look like a store with
    // nothing to send.
    const { store, ...stored } = assertFound(
      getDatabaseClient().one("CompanySettings", { storeId }, { with: { store: true } }),
      "Paramètres magasin introuvables pour la synchronisation.",
    );
    // The currency is held by the store but sent among the settings, so it must be added before
    // the members are picked.
    const settings = { ...stored, currency: store.currency, receiptConfig: receiptConfigForSync(stored.receiptConfig) };
    return [{ id: storeId, row: { store: picked(store, storeMembers), settings: picked(settings, settingsMembers) } }];
  },
};

export const storeSettingsEvent: EventBuilder = (eventType, cloudStoreId, { row }) => {
  // The row's store and settings become top-level members of the payload, beside those of the
  // head.
  const payload = { ...payloadHead(eventType, cloudStoreId), ...row };
  // The keys follow the content: an equal payload gives equal keys, and a changed setting gives
  // new ones.
  const digest = stablePayloadHash(payload);
  return {
    eventType,
    aggregateType: eventTypes[eventType].aggregateType,
    aggregateId: cloudStoreId,
    operationId: `store-settings:${digest}`,
    idempotencyKey: `store-settings:${cloudStoreId}:${digest}`,
    payload,
  };
};

/**
 * The keys rest on the entry's id without a digest, so building an entry again gives the same keys
 * even if its row differs. Unlike the settings, the row stays nested under its own member.
 */
export const auditEntryEvent: EventBuilder = (eventType, cloudStoreId, { id, row }) => ({
  eventType,
  aggregateType: eventTypes[eventType].aggregateType,
  aggregateId: id,
  operationId: `audit:${id}`,
  idempotencyKey: `audit:${cloudStoreId}:${id}`,
  actorUserId: row.userId as string | null,
  payload: { ...payloadHead(eventType, cloudStoreId), row },
});
