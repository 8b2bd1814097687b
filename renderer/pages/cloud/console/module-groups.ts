import { type ModuleFlags, type ModuleKey, normalizeModules } from "../../../../shared/cloud/modules.ts";

/** The flags that a user can choose, each with the key of its note. The two legacy flags are only carried along. */
export const moduleGroups = [
  {
    key: "foundation",
    options: [
      { flag: "syncStoreSettings", note: "storeSettings" },
      { flag: "syncRegistersDevices", note: "devices" },
      { flag: "receiveUsersRolesPermissions", note: "users" },
    ],
  },
  {
    key: "operations",
    options: [
      { flag: "sendSalesPayments", note: "sales" },
      { flag: "syncReturnsRefunds", note: "returns" },
      { flag: "sendCashSessions", note: "cash" },
      { flag: "sendStockMovements", note: "stock" },
    ],
  },
  {
    key: "management",
    options: [
      { flag: "receiveProductsCatalog", note: "catalog" },
      { flag: "syncCustomers", note: "customers" },
      { flag: "syncCustomerCreditLoyalty", note: "customerLedger" },
      { flag: "syncSuppliers", note: "suppliers" },
      { flag: "syncPurchasesReceipts", note: "purchases" },
      { flag: "syncTaxes", note: "taxes" },
      { flag: "syncPromotionsCodes", note: "promotions" },
    ],
  },
  { key: "traceability", options: [{ flag: "sendAuditLogs", note: "audit" }] },
  {
    key: "assets",
    options: [
      { flag: "syncProductImages", note: "images" },
      { flag: "syncStoreLogo", note: "logo" },
      { flag: "cloudBackup", note: "backup" },
    ],
  },
] as const;

export const moduleOptions = moduleGroups.flatMap<{ flag: ModuleKey }>(({ options }) => options);

export const countEnabled = (modules: ModuleFlags, options: readonly { flag: ModuleKey }[]) => ({
  enabled: options.filter(({ flag }) => modules[flag]).length,
  total: options.length,
});

/** Also switches on what the enabled modules need, so a module that another one needs can't be switched off. */
export const updateCloudModuleSelection = (modules: ModuleFlags, flag: ModuleKey, isOn: boolean): ModuleFlags =>
  normalizeModules({ ...modules, [flag]: isOn });
