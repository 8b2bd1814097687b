// The names of permissions and of their groups, in the language of the interface.
import {
  type PermissionKey,
  type PermissionModule,
  permissionCatalog,
  permissionModuleLabels,
} from "../../../../shared/access/permission-catalog.ts";
import { type LabelKey, type Language, storedKey, translate } from "../../../../shared/translations/index.ts";
import { moduleTranslations, permissionTranslations } from "../../../../shared/translations/permission-translations.ts";

/**
 * Tries three sources in turn: the translation table together with the catalog, then the special
 * labels, then a sentence built from the parts of the key. It takes any string, so a key that the
 * tables don't know still gets a text.
 */
export function localizedPermissionLabel(key: string, language: Language): string {
  // The cast only satisfies the index type. An unknown key gives undefined here and falls through
  // to the later sources.
  const translated = permissionTranslations[key as PermissionKey];
  // French names are kept in the catalog itself; the translation table is read for the other
  // languages.
  const french = permissionCatalog.find((permission) => permission.key === key)?.label;
  // Both must exist, even for one language. A key that has translations but no catalog entry goes
  // on to the next source.
  if (translated && french) return language === "fr" ? french : translated[language];
  const special = specialPermissionLabelKeys[key as PermissionKey];
  return special ? translate(language, special) : genericLabel(key, language);
}

/**
 * Names the permissions in the order given, parted by commas, inside one translated sentence. An
 * empty list would leave a gap in that sentence, so the caller checks for it first, as the role
 * select does.
 */
export const missingPermissionsText = (keys: readonly PermissionKey[], language: Language): string =>
  translate(language, "common.messages.missingPermissions", {
    permissions: keys.map((key) => localizedPermissionLabel(key, language)).join(", "),
  });

/**
 * Works like the permission labels, with one fallback: a module without translations is looked up
 * among the stored texts by its name.
 */
export function localizedModuleLabel(module: string, language: Language): string {
  const translated = moduleTranslations[module as PermissionModule];
  if (!translated) return translate(language, storedKey("users.permissionModules", module));
  // French again has its own source, here the module labels of the catalog.
  return language === "fr" ? permissionModuleLabels[module as PermissionModule] : translated[language];
}

/**
 * The endings that have a verb of their own. `read` is missing on purpose of the lookup below:
 * whatever isn't listed is worded as "view". A key can end in just one of these, so their order
 * doesn't matter.
 */
const genericActions = ["create", "update", "disable", "delete", "manage"] as const;

/** A verb from the end of the key and a noun from its beginning: "Voir les ventes" for `sales.read`. */
function genericLabel(key: string, language: Language): string {
  // The first part of the key: `settings.receipt.logo.update` gives `settings`. `split` returns at
  // least one part, so the default merely satisfies the type.
  const [area = ""] = key.split(".");
  // The dot makes the whole last part count. `users.create` matches `create`, but
  // `cash_operations.create_withdrawal` ends in `.create_withdrawal`, matches nothing and would be
  // worded as "view". Keys like that need a name from one of the earlier sources.
  const action = genericActions.find((known) => key.endsWith(`.${known}`)) ?? "view";
  // Some areas borrow the noun of a related module: `devices` uses that of `stores`, and `backup`
  // that of `settings`. An area that isn't in the map is looked up under its own name.
  const resource = translate(language, storedKey("users.permissionResources", resourceModules[area] ?? area));
  // The noun is passed into the sentence of the verb, so each language can put it where its
  // grammar wants it.
  return translate(language, `users.permissionLabels.${action}`, { resource });
}

/** Areas that have no noun of their own. */
const resourceModules: Readonly<Record<string, PermissionModule>> = {
  cash_control: "cash_session",
  cash_drawer: "cash_session",
  cash_operations: "cash_session",
  devices: "stores",
  activation_codes: "stores",
  permissions: "roles",
  security: "settings",
  audit: "settings",
  backup: "settings",
  logs: "settings",
};

/**
 * Names for keys that the verb and noun pattern would word badly. `labels.print` ends in none of
 * the known verbs and would read as viewing labels, and `payments.create` is worded as taking a
 * payment. The table is consulted after the translations and the catalog, so an entry here has no
 * effect on a key that both of those cover. The type rejects a misspelled permission or label key,
 * but it doesn't demand an entry for each permission, so a new key with an unusual ending can be
 * missed without a compile error.
 */
