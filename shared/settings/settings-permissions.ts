/*
 * Works out which permissions a settings update needs by comparing it with the present settings,
 * and which other permissions each one rests on. Plain fields are looked up in a table, while the
 * receipt, device and mobile-money documents are normalized and split into parts with rights of
 * their own. All comparisons report to one callback that gathers the keys in a set. Nothing is
 * refused here: the caller gets the list and has to check it against the user's rights.
 */
import type { PermissionKey } from "../access/permission-catalog.ts";
import { canonicalJson } from "../canonical-json.ts";
import { emptyMobileMoneyAccount, type MobileMoneyConfig, normalizeMobileMoneyConfig } from "./mobile-money-config.ts";
import { normalizePeripheralConfig } from "./peripheral-config.ts";
import { normalizeReceiptConfig } from "./receipt-config.ts";
import type { SettingsDetail, SettingsUpdate } from "./settings.ts";

/** The permissions without which this one has no effect. */
export function settingsPermissionParents(key: PermissionKey): PermissionKey[] {
  // For "settings.payments.mobile_money.order.update" the section is "payments" and three parts
  // remain. "settings.read" leaves none, which marks it as a general right without parents.
  const [area, section, ...rest] = key.split(".");
  switch (area) {
    case "settings": {
      if (rest.length === 0) return [];
      // The cast bypasses the compiler, so a new section needs a read permission under exactly
      // this name.
      const sectionRead = `settings.${section}.read` as PermissionKey;
      // The section's own read right mustn't list itself as a parent.
      return key === sectionRead ? ["settings.read"] : ["settings.read", sectionRead];
    }
    case "cloud_api":
      // Stands alone, unlike the other cloud keys, which rest on reading the settings and the
      // cloud section.
      if (key === "cloud_api.manage") return [];
      return key === "cloud_api.read" ? ["settings.read"] : ["settings.read", "cloud_api.read"];
    // Backup keys have their own area but depend on the read right of the backup section in the
    // settings.
    case "backup":
      return ["settings.read", "settings.backup.read"];
    default:
      return [];
  }
}

/**
 * The parents come as a full list, so one level of checking is enough. The callback also receives
 * the index from every(), so it must decide by its first argument alone.
 */
export function canEditSettingsPermission(can: (key: PermissionKey) => boolean, key: PermissionKey): boolean {
  return can(key) && settingsPermissionParents(key).every(can);
}

// The settings that have a permission of their own; the three documents are compared part by part.
const fieldPermissions = {
  companyName: "settings.general.identity.update",
  logoPath: "settings.receipt.logo.update",
  address: "settings.general.identity.update",
  phone: "settings.general.identity.update",
  currency: "settings.general.currency.update",
  receiptFooterMessage: "settings.receipt.messages.update",
  showCashierOnReceipt: "settings.receipt.content.update",
  showTaxOnReceipt: "settings.receipt.content.update",
  defaultPrinter: "settings.peripherals.printer.update",
  backupEnabled: "settings.backup.automatic.update",
  posProductTilesEnabled: "settings.pos.products.update",
  paymentQuickAmountsCents: "settings.payments.quick_amounts.update",
  enabledPaymentMethods: "settings.payments.methods.update",
  touchKeyboardEnabled: "settings.interface.keyboard.update",
  touchKeyboardLayout: "settings.interface.keyboard.update",
  autoHideSidebarRoutes: "settings.interface.sidebar.update",
  displayLanguage: "settings.general.language.update",
  sessionIdleTimeoutMinutes: "settings.interface.session.update",
  sessionAbsoluteTimeoutMinutes: "settings.interface.session.update",
} as const satisfies Partial<Record<keyof SettingsUpdate, PermissionKey>>;

/** The permissions that an update needs, each once: a setting sent with its present value needs none. */
export function settingsUpdateRequiredPermissions(current: SettingsDetail, update: SettingsUpdate): PermissionKey[] {
  // A set, because several fields share a key: a new name and a new address together need the
  // identity right once. It also keeps the order of the first differences found.
  const needed = new Set<PermissionKey>();
  const compare = (before: unknown, after: unknown, key: PermissionKey) => {
    if (!isSame(before, after)) needed.add(key);
  };
  for (const name of Object.keys(fieldPermissions) as (keyof typeof fieldPermissions)[]) {
    // Undefined means that the field wasn't sent. An empty string or null was sent and is
    // compared, so clearing the address needs its right.
    if (update[name] !== undefined) compare(current[name], update[name], fieldPermissions[name]);
  }
  // Null gets through this check on purpose of the comparison: it normalizes to the default
  // document and counts as a change only if the present one differs.
  if (update.receiptConfig !== undefined) compareReceipts(current.receiptConfig, update.receiptConfig, compare);
  if (update.peripheralConfig !== undefined) {
    comparePeripherals(current.peripheralConfig, update.peripheralConfig, compare);
  }
  // Normalizing checks every image, which is too slow for an update that does not touch them.
  if (update.mobileMoneyConfig || update.mobileMoneyProvider || update.mobileMoneyProviderOrder) {
    // Only the present document is normalized here; a full replacement is normalized later, when
    // it is compared.
    compareMobileMoney(normalizeMobileMoneyConfig(current.mobileMoneyConfig), update, compare);
  }
  return [...needed];
}

