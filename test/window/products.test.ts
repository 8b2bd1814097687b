// The product pages, end to end.
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { fillShop } from "../../scripts/fill-shop.ts";
import { hugeBitmap, hugePng, onePixel } from "../fixtures/images.ts";
import { announceNews } from "../fixtures/news.ts";
import { insertProduct, productNamed } from "../fixtures/products.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  currentPath,
  dialog,
  errorLine,
  field,
  fillIn,
  holdReplies,
  intercept,
  link,
  openSignedInPage,
  page,
  pressKeys,
  refuseRequests,
  row,
  scan,
  searchField,
  touchKeyboard,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * One shop and one database serve this whole file, so what a test writes is still there for the
 * tests after it. Sandales, for instance, is renamed to Sandales en cuir further down, and the
 * later searches for sandales have to match both names.
 */
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
  // The number of products matters: together with the few that the tests add, they have to make
  // the four pages that the paging test expects.
  await fillShop({ products: 80, customers: 2, movements: 120, sales: 10, days: 2 });
  // The first key of a barcode chooses it in a list of suppliers.
  getDatabaseClient().update("Supplier", { name: "Papeterie Centrale" }, { name: "6 Continents" });
});
afterAll(() => shop.close());
// Waiting for the first row keeps the first load of the list out of the tests. Otherwise a reply
// that a test holds back or delays could be that of this load.
beforeEach(async () => {
  await openSignedInPage(shop, { path: "/products" });
  await rows().first().waitFor();
});

/**
 * These are functions so that page is read when a test calls them, after the sign-in, and not
 * while the file is being loaded. The tabindex leaves out table rows that can't be opened.
 */
const rows = () => page.locator("tbody tr[tabindex]");
const opened = () => page.locator(".detail h2");
const picture = { name: "riz.png", mimeType: "image/png", buffer: onePixel };
/**
 * The text must match exactly one product. The list should also hold more than one row before,
 * because the poll would otherwise be content with the old list and the test would go on too
 * early.
 */
const find = async (text: string) => {
  await searchField().fill(text);
  await expect.poll(() => rows().count()).toBe(1);
};

