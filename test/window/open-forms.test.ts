// Pages and forms that are open while another till changes what they show.
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Channel } from "../../bridge/types.ts";
import { getSettingsForStore } from "../../main/access/settings/settings.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { rememberCloudEntityId } from "../../main/sync/identity/entity-map.ts";
import { allPermissionKeys } from "../../shared/access/permission-catalog.ts";
import type { SettingsUpdate } from "../../shared/settings/settings.ts";
import { closeCashDay, openCashDay } from "../fixtures/cash-day.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { announceNews } from "../fixtures/news.ts";
import { insertProduct, storeId } from "../fixtures/products.ts";
import { addPromotion } from "../fixtures/promotion-form.ts";
import { sell } from "../fixtures/sales.ts";
import { insertTaxCategory } from "../fixtures/taxes.ts";
import { addRole, addUser, openSession } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  checkbox,
  dialog,
  expectText,
  field,
  fillIn,
  goTo,
  heading,
  intercept,
  link,
  openSignedInPage,
  page,
  region,
  row,
  searchField,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * One shop and one database serve all the tests in turn. Rows, settings and an open cash day
 * outlive the test that made them, and a later test may count on them.
 */
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

/**
 * This is the getter itself, called at each use. Writes through it play the other till: the open
 * page isn't told of them until announceNews, or until it asks the service again.
 */
const db = getDatabaseClient;
/**
 * Polls because a field is filled only after the answer has arrived and been drawn. Amounts are
 * stored in cents and shown with two decimals, so 70_000 reads "700,00".
 */
const waitForValue = (label: string, value: string) => expect.poll(() => field(label).inputValue()).toBe(value);
const nameShop = (companyName: string) => db().update("CompanySettings", {}, { companyName });
/**
 * Signs in once more with every permission. Its requests go through the shop's channels as those
 * of a real till would, whereas db() writes straight to the tables.
 */
const otherTill = () => ({ request: shop.request, token: shop.signInWith(allPermissionKeys) });

test("a product's threshold leaves the price and the variants as another till set them", async () => {
  const { id } = insertProduct({ name: "Riz", salePriceCents: 60_000 }, [{ name: "5 kg", priceCents: 100 }]);
  await openSignedInPage(shop, { path: "/products" });
  await row("Riz").waitFor();
  // The list has already been read with 600,00. The form has to show 700,00, so opening a row
  // can't rely on what the list holds.
  db().update("Product", { id }, { salePriceCents: 70_000 });
  await row("Riz").click();
  await waitForValue("Prix vente", "700,00");

  await field("Seuil bas").fill("5");
  // The form now holds an outdated price and outdated variants. A save that sent the whole form
  // would put back 70_000 and the variant's old price, so only the threshold may be written.
  db().update("Product", { id }, { salePriceCents: 75_000 });
  db().update("ProductVariant", { productId: id }, { priceCents: 200 });
  await button("Sauvegarder les informations").click();
  await waitForToast("Produit sauvegardé.");
  // After the save the form shows the other till's price as well, although nobody typed it here.
  await waitForValue("Prix vente", "750,00");
  expect(db().get("Product", { id }, { with: { variants: true } })).toMatchObject({
    salePriceCents: 75_000,
    lowStockThreshold: 5,
    variants: [{ priceCents: 200 }],
  });
});

