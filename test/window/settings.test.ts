// The settings page, end to end.

import { readFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { getSettingsForStore } from "../../main/access/settings/settings.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { storeLogoAddress } from "../../shared/printing/receipt-logo.ts";
import { startNetworkDrawer } from "../fixtures/network-drawer.ts";
import { printedBy, resetPrinters } from "../fixtures/printers.ts";
import { storeId } from "../fixtures/products.ts";
import { pin } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  checkbox,
  dialog,
  fakeReplies,
  field,
  heading,
  isUncovered,
  link,
  openSignedInPage,
  page,
  pressKeys,
  refuseRequests,
  type SignedInPageOptions,
  scan,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * Drives the settings page in the browser and compares the outcome with what the database holds. A
 * test usually opens one section as a signed-in user, edits fields, saves, waits for the page to
 * confirm, and then reads the settings back through stored(). All tests share one shop, and the
 * settings row is put back after each of them, so a test may leave any value in it. Replies of the
 * service are refused or faked where a failure is needed that the real service would not give.
 */
const imageFile = path.resolve(import.meta.dirname, "..", "..", "scripts", "fill", "images", "can.png");
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
  // A later test expects exactly one printed page on this desktop, so the printers start from a
  // known state.
  resetPrinters(shop.desktop);
});
afterAll(() => shop.close());
// Vitest runs the function returned here after the test. The id is split off because it selects
// the row, while the other columns are written back as they were. Changes to other tables are not
// undone.
beforeEach(() => {
  const { id, ...settings } = getDatabaseClient().get("CompanySettings", {});
  return () => getDatabaseClient().updateOne("CompanySettings", { id }, settings);
});

/**
 * Reads afresh at each call, so it can be polled, and a result taken before a save does not change
 * afterwards.
 */
const stored = () => getSettingsForStore(storeId());
/**
 * The title alone might match something else on the page, so the match must also be a button of
 * the tab bar.
 */
const tab = (name: string) => page.getByTitle(name, { exact: true }).and(page.locator(".tabs button"));
const card = (title: string) => page.locator(".card", { has: page.getByRole("heading", { name: title }) });

/**
 * The options are spread last, so a test can turn the touch keyboard on or give other permissions.
 */
async function openSection(name: string, options: SignedInPageOptions = {}) {
  await openSignedInPage(shop, { path: "/settings", touch: false, ...options });
  await tab(name).click();
}

/**
 * Waits until the page reports the section as up to date, so that a read of stored() straight
 * after it finds the saved values. Tests that expect a refusal click the button themselves.
 */
async function saveSection() {
  await button("Enregistrer la section").click();
  await waitForText("Section à jour");
}

test("a new currency is saved only after validation and the typed word", async () => {
  await openSection("Général", { touch: true });
  await field("Devise").selectOption("GNF");
  await field("Email reçu").fill("bonjour@belair");
  // The touch keyboard is on in this test and is closed before each save.
  await button("Fermer le clavier tactile").click();
  await button("Enregistrer la section").click();
  await waitForText("Email reçu invalide.");
  await page.keyboard.press("End");
  await page.keyboard.type(".bj");
  await button("Fermer le clavier tactile").click();
  await button("Enregistrer la section").click();

  await field("Tapez CHANGER pour confirmer").press("Enter");
  await waitForText("Tapez CHANGER pour confirmer ce changement.");
  // Spreads into the seven letters and then the space bar, so the word is entered as "CHANGER "
  // and must be accepted despite the trailing space.
  await pressKeys(..."CHANGER", "Espace");
  await button("Confirmer et enregistrer").click();
  await waitForToast("Général sauvegardé.");
  expect(stored()).toMatchObject({
    currency: "GNF",
    receiptConfig: { identity: { email: "bonjour@belair.bj" } },
  });
});

test("a language that is only tried survives a section's save, and goes with the page", async () => {
  await openSection("Général");
  await field("Langue de l'interface").selectOption("en");
  // The labels have just changed language, so this field and the save button are found by name and
  // class instead of by their text.
  await page.locator("[name=phone]").fill("97 00");
  await page.locator(".action-bar .primary").click();
  await waitForToast("Général sauvegardé.");
  await heading("Settings").waitFor();
  // The phone number is stored, but the language stays French: saving the section must not carry
  // along a language that is only being tried.
  expect(stored()).toMatchObject({ phone: "97 00", displayLanguage: "fr" });

  // Leaving the page drops the tried language, which is why the next link is looked for in French
  // again. Afterwards the language's own button stores it.
  await link("Products").click();
  await button("Leave without saving").click();
  await link("Paramètres").click();
  await field("Langue de l'interface").selectOption("en");
  await button("Save language").click();
  await link("Products").waitFor();
  await expect.poll(() => stored().displayLanguage).toBe("en");
});

