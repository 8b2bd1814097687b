/*
 * Takes a received event to the applier of its type, either to keep its effects or only to see
 * what they would be. Both ways go through writePayload, which refuses unknown types and runs the
 * applier as cloud data on behalf of the sending device. Keeping the event also counts it as
 * received. Trying it runs the same writes in a transaction that always ends with a throw, so
 * nothing of it stays.
 */
import { transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { applyUsersRbac } from "../access/import.ts";
import { aliasingDevice, type EventType, isSupportedEventType } from "../contract/event-types.ts";
import { withSyncSourceDevice } from "../contract/source-device.ts";
import { applyReferenceAliases } from "../identity/received-aliases.ts";
import { applyBackupChunk } from "../media/backup-reception.ts";
import { applyProductImage, applyStoreLogo } from "../media/image-reception.ts";
import { countReceivedEvent } from "../news.ts";
import { writeCloudData } from "../outgoing/cloud-writes.ts";
import { applyCashSession } from "./cash-sessions.ts";
import { applyCatalog } from "./catalog.ts";
import { applyCustomerLedger } from "./customer-ledger.ts";
import { applyPromotions } from "./promotions.ts";
import { applyPurchase } from "./purchases.ts";
import type { Applier, EventFiles, ReceivedEvent } from "./received-event.ts";
import { applyRegistersDevices } from "./registers.ts";
import { applyReturn } from "./returns.ts";
import { applyLegacySaleCreated, applySaleAggregate } from "./sales.ts";
import {
  applyAuditLogEvent,
  applyCustomerSnapshot,
  applyStoreSettingsSnapshot,
  applySupplierSnapshot,
} from "./snapshots.ts";
import { applyStockMovement } from "./stock-movements.ts";
import { applyTaxes } from "./taxes.ts";

/**
 * Typed as a full Record, so a new EventType does not compile until it has an applier here.
 */
const appliers: Record<EventType, Applier> = {
  STORE_SETTINGS_SNAPSHOT_V1: applyStoreSettingsSnapshot,
  USERS_RBAC_SNAPSHOT_V1: applyUsersRbac,
  REGISTERS_DEVICES_SNAPSHOT_V1: applyRegistersDevices,
  SUPPLIERS_SNAPSHOT_V1: applySupplierSnapshot,
  CUSTOMERS_SNAPSHOT_V1: applyCustomerSnapshot,
  CATALOG_SNAPSHOT_V1: applyCatalog,
  REFERENCE_ALIASES_V1: applyReferenceAliases,
  TAXES_SNAPSHOT_V1: applyTaxes,
  PROMOTIONS_SNAPSHOT_V1: applyPromotions,
  CASH_SESSION_AGGREGATE_V1: applyCashSession,
  SALE_AGGREGATE_V1: applySaleAggregate,
  SALE_CREATED: applyLegacySaleCreated,
  RETURN_AGGREGATE_V1: applyReturn,
  PURCHASE_AGGREGATE_V1: applyPurchase,
  STOCK_MOVEMENT_APPENDED_V1: applyStockMovement,
  CUSTOMER_LEDGER_ENTRY_V1: applyCustomerLedger,
  PRODUCT_IMAGE_ASSET_V1: applyProductImage,
  STORE_LOGO_ASSET_V1: applyStoreLogo,
  CLOUD_BACKUP_CHUNK_V1: applyBackupChunk,
  AUDIT_LOG_APPENDED_V1: applyAuditLogEvent,
};

/** Writes a received event into the shop's tables, whole or not at all. What it writes is not sent back. */
export function applyInboxPayload(event: ReceivedEvent, files: EventFiles = []): void {
  // If the applier throws, the error passes through and the event is not counted.
  writePayload(event, files);
  countReceivedEvent();
}

/**
 * Carries the result out through the throw that undoes the transaction. A class of its own lets
 * the catch tell it from a real failure.
 */
class TakenBack<Result> extends Error {
  readonly result: Result;
  constructor(result: Result) {
    super("The event was only tried");
    this.result = result;
  }
}

/** What `read` finds once the event is applied. The event is then taken back. */
export function readAsIfApplied<Result>(event: ReceivedEvent, read: () => Result): Result {
  try {
    return transaction(() => {
      // Calls writePayload and not applyInboxPayload, so a trial is not counted as a received
      // event. It has no files to give to the applier.
      writePayload(event, []);
      // `read` runs before the throw, while the event's writes are still visible. It has to finish
      // its reading there: anything it left for later would find the tables as they were before.
      throw new TakenBack(read());
    });
  } catch (error) {
    // Any other error comes from the applier or from `read` and goes on to the caller.
    if (error instanceof TakenBack) return error.result;
    throw error;
  }
}

function writePayload(event: ReceivedEvent, files: EventFiles): void {
  const type = event.changeType;
  // Also narrows the type, so the lookup in `appliers` below cannot miss.
  if (!isSupportedEventType(type)) {
    throw new AppError("SYNC_EVENT_UNSUPPORTED", `Événement de synchronisation non supporté: ${type}.`);
  }
  const apply = appliers[type];
  const senderId = aliasingDevice(type, event.sourceDeviceId);
  // The applier runs inside both wrappers, so whatever it calls works under the sender's identity
  // and as cloud data. Calling an applier directly would skip both.
  writeCloudData(() => withSyncSourceDevice(senderId, () => apply(event, files)), event);
}
