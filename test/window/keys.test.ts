// Whoever works by keys: what opens takes the focus, and no key is lost on the way.
import { afterAll, beforeAll, expect, test } from "vitest";
import { allPermissionKeys } from "../../shared/access/permission-catalog.ts";
import { openCashDay } from "../fixtures/cash-day.ts";
import { insertProduct, productNamed } from "../fixtures/products.ts";
import { sell } from "../fixtures/sales.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  field,
  goTo,
  holdReplies,
  intercept,
  link,
  openSignedInPage,
  page,
  scan,
  searchField,
  touchKeyboard,
  waitForToast,
} from "./page.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
  // One name is the beginning of the other, so typing "savana" matches both, and the choice has to
  // fall on the exact one.
  for (const name of ["Savana", "Savana Nord"]) {
    await shop.request("suppliers:create", { token: shop.token, supplier: { name } });
  }
});
afterAll(() => shop.close());

/** What opens the form, and its field that is needed first. */
const forms: [path: string, opener: string, label: string][] = [
  ["/customers", "Nouveau client", "Nom"],
  ["/suppliers", "Nouveau fournisseur", "Nom"],
  ["/users", "Créer", "Nom complet"],
  ["/categories", "Nouvelle catégorie", "Nom"],
  ["/products", "Nouveau produit", "Nom du produit"],
  ["/promotions", "Nouvelle promotion", "Nom de la promotion"],
  ["/taxes", "Nouveau taux", "Nom"],
  ["/purchases", "Créer achat fournisseur", "Rechercher fournisseur"],
];

test.each([false, true])(
  "a name that is typed as soon as its form opens is not lost, touch keyboard: %s",
  async (touch) => {
    await openSignedInPage(shop, { touch });
    for (const [path, opener, label] of forms) {
      // Changing the hash moves within the page that is already open and signed in, without
      // loading it again.
      await page.evaluate(`location.hash = ${JSON.stringify(path)}`);
      const openButton = page.locator("main").getByRole("button", { name: opener, exact: true }).first();
      await openButton.press("Enter");
      // Reaches 0 once the focus is neither on the button that was pressed nor on the page as a
      // whole. Typing any earlier would lose the first letters.
      await expect.poll(() => page.locator("button:focus, body:focus").count(), { message: opener }).toBe(0);
      // The focus was set by the page and not by a finger, so no keys may cover the form, even in
      // touch mode.
      expect(await touchKeyboard().count(), opener).toBe(0);
      await page.keyboard.type("Afi");
      const typed = page.locator("input:focus");
      // Compares the field that has the focus with the one that carries the label. Both must read
      // "Afi", which shows that they are the same.
      expect([await typed.inputValue(), await field(label).first().inputValue()], opener).toEqual(["Afi", "Afi"]);
      if (path === "/purchases") {
        await typed.fill("savana");
        await page.keyboard.press("Enter");
        await page.locator("input:focus[placeholder^='Rechercher ou scanner']").waitFor();
        expect([await field(label).inputValue(), await touchKeyboard().count()]).toEqual(["Savana", 0]);
      }
      // `typed` means whatever has the focus now, so on the purchase page this empties the product
      // search. Cleared fields leave less behind when the next form is opened.
      await typed.fill("");
      const modal = page.locator(".modal");
      // Some of these forms are pages of their own, with no dialog to cancel.
      if (await modal.count()) await button("Annuler", modal).click();
    }
  },
);

// ArrowLeft puts the caret before the 6, so typing 202 makes "FA-6" into "FA-2026". Tab goes on to
// the next field, which then holds just 202. In both cases the late list of suppliers must not
// pull the focus away.
test.each([
  ["ArrowLeft", "Référence facture", "FA-2026"],
  ["Tab", "Taxes globales (note)", "202"],
])("a late answer takes the focus from nobody who has gone on with %s", async (key, label, typed) => {
  await openSignedInPage(shop, { path: "/products", touch: false });
  // Set before the link is pressed, because opening the purchases asks for the suppliers.
  const release = holdReplies("suppliers:list");
  await link("Achats").click();
  await button("Créer achat fournisseur").first().click();
  await field("Référence facture").click();
  await page.keyboard.type("FA-6");
  await page.keyboard.press(key);
  release();
  await field("Rechercher fournisseur").waitFor();
  await page.keyboard.type("202");
  expect(await field(label).inputValue()).toBe(typed);
});