test("a telephone number leaves a stopped credit stopped, and a customer is reactivated as they are now", async () => {
  const { id } = insertCustomer({ name: "Dossou Afi", creditLimitCents: 10_000_000 });
  await openSignedInPage(shop, { path: "/customers" });
  await button("Modifier").click();
  await field("Téléphone", dialog()).fill("97 00 00 01");
  // The dialog was opened with a limit of 10_000_000 and no city. Saving the telephone alone must
  // bring back neither, as the limit of 0 is what stops the credit.
  db().update("Customer", { id }, { creditLimitCents: 0, city: "Cotonou" });
  await button("Enregistrer").click();
  await waitForToast(/mis à jour/);
  expect(db().get("Customer", { id })).toMatchObject({ phone: "97 00 00 01", creditLimitCents: 0, city: "Cotonou" });

  db().update("Customer", { id }, { active: false });
  // Leaving the page and waiting for its button to go makes sure that "Activer" is found on a
  // freshly loaded list, not on the old one.
  await goTo("/");
  await button("Modifier").waitFor({ state: "detached" });
  await goTo("/customers");
  await button("Activer").waitFor();
  // Written after the list was read. Reactivating with the customer as listed would restore the
  // number ending in 01.
  db().update("Customer", { id }, { phone: "97 00 00 02" });
  await button("Activer").click();
  await button("Désactiver").waitFor();
  expect(db().get("Customer", { id })).toMatchObject({ active: true, phone: "97 00 00 02", creditLimitCents: 0 });
});

test("a supplier's notes leave the new telephone number", async () => {
  const { id } = db().insert("Supplier", { storeId: storeId(), supplierCode: "F-1", name: "Port", phone: "1" });
  await openSignedInPage(shop, { path: "/suppliers" });
  await row("Port").waitFor();
  // Two changes test two moments: "2" comes after the list was read and must show in the dialog,
  // while "3" comes after the dialog was filled and must survive the save.
  db().update("Supplier", { id }, { phone: "2" });
  await button("Modifier").click();
  await waitForValue("Téléphone", "2");
  db().update("Supplier", { id }, { phone: "3" });
  await field("Notes", dialog()).fill("Livre le mardi");
  await button("Enregistrer").click();
  await dialog().waitFor({ state: "detached" });
  expect(db().get("Supplier", { id })).toMatchObject({ phone: "3", notes: "Livre le mardi" });
});

test("a promotion's description leaves it stopped, and its targets are changed one by one", async () => {
  // Each product reaches the promotion by another way: salt is there from the start, soap is
  // ticked in the form, and oil is added by the other till while the form is open.
  const [salt, oil, soap] = ["Sel", "Huile", "Savon"].map((name) => insertProduct({ name }).id);
  const { id } = await addPromotion(
    { ...shop, token: openSession() },
    { name: "Soldes", scope: "PRODUCT", targets: [{ productId: salt }] },
  );
  await openSignedInPage(shop, { path: "/promotions" });
  await button("Modifier").click();
  await field("Description", dialog()).fill("Fin de série");
  await dialog().getByText("Savon").click();
  // The form still believes the promotion is running and knows only salt and soap. Saving its
  // whole content would start the promotion again and remove oil.
  db().update("Promotion", { id }, { status: "PAUSED", active: false });
  db().insert("PromotionTarget", { promotionId: id, productId: oil });
  await button("Enregistrer").click();
  await dialog().waitFor({ state: "detached" });
  const saved = db().get("Promotion", { id }, { with: { targets: true } });
  expect(saved).toMatchObject({ status: "PAUSED", active: false, description: "Fin de série" });
  // Both sides are sorted because the order of the targets doesn't matter here, only that none is
  // lost or doubled.
  expect(saved.targets.map(({ productId }) => productId).sort()).toEqual([salt, oil, soap].sort());
});