test("typed text is kept through tidying, a refusal and a declined change of section", async () => {
  await openSection("Interface");
  const limit = field("Durée maximale de session (minutes)");
  await limit.click();
  // Typed key by key into the clicked field. The exact 480 expected below also shows that no
  // digits of an earlier value are left around it.
  await page.keyboard.type("480");
  const accept = refuseRequests("settings:update", "FORBIDDEN: Non.");
  await button("Enregistrer la section").click();
  await waitForText("Permission insuffisante.");
  await tab("Reçu").click();
  // Declines to leave the section. The save that follows types nothing again, so it succeeds only
  // if the draft outlived both the refusal and this dialog.
  await button("Annuler", dialog()).last().click();
  accept();
  await saveSection();
  expect(stored().sessionAbsoluteTimeoutMinutes).toBe(480);

  // The opposite case: 2000 is given up on leaving, and the field returns to the stored 480.
  await limit.fill("2000");
  await tab("Reçu").click();
  await button("Quitter sans enregistrer").click();
  await tab("Interface").click();
  expect(await limit.inputValue()).toBe("480");
});

test("a number that can't be stored stays in its field until it is put right or cancelled", async () => {
  await openSection("Interface");
  const length = field("Durée maximale de session (minutes)");
  const before = await length.inputValue();
  // The point is read as a decimal separator, so 1.440 is not taken for 1440. The text must stay
  // as typed, for the user to correct it.
  await length.fill("1.440");
  await button("Enregistrer la section").click();
  // The pattern takes any white space between the digits, as French number formatting may use a
  // special space there.
  await waitForText(/^Le point sépare les décimales\. Pour les milliers, écrivez 1\s440\.$/);
  expect(await length.inputValue()).toBe("1.440");
  await button("Annuler").click();
  expect(await length.inputValue()).toBe(before);
  await length.fill("1 440");
  await saveSection();
  expect(stored().sessionAbsoluteTimeoutMinutes).toBe(1440);
});

test("every choice for the receipt is in sight on a narrow screen, also in Portuguese", async () => {
  // Written before the page opens, so that it starts in Portuguese. The cleanup after each test
  // brings the earlier language back.
  getDatabaseClient().update("CompanySettings", {}, { displayLanguage: "pt" });
  await openSignedInPage(shop, { path: "/settings", touch: false, size: { width: 1024, height: 600 } });
  await button("Recibo").click();
  expect(await isUncovered(button("Auto"))).toBe(true);
});

test("the receipt preview follows the draft, and shows the logo once it is saved", async () => {
  await openSection("Reçu");
  const preview = page.locator("iframe").last().contentFrame();
  await field("Message d’en-tête").pressSequentially("Ouvert le dimanche");
  await preview.getByText("Ouvert le dimanche").waitFor();
  // The click is forced past Playwright's checks, which would otherwise wait for the frame to be
  // able to receive it. The preview must not take the focus, or typed keys would go to it.
  await page.locator("iframe").last().click({ force: true });
  expect(await page.evaluate("document.activeElement.tagName"), "what has the focus").not.toBe("IFRAME");
  await checkbox(/^Caissier$/).uncheck();
  // No file is expected under this name, which brings up the state of a logo that is set but
  // missing.
  await field("Chemin du fichier logo").fill(path.join(shop.dataDirectory, "none.png"));
  await saveSection();
  await waitForText("Absent du reçu");
  const logo = preview.locator("img.logo");
  // Waits for the element to be in the document, since the default is to wait until it is visible,
  // and here it must stay hidden.
  await logo.waitFor({ state: "attached" });
  expect(await logo.isVisible(), "a sign for the missing logo").toBe(false);
  await field("Chemin du fichier logo").fill(imageFile);
  await waitForText("À enregistrer");
  await saveSection();
  await waitForText("Actif sur le reçu");

  await logo.waitFor();
  // The picture is loaded from the fixed address for the logo, not from the path typed into the
  // field.
  expect(await logo.getAttribute("src")).toBe(storeLogoAddress);
  expect(await preview.getByText("Lucas M.").count()).toBe(0);
  expect(stored()).toMatchObject({ showCashierOnReceipt: false, logoPath: imageFile });
});

