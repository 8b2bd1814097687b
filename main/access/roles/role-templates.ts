import { allPermissionKeys, type PermissionKey, permissionCatalog } from "../../../shared/access/permission-catalog.ts";

const backOfficeModules = new Set(["stores", "users", "roles", "settings", "cloud_api"]);

/** A manager runs the shop floor and reads reports. Approving is the only administrative permission included. */
const managerKeys = permissionCatalog
  .filter(({ module }) => !backOfficeModules.has(module) && !module.startsWith("settings_"))
  .map(({ key }) => key)
  .filter((key) => key !== "services.manage")
  .concat("security.manager_approve");

const cashierKeys: readonly PermissionKey[] = [
  "pos.access",
  "sales.read",
  "sales.create",
  "sales.reprint_receipt",
  "payments.read",
  "payments.create",
  "payments.cash",
  "payments.card",
  "payments.mobile_money",
  "payments.bank_transfer",
  "cash_session.read",
  "cash_session.open",
  "cash_session.close",
  "cash_drawer.open",
  "cash_operations.read",
  "cash_operations.create_withdrawal",
  "cash_operations.create_deposit",
  "cash_operations.create_expense",
  "products.read",
  "stock.read",
  "stock.low_stock.read",
  "customers.read",
  "customers.create",
  "customers.update",
  "customers.loyalty.view",
  "promotions.read",
  "taxes.read",
];

/** The roles that every shop has. Each start resets them to exactly these permissions. */
export const systemRoleTemplates = {
  ADMIN: allPermissionKeys,
  MANAGER: managerKeys,
  CASHIER: cashierKeys,
} as const;
export type SystemRoleName = keyof typeof systemRoleTemplates;