test("a refresh shows the user and the role as they are now, and a save keeps what was changed elsewhere", async () => {
  const role = addRole("Vendeur", ["sales.read"]);
  const { id } = addUser("awa", { roleId: role.id });
  await openSignedInPage(shop, { path: "/users" });
  await row("awa").click();
  await waitForValue("Username", "awa");
  await field("Téléphone").fill("97");
  // The typed telephone number is not saved yet. The refresh has to bring in this address and
  // still leave "97" in its field, since the save further down is expected to store it.
  db().update("User", { id }, { email: "awa@boutique.example" });
  await button("Rafraîchir").click();
  await waitForValue("Email", "awa@boutique.example");
  db().update("User", { id }, { email: "awa2@boutique.example" });
  // This arrives when the page has already read the account once more.
  intercept("users:update", (askService) => {
    // The name changes when the save is already on its way, so nothing the page reads beforehand
    // can preserve it. It survives only if the request leaves out fields that weren't edited.
    db().update("User", { id }, { fullName: "Awa D." });
    return askService();
  });
  await button("Enregistrer").click();
  await waitForToast("Utilisateur mis à jour.");
  const changed = { phone: "97", email: "awa2@boutique.example", fullName: "Awa D." };
  expect(db().get("User", { id })).toMatchObject(changed);

  await button("Rôles & permissions").click();
  await page.locator(".record", { hasText: "Vendeur" }).click();
  await heading("Vendeur").waitFor();
  // Finds the box by the exact text of its permission key, so that a key contained in a longer
  // text can't match by accident.
  const box = (key: string) =>
    page.locator("label", { has: page.getByText(key, { exact: true }) }).getByRole("checkbox");
  await box("customers.read").check();
  const grant = (key: string) =>
    db().insert("RolePermission", { roleId: role.id, permissionId: db().get("Permission", { key }).id });
  // Granted before the refresh, so the page gets to see it. "stock.read" is granted after the
  // refresh, and the page saves without knowing of it.
  grant("products.read");
  await button("Rafraîchir").click();
  await expect.poll(() => box("products.read").isChecked()).toBe(true);
  grant("stock.read");
  await button("Enregistrer").click();
  await waitForToast("Rôle sauvegardé.");
  const keys = db().many("RolePermission", { roleId: role.id }, { with: { permission: true } });
  // One key was in the role from the start, one was ticked here, and two came from the other till.
  // Sending the page's own full list would have dropped "stock.read".
  expect(keys.map(({ permission }) => permission.key).sort()).toEqual([
    "customers.read",
    "products.read",
    "sales.read",
    "stock.read",
  ]);
});

test("one tap on the menu or on another row asks before it drops what was typed", async () => {
  // Asked for by its title, because the question can stand above another open dialog, as it does
  // for the new section further down.
  const question = () => dialog("Modifications non enregistrées");
  const stay = () => button("Annuler", question()).click();
  insertProduct({ name: "Café" });
  insertProduct({ name: "Thé" });
  addRole("Magasinier", []);

  await openSignedInPage(shop, { path: "/products", touch: false });
  await row("Café").click();
  await field("Prix vente").fill("900");
  await row("Thé").click();
  await stay();
  // The search takes the edited product out of the list. Its form must stay open with the typed
  // 900 all the same.
  await searchField().fill("Thé");
  await row("Café").waitFor({ state: "detached" });
  expect(await field("Prix vente").inputValue()).toBe("900");
  await button("Nouveau produit").click();
  await button("Quitter sans enregistrer", question()).click();

  await field("Nom du produit").fill("Savon noir");
  await link("Stock").click();
  await stay();
  expect(await field("Nom du produit").inputValue()).toBe("Savon noir");
  await link("Étiquettes").click();
  await button("Quitter sans enregistrer", question()).click();

  // A print queue counts as unsaved work too, but the question has a title of its own.
  await field("Sélection multiple").check();
  await field("Sélectionner Café").check();
  await field("Sélectionner Thé").check();
  await link("Stock").click();
  await button("Annuler", dialog("File d’impression non imprimée")).click();

  await openSignedInPage(shop, { path: "/users", touch: false });
  await button("Rôles & permissions").click();
  await button("Nouveau rôle").first().click();
  await field("Nom du rôle").fill("Renfort");
  await page.locator(".record", { hasText: "Magasinier" }).click();
  await stay();
  await link("Stock").click();
  await stay();
  expect(await field("Nom du rôle").inputValue()).toBe("Renfort");

  await openSignedInPage(shop, { path: "/services", touch: false });
  await button("Ajouter une section").click();
  await dialog().getByRole("textbox").fill("Coiffure");
  // Escape would close the section's dialog and lose "Coiffure", so it asks first. The question is
  // left unanswered on purpose for the next step.
  await page.keyboard.press("Escape");
  await question().waitFor();
  // The window's cross asks the same, which the waiting question answers too.
  const held = page.waitForEvent("dialog").then((browserQuestion) => browserQuestion.dismiss());
  // With runBeforeUnload the page may object to being closed, and the browser then shows its own
  // question. Dismissing that one keeps the page open for the checks that follow.
  await page.close({ runBeforeUnload: true });
  await held;
  // Gives the page a moment to react to the refused closing. A second question would then be found
  // after the first is answered, and the count of 0 would fail.
  await page.evaluate("new Promise((done) => setTimeout(done, 100))");
  await stay();
  expect(await question().count()).toBe(0);
  expect(await dialog().getByRole("textbox").inputValue()).toBe("Coiffure");

  await openSignedInPage(shop, { path: "/taxes", touch: false });
  // Two forms on one page now hold typed text. Leaving must take one answer for both, so a single
  // click on the quit button has to lead to the stock page.
  for (const title of ["Taux de taxe", "Catégories fiscales"])
    await region(title).getByRole("textbox").first().fill("TVA");
  await link("Stock").click();
  await stay();
  await link("Stock").click();
  await button("Quitter sans enregistrer", question()).click();
  await heading("Stock").first().waitFor();
});