type Compare = (before: unknown, after: unknown, key: PermissionKey) => void;

/**
 * Both sides are filled with defaults first, so a field that is missing on one side and holds its
 * default on the other is no change.
 */
function compareReceipts(current: unknown, update: unknown, compare: Compare): void {
  const before = normalizeReceiptConfig(current);
  const after = normalizeReceiptConfig(update);
  // Identity is split by field because the shop's contact details and the printed messages have
  // different rights.
  for (const name of ["email", "website", "taxIdentifier"] as const) {
    compare(before.identity[name], after.identity[name], "settings.general.identity.update");
  }
  for (const name of ["headerMessage", "thankYouMessage"] as const) {
    compare(before.identity[name], after.identity[name], "settings.receipt.messages.update");
  }
  compare(before.appearance, after.appearance, "settings.receipt.appearance.update");
  compare(before.content, after.content, "settings.receipt.content.update");
  compare(before.scannableCode, after.scannableCode, "settings.receipt.scannable_code.update");
}

function comparePeripherals(current: unknown, update: unknown, compare: Compare): void {
  // What remains after taking the printer out is the scanner, the keyboard and the cash drawer,
  // compared one by one below.
  const { printer: printerBefore, ...before } = normalizePeripheralConfig(current);
  const { printer: printerAfter, ...after } = normalizePeripheralConfig(update);
  // The label printer has a separate right, so its name must leave the printer section, or
  // changing it would also demand the receipt printer's right.
  const { labelPrinterName: labelsBefore, ...receiptsBefore } = printerBefore;
  const { labelPrinterName: labelsAfter, ...receiptsAfter } = printerAfter;
  compare(labelsBefore, labelsAfter, "settings.peripherals.label_printer.update");
  compare(receiptsBefore, receiptsAfter, "settings.peripherals.printer.update");
  compare(before.scanner, after.scanner, "settings.peripherals.scanner.update");
  compare(before.cashDrawer, after.cashDrawer, "settings.peripherals.cash_drawer.update");
  compare(before.keyboard, after.keyboard, "settings.peripherals.keyboard.update");
}

const accountsKey = "settings.payments.mobile_money.accounts.update";
const providersKey = "settings.payments.mobile_money.providers.update";
const orderKey = "settings.payments.mobile_money.order.update";

/**
 * Handles up to three kinds of change in one update: a whole document, one network with its
 * account, and a bare order. Each is compared with the same present document, not with the result
 * of the one before.
 */
function compareMobileMoney(before: MobileMoneyConfig, update: SettingsUpdate, compare: Compare): void {
  // Gives undefined for an unknown id, so adding or removing a network shows up as a difference.
  const provider = (config: MobileMoneyConfig, id: string) => config.providers.find((one) => one.id === id);
  // A missing account counts as an empty one, so removing a network whose account was never filled
  // in doesn't need the accounts right.
  const account = (config: MobileMoneyConfig, id: string) => config.accounts[id] ?? emptyMobileMoneyAccount;
  const ids = (config: MobileMoneyConfig) => config.providers.map(({ id }) => id);

  if (update.mobileMoneyConfig) {
    const after = normalizeMobileMoneyConfig(update.mobileMoneyConfig);
    // Takes the ids of both sides, because looking at one alone would miss either the added or the
    // removed networks.
    for (const id of new Set([...ids(before), ...ids(after)])) {
      compare(account(before, id), account(after, id), accountsKey);
      compare(provider(before, id), provider(after, id), providersKey);
    }
    // Limits the order check to networks that stay. From a, b, c to a, c both sides give a, c and
    // the order is unchanged; from a, b, c to c, a they give a, c and c, a, which needs the order
    // right.
    const inBoth = (id: string) => provider(before, id) && provider(after, id);
    compare(ids(before).filter(inBoth), ids(after).filter(inBoth), orderKey);
  }
  if (update.mobileMoneyProvider) {
    // Compared as sent, without normalizing, so a merchant phone of " 84 " differs from the stored
    // "84" and needs the accounts right.
    const after = update.mobileMoneyProvider;
    compare(provider(before, after.provider.id), after.provider, providersKey);
    compare(account(before, after.provider.id), after.account, accountsKey);
  }
  // Compares the whole list, so an order that leaves out a network also counts as changed.
  if (update.mobileMoneyProviderOrder) compare(ids(before), update.mobileMoneyProviderOrder, orderKey);
}

/**
 * Compares content through its canonical text, because normalizing builds new objects that are
 * never identical by reference.
 */
const isSame = (a: unknown, b: unknown) => canonicalJson(a) === canonicalJson(b);