const specialPermissionLabelKeys: Readonly<Partial<Record<PermissionKey, LabelKey>>> = {
  "pos.access": "users.permissionLabels.posAccess",
  "sales.cancel": "users.permissionLabels.cancelSale",
  "sales.reprint_receipt": "users.permissionLabels.reprintReceipt",
  "sales.reprint_old_receipt": "users.permissionLabels.reprintOldReceipt",
  "sales.apply_line_discount": "users.permissionLabels.lineDiscount",
  "sales.apply_global_discount": "users.permissionLabels.globalDiscount",
  "sales.override_price": "users.permissionLabels.overridePrice",
  "sales.sell_on_credit": "users.permissionLabels.sellOnCredit",
  "payments.create": "users.permissionLabels.takePayment",
  "payments.cash": "users.permissionLabels.acceptCash",
  "payments.card": "users.permissionLabels.acceptCard",
  "payments.mobile_money": "users.permissionLabels.acceptMobile",
  "payments.bank_transfer": "users.permissionLabels.acceptBank",
  "payments.credit": "users.permissionLabels.acceptCredit",
  "payments.loyalty": "users.permissionLabels.useLoyalty",
  "payments.refund": "users.permissionLabels.refundPayment",
  "cash_session.open": "users.permissionLabels.openCash",
  "cash_session.close": "users.permissionLabels.closeCash",
  "cash_session.view_difference": "users.permissionLabels.cashDifference",
  "cash_session.force_close": "users.permissionLabels.forceCloseCash",
  "cash_control.read": "users.permissionLabels.cashControl",
  "cash_drawer.open": "users.permissionLabels.openDrawer",
  "cash_drawer.read": "users.permissionLabels.viewDrawer",
  "cash_operations.read": "users.permissionLabels.viewCashOperations",
  "cash_operations.create_withdrawal": "users.permissionLabels.withdrawal",
  "cash_operations.create_deposit": "users.permissionLabels.deposit",
  "cash_operations.create_expense": "users.permissionLabels.expense",
  "cash_operations.create_correction": "users.permissionLabels.correction",
  "cash_operations.cancel": "users.permissionLabels.cancelCashOperation",
  "cash_operations.approve_sensitive": "users.permissionLabels.approveCashOperation",
  "returns.partial": "users.permissionLabels.partialReturn",
  "returns.full": "users.permissionLabels.fullReturn",
  "returns.exchange": "users.permissionLabels.exchange",
  "returns.approve": "users.permissionLabels.approveReturn",
  "products.price.update": "users.permissionLabels.updatePrice",
  "products.cost.view": "users.permissionLabels.viewCost",
  "products.cost.update": "users.permissionLabels.updateCost",
  "labels.print": "products.actions.printLabels",
  "stock.movements.read": "users.permissionLabels.viewMovements",
  "stock.receive": "users.permissionLabels.receiveStock",
  "stock.adjust": "users.permissionLabels.adjustStock",
  "stock.correct_inventory": "users.permissionLabels.correctInventory",
  "services.manage": "services.managePermission",
  "stock.low_stock.read": "users.permissionLabels.lowStock",
  "stock.export": "users.permissionLabels.exportStock",
  "customers.credit.view": "users.permissionLabels.viewCredit",
  "customers.credit.update": "users.permissionLabels.updateCredit",
  "customers.loyalty.view": "users.permissionLabels.viewLoyalty",
  "customers.loyalty.update": "users.permissionLabels.updateLoyalty",
  "customers.history.view": "users.permissionLabels.customerHistory",
  "purchases.receive": "users.permissionLabels.receivePurchase",
  "purchases.cancel": "users.permissionLabels.cancelPurchase",
  "purchases.cost.view": "users.permissionLabels.purchaseCost",
  "reports.sales.view": "users.permissionLabels.salesReport",
  "reports.payments.view": "users.permissionLabels.paymentsReport",
  "reports.stock.view": "users.permissionLabels.stockReport",
  "reports.customers.view": "users.permissionLabels.customersReport",
  "reports.profit.view": "users.permissionLabels.profitReport",
  "reports.credit.view": "users.permissionLabels.creditReport",
  "reports.export": "users.permissionLabels.exportReports",
  "devices.read": "users.permissionLabels.viewDevices",
  "devices.manage": "users.permissionLabels.manageDevices",
  "activation_codes.read": "users.permissionLabels.viewActivationCodes",
  "activation_codes.manage": "users.permissionLabels.manageActivationCodes",
  "users.assign_role": "users.permissionLabels.assignRole",
  "users.reset_password": "users.permissionLabels.resetPassword",
  "users.reset_pin": "users.permissionLabels.resetPin",
  "users.view_security": "users.permissionLabels.viewUserSecurity",
  "roles.assign_permissions": "users.permissionLabels.assignPermissions",
  "permissions.read": "users.permissionLabels.readPermissions",
  "permissions.assign_sensitive": "users.permissionLabels.assignSensitive",
  "security.manager_approve": "users.permissionLabels.managerApprove",
  "audit.read": "users.permissionLabels.auditRead",
  "backup.create": "users.permissionLabels.createBackup",
  "backup.restore": "users.permissionLabels.restoreBackup",
  "logs.export": "users.permissionLabels.exportLogs",
};