test("a new name leaves a category, a tax rate and a service as another till set them", async () => {
  const category = db().insert("Category", { storeId: storeId(), name: "Épices" });
  const rate = db().insert("TaxRate", { storeId: storeId(), name: "TVA", code: "TVA", rateBps: 1800 });
  const haircut = insertProduct({ name: "Coupe", kind: "SERVICE", salePriceCents: 100_000, taxable: false });

  await openSignedInPage(shop, { path: "/categories", touch: false });
  await page.getByRole("tree").getByText("Épices").click();
  await button("Modifier").click();
  await field("Nom").fill("Épices douces");
  // The three parts of this test share one pattern: open the form, type a name, change another
  // field from outside, save, then expect both changes in the database.
  db().update("Category", { id: category.id }, { description: "Au détail" });
  await button("Mettre à jour").click();
  await expect.poll(() => db().get("Category", { id: category.id }).name).toBe("Épices douces");
  expect(db().get("Category", { id: category.id }).description).toBe("Au détail");

  await goTo("/taxes");
  await button("Modifier", row("TVA")).click();
  await field("Nom", region("Taux de taxe")).fill("TVA réduite");
  // The form still holds 1800 basis points, which is 18 %. After the save the rate must be the
  // other till's 900, or 9 %, next to the new name.
  db().update("TaxRate", { id: rate.id }, { rateBps: 900 });
  await button("Mettre à jour le taux").click();
  await waitForToast("Taux mis à jour.");
  expect(db().get("TaxRate", { id: rate.id })).toMatchObject({ name: "TVA réduite", rateBps: 900 });

  await goTo("/services");
  await button("Modifier Coupe").click();
  await field("Nom du service").fill("Coupe homme");
  db().update("Product", { id: haircut.id }, { salePriceCents: 150_000 });
  await button("Enregistrer").click();
  await dialog().waitFor({ state: "detached" });
  expect(db().get("Product", { id: haircut.id })).toMatchObject({ name: "Coupe homme", salePriceCents: 150_000 });
});

