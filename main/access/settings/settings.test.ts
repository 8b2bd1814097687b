/*
 * Tests the settings operations against one test shop that is opened once, mostly through requests
 * as a page would send them. The helpers send an update and read the row and the audit log
 * straight from the database. The tests share that database and depend on their order: the first
 * expects no logged update yet, and later ones build on values that earlier ones left behind.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { defaultPeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import { defaultReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { requireSettingsPermissions } from "./settings.ts";

/**
 * Set only when the tests start. The tables of `test.each` are built before that and can't use it.
 */
let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

/**
 * `unknown` lets the tests send payloads that the types would refuse. The default token is read at
 * each call, when the shop is already open.
 */
const update = (settings: unknown, token = shop.token) => shop.requestUnchecked("settings:update", { token, settings });
const row = () => getDatabaseClient().get("CompanySettings", {}, { with: { store: true } });
/**
 * Ascending ids put the latest entry last, where the tests look for it with `at(-1)`.
 */
const updates = () => getDatabaseClient().many("AuditLog", { action: "settings.updated" }, { orderBy: { id: "asc" } });
const invalid = "VALIDATION_ERROR: Données invalides.";

test("an update that changes nothing writes nothing", async () => {
  const { currency, companyName, mobileMoneyConfig } = await shop.request("settings:get", { token: shop.token });
  const before = row();
  await update({});
  // These values were just read, and the route is the one already hidden, so no permission is
  // needed and no write follows.
  await update({ currency, companyName, mobileMoneyConfig, autoHideSidebarRoutes: ["/sales"] });
  expect(row()).toEqual(before);
  expect(updates()).toEqual([]);
});

// The schema refuses each of these. A tax field fails because the object is strict and has no such
// key. The two kinds of mobile money are valid one by one, but the last refinement counts two
// where one is allowed.
test.each([
  ["a tax field", { taxMode: "ADDED" }],
  ["an unknown currency", { currency: "XYZ" }],
  ["six quick amounts", { paymentQuickAmountsCents: [1, 2, 3, 4, 5, 6] }],
  ["a quick amount of nothing", { paymentQuickAmountsCents: [0] }],
  ["no payment method", { enabledPaymentMethods: [] }],
  ["too many idle minutes", { sessionIdleTimeoutMinutes: 241 }],
  ["too short a session", { sessionAbsoluteTimeoutMinutes: 14 }],
  ["two kinds of mobile money", { mobileMoneyConfig: { accounts: {} }, mobileMoneyProviderOrder: ["m-pesa"] }],
  ["no settings", undefined],
])("%s is refused", async (_, settings) => {
  await expect(update(settings)).rejects.toThrow(invalid);
});

test("lists lose their duplicates, the currency is the store's too, and all is in the audit log", async () => {
  // The currency is trimmed and upper-cased before it is checked. The unknown route is dropped
  // without an error, whereas an unknown payment method would be refused.
  const settings = await update({
    currency: " eur ",
    paymentQuickAmountsCents: [500, 500, 700],
    enabledPaymentMethods: ["CASH", "CASH"],
    autoHideSidebarRoutes: ["/sales", "/sales", "/nowhere"],
    peripheralConfig: { cashDrawer: { pin: 5 } },
  });
  expect(settings).toMatchObject({
    currency: "EUR",
    paymentQuickAmountsCents: [500, 700],
    enabledPaymentMethods: ["CASH"],
    autoHideSidebarRoutes: ["/sales"],
  });
  expect(row()).toMatchObject({ currency: "EUR", store: { currency: "EUR" } });
  // The fallbacks are there for the types. If the entry were missing, parsing the empty text would
  // throw and fail the test.
  const { before, after } = updates().at(-1) ?? {};
  expect([before, after].map((text) => JSON.parse(text ?? "").currency)).toEqual(["USD", "EUR"]);
  // `auditSnapshot` passes the peripherals on as they are, so the masking happens later, when the
  // entry is written.
  expect(after).toContain('"pin":"[REDACTED]"');
});

test.each([
  { companyName: "Chez Awa" },
  { address: "12, rue du Port" },
  { phone: "01 97 00 12 34" },
  { receiptFooterMessage: "Échange sous 7 jours" },
  { defaultPrinter: "Caisse" },
  { showCashierOnReceipt: false },
])("the audit log shows the change of %j", async (change) => {
  await update(change);
  const { before, after } = updates().at(-1) ?? {};
  const [value] = Object.values(change);
  expect(before).not.toEqual(after);
  // The log is one JSON text, so the value is looked for in its JSON form, with quotes around a
  // string.
  expect(after).toContain(JSON.stringify(value));
});

