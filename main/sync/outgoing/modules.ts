// Every module that sends, in the order in which events are queued and pushed: records before those that refer to them.
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { accessCollection } from "../access/collection.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import { keptEventTypes } from "../kept-changes.ts";
import { backupModule } from "../media/backup-publication.ts";
import { productImageModule, storeLogoModule } from "../media/image-publication.ts";
import { aggregateModule } from "./aggregates.ts";
import { collectionModule } from "./collections.ts";
import { catalogKinds, promotionKinds, registerKinds, taxKinds } from "./kinds/master-data.ts";
import {
  cashSessionKind,
  ledgerKinds,
  purchaseKind,
  returnKind,
  saleKind,
  stockMovementKind,
} from "./kinds/operations.ts";
import {
  auditEntryEvent,
  auditEntryKind,
  customerKind,
  storeSettingsEvent,
  storeSettingsKind,
  supplierKind,
} from "./kinds/snapshots.ts";
import type { OutgoingModule } from "./module.ts";

/**
 * Shared by the supplier and customer collections, so a change here alters both. The other
 * collections pass no such options.
 */
const snapshotKeys = { serialize: canonicalJson, chunkLabel: "chunk:" };

/**
 * Both functions below filter this list and keep its order, so a new module's position matters:
 * registers stand before cash sessions, and sales before returns. `withdrawKeptChanges` searches
 * the whole list by event type, also for types that are not enabled, and takes the first match, so
 * each type may stand here only once.
 */
export const outgoingModules: readonly OutgoingModule[] = [
  aggregateModule("STORE_SETTINGS_SNAPSHOT_V1", [storeSettingsKind], storeSettingsEvent),
  collectionModule("SUPPLIERS_SNAPSHOT_V1", [supplierKind], snapshotKeys),
  collectionModule("CUSTOMERS_SNAPSHOT_V1", [customerKind], snapshotKeys),
  aggregateModule("AUDIT_LOG_APPENDED_V1", [auditEntryKind], auditEntryEvent),
  accessCollection,
  collectionModule("REGISTERS_DEVICES_SNAPSHOT_V1", registerKinds),
  collectionModule("CATALOG_SNAPSHOT_V1", catalogKinds),
  collectionModule("TAXES_SNAPSHOT_V1", taxKinds),
  collectionModule("PROMOTIONS_SNAPSHOT_V1", promotionKinds),
  aggregateModule("CASH_SESSION_AGGREGATE_V1", [cashSessionKind]),
  aggregateModule("SALE_AGGREGATE_V1", [saleKind]),
  aggregateModule("RETURN_AGGREGATE_V1", [returnKind]),
  aggregateModule("PURCHASE_AGGREGATE_V1", [purchaseKind]),
  aggregateModule("STOCK_MOVEMENT_APPENDED_V1", [stockMovementKind]),
  aggregateModule("CUSTOMER_LEDGER_ENTRY_V1", ledgerKinds),
  productImageModule,
  storeLogoModule,
  backupModule,
];

/** The modules whose events this workstation applies. It sends the same ones, except those that it keeps. */
export function enabledModules({ modulesJson }: CloudSettings): OutgoingModule[] {
  // The list of incoming types decides here too: a module whose type is not in it is dropped,
  // whatever changes it has waiting.
  const enabledTypes = enabledIncomingEventTypes(modulesJson);
  return outgoingModules.filter(({ eventType }) => enabledTypes.includes(eventType));
}

/**
 * Narrows the enabled modules further. If CATALOG_SNAPSHOT_V1 is enabled but kept,
 * `enabledModules` still returns its module and this function does not. Withdrawal from the queue
 * asks the same `keptEventTypes`.
 */
export function sendingModules(settings: CloudSettings): OutgoingModule[] {
  // Typed as plain strings so that `includes` accepts any module's event type, even where the
  // list's own type is narrower.
  const kept: readonly string[] = keptEventTypes();
  return enabledModules(settings).filter(({ eventType }) => !kept.includes(eventType));
}