test("a form goes on where another till has deleted its category, or deactivated its tax", async () => {
  const category = db().insert("Category", { storeId: storeId(), name: "Farines" });
  const tax = db().insert("TaxCategory", { storeId: storeId(), name: "Normale", code: "NORMALE" });
  await openSignedInPage(shop, { path: "/categories", touch: false });
  await page.getByRole("tree").getByText("Farines").click();
  await button("Modifier").click();
  await field("Nom").fill("Farines de maïs");
  // The deletion only marks the row, which stays in the table. That is why the count below looks
  // for active categories.
  db().update("Category", { id: category.id }, { deletedAt: new Date(), active: false });
  // Nobody creates it again before the page has told that it is gone.
  await button("Mettre à jour").click();
  await waitForText("Catégorie introuvable pour ce magasin.");
  // The refusal turns the form into one for a new category and keeps the typed name, so creating
  // it takes a second, deliberate click.
  await button("Créer la catégorie").click();
  await waitForToast("Catégorie créée.");
  expect(db().count("Category", { name: "Farines de maïs", active: true })).toBe(1);

  await goTo("/taxes");
  // The page has a form for rates and one for categories, with fields and buttons of the same
  // names, so each is looked for within its region.
  await button("Modifier", region("Catégories fiscales")).click();
  await field("Description", region("Catégories fiscales")).fill("Taux plein");
  db().update("TaxCategory", { id: tax.id }, { active: false });
  // Here the open form hears of the change: its box for an active category follows to unticked,
  // while the typed description stays and can still be saved.
  announceNews();
  await expect.poll(() => checkbox("Catégorie active").isChecked()).toBe(false);
  await button("Mettre à jour la catégorie").click();
  await expect.poll(() => db().get("TaxCategory", { id: tax.id }).description).toBe("Taux plein");
});

test("open forms keep a category that has taken over the id of another till", async () => {
  const categories = ["Huiles", "Sels"].map((name) => db().insert("Category", { storeId: storeId(), name }));
  // Plays a category taking over another till's id: the row gets the new id, the old id is
  // recorded as pointing to it, and the page is told. The row is found by its stored name, so this
  // must run before a new name is saved.
  const takeIdOf = (name: string) => {
    db().update("Category", { name }, { id: `their ${name}` });
    for (const { id } of categories.filter((one) => one.name === name)) {
      rememberCloudEntityId("Category", id, `their ${name}`);
    }
    announceNews();
  };
  await openSignedInPage(shop, { path: "/categories", touch: false });
  await page.getByRole("tree").getByText("Sels").click();
  await button("Modifier").click();
  await field("Nom").fill("Sels fins");
  takeIdOf("Sels");
  // The button offers a creation by now, yet the typed name has to land on the existing row under
  // its new id.
  await button("Créer la catégorie").click();
  await expect.poll(() => db().get("Category", { id: "their Sels" }).name).toBe("Sels fins");

  await goTo("/products");
  await button("Nouveau produit").click();
  await fillIn({ "Nom du produit": "Huile de palme", "Prix vente": "900" });
  await field("Régime fiscal").selectOption("Aucune taxe — produit non taxable");
  await button("Catégorie").click();
  await page.getByRole("treeitem", { name: "Huiles" }).click();
  // This rename serves as a signal. Once the picker shows "Sels gros", the page has read the
  // categories again, and the new id of "Huiles" has arrived with them.
  db().update("Category", { id: "their Sels" }, { name: "Sels gros" });
  takeIdOf("Huiles");
  await button("Catégorie").click();
  await page.getByRole("treeitem", { name: "Sels gros" }).waitFor();
  await page.keyboard.press("Escape");
  // The category was picked under an id that no longer exists. The form must still show its name,
  // and the product must be stored with "their Huiles".
  await expectText(button("Catégorie"), "Huiles");
  await button("Créer le produit").click();
  // The product isn't there until the creation is done, so the lookup may find nothing at first
  // and the poll goes on.
  await expect.poll(() => db().one("Product", { name: "Huile de palme" })?.categoryId).toBe("their Huiles");
});