describe("the receipt document", () => {
  // Reads the column itself. A request would lay the flags over the document and hide a difference
  // between the two.
  const stored = () => JSON.parse(row().receiptConfig).content;

  test("brings the flags that also stand beside it", async () => {
    const content = { ...defaultReceiptConfig.content, showCashier: false };
    // The document says false and the flag beside it says true. The document wins in both places.
    await update({ receiptConfig: { ...defaultReceiptConfig, content }, showCashierOnReceipt: true });
    expect(row().showCashierOnReceipt).toBe(false);
    expect(stored().showCashier).toBe(false);
  });

  test("follows a flag that is changed alone, and reads as the flags say", async () => {
    await update({ showTaxOnReceipt: false });
    // `showCashier` is still false from the test above, which shows that changing one flag keeps
    // the other.
    expect(stored()).toMatchObject({ showCashier: false, showTaxDetails: false });
    // Changes the column behind the document's back. The document still says false, but reading
    // lets the column win.
    getDatabaseClient().update("CompanySettings", {}, { showTaxOnReceipt: true });
    const { receiptConfig } = await shop.request("settings:get", { token: shop.token });
    expect(receiptConfig.content.showTaxDetails).toBe(true);
  });

  test("goes back to its defaults with null, as the peripherals do", async () => {
    // Null is a valid payload here, because both documents are normalised instead of checked.
    const settings = await update({ receiptConfig: null, peripheralConfig: null });
    expect(settings).toMatchObject({ receiptConfig: defaultReceiptConfig, peripheralConfig: defaultPeripheralConfig });
  });
});

describe("permissions", () => {
  test("each change needs its own, with those above it", async () => {
    // The right to change the amounts, but without `settings.payments.read`, which stands above
    // it.
    const amounts: PermissionKey[] = ["settings.read", "settings.payments.quick_amounts.update"];
    const change = { paymentQuickAmountsCents: [100] };
    const refusal = "FORBIDDEN: Permission insuffisante pour modifier ce réglage.";
    await expect(update(change, shop.signInWith(amounts))).rejects.toThrow(refusal);
    // The general right to update settings doesn't include the quick amounts.
    await expect(update(change, shop.signInWith(["settings.read", "settings.update"]))).rejects.toThrow(refusal);
    const token = shop.signInWith([...amounts, "settings.payments.read"]);
    await update(change, token);
    // One missing right refuses the whole update, even though the token may change the amounts.
    await expect(update({ ...change, companyName: "Mine" }, token)).rejects.toThrow(refusal);
    // The shorter message comes from the session check. Without `settings.read` the update isn't
    // even parsed.
    await expect(update({}, shop.signInWith([]))).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
  });

  test("other operations ask for a setting's right in the same way", () => {
    const token = shop.signInWith(["settings.read", "backup.create"]);
    // `backup.create` isn't enough by itself: `settings.backup.read` stands above it.
    expect(() => requireSettingsPermissions(token, "backup.create")).toThrow("Permission insuffisante.");
    const complete = shop.signInWith(["settings.read", "backup.create", "settings.backup.read"]);
    // Shows that the permissions let this session through, not the rights of a root super admin.
    expect(requireSettingsPermissions(complete, "backup.create").isRootSuperAdmin).toBe(false);
  });
});