test("printer and drawer are tested once they are saved, the scanner at once", async ({ onTestFinished }) => {
  const drawer = await startNetworkDrawer();
  // Registered right after the start, so the drawer's server is stopped even if a later step
  // fails.
  onTestFinished(drawer.stop);
  await openSection("Périphériques");
  await field("Imprimante de reçus").selectOption("Caisse");
  await field("Canal matériel").selectOption("NETWORK_ESC_POS");
  await field("Adresse imprimante").fill(drawer.settings.networkHost);
  await field("Port TCP").fill(String(drawer.settings.networkPort));
  await field("Tester une lecture").click();
  await scan("6001234");
  await waitForText("Code détecté : 6001234");
  // The scanned code is reported in the text and must not stay behind in the field.
  expect(await field("Tester une lecture").inputValue()).toBe("");
  await field("Tester une lecture").fill("600");
  // A key that comes sooner behind a scan is the scanner's.
  await page.waitForTimeout(100);
  // After the pause, Tab counts as a key of the user: it moves the focus out of the field, and no
  // other input takes it.
  await field("Tester une lecture").press("Tab");
  expect(await page.locator("input:focus").count()).toBe(0);
  // The new printer and drawer settings are still a draft at this point, so their tests are locked
  // until the save.
  expect([
    await button("Imprimer un test").isDisabled(),
    await field("PIN utilisateur pour le test").isDisabled(),
  ]).toEqual([true, true]);
  await saveSection();

  await button("Imprimer un test").click();
  await waitForToast("Test envoyé à Caisse.");
  expect(printedBy(shop.desktop)).toHaveLength(1);

  await field("PIN utilisateur pour le test").fill("0000");
  await button("Tester l’ouverture").click();
  // Looked for inside the drawer's card, so the message must appear beside the test it belongs to.
  await waitForText("PIN utilisateur invalide.", card("Tiroir-caisse"));
  await field("PIN utilisateur pour le test").fill(pin);
  await button("Tester l’ouverture").click();
  // Two attempts were made, but a single command is expected: the wrong PIN must not reach the
  // drawer. It is polled because the command arrives over the network.
  await expect.poll(() => drawer.commands).toHaveLength(1);
});

test("each payment block is saved alone, and the others stay pending", async () => {
  await openSection("Paiements");
  const amounts = card("Montants rapides");
  const methods = card("Méthodes visibles");
  await checkbox("Carte").click();
  // The third amount is being edited when the first is removed, so it becomes the second. The 25
  // must still land on it, giving 1000, 2500, 5000.
  await button("Modifier", amounts).nth(2).click();
  await button("Supprimer", amounts).first().click();
  await field("Modifier bouton").fill("25");
  // The typed amount has not been taken over into the list yet, so the block refuses to save until
  // Enter does that.
  await button("Enregistrer ce bloc", amounts).click();
  await waitForText("Appuyez sur « Modifier » pour prendre ce montant, ou videz ce champ.");
  await field("Modifier bouton").press("Enter");
  await button("Enregistrer ce bloc", amounts).click();
  await waitForToast("Montants rapides sauvegardé.");
  const { paymentQuickAmountsCents, enabledPaymentMethods } = stored();
  expect(paymentQuickAmountsCents).toEqual([1000, 2500, 5000]);
  // The card method was unticked before this save, but it belongs to the other block and must
  // still be stored as enabled.
  expect(enabledPaymentMethods).toContain("CARD");

  await button("Descendre", methods).first().click();
  await button("Enregistrer ce bloc", methods).click();
  await waitForToast("Méthodes visibles");
  expect(stored().enabledPaymentMethods.slice(0, 3)).toEqual(["MOBILE_MONEY", "CASH", "BANK_TRANSFER"]);
});