test("what two tills have changed is told before it is replaced, and what is put back stays as it is", async () => {
  const { id } = insertProduct({ name: "Mil", salePriceCents: 60_000 });
  const price = () => db().get("Product", { id }).salePriceCents;
  const setPrice = (salePriceCents: number) => db().update("Product", { id }, { salePriceCents });
  const save = () => button("Sauvegarder les informations");
  await openSignedInPage(shop, { path: "/products", touch: false });
  await row("Mil").click();
  await waitForValue("Prix vente", "600,00");
  await field("Prix vente").fill("650");
  // The form was filled at 600 and 650 is typed over it, while the database moves to 750. Both
  // sides have changed the same field, so the first save only warns and writes nothing.
  setPrice(75_000);
  await save().click();
  // The \s also matches the no-break spaces that French puts inside its quotation marks.
  await waitForText(/^Changé à un autre poste : «\s750,00\s»/);
  expect(price()).toBe(75_000);
  // The user has now been told of the 750, so saving again replaces it with 650.
  await save().click();
  await waitForToast("Produit sauvegardé.");
  expect(price()).toBe(65_000);

  // The price that was saved here is no change of others.
  await field("Prix vente").fill("700");
  // The form has to compare with the 650 it saved itself. If it still compared with 600 or 750,
  // this first click would warn instead of saving.
  await save().click();
  await expect.poll(price).toBe(70_000);

  await field("Prix vente").fill("750");
  setPrice(80_000);
  announceNews();
  // The new price in the list shows that the page has read the news before typing goes on.
  await expectText(row("Mil"), "800");
  // 700 is the price last saved here, so typing it again undoes the edit. The save then carries
  // the threshold alone, and the other till's 800 stays.
  await field("Prix vente").fill("700");
  await field("Seuil bas").fill("3");
  await save().click();
  await expect.poll(() => db().get("Product", { id }).lowStockThreshold).toBe(3);
  expect(price()).toBe(80_000);

  // The price is saved from another tab than its own.
  await field("Prix vente").fill("850");
  // The typed 850 now stands against a stored 900. Adding a variant has to give the same warning
  // as the save button of the price's own tab.
  setPrice(90_000);
  await button("Variantes").click();
  await field("Nom variante").fill("Sac");
  await button("Ajouter la variante").click();
  await waitForText(/^Changé à un autre poste : «\s900,00\s»/);
});

test("one box of the taxes or of the settings leaves the rest as another till has set it", async ({
  onTestFinished,
}) => {
  const { id, ...before } = db().get("CompanySettings", {});
  // The company's settings are a single row that later tests use too. It is put back even when
  // this test fails, and the id is kept apart to find the row.
  onTestFinished(() => void db().updateOne("CompanySettings", { id }, before));
  const settings = () => getSettingsForStore(storeId());
  const { token } = otherTill();
  const change = (settings: SettingsUpdate) => shop.request("settings:update", { token, settings });
  db().update("CompanySettings", { id }, { taxMode: "ADDED" });
  await change({ enabledPaymentMethods: ["CASH", "CARD", "BANK_TRANSFER", "CUSTOMER_CREDIT"] });

  await openSignedInPage(shop, { path: "/taxes", touch: false });
  await checkbox("Afficher le détail des taxes sur le reçu").uncheck();
  // The box is already unticked but not saved. The page must take over the new tax mode without
  // ticking the box again, which the pressed button and the saved values show.
  db().update("CompanySettings", { id }, { taxMode: "INCLUDED" });
  announceNews();
  await page.locator("[aria-pressed=true]", { hasText: "Incluses dans le prix" }).waitFor();
  // The page doesn't know this category yet.
  insertTaxCategory("RECENTE", []);
  // No news is announced for this one, so the form still holds the former default. Saving must
  // leave that field out.
  db().update("CompanySettings", { id }, { defaultTaxCategoryId: "RECENTE" });
  await button("Enregistrer les réglages").click();
  await waitForText("Réglages à jour");
  expect(db().get("CompanySettings", { id })).toMatchObject({
    taxMode: "INCLUDED",
    showTaxOnReceipt: false,
    defaultTaxCategoryId: "RECENTE",
  });

  await goTo("/settings");
  await button("Paiements").click();
  await checkbox("Carte").uncheck();
  // The other till drops customer credit while this page has card unticked. Four methods less one
  // from each side leave cash and bank transfer.
  await change({ enabledPaymentMethods: ["CASH", "CARD", "BANK_TRANSFER"] });
  announceNews();
  await expect.poll(() => checkbox(/^Crédit client/).isChecked()).toBe(false);
  await button("Enregistrer ce bloc").last().click();
  await waitForToast("Méthodes visibles");
  expect(settings().enabledPaymentMethods).toEqual(["CASH", "BANK_TRANSFER"]);

  await button("Reçu").click();
  await checkbox(/^Caissier$/).uncheck();
  // Read before the section is saved, so it still has the cashier as stored. Spreading it changes
  // the thank-you message alone, and the page isn't told, so its own copy of the message is
  // outdated when it saves.
  const { receiptConfig } = settings();
  await change({
    receiptConfig: { ...receiptConfig, identity: { ...receiptConfig.identity, thankYouMessage: "Bonne année !" } },
  });
  await button("Enregistrer la section").click();
  await waitForText("Section à jour");
  expect(settings().receiptConfig).toMatchObject({
    identity: { thankYouMessage: "Bonne année !" },
    content: { showCashier: false },
  });
});

