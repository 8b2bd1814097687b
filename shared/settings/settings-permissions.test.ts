/*
 * Checks which rights a permission depends on and which ones a settings update calls for. One set
 * of present settings is the base, and each case sends an update against it and expects an exact
 * list of permissions. That list is ordered, so the cases also fix the order in which the
 * comparisons run.
 */
import { expect, test } from "vitest";
import { sampleSettings } from "../../test/fixtures/settings.ts";
import type { PermissionKey } from "../access/permission-catalog.ts";
import { normalizeMobileMoneyConfig } from "./mobile-money-config.ts";
import { defaultPeripheralConfig } from "./peripheral-config.ts";
import { defaultReceiptConfig } from "./receipt-config.ts";
import type { SettingsDetail, SettingsUpdate } from "./settings.ts";
import {
  canEditSettingsPermission,
  settingsPermissionParents,
  settingsUpdateRequiredPermissions,
} from "./settings-permissions.ts";

// The depth of a key doesn't lengthen the list: the order key has five parts but still needs only
// the general and the section's read right. Keys outside the settings, cloud and backup areas need
// nothing.
test.each<[PermissionKey, PermissionKey[]]>([
  ["settings.read", []],
  ["settings.update", []],
  ["settings.payments.read", ["settings.read"]],
  ["settings.payments.mobile_money.order.update", ["settings.read", "settings.payments.read"]],
  ["cloud_api.read", ["settings.read"]],
  ["cloud_api.queue.retry", ["settings.read", "cloud_api.read"]],
  ["cloud_api.manage", []],
  ["backup.restore", ["settings.read", "settings.backup.read"]],
  ["sales.read", []],
])("%s needs %j", (key, parents) => {
  expect(settingsPermissionParents(key)).toEqual(parents);
});

test("a right without the one above it changes nothing", () => {
  const held = new Set<PermissionKey>(["settings.read", "settings.payments.quick_amounts.update"]);
  // The set is looked up at each call, so adding the missing right below changes the answer
  // without a new function.
  const canEdit = () => canEditSettingsPermission((key) => held.has(key), "settings.payments.quick_amounts.update");
  expect(canEdit()).toBe(false);
  held.add("settings.payments.read");
  expect(canEdit()).toBe(true);
});

const icon = null;
/**
 * "shopshop" has eight characters, the fewest that a custom id may have, so the normalizer keeps
 * this network.
 */
const shopNetwork = { id: "custom-shopshop", name: "Shop", enabled: true, iconDataUrl: icon };
const account = { merchantNumber: "", merchantPhone: "84", qrCodeDataUrl: null };
/**
 * Normalized so that the objects sent back unchanged in the cases really equal the stored ones.
 */
const mobileMoneyConfig = normalizeMobileMoneyConfig({
  providers: [shopNetwork],
  accounts: { "custom-shopshop": account },
});
/**
 * The shop's network comes first, as the only one mentioned, and the five built-in ones follow.
 */
const order = mobileMoneyConfig.providers.map(({ id }) => id);

/**
 * Fixes the values that the cases rely on, whatever the sample settings hold.
 */
const current: SettingsDetail = {
  ...sampleSettings,
  currency: "USD",
  paymentQuickAmountsCents: [500],
  enabledPaymentMethods: ["CASH"],
  mobileMoneyConfig,
};

/**
 * Taken apart so that a case can change the printer section and send the other devices with their
 * present values.
 */
const { printer, ...devices } = defaultPeripheralConfig;
/**
 * Removes the network but leaves the others in order, so the case can show that a removal isn't a
 * reordering.
 */
const withoutShop = mobileMoneyConfig.providers.filter(({ id }) => id !== "custom-shopshop");
/**
 * Replaces whole sections, so a case that changes one identity field has to spread the other
 * fields itself.
 */
const receipt = (change: Partial<typeof defaultReceiptConfig>) => ({ ...defaultReceiptConfig, ...change });

// A null receipt document stands for the defaults, which the sample already has, so it needs no
// right. Removing the shop's network needs the accounts right too, because its account had the
// phone "84" and an empty account takes its place.
test.each<[string, SettingsUpdate, PermissionKey[]]>([
  ["nothing new", { ...current }, []],
  ["the name among the general settings", { ...current, companyName: "New" }, ["settings.general.identity.update"]],
  ["the address cleared", { address: "" }, ["settings.general.identity.update"]],
  [
    "the receipt's e-mail and thanks",
    {
      receiptConfig: receipt({ identity: { ...defaultReceiptConfig.identity, email: "a@b.c", thankYouMessage: null } }),
    },
    ["settings.general.identity.update", "settings.receipt.messages.update"],
  ],
  ["a receipt document put back to its defaults", { receiptConfig: null }, []],
  [
    "both printers",
    { peripheralConfig: { ...devices, printer: { ...printer, labelPrinterName: "Z", autoPrintReceipt: true } } },
    ["settings.peripherals.label_printer.update", "settings.peripherals.printer.update"],
  ],
  [
    "the order of the networks, alone",
    { mobileMoneyConfig: { ...mobileMoneyConfig, providers: mobileMoneyConfig.providers.toReversed() } },
    ["settings.payments.mobile_money.order.update"],
  ],
  [
    "a network with an account removed",
    { mobileMoneyConfig: { accounts: {}, providers: withoutShop } },
    ["settings.payments.mobile_money.accounts.update", "settings.payments.mobile_money.providers.update"],
  ],
  ["one network as it is", { mobileMoneyProvider: { provider: shopNetwork, account } }, []],
  [
    "one network's account",
    { mobileMoneyProvider: { provider: shopNetwork, account: { ...account, merchantPhone: "85" } } },
    ["settings.payments.mobile_money.accounts.update"],
  ],
  ["the same order", { mobileMoneyProviderOrder: order }, []],
  ["another order", { mobileMoneyProviderOrder: order.toReversed() }, ["settings.payments.mobile_money.order.update"]],
])("%s", (_, update, needed) => {
  // The comparison is on the ordered array, so accounts must come before providers and the label
  // printer before the receipt printer.
  expect(settingsUpdateRequiredPermissions(current, update)).toEqual(needed);
});