test("a network of the shop's own is added, saved and moved, while another one's edit stays pending", async () => {
  await openSection("Paiements");
  await button("Ouvrir M-Pesa").click();
  await field("Numéro marchand").fill("4411");
  await button("Replier M-Pesa").click();
  await button("Ajouter un réseau").click();
  // Typed without a click, so the new network's name field must have the focus already. The space
  // at the end is gone from the name on the buttons.
  await page.keyboard.type("Kora Pay ");
  await button("Enregistrer Kora Pay").click();
  await waitForText("Importez une icône pour ce réseau.");

  const icon = page.locator("[type=file]").first();
  const png = (buffer: Buffer) => ({ name: "icon.png", mimeType: "image/png", buffer });
  // One byte above the limit of 512 × 1024.
  await icon.setInputFiles(png(Buffer.alloc(512 * 1024 + 1)));
  await waitForText("L’image doit faire 512 Ko maximum.");
  // The name and type claim a PNG, so this is refused only if the content itself is examined.
  await icon.setInputFiles(png(Buffer.from("not an image")));
  await waitForText("Choisissez une image PNG, JPEG ou WebP valide.");
  await icon.setInputFiles(png(readFileSync(imageFile)));
  await button("Remplacer l’icône").waitFor();
  expect(await button("Monter Kora Pay").isDisabled()).toBe(true);

  // The faked reply is a success that carries the settings as they were before the save. The page
  // must notice that its network is not in them, and must not announce it as saved.
  const answerTruly = fakeReplies("settings:update", stored());
  await button("Enregistrer Kora Pay").click();
  await waitForText("La modification n’a pas été enregistrée.");
  answerTruly();
  await button("Enregistrer Kora Pay").click();
  await waitForToast("Réseau Kora Pay enregistré.");
  await button("Monter Kora Pay").click();
  await button("Enregistrer l’ordre").click();
  await waitForToast("Ordre des réseaux enregistré.");

  const { providers, accounts } = stored().mobileMoneyConfig;
  // The new network was added at the end, so one step up puts it just before the last one.
  expect(providers.map(({ name }) => name).slice(-2)).toEqual(["Kora Pay", "Airtel Money"]);
  // The number typed for M-Pesa at the start was not sent with the other network's save or with
  // the new order. It is still marked as the one entry not saved.
  expect(accounts["m-pesa"]?.merchantNumber).toBe("");
  expect(await page.getByRole("listitem").filter({ hasText: "Non enregistré" }).allInnerTexts()).toEqual([
    expect.stringContaining("M-Pesa"),
  ]);
});

test("a user sees the sections and changes the fields that their permissions open", async () => {
  await openSection("Général", {
    permissions: [
      "settings.read",
      "settings.general.read",
      "settings.general.currency.update",
      "settings.pos.read",
      "cloud_api.read",
    ],
  });
  expect(await page.locator(".tabs button").allInnerTexts()).toEqual(["Général", "Caisse / POS", "API Cloud"]);
  const isEnabled = (name: string) => field(name).isEnabled();
  // Of the three fields, only the currency has an update permission in the list above.
  expect(await Promise.all(["Devise", "Site web", "Langue de l'interface"].map(isEnabled))).toEqual([
    true,
    false,
    false,
  ]);

  // This section is visited first because the way back from the cloud section must lead to it,
  // with the focus on the tab that was left.
  await tab("Caisse / POS").click();
  await tab("API Cloud").click();
  await button("Retour aux paramètres").click();
  await waitForText("Vous avez la permission de consulter les paramètres, mais pas de les modifier.");
  expect(await checkbox("Cartes produits").isDisabled()).toBe(true);
  await tab("API Cloud").and(page.locator(":focus")).waitFor();
});

test("an update is offered step by step, and a cancelled log export is no error", async () => {
  await openSection("Mises à jour");
  // A second session fetches the real status, so that the faked replies below differ from it only
  // in the fields under test.
  const token = shop.signInWith(["settings.read", "settings.updates.read"]);
  const status = await shop.request("updates:getStatus", { token });
  fakeReplies("updates:check", { ...status, state: "AVAILABLE", availableVersion: "9.1.0" });
  fakeReplies("updates:download", { ...status, state: "ERROR", error: "Serveur injoignable." });
  expect(await button("Télécharger").isDisabled()).toBe(true);
  await button("Vérifier").click();
  await waitForText("9.1.0");
  await button("Télécharger").click();
  await waitForText("Serveur injoignable.");
  // The download ended in an error, so the step after it must stay locked.
  expect(await button("Installer et redémarrer").isDisabled()).toBe(true);

  await tab("Avancé").click();
  await button("Exporter").click();
  await waitForToast("Export des journaux techniques annulé.");
});
