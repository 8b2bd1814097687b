/*
 * Checks how settings are divided into sections: what a save sends, what cancelling restores, what
 * counts as dirty, which values are refused and when the printer test has to wait. Each case lays
 * a few changes over the same sample settings, which stand for the saved state. The helpers turn
 * partial receipt and device documents into full ones, so the tests can name just the members that
 * matter.
 */
import { describe, expect, test } from "vitest";
import { normalizePeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import { normalizeReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { sampleSettings as saved } from "../../../test/fixtures/settings.ts";
import {
  applySectionSnapshot,
  changedSectionPayload,
  isSectionDirty,
  printerTestNeedsSave,
} from "./section-changes.ts";
import { settingsSectionValidationError } from "./section-validation.ts";
import type { SectionId } from "./sections.ts";

type Changes = Partial<SettingsDetail>;
/**
 * Normalizing fills in the members that are not given, so expected values are whole documents. The
 * payload tests therefore need the sample's receipt document to agree with those filled-in values.
 */
const receipt = (document: object): Changes => ({ receiptConfig: normalizeReceiptConfig(document) });
const devices = (document: object): Changes => ({ peripheralConfig: normalizePeripheralConfig(document) });

describe("a draft with changes in two sections that share the receipt document", () => {
  const general = { identity: { email: "a@b.bj" } };
  const layout = { identity: { headerMessage: "Bonjour" }, appearance: { width: "58MM" } };
  // `identity` is merged by hand, because a spread is shallow: the identity in `layout` would
  // otherwise replace the one with the email.
  const both = receipt({ ...layout, identity: { ...general.identity, ...layout.identity } });
  const draft: SettingsDetail = { ...saved, ...both, phone: "97", displayLanguage: "pt" };

  test("sends only the changes of the section that is saved", () => {
    // The phone and email go out with the general section, while the header message, the width and
    // the language stay behind even though the draft has them.
    expect(changedSectionPayload(draft, saved, "general")).toEqual({ phone: "97", ...receipt(general) });
    expect(changedSectionPayload(draft, saved, "receipt")).toEqual(receipt(layout));
    expect(changedSectionPayload(draft, saved, "print")).toEqual({});
  });

  test("keeps the other section and the pending language when one is cancelled", () => {
    // The draft is the target and the saved settings the source, so the phone and email go back
    // while the header message and the 58 mm width survive.
    expect(applySectionSnapshot(draft, saved, "general")).toEqual({
      ...saved,
      ...receipt(layout),
      displayLanguage: "pt",
    });
  });
});

// The clone shows that values are compared by content and not by reference. The language leaves
// its section clean because no section lists it among its fields.
test.each<[string, SectionId, Changes, boolean]>([
  ["an equal copy", "payments", structuredClone(saved), false],
  ["another order", "payments", { enabledPaymentMethods: ["MOBILE_MONEY", "CASH"] }, true],
  ["a shorter list", "interface", { autoHideSidebarRoutes: [] }, true],
  ["a pending language", "general", { displayLanguage: "en" }, false],
  ["no thank-you message", "receipt", receipt({ identity: { thankYouMessage: null } }), true],
])("dirty state with %s", (_, section, changes, isDirty) => {
  expect(isSectionDirty({ ...saved, ...changes }, saved, section)).toBe(isDirty);
});

/**
 * Each row gives a section, the change and the end of the expected label key. The first row is
 * wrong twice, with a blank name and a bad email, and so fixes which problem is reported first.
 * The long logo has 22 characters of prefix and 500 of data, 522 in all.
 */
const invalid: [SectionId, Changes, string][] = [
  ["general", { companyName: " ", ...receipt({ identity: { email: "a" } }) }, "companyRequired"],
  ["general", { currency: "ABC" }, "unsupportedCurrency"],
  ["general", receipt({ identity: { email: "bonjour@belair" } }), "invalidEmail"],
  ["general", receipt({ identity: { website: "belair" } }), "invalidWebsite"],
  ["receipt", { logoPath: " HTTPS://belair.bj/logo.png" }, "localLogo"],
  ["receipt", { logoPath: `data:image/png;base64,${"A".repeat(500)}` }, "longLogo"],
  ["print", devices({ printer: { autoPrintReceipt: true } }), "autoPrintRequiresSilent"],
  ["print", devices({ cashDrawer: { autoOpenAfterCashSale: true } }), "autoDrawerRequiresDriver"],
  ["print", devices({ cashDrawer: { driver: "NETWORK_ESC_POS" } }), "drawerHostRequired"],
  ["payments", { paymentQuickAmountsCents: [] }, "quickAmountRequired"],
  ["payments", { enabledPaymentMethods: [] }, "paymentMethodRequired"],
];

test.each(invalid)("%s refuses a wrong value only while it is new (case %#)", (section, changes, problem) => {
  // The same wrong settings play both roles: first as a draft against the sample, where they must
  // be refused, then as the saved state, where they must not block other changes.
  const wrong = { ...saved, ...changes };
  expect(settingsSectionValidationError(wrong, saved, section)?.key).toBe(`settings.validation.${problem}`);

  // Makes the peripheral document differ while its printer and cash drawer stay the same, so the
  // print rules must not fire merely because the document has changed.
  const peripheralConfig = { ...wrong.peripheralConfig, keyboard: { shortcutsEnabled: false } };
  const changedElsewhere = { ...wrong, phone: "97", receiptFooterMessage: "À bientôt", peripheralConfig };
  expect(settingsSectionValidationError(changedElsewhere, wrong, section)).toBeNull();
});

// The last row turns on automatic printing as a refused case above does, but also names a default
// printer, which makes it acceptable.
test.each<[SectionId, Changes]>([
  ["general", receipt({ identity: { email: "a@b.bj", website: "HTTPS://belair.bj/promo" } })],
  ["receipt", { logoPath: "file:///C:/logo.png" }],
  ["print", { defaultPrinter: "Caisse", ...devices({ printer: { autoPrintReceipt: true } }) }],
])("%s accepts sound changes", (section, changes) => {
  expect(settingsSectionValidationError({ ...saved, ...changes }, saved, section)).toBeNull();
});

// The label printer and the scanner make the print section dirty, yet the test receipt uses
// neither, so the last row expects no wait.
test.each<[Changes, boolean]>([
  [{ defaultPrinter: "Caisse" }, true],
  [devices({ printer: { receipt58Profile: "NARROW_48MM" } }), true],
  [{ displayLanguage: "en" }, true],
  [{ companyName: "Autre" }, true],
  [{ receiptFooterMessage: "À bientôt" }, true],
  [devices({ printer: { labelPrinterName: "Étiquettes" }, scanner: { enabled: false } }), false],
])("the printer test waits only for what it would print (case %#)", (changes, needsSave) => {
  expect(printerTestNeedsSave({ ...saved, ...changes }, saved)).toBe(needsSave);
});