test("finds a product by name, code and filter, and changes what it costs", async () => {
  await find("riz parfumé 5");
  // A search that leaves a single row does not open it, unlike the scans that follow, which open
  // what they find.
  expect(await opened().count()).toBe(0);
  // The first code is a barcode, the second a SKU in lower case, though it is written ART-00011
  // elsewhere, so the lookup has to ignore case.
  for (const [code, name] of [
    ["6180000000690", "Beurre 200 g"],
    ["art-00011", "Huile végétale 1 L"],
  ] as const) {
    await scan(code);
    await expect.poll(() => opened().allInnerTexts()).toEqual([name]);
  }

  // The text search is emptied first, or the category would be applied to what the search has left
  // over.
  await searchField().fill("");
  await button("Filtres").click();
  await page
    .getByRole("button", { name: /^Catégorie/ })
    .first()
    .click();
  await page.getByPlaceholder("Rechercher une catégorie").fill("bois");
  await page.getByRole("tree").getByText("Boissons").click();
  // The chosen category becomes part of the address. Waiting for it makes sure that the filter has
  // been taken over before a row is clicked.
  await expect.poll(currentPath).toContain("categoryId=");
  await row("Eau minérale 50 cl").click();

  // Two commas make this no amount. The space alone would do no harm, as the price with a space
  // further down is accepted.
  await field("Prix vente").fill("1 2,3,4");
  await button("Sauvegarder les informations").click();
  await page.getByText("Prix vente doit être un montant valide.").waitFor();
  // The refusal also puts the focus into the faulty field, so that it can be corrected without
  // reaching for the mouse.
  expect(await page.locator(":focus").getAttribute("name")).toBe("salePrice");
  // A space between the thousands and a comma before the decimals: 1 275,50 has to be stored as
  // 127550 cents.
  await field("Prix vente").fill("1 275,50");
  await field("Régime fiscal").selectOption("Exonéré");
  await field("Choisir une image").setInputFiles({ name: "huge.png", mimeType: "image/png", buffer: hugePng });
  await page.getByText("L’image dépasse la limite de 52 millions de pixels.").waitFor();
  // The name and the MIME type both claim a PNG, yet the picture is refused for its format. The
  // check therefore has to look at the content.
  await field("Choisir une image").setInputFiles({ name: "map.png", mimeType: "image/png", buffer: hugeBitmap });
  await page.getByText("Choisissez une image PNG, JPG, WebP ou GIF.").waitFor();
  await field("Choisir une image").setInputFiles(picture);
  await button("Retirer").waitFor();
  // The form is sent by Enter from wherever choosing the picture has left the focus. The button
  // Retirer shows beforehand that the picture has been taken over.
  await page.keyboard.press("Enter");
  await waitForToast("Produit sauvegardé.");
  // The dot in the pattern stands for whichever separator the list puts between the thousands,
  // while the input field is expected to show a plain space.
  await expect.poll(() => row("Eau minérale 50 cl").innerText()).toMatch(/1.275,50/);
  expect(await field("Prix vente").inputValue()).toBe("1 275,50");
  const saved = getDatabaseClient().get("Product", { name: "Eau minérale 50 cl" }, { with: { taxCategory: true } });
  expect(saved).toMatchObject({ salePriceCents: 127550, taxCategory: { name: "Exonéré" } });
  expect(saved.imagePath).toContain(".png");

  // A scan has to open its product whether a list, a button or a price has the focus. Two products
  // take turns, so the expected heading differs from the one on show and the poll can't pass on
  // the former product.
  for (const [place, code, name] of [
    [field("Fournisseur"), "6180000000522", "Limonade 33 cl"],
    [button("Sauvegarder les informations"), saved.barcode ?? "", saved.name],
    [field("Prix vente"), "6180000000522", "Limonade 33 cl"],
  ] as const) {
    await place.focus();
    await scan(code);
    await expect.poll(() => opened().allInnerTexts()).toEqual([name]);
  }
  // The price was not saved yet: the next one would be typed behind it.
  await field("Prix vente").fill("300");
  // The scan would open another product and lose the 300, so the page asks first. Annuler has to
  // keep both the product and the typed price.
  await scan(saved.barcode ?? "");
  await button("Annuler", dialog("Modifications non enregistrées")).click();
  expect(await field("Prix vente").inputValue()).toBe("300");
});

test("adds a variant and sees its stock come in", async () => {
  await find("sandales");
  await row("Sandales").click();
  await button("Variantes").click();
  await field("Nom variante").fill("46");
  // Enter in the name does not add the variant yet: its barcode and its stock are still to come.
  await page.keyboard.press("Enter");
  // The next box keeps off the barcode of this one.
  for (const code of ["6190000000469", "6190000000452"]) {
    await scan(code);
    await expect.poll(() => field("Code-barres").inputValue()).toBe("6190000000469");
  }
  await field("Stock initial").fill("5");
  await button("Ajouter la variante").click();
  await waitForToast("Variante ajoutée.");
  // The database is asked as well, since the field could show the first code while the second one
  // was saved.
  expect(getDatabaseClient().get("ProductVariant", { name: "46" }).barcode).toBe("6190000000469");
  await row("5 variante(s)").waitFor();
  // The form is empty again after the variant has been added, ready for the next one.
  expect(await field("Nom variante").inputValue()).toBe("");
  await button("Historique").click();
  await page.getByText("Stock initial variante").waitFor();
  // The initial stock is booked as a movement of its own. The exact match keeps +5 from being
  // found in a larger number such as +50.
  await page.getByText("+5", { exact: true }).waitFor();
});