describe("mobile money", () => {
  // A very small image that passes the image check. It serves as icon and as QR code.
  const icon = `data:image/jpeg;base64,${btoa("\xff\xd8\xff\x00\xff\xd9")}`;
  // The default id is the same on each call, so a second update changes the first network instead
  // of adding another.
  const network = (name: string, id = "custom-kiosk-01") => ({ id, name, enabled: true, iconDataUrl: icon });
  const account = { merchantNumber: "7", merchantPhone: "84 000", qrCodeDataUrl: icon };
  const order = (settings: { mobileMoneyConfig: { providers: { id: string }[] } }) =>
    settings.mobileMoneyConfig.providers.map(({ id }) => id);

  test("a network is added, changed in place and moved", async () => {
    await update({ mobileMoneyProvider: { provider: network("Kiosk"), account } });
    const renamed = await update({ mobileMoneyProvider: { provider: network("Kiosk 2"), account } });
    const ids = order(renamed);
    expect(ids.at(-1)).toBe("custom-kiosk-01");
    const moved = await update({ mobileMoneyProviderOrder: ids.toReversed() });
    expect(order(moved)).toEqual(ids.toReversed());
    // Accounts are stored by id, so moving a network doesn't touch them.
    expect(moved.mobileMoneyConfig.accounts["custom-kiosk-01"]).toEqual(account);
    expect(updates().at(-1)?.after).not.toContain("base64");
    // Differs from the first image in one byte, so the change can be seen in the log only through
    // the digest.
    const swapped = { ...account, qrCodeDataUrl: `data:image/jpeg;base64,${btoa("\xff\xd8\xff\x01\xff\xd9")}` };
    await update({ mobileMoneyProvider: { provider: network("Kiosk 2"), account: swapped } });
    const digests = [updates().at(-1)?.before, updates().at(-1)?.after].map(
      (text) => JSON.parse(text ?? "").mobileMoneyConfig["custom-kiosk-01"].qrCodeSha256,
    );
    // The first digest also serves as the pattern that the second must not match.
    expect(digests).toEqual([expect.stringMatching(/^\w{64}$/), expect.not.stringMatching(digests[0])]);
    // The first list is one short. The other two have the right length, but a repeated or unknown
    // id leaves a stored network out.
    for (const wrong of [ids.slice(1), [...ids.slice(1), "m-pesa"], [...ids.slice(1), "custom-unknown1"]]) {
      await expect(update({ mobileMoneyProviderOrder: wrong })).rejects.toThrow(/^MOBILE_MONEY_ORDER_INVALID: /);
    }
  });

  // The clash of names can only be found by looking at the stored networks, so it has an error
  // code of its own. The schema refuses the other cases with the common message. The phone of one
  // space is trimmed to nothing, and the two networks with one id have different names, so that
  // only the id can be at fault.
  test.each([
    [
      "a name in use",
      { mobileMoneyProvider: { provider: network("m-PESA", "custom-kiosk-02"), account } },
      /^MOBILE_MONEY_NAME_EXISTS: /,
    ],
    [
      "no phone to pay to",
      { mobileMoneyProvider: { provider: network("New"), account: { ...account, merchantPhone: " " } } },
      invalid,
    ],
    ["no icon", { mobileMoneyProvider: { provider: { ...network("New"), iconDataUrl: null }, account } }, invalid],
    [
      "a built-in one renamed",
      { mobileMoneyProvider: { provider: { ...network("Mine", "m-pesa"), iconDataUrl: null }, account } },
      invalid,
    ],
    ["a control character in the name", { mobileMoneyProvider: { provider: network("a\u0007b"), account } }, invalid],
    [
      "one id twice",
      { mobileMoneyConfig: { accounts: { "custom-kiosk-01": account }, providers: [network("A"), network("B")] } },
      invalid,
    ],
    ["an account of nobody", { mobileMoneyConfig: { accounts: { "custom-kiosk-09": account } } }, invalid],
    ["an enabled one without account", { mobileMoneyConfig: { accounts: {}, providers: [network("A")] } }, invalid],
  ])("%s is refused", async (_, settings, refusal) => {
    await expect(update(settings)).rejects.toThrow(refusal);
  });
});

test("stored values that can't be read give their defaults", async () => {
  // Written past the schema. The amount is a string, the payment method is unknown, the layout has
  // the wrong case and the mobile money text isn't JSON. The empty list of routes can be read, so
  // it stays empty and doesn't get the default.
  getDatabaseClient().update(
    "CompanySettings",
    {},
    {
      paymentQuickAmountsCents: '["500"]',
      enabledPaymentMethods: '["COWRIES"]',
      autoHideSidebarRoutes: "[]",
      touchKeyboardLayout: "azerty",
      displayLanguage: "de",
      mobileMoneyConfig: "{",
    },
  );
  // A session without any permission will do for the runtime settings.
  expect(await shop.request("settings:getRuntime", { token: shop.signInWith([]) })).toMatchObject({
    taxesEnabled: false,
    paymentQuickAmountsCents: [500, 1000, 2000, 5000],
    enabledPaymentMethods: expect.objectContaining({ length: 6 }),
    autoHideSidebarRoutes: [],
    touchKeyboardLayout: "QWERTY",
    displayLanguage: "fr",
  });
});

test("the sign-in page learns which keyboard to show", async () => {
  // No token is sent. The layout column still holds the "azerty" of the test above, which reads as
  // QWERTY.
  expect(await shop.request("settings:getLoginKeyboardPreferences")).toEqual({
    touchKeyboardEnabled: true,
    touchKeyboardLayout: "QWERTY",
  });
});