test("a typed count stays with its article and goes with its day, and a settlement follows the debt", async () => {
  const { id } = insertProduct({ name: "Huile", sku: "HUILE", salePriceCents: 60_000, stockQuantity: 40 });
  await openSignedInPage(shop, { path: `/inventory?productId=${id}`, touch: false });
  await button("Ajuster").first().click();
  await field("Stock réel compté").fill("38");
  // Only the name changes, so the count still belongs to the same article. The new name on the
  // page proves that it was read again with 38 left in the field.
  db().update("Product", { id }, { name: "Huile rouge" });
  announceNews();
  await waitForText("Huile rouge");
  expect(await field("Stock réel compté").inputValue()).toBe("38");

  const other = otherTill();
  await openCashDay(other);
  await openSignedInPage(shop, { path: "/cash", touch: false });
  // This count belongs to the day now open. Once that day is closed and another opened, the field
  // must be empty, or the old 195 could be entered for the new day.
  await field("Espèces comptées").fill("195");
  await closeCashDay(other);
  announceNews();
  // Each heading is waited for before the next change, so that the page really passes through the
  // closed day.
  await heading("Commencer la journée").waitFor();
  await openCashDay(other);
  announceNews();
  await heading("Clôturer la journée").waitFor();
  expect(await field("Espèces comptées").inputValue()).toBe("");

  const { id: customerId } = insertCustomer({ name: "Kodjo Ayi", creditLimitCents: 9_000_000 });
  const payments = [{ method: "CUSTOMER_CREDIT" as const, amountCents: 60_000 }];
  await sell(other, [{ productId: id, quantity: 1 }], { customerId, payments });
  await openSignedInPage(shop, { path: `/customers?customerId=${customerId}`, touch: false });
  await button("Crédit").click();
  await button("Régler crédit").click();
  await waitForValue("Montant", "600,00");
  // Of the 600,00 owed, the other till takes 400,00 while the form is open. The first click must
  // not record 600,00. It brings the amount down to 200,00, and the second click settles that.
  const payment = { customerId, amountCents: 40_000, method: "CASH" as const };
  await shop.request("customers:recordCreditPayment", { token: other.token, payment });
  await button("Enregistrer le règlement").click();
  await waitForValue("Montant", "200,00");
  await button("Enregistrer le règlement").click();
  await dialog().waitFor({ state: "detached" });
  expect(db().get("Customer", { id: customerId }).balanceDueCents).toBe(0);
  // The tests that follow include one that begins with no day open.
  await closeCashDay(other);
});