test("creates a product with variants, the last of them not even added", async () => {
  await button("Nouveau produit").click();
  await field("Nom du produit").fill("Pagne");
  // The next article keeps off the barcode of this one.
  for (const code of ["6190000000995", "6180000000522"]) {
    await scan(code);
    await expect.poll(() => field("Code-barres").inputValue()).toBe("6190000000995");
  }
  await button("Créer le produit").click();
  await page.getByText("Le prix de vente est obligatoire.").waitFor();
  // Nothing is clicked before typing: the message about the missing price must have moved the
  // focus into the price field.
  await page.keyboard.type("4500");
  await button("Créer le produit").click();
  await page.getByText("Sélectionnez le régime fiscal du produit.").waitFor();
  await field("Régime fiscal").selectOption("Aucune taxe — produit non taxable");
  await button("Générer").click();
  await button("Ajouter taille / couleur").click();
  // This SKU belongs to Huile végétale 1 L. The form takes the variant nevertheless, and the
  // conflict shows up when the product is saved.
  await fillIn({ "Nom de la variante": "Bleu", "SKU variante": "ART-00011" });
  await button("Ajouter cette déclinaison").click();
  // The text appears once the first variant has been added, so the form opened next is that of a
  // second one.
  await page.getByText("Géré par variantes").waitFor();
  await button("Ajouter taille / couleur").click();
  await fillIn({ "SKU variante": "ROUGE", "Nom de la variante": "Rouge" });
  await scan("6190000000988");
  await expect.poll(() => field("Code-barres variante").inputValue()).toBe("6190000000988");
  await button("Créer le produit").click();
  // The message starts with the name of the variant, because the product's own fields are not what
  // has to be corrected.
  await page.getByText("Bleu : Ce SKU est déjà utilisé").waitFor();
  await button("Retirer").click();
  // Bleu has been removed, and Rouge still stands in its form without having been added. Saving
  // has to take it along, which is why the product ends up with one variant and not with none.
  await button("Créer le produit").click();
  await waitForToast("Produit créé.");
  await find("pagne");
  expect(await row("Pagne").innerText()).toContain("1 variante(s)");
});

test("a code takes the place of a barcode and stays in a description, but not in a name or a price", async () => {
  await button("Nouveau produit").click();
  await field("Nom du produit").waitFor();
  // Twelve times ten digits make a code of more than 120 characters, so a long burst has to be
  // kept out of the name just as a short barcode is.
  const invoice = `https://facture.example/?numero=${"0123456789".repeat(12)}`;
  // A row holds the field, the text typed by hand, the key pressed after it, the scanned code and
  // what must be left. Control+a and Backspace lead to a barcode that is replaced or filled, while
  // End leaves the cursor behind the typed text: the name and the price keep only that text, and
  // the description gets the code added to it.
  for (const [name, typed, correction, code, left] of [
    ["Code-barres", "6190000000452", "Control+a", "6180000000690", "6180000000690"],
    ["Code-barres", "x", "Backspace", "6180000000690", "6180000000690"],
    ["Nom du produit", "Pagne", "End", invoice, "Pagne"],
    ["Prix vente", "4500", "End", "6180000000522", "4500"],
    ["Description", "Lot ", "End", "SN-2291", "Lot SN-2291"],
  ] as const) {
    await field(name).fill("");
    // The delay of 100 ms lets this pass for a hand. Keys without a pause would look like a
    // scanner.
    await field(name).pressSequentially(typed, { delay: 100 });
    // The hand is still on the keys when the scanner beeps.
    await page.keyboard.press(correction, { delay: 150 });
    await scan(code);
    // The rows share this line, so the message tells which field has failed.
    await expect.poll(() => field(name).inputValue(), { message: name }).toBe(left);
  }
});

test("a filter pressed while a search is being typed counts, and the keyboard stays where it was", async () => {
  await button("Filtres").click();
  await searchField().pressSequentially("riz");
  // The filter is pressed without waiting for the search to settle. No rows may be left, since the
  // rice is active: a list with rows would mean that the filter had been lost, or the text had won
  // over it.
  await button("Inactifs").click();
  await expect.poll(() => rows().count()).toBe(0);
  await button("Tous").click();
  await searchField().fill("");
  await page.getByText("Page 1 / 4", { exact: true }).waitFor();
  await button("Suivant").press("Enter");
  await page.getByText("Page 2 / 4", { exact: true }).waitFor();
  // This Enter goes to whatever has the focus. Page 3 is reached only if the button has kept it
  // while the second page was loaded.
  await page.keyboard.press("Enter");
  await page.getByText("Page 3 / 4", { exact: true }).waitFor();
});

