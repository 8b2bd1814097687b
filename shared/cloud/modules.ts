// The kinds of data that a workstation exchanges with the cloud. A flag works in both directions, whatever its name.
import { type JsonObject, readJson, recordOrEmpty } from "../untrusted.ts";

/** In the order in which they are stored. */
export const moduleKeys = [
  "syncStoreSettings",
  "syncRegistersDevices",
  "sendSalesPayments",
  "syncReturnsRefunds",
  "sendCashSessions",
  "sendStockMovements",
  "sendAuditLogs",
  "receiveProductsCatalog",
  "syncCustomers",
  "syncCustomerCreditLoyalty",
  "syncSuppliers",
  "syncPurchasesReceipts",
  "syncTaxes",
  "syncPromotionsCodes",
  "receiveCustomersSuppliers",
  "receivePromotionsTaxes",
  "receiveUsersRolesPermissions",
  "syncProductImages",
  "syncStoreLogo",
  "cloudBackup",
] as const;

export type ModuleKey = (typeof moduleKeys)[number];
export type ModuleFlags = Record<ModuleKey, boolean>;

/** Older versions stored one flag for two modules. It stands in for a newer flag that is absent. */
const legacyFlagOf: Partial<Record<ModuleKey, ModuleKey>> = {
  syncCustomers: "receiveCustomersSuppliers",
  syncSuppliers: "receiveCustomersSuppliers",
  syncTaxes: "receivePromotionsTaxes",
  syncPromotionsCodes: "receivePromotionsTaxes",
};

/** The modules whose records a module refers to. Each list is complete, so one pass over them is enough. */
const requiredModules: Partial<Record<ModuleKey, readonly ModuleKey[]>> = {
  syncRegistersDevices: ["receiveUsersRolesPermissions"],
  syncTaxes: ["receiveProductsCatalog"],
  syncPromotionsCodes: ["receiveProductsCatalog", "syncCustomers"],
  sendSalesPayments: [
    "syncRegistersDevices",
    "receiveUsersRolesPermissions",
    "receiveProductsCatalog",
    "syncCustomers",
  ],
  sendCashSessions: ["syncRegistersDevices", "receiveUsersRolesPermissions"],
  syncReturnsRefunds: [
    "sendSalesPayments",
    "sendCashSessions",
    "syncRegistersDevices",
    "receiveUsersRolesPermissions",
    "receiveProductsCatalog",
    "syncCustomers",
  ],
  sendStockMovements: ["receiveProductsCatalog", "receiveUsersRolesPermissions"],
  syncCustomerCreditLoyalty: ["syncCustomers", "receiveUsersRolesPermissions"],
  syncPurchasesReceipts: ["syncSuppliers", "receiveProductsCatalog"],
  syncProductImages: ["receiveProductsCatalog"],
};

/** All flags in their order, with those switched on that an enabled module requires. */
export function normalizeModules(given: JsonObject = {}): ModuleFlags {
  const isOn = (key: ModuleKey) => Boolean(given[key] === undefined ? given[legacyFlagOf[key] ?? key] : given[key]);
  const required = moduleKeys.filter(isOn).flatMap((key) => requiredModules[key] ?? []);
  return Object.fromEntries(moduleKeys.map((key) => [key, isOn(key) || required.includes(key)])) as ModuleFlags;
}

/** A damaged text reads as all flags off. */
export const parseStoredModules = (modulesJson: string | null): ModuleFlags =>
  normalizeModules(recordOrEmpty(readJson(modulesJson)));

/** The flags for publishing or joining a store: all that a workstation needs, and of the rest what was on before. */
export function storeBootstrapModules(given: ModuleFlags): ModuleFlags {
  const { sendAuditLogs, cloudBackup, receiveCustomersSuppliers, receivePromotionsTaxes } = given;
  return normalizeModules({
    ...Object.fromEntries(moduleKeys.map((key) => [key, true])),
    ...{ sendAuditLogs, cloudBackup, receiveCustomersSuppliers, receivePromotionsTaxes },
  });
}