test("a name stays in its field while the list is loading, and has the focus again after a refusal", async () => {
  await openSignedInPage(shop, { touch: false });
  const release = holdReplies("categories:list");
  await goTo("/categories");
  await button("Nouvelle catégorie").first().press("Enter");
  const reply = Promise.withResolvers<{ refusal: string }>();
  // The save stays unanswered until the test resolves it, so the state in between can be seen.
  intercept("categories:save", () => reply.promise);
  await field("Nom").fill("Boisson");
  // Before the list is there, Enter neither sends the name nor leaves it.
  await page.keyboard.press("Enter");
  release();
  await expect.poll(() => button("Créer la catégorie").isEnabled()).toBe(true);
  await page.keyboard.press("Enter");
  // While the name is being sent, no element has the focus. The refusal has to bring it back to
  // the field.
  await expect.poll(() => page.locator(":focus").count()).toBe(0);
  reply.resolve({ refusal: "INTERNAL_ERROR: Panne." });
  await field("Nom").and(page.locator(":focus")).waitFor();
  // The letter lands behind the old text, so the caret is at the end and nothing is selected that
  // typing would replace.
  await page.keyboard.type("s");
  expect(await field("Nom").inputValue()).toBe("Boissons");
});

test("Enter in the menu leads into the page", async () => {
  await openSignedInPage(shop);
  await link("Journée caisse").press("Enter");
  await field("Espèces comptées").waitFor();
  // A single Tab reaches the page's own button. If the focus had stayed in the menu, it would go
  // to the next link there.
  await page.keyboard.press("Tab");
  await page.locator("button:focus", { hasText: "Rafraîchir" }).waitFor();
});

test("Enter leads from field to field where it sends nothing, and what is typed there replaces the old text", async () => {
  // The line break at the end of each text is typed as Enter.
  const typeInto = async (...texts: string[]) => {
    for (const text of texts) await page.keyboard.type(`${text}\n`);
  };
  await openSignedInPage(shop, { path: "/products/new", touch: false });
  await field("Nom du produit").and(page.locator(":focus")).waitFor();
  await typeInto("Bassine", "500", "300", "12");
  await button("Créer le produit").click();
  await waitForToast("Produit créé");
  const bowl = productNamed("Bassine");
  // The prices are typed in whole units and kept in hundredths: 500 becomes 50,000 and 300 becomes
  // 30,000.
  expect(bowl).toMatchObject({ salePriceCents: 50_000, purchasePriceCents: 30_000, stockQuantity: 12 });

  // Past the reasons of the goods, and then to the next scan.
  const goods = [bowl, insertProduct({ name: "Seau", salePriceCents: 100, stockQuantity: 24 })];
  // Only the token is exchanged, for one with every permission. The sale takes 12 of each, which
  // is all the stock of "Bassine".
  const sale = await sell(
    { ...shop, token: shop.signInWith(allPermissionKeys) },
    goods.map(({ id: productId }) => ({ productId, quantity: 12 })),
  );
  await goTo(`/returns/new?sale=${sale.reference}`);
  await field("Quantité à retourner : Bassine").click();
  // Enter behind the 1 has to skip the reason and land on the quantity of "Seau", or the 2 would
  // go astray.
  await typeInto("1", "2");
  await searchField().and(page.locator(":focus")).waitFor();
  const quantities = goods.map(({ name }) => field(`Quantité à retourner : ${name}`).inputValue());
  expect(await Promise.all(quantities)).toEqual(["1", "2"]);
});

test("what is typed on a button is searched, and what is scanned there is not", async () => {
  await openSignedInPage(shop, { path: "/customers", touch: false });
  await button("Nouveau client").focus();
  await scan("6180000000690");
  await waitForToast(/6180000000690/);
  expect(await searchField().inputValue()).toBe("");
  // Typed by hand, even the first letter must reach the search, although a button had the focus
  // when it was pressed.
  await page.keyboard.type("afi");
  expect(await searchField().inputValue()).toBe("afi");
});