test("whoever leaves while a product is being created is not called back", async () => {
  // The answer to the save waits until release is called, which gives the test time to leave the
  // page in between.
  const release = holdReplies("products:save");
  await button("Nouveau produit").click();
  await fillIn({ "Nom du produit": "Tapis", "Prix vente": "9000" });
  await field("Régime fiscal").selectOption("Aucune taxe — produit non taxable");
  await button("Créer le produit").click();
  await link("Clients").click();
  // The form has to be gone before the answer arrives. Otherwise the test would show nothing about
  // an answer that comes too late.
  await button("Créer le produit").waitFor({ state: "detached" });
  release();
  await waitForToast("Produit créé.");
  // The toast is still shown, but the answer must not lead back to the products. The pattern
  // allows a query behind the path and no deeper path.
  expect(await currentPath()).toMatch(/^\/customers(\?|$)/);
});

test("a code is found without its leading zero, and the last of what is scanned and typed counts", async () => {
  // The stored barcode has 13 digits and begins with two zeros. The scanned one has 12 digits,
  // with one of these zeros missing.
  insertProduct({ name: "Zeste importé", barcode: "0012345678905" });
  for (const channel of ["products:list", "products:listPage"] as const) {
    // Half a second is added to the answers of both lists, so that further input can overtake
    // them.
    intercept(channel, async (askService) => {
      const answer = await askService();
      await page.waitForTimeout(500);
      return answer;
    });
  }
  await scan("012345678905");
  await row("Zeste importé").waitFor();
  await scan("6180000000690");
  // After 700 ms the first answer, delayed by 500, has arrived, and what it has set off may still
  // be under way when the next code comes.
  await page.waitForTimeout(700);
  await scan("6180000000225");
  await row("Sucre en poudre 1 kg").waitFor();
  await expect.poll(() => opened().allInnerTexts()).toEqual(["Sucre en poudre 1 kg"]);
  // An invoice's code is no article's.
  await scan("FA-2026-00017");
  await waitForToast("Aucun résultat.");
  // A scanned code that finds nothing leaves the open product as it is.
  expect(await opened().allInnerTexts()).toEqual(["Sucre en poudre 1 kg"]);
  await scan("6180000000690");
  await searchField().fill("zeste");
  await row("Zeste importé").waitFor();
  // The delayed answer to the scan must neither overwrite nor empty what has been typed since.
  expect(await searchField().inputValue()).toBe("zeste");
  // The next price must not go to the article before.
  await searchField().fill("savon inconnu");
  // A typed search without a result closes the open product, unlike the unknown code scanned
  // above.
  await expect.poll(() => opened().count()).toBe(0);
});

test("what was opened while a code was looked up stays open", async () => {
  const release = holdReplies("products:listPage");
  await rows().nth(1).click();
  const name = await opened().innerText();
  await searchField().fill("6180000000690");
  await searchField().press("Enter");
  await rows().nth(2).click();
  const newest = await opened().innerText();
  // This makes sure that two different products were opened. If they were the same, the last check
  // could not tell the newer choice from the older one.
  expect(newest).not.toBe(name);
  release();
  await expect.poll(() => rows().count()).toBe(1);
  // A code with one hit would normally open it. A row was clicked after the code was sent, so the
  // hit is listed but the newer choice wins.
  expect(await opened().allInnerTexts()).not.toContain("Beurre 200 g");
  await searchField().fill("");
  await expect.poll(() => opened().allInnerTexts()).toEqual([newest]);
});

