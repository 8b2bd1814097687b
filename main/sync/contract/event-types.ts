// Every type of event that travels between a workstation and the cloud. In the cloud's own words, which many names here
// keep, "RBAC" is the access of users and roles, and "bootstrap" the snapshot with which a workstation joins.

import { legacyCloudCapability } from "../../../shared/cloud/capabilities.ts";
import { type ModuleKey, parseStoredModules } from "../../../shared/cloud/modules.ts";

type WriteScope = "configuration" | "users" | "master-data" | "operations";

const kind =
  (isAppendOnly: boolean) =>
  <const Module extends string | null, const AggregateType extends string>(
    flag: ModuleKey | null,
    module: Module,
    aggregateType: AggregateType,
    writeScope: WriteScope,
  ) => ({ flag, module, aggregateType, writeScope, isAppendOnly });

/** The current state of an aggregate. It names the version that it was built on, and a newer state replaces it. */
const state = kind(false);
/** Something that happened. It has no base version and is never replaced. */
const fact = kind(true);

/**
 * Per type: the flag that lets it be sent and applied (null: always), the `module` of its envelope (null: it has no
 * envelope), its aggregate, and what a device must be allowed to write. A store is published in this order, so that
 * records come before those that refer to them.
 */
export const eventTypes = {
  STORE_SETTINGS_SNAPSHOT_V1: state("syncStoreSettings", "STORE_SETTINGS", "StoreSettings", "configuration"),
  USERS_RBAC_SNAPSHOT_V1: state("receiveUsersRolesPermissions", "USERS_RBAC", "UserRoleCollection", "users"),
  REGISTERS_DEVICES_SNAPSHOT_V1: state(
    "syncRegistersDevices",
    "REGISTERS_DEVICES",
    "RegisterDeviceCollection",
    "configuration",
  ),
  SUPPLIERS_SNAPSHOT_V1: state("syncSuppliers", "SUPPLIERS", "SupplierCollection", "master-data"),
  CUSTOMERS_SNAPSHOT_V1: state("syncCustomers", "CUSTOMERS", "CustomerCollection", "master-data"),
  CATALOG_SNAPSHOT_V1: state("receiveProductsCatalog", "CATALOG", "CatalogCollection", "master-data"),
  REFERENCE_ALIASES_V1: fact(null, "REFERENCE_ALIASES", "ReferenceAliasCollection", "operations"),
  TAXES_SNAPSHOT_V1: state("syncTaxes", "TAXES", "TaxCollection", "master-data"),
  PROMOTIONS_SNAPSHOT_V1: state("syncPromotionsCodes", "PROMOTIONS", "PromotionCollection", "master-data"),
  CASH_SESSION_AGGREGATE_V1: state("sendCashSessions", "CASH_SESSION", "CashSession", "operations"),
  SALE_AGGREGATE_V1: state("sendSalesPayments", "SALE", "Sale", "operations"),
  SALE_CREATED: fact("sendSalesPayments", null, "Sale", "operations"),
  RETURN_AGGREGATE_V1: state("syncReturnsRefunds", "RETURN", "SaleReturn", "operations"),
  PURCHASE_AGGREGATE_V1: state("syncPurchasesReceipts", "PURCHASE", "PurchaseOrder", "operations"),
  STOCK_MOVEMENT_APPENDED_V1: fact("sendStockMovements", "STOCK_MOVEMENT", "StockMovement", "operations"),
  CUSTOMER_LEDGER_ENTRY_V1: fact("syncCustomerCreditLoyalty", "CUSTOMER_LEDGER", "CustomerLedgerEntry", "operations"),
  PRODUCT_IMAGE_ASSET_V1: state("syncProductImages", "PRODUCT_IMAGE", "ProductImage", "master-data"),
  STORE_LOGO_ASSET_V1: state("syncStoreLogo", "STORE_LOGO", "StoreLogo", "configuration"),
  AUDIT_LOG_APPENDED_V1: fact("sendAuditLogs", "AUDIT_LOG", "AuditLog", "configuration"),
  CLOUD_BACKUP_CHUNK_V1: state("cloudBackup", "CLOUD_BACKUP", "CloudBackupChunk", "configuration"),
};

export type EventType = keyof typeof eventTypes;
/** The types whose payload is an envelope. */
export type EnvelopedEventType = Exclude<EventType, "SALE_CREATED">;

export const bootstrapEventTypeOrder = Object.keys(eventTypes) as readonly EventType[];
export const appendOnlySyncEventTypes = bootstrapEventTypeOrder.filter((type) => eventTypes[type].isAppendOnly);

// The functions below take any text: a newer workstation may send a type that this one does not know.

export const isSupportedEventType = (type: string): type is EventType => Object.hasOwn(eventTypes, type);

export const requiresAggregateConcurrency = (type: string): boolean =>
  !isSupportedEventType(type) || !eventTypes[type].isAppendOnly;

/** The device whose aliases an event of this type uses: only operations name records by ids that aliases explain. */
export const aliasingDevice = (type: string, deviceId: string | null | undefined): string | null =>
  isSupportedEventType(type) && eventTypes[type].writeScope === "operations" ? (deviceId ?? null) : null;

/** The capability without which the cloud refuses a push of this type. */
export const writeCapabilityForEvent = (type: string) =>
  `sync:write:${isSupportedEventType(type) ? eventTypes[type].writeScope : "operations"}` as const;

/** Each of these allows a push of this type. */
export function capabilitiesCovering(type: string): string[] {
  const capability = writeCapabilityForEvent(type);
  const isAdministration = capability === "sync:write:users" || capability === "sync:write:configuration";
  return isAdministration ? [capability, legacyCloudCapability] : [capability];
}

export const mayPush = (type: string, capabilities: readonly string[]): boolean =>
  ["*", ...capabilitiesCovering(type)].some((capability) => capabilities.includes(capability));

/** An unknown type comes last. */
export const bootstrapEventPriority = (type: string): number =>
  isSupportedEventType(type) ? bootstrapEventTypeOrder.indexOf(type) : 999;

/** The types that a workstation with these stored flags applies, in bootstrap order. */
export function enabledIncomingEventTypes(modulesJson: string | null): EventType[] {
  const modules = parseStoredModules(modulesJson);
  return bootstrapEventTypeOrder.filter((type) => {
    const { flag } = eventTypes[type];
    return flag === null || modules[flag];
  });
}