test("an open page shows what arrives from another till, and keeps what is open and typed", async () => {
  const { id } = insertProduct({ name: "Sorgho", salePriceCents: 50_000 });
  await openSignedInPage(shop, { path: "/products" });
  await row("Sorgho").click();
  await waitForValue("Prix vente", "500,00");
  await field("Seuil bas").fill("7");
  insertProduct({ name: "Abricots" });
  db().update("Product", { id }, { salePriceCents: 55_000 });
  announceNews();
  await row("Abricots").waitFor();
  await waitForValue("Prix vente", "550,00");
  // The focused element still holds the 7, so neither the text nor the focus was lost when the
  // list and the price were renewed.
  expect(await page.evaluate("document.activeElement.value")).toBe("7");

  // It reads once for all that arrives while somebody is using it.
  let readCount = 0;
  // Counts the requests for the list and passes each one on unchanged.
  intercept("products:listPage", (askService) => {
    readCount += 1;
    return askService();
  });
  await heading("Catalogue produits").hover();
  // A pressed mouse button counts as somebody using the page, so the three events below have to
  // wait and then share one read.
  await page.mouse.down();
  await page.evaluate(`for (let count = 0; count < 3; count++) dispatchEvent(new Event("orvela-pos-news"))`);
  // Inserted after the three events, so its row can only come from a read made once the button is
  // released.
  insertProduct({ name: "Bananes" });
  await page.mouse.up();
  await row("Bananes").waitFor();
  expect(readCount).toBe(1);
});

test("a till takes payments once another has opened the day, also when only a refusal tells it", async () => {
  const opening = () => button("Ouvrir la journée");
  await openSignedInPage(shop, { path: "/sales" });
  await opening().waitFor();
  const other = otherTill();
  await openCashDay(other);
  announceNews();
  await opening().waitFor({ state: "detached" });
  await closeCashDay(other);
  announceNews();
  await opening().waitFor();
  // This time no news is announced. The page still offers to open the day, and the refusal of that
  // click must be enough to make the button go.
  await openCashDay(other);
  await opening().click();
  await opening().waitFor({ state: "detached" });
});

// Each row gives a path, a text that shows the page is ready, the channel to catch, the other
// till's change and what must appear. The last two are functions because the table is built before
// the shop and the page exist. The sales row needs the day that the test before leaves open.
test.each<[string, string, Channel, () => unknown, () => Locator]>([
  ["/users", "Super Admin", "users:list", () => addUser("binta"), () => row("binta")],
  [
    "/users",
    "Super Admin",
    "settings:getRuntime",
    () => nameShop("Épicerie Bel Air"),
    () => page.getByTitle("Épicerie Bel Air"),
  ],
  ["/sales", "SESSION ACTIVE", "products:list", () => closeCashDay(otherTill()), () => button("Ouvrir la journée")],
])(
  "what %s has read from another till appears once nobody uses the page",
  async (path, shown, channel, change, news) => {
    await openSignedInPage(shop, { path });
    await waitForText(shown);
    // Puts the mouse over the title, so that pressing it later doesn't set off a button or a link.
    await page.locator("h1").hover();
    await change();
    const isRead = Promise.withResolvers<void>();
    // Catches the first request only, and presses the mouse after the page has asked but before it
    // gets its answer. The answer thus reaches a page that is in use.
    const stop = intercept(channel, async (askService) => {
      stop();
      await page.mouse.down();
      isRead.resolve();
      return askService();
    });
    announceNews();
    await isRead.promise;
    // That something stays away can't be polled for, so the test allows half a second in which a
    // page that didn't hold the answer back would show it.
    await page.waitForTimeout(500);
    expect(await news().isVisible()).toBe(false);
    // Nothing else changes before the news is expected, so its appearance is due to the release.
    await page.mouse.up();
    await news().waitFor();
  },
);