test("a price is typed and saved beside the search for another article", async () => {
  // The former price is read first, because the new one is made from it.
  const { salePriceCents } = productNamed("Beurre 200 g");
  const release = holdReplies("products:get");
  await rows().last().click();
  await opened().waitFor();
  // From here on products:get is answered directly again, while the question about the last row
  // still waits for its release.
  intercept("products:get", (askService) => askService());
  await find("beurre 200");
  await rows().first().click();
  await field("Prix vente").fill("1");
  // The unsaved price keeps the product open beside the results of another search.
  await searchField().fill("sandales");
  await row("Sandales").waitFor();
  // This answer is about the product that was open before.
  release();
  // The click has to select the 1, so that the keys replace it. A cursor behind it would give
  // another price.
  await field("Prix vente").click();
  // On its way it is the former price, as if nothing had been typed.
  await page.keyboard.type(`${salePriceCents / 100}0`);
  await button("Sauvegarder les informations").click();
  await waitForToast("Produit sauvegardé.");
  expect(productNamed("Beurre 200 g").salePriceCents).toBe(salePriceCents * 10);
  getDatabaseClient().update("Product", { name: "Sandales" }, { name: "Sandales en cuir" });
  // The rename went straight into the database. The announcement is what lets the page load its
  // list anew, and this must not close the product beside it.
  announceNews();
  await row("Sandales en cuir").waitFor();
  expect(await opened().allInnerTexts()).toEqual(["Beurre 200 g"]);
  // Now that the price is saved, a new search closes the product, which the search over the
  // unsaved price did not.
  await searchField().fill("sucre");
  await waitForText("Sélectionnez un produit pour voir ses détails");
});

test("while it is not known how the shop taxes, a product shows no treatment that it has not", async () => {
  refuseRequests("taxes:getProductTaxCategoryOptions", "Indisponible");
  await button("Nouveau produit").click();
  await button("Retour Produits").click();
  await find("sandales");
  await rows().first().click();
  const shown = field("Régime fiscal").locator("option:checked");
  // The list must say that the categories can't be had. Showing a treatment such as no tax would
  // be a claim about the product that nobody has made.
  expect(await shown.innerText()).toBe("Catégories de taxe indisponibles");
});

test("a user who may only read searches by touch and sees prices in the shop's currency", async () => {
  // This second sign-in takes the place of the one made before the test and leaves a single
  // permission.
  await openSignedInPage(shop, { path: "/products", permissions: ["products.read"], touch: true, currency: "EUR" });
  await searchField().tap();
  await pressKeys(..."SANDALE");
  await button("Rechercher").tap();
  // The touch keyboard has to be gone before rows are tapped, as it takes up part of the window.
  await touchKeyboard().waitFor({ state: "detached" });
  // There must be exactly one row. The s flag lets the pattern run across the line breaks between
  // the cells.
  await expect.poll(() => rows().allInnerTexts()).toEqual([expect.stringMatching(/Sandales.*€/s)]);
  expect(await link("Paramètres").count()).toBe(0);

  // What they may not read says so in its own place, and is no error of the page.
  await row("Sandales").tap();
  await waitForText("Votre rôle ne permet pas de voir les fournisseurs.");
  expect(await field("Prix vente").isDisabled()).toBe(true);
  await button("Historique").tap();
  await waitForText("Permission insuffisante.");
  expect(await errorLine().count()).toBe(0);
});

test("names stay whole as the window narrows, and codes go first", async () => {
  const heads = () => page.locator("thead th").allInnerTexts();
  // A name counts as cut when its text is wider than its box, for instance 180 pixels in 150. A
  // table without names would give 0 too, so rows must be there.
  const cutNames = () =>
    page
      .locator("tbody .name b")
      .evaluateAll((names) => names.filter((name) => name.scrollWidth > name.clientWidth).length);
  await page.setViewportSize({ width: 1920, height: 1080 });
  await expect.poll(heads).toContain("SKU");
  await page.setViewportSize({ width: 1180, height: 760 });
  // The column goes some time after the window has changed. Waiting for this makes the checks
  // below read the narrow layout and not the wide one.
  await expect.poll(heads).not.toContain("Code-barres");
  expect(await heads()).toEqual(expect.arrayContaining(["Prix vente", "Stock", "État"]));
  expect(await cutNames()).toBe(0);
});
