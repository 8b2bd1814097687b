// Suppliers and purchases, end to end.

import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { fillShop } from "../../scripts/fill-shop.ts";
import { announceNews } from "../fixtures/news.ts";
import { productNamed } from "../fixtures/products.ts";
import { sendKeys } from "../interface.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  dialog,
  field,
  group,
  heading,
  holdReplies,
  isUncovered,
  link,
  openSignedInPage,
  page,
  pressKeys,
  pressTwice,
  row,
  rows,
  scan,
  searchField,
  sidePanel,
  signOut,
  typeAndScan,
  waitForText,
  waitForToast,
} from "./page.ts";

let shop: TestShop;
/** Of somebody at another till: signing in on the page ends the earlier session of its user. */
let token: string;

// The token belongs to a user with purchasing rights and is used for requests beside the page. It
// includes the right to see costs, which some users of the page do not have.
beforeAll(async () => {
  shop = await openTestShop();
  await fillShop({ products: 80, customers: 2, movements: 120, sales: 10, days: 2 });
  token = shop.signInWith([
    "suppliers.create",
    "purchases.create",
    "purchases.read",
    "purchases.receive",
    "purchases.cost.view",
  ]);
  // From 100 to 200 these are 101 suppliers. They push Grossiste du Port out of the first hundred
  // by name, and ten of them, 190 to 199, begin with Dépôt 19.
  for (let number = 100; number < 201; number++) {
    await shop.request("suppliers:create", { token, supplier: { name: `Dépôt ${number}` } });
  }
});
afterAll(() => shop.close());

/**
 * The group separates the stages from other buttons, as the button for creating a purchase has a
 * name much like that of its stage.
 */
const stage = (name: string) => button(name, group("Étapes des achats"));

/**
 * Orders butter at 900 apiece from its own supplier, by way of the service, as another till would.
 * The answer gives the tests the id, the lines and the reference of the order.
 */
async function orderButter(quantityOrdered: number) {
  const { id: productId, supplierId } = productNamed("Beurre 200 g");
  const purchase = { supplierId: supplierId ?? "", items: [{ productId, quantityOrdered, unitCostCents: 90_000 }] };
  return shop.request("purchases:create", { token, purchase });
}

test("creates a supplier, after a conflict and a refusal that both show in the dialog", async () => {
  await openSignedInPage(shop, { path: "/suppliers" });
  await button("Nouveau fournisseur").click();
  // The existing supplier is written Dépôt 100, so names that differ just in their capitals count
  // as the same.
  await field("Nom").fill("dépôt 100");
  await button("Créer le fournisseur").click();
  await waitForText("Un fournisseur avec ce nom existe déjà", dialog());
  await field("Nom").fill("Ferme Sika");
  await field("Notes").click();
  await scan("IFU-3201900");
  await field("Email").fill("sika");
  await button("Créer le fournisseur").click();
  await waitForText("Email invalide.", dialog());
  // An empty address is accepted where a malformed one is not, so the email may be left out.
  await field("Email").fill("");
  await button("Créer le fournisseur").click();
  await waitForToast("Fournisseur créé.");
  await sidePanel().getByText("Ferme Sika", { exact: true }).first().waitFor();

  await button("Modifier").click();
  await field("Contact principal").fill("Afi Sika");
  await button("Enregistrer").click();
  await waitForText("Afi Sika", sidePanel());
});

test("a supplier's name stays as a quick hand has typed it, and is not lost to a scan", async () => {
  await openSignedInPage(shop, { path: "/suppliers", touch: false });
  await button("Nouveau fournisseur").click();
  await field("Nom").click();
  // The keys spell Ferme Sikaa, take back the second a and go on with Cotonou. Tab then leads to
  // the contact, and none of this may be mistaken for the burst of a scanner.
  const keys = [..."Ferme Sikaa", "Backspace", ..." Cotonou", "Tab", ..."Awa Kossou", "Tab"];
  await sendKeys(
    page,
    keys.map((key) => [key, 60]),
  );
  expect(await field("Nom").inputValue()).toBe("Ferme Sika Cotonou");
  expect(await field("Contact principal").inputValue()).toBe("Awa Kossou");
  // Going back by keyboard selects the whole name, as browsers do. The scan would then replace it,
  // but has to be added behind it.
  await field("Contact principal").press("Shift+Tab");
  await scan("0055");
  expect(await field("Nom").inputValue()).toBe("Ferme Sika Cotonou0055");
});

test("steps back when the only supplier of the last page is deactivated", async () => {
  // With Dépôt 190 to 199 this makes eleven matches. Ten fill the first page, and the second holds
  // a single supplier.
  await shop.request("suppliers:create", { token, supplier: { name: "Dépôt 19 bis" } });
  await openSignedInPage(shop, { path: "/suppliers", touch: false });
  await button("Filtres").click();
  await button(/^Actifs/).click();
  await searchField().fill("Dépôt 19");
  await waitForText("11 fournisseur(s)");
  await button("Suivant").click();
  await waitForText("Page 2 / 2");
  // The locator accepts a click only if it matches one row, so this also proves that the supplier
  // is alone on the page.
  await rows().click();
  await button("Désactiver").click();
  await button("Désactiver", dialog()).click();
  await waitForToast("Fournisseur désactivé.");
  // The second page no longer exists once its supplier has dropped out of the active ones. The
  // list has to go back to the first page and not stay on an empty one.
  await waitForText("Page 1 / 1");
  // The next press must not meet another supplier.
  const release = holdReplies("suppliers:setActive");
  // The side panel still shows the deactivated supplier, although the list does not. The held
  // reply leaves time to choose another one before the answer comes.
  await button("Réactiver", sidePanel()).click();
  await button("Réactiver", dialog()).click();
  await row("Dépôt 191").click();
  release();
  await waitForToast("Fournisseur réactivé.");
  await waitForText("11 fournisseur(s)");
  // The late answer must not bring the reactivated supplier back into the panel.
  await waitForText("Dépôt 191", sidePanel());
});

test("orders by scanner and by touch from a supplier beyond the first hundred, and receives in two parts", async () => {
  // The stock is noted first, as both receipts are measured against it at the end.
  const stock = productNamed("Beurre 200 g").stockQuantity;
  await openSignedInPage(shop, { path: "/purchases", touch: true });
  await stage("Créer achat fournisseur").tap();
  // The supplier is not among the first hundred, so the search has to reach beyond the suppliers
  // listed at first.
  await field("Rechercher fournisseur").fill("port");
  await button(/^Grossiste du Port/).tap();

  await searchField().tap();
  const results = page.locator(".finder .records");
  // The touch keyboard is open at this point, and the results must not lie beneath it.
  await expect.poll(() => isUncovered(results)).toBe(true);
  // Without the touch keyboard, the field stands near the lower edge.
  await button("Fermer le clavier tactile").tap();
  await page.locator(".page").evaluate((area) => area.scrollTo(0, 0));
  await expect.poll(() => isUncovered(results)).toBe(true);
  await scan("0000000000000");
  await waitForText("Aucun produit actif trouvé pour cette recherche.");
  const release = holdReplies("products:list");
  await scan("6180000000690");
  await scan("6180000000690");
  // Both scans were made before the first answer came. They must count as two pieces on one line,
  // neither as two lines nor as one piece.
  release();
  const quantity = field("Quantité commandée Beurre 200 g");
  await expect.poll(() => quantity.inputValue()).toBe("2");
  expect(await searchField().inputValue()).toBe("");
  // Enter in the emptied search must not add the last article again, so the line and its quantity
  // stay as they are.
  await searchField().press("Enter");
  await waitForText("1 ligne(s)");
  expect(await quantity.inputValue()).toBe("2");
  await quantity.fill("2.000");
  await searchField().tap();
  // The page does not accept 2.000 as a quantity it can add to. The scan is refused with a
  // message, and the entry stays for its user to correct.
  await scan("6180000000690");
  await waitForText("Corrigez d’abord la quantité de Beurre 200 g.");
  expect(await quantity.inputValue()).toBe("2.000");

  // The order stays as it is while another workspace is shown.
  await page.keyboard.press("Escape");
  await stage("Historique achats").tap();
  // The locator is looked up anew at each use, so it serves for leaving by the link, for signing
  // out and for the receipt further down.
  const unsaved = dialog("Modifications non enregistrées");
  await link("Stock").tap();
  await button("Annuler", unsaved).tap();
  await signOut();
  await button("Annuler", unsaved).tap();
  await page.keyboard.press("Escape");
  await stage("Créer achat fournisseur").tap();
  // The quantity is still 2.000, so the order can't be created yet.
  expect(await button("Créer achat").isDisabled()).toBe(true);
  await quantity.tap();
  // The tap has selected the old entry, so 12 takes its place.
  await pressKeys(..."12");
  await field("Prix d’achat Beurre 200 g").tap();
  await pressKeys(..."950");
  await field("Prix d’achat Beurre 200 g").press("Enter");
  // Enter in the price leads back to the search, ready for the next article.
  await page.locator("input[type=search]:focus").waitFor();
  await page.keyboard.press("Escape");
  await button("Créer achat").dblclick();
  await waitForToast("Achat fournisseur créé.");
  // 12 pieces at 950 make 11 400. Exactly one row shows that the double click has created one
  // order.
  expect(await rows().allInnerTexts()).toEqual([expect.stringMatching(/Grossiste du Port.*11.400/s)]);

  // The button that books the whole order appears under the finger.
  await pressTwice(button("Réceptionner stock"), button("Valider la réception stock"));
  await field("Quantité à recevoir Beurre 200 g").tap();
  await pressKeys("5");
  await page.keyboard.press("Escape");
  await stage("Historique achats").tap();
  // An entered quantity counts as unsaved work, so changing the stage asks first, which the stages
  // of a new order did not.
  await button("Annuler", unsaved).tap();
  await button("Valider la réception stock").tap();
  await row("Partiellement reçu").waitFor();
  await stage("Marchandise arrivée").tap();
  const arrived = field("Quantité à recevoir Beurre 200 g");
  // 5 of the 12 have been received, so the remaining 7 are proposed.
  expect(await arrived.inputValue()).toBe("7");
  await arrived.tap();
  await scan("6180000000690");
  await stage("Commandes en attente").tap();
  await stage("Marchandise arrivée").tap();
  await arrived.tap();
  await scan("6180000000690");
  // The scan leaves the quantity selected, so 7 replaces it. Typed behind it, the digit would give
  // a larger number.
  await pressKeys("7");
  expect(await arrived.inputValue()).toBe("7");
  await button("Valider la réception stock").tap();
  await heading("Historique achats").waitFor();
  await waitForText("Reste 0", sidePanel());
  // The receipts of 5 and 7 together add the 12 pieces that were ordered.
  expect(productNamed("Beurre 200 g").stockQuantity).toBe(stock + 12);
  await link("Stock").tap();
  await heading("Mouvements de stock").waitFor();
});

test("an order is typed from field to field, and scanned on while a price has the focus", async () => {
  const count = () => shop.request("purchases:list", { token }).then(({ length }) => length);
  // The number of orders is noted so that the test can show at the end of the typing that no Enter
  // on the way has created one.
  const orders = await count();
  await openSignedInPage(shop, { path: "/purchases", touch: false });
  await stage("Créer achat fournisseur").click();
  await field("Rechercher fournisseur").click();
  await button(/^Boissons du Golfe/).waitFor();
  await field("Rechercher fournisseur").fill("port");
  await button(/^Grossiste du Port/).click();
  await searchField().click();
  // Some scanners end a code with Tab instead of Enter, and the article has to be added all the
  // same.
  await scan("6180000000690", "Tab");
  const price = field("Prix d’achat Beurre 200 g");
  await price.fill("600");
  // The price has the focus while this code arrives. Its digits must go to a new line for sugar
  // and leave the 600 as it is.
  await scan("6180000000225");
  // What is typed next is the quantity of this article.
  const sugar = field("Quantité commandée Sucre en poudre 1 kg");
  await sugar.and(page.locator(":focus")).waitFor();
  const release = holdReplies("products:list");
  // The hand types 45 as the quantity of sugar, and a code follows at once. The page has to part
  // the two: 45 stays in the field, and the code raises butter from 1 to 2.
  await typeAndScan("45", "6180000000690");
  // No hand is quicker than this.
  await searchField().and(page.locator(":focus")).waitFor();
  // This is typed while the answer to the scan is still held. The answer must neither clear it
  // from the search nor take the focus away.
  await page.keyboard.type("720");
  release();
  await expect.poll(() => field("Quantité commandée Beurre 200 g").inputValue()).toBe("2");
  expect(await searchField().inputValue()).toBe("720");
  expect(await sugar.inputValue()).toBe("45");
  expect(await price.inputValue()).toBe("600");
  await searchField().fill("");
  await field("Référence facture").fill("FA-2026");
  await scan("6180000000225");
  // The scan counts one piece on top of the 45 and leaves the invoice reference alone.
  await expect.poll(() => sugar.inputValue()).toBe("46");
  expect(await field("Référence facture").inputValue()).toBe("FA-2026");
  await field("Rechercher fournisseur").click();
  await scan("6180000000225");
  await expect.poll(() => sugar.inputValue()).toBe("47");
  // The scan into the supplier search must not have undone the choice of the supplier.
  expect(await page.getByText("Non sélectionné").count()).toBe(0);

  const sandals = productNamed("Sandales");
  // The variants lose their own barcodes and the product gets one, so the code alone can't tell
  // which size is meant.
  getDatabaseClient().update("ProductVariant", { productId: sandals.id }, { barcode: null });
  getDatabaseClient().updateOne("Product", { id: sandals.id }, { barcode: "6190000000995" });
  // All sizes share one code.
  for (const leaveFields of [() => price.click(), () => searchField().click()]) {
    await leaveFields();
    await scan("6190000000995");
    await waitForText("Sélectionnez une variante active de ce produit.");
    await button(/^Sandales - 42/).click();
  }
  await expect.poll(() => field("Quantité commandée Sandales - 42").inputValue()).toBe("2");
  await button("Retirer Sandales - 42").click();

  // Enter in the price of butter goes to the next line, where sugar still has no price.
  await price.press("Enter");
  await sugar.and(page.locator(":focus")).waitFor();
  // The first click selects a number also where the focus has come by itself.
  await sugar.click();
  await page.keyboard.type("5");
  expect(await sugar.inputValue()).toBe("5");
  await page.keyboard.press("Enter");
  // The locator matches once the price has the focus, so filling it waits until Enter has moved on
  // from the quantity.
  await page.locator("[aria-label='Prix d’achat Sucre en poudre 1 kg']:focus").fill("450");
  await page.keyboard.press("Enter");
  await page.locator("[type=search]:focus").waitFor();
  // An article that stands twice on the invoice leads there from its line, too.
  await scan("6180000000690");
  await field("Quantité commandée Beurre 200 g").and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Enter");
  await price.and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Enter");
  await page.locator("[type=search]:focus").waitFor();
  // Enter has been pressed in several fields by now, and the orders are as many as at the start.
  expect(await count()).toBe(orders);

  // Articles without variants are taken, because a product with several sizes would stop the row
  // of scans with a question.
  const simple = { kind: "PRODUCT", hasVariants: false, active: true } as const;
  const articles = getDatabaseClient().many("Product", simple).slice(0, 12);
  for (const { barcode } of articles) await scan(barcode ?? "");
  const last = field(`Quantité commandée ${articles.at(-1)?.name}`);
  // Twelve more lines are longer than the window shows at once, so the newest has to be brought
  // into view.
  await expect.poll(() => isUncovered(last)).toBe(true);

  await button("Vider").press("Enter");
  // Enter on Annuler must close the question and keep the lines. The same key must not reach the
  // button beneath it.
  await button("Annuler", dialog("Modifications non enregistrées")).press("Enter");
  expect(await last.count()).toBe(1);
  await button("Vider").click();
  await button("Quitter sans enregistrer").press("Enter");
  await waitForText("Aucun produit ajouté");
});

test("a refused receipt keeps its entry and shows what another till has received meanwhile", async () => {
  // Ten pieces are ordered, so that two receipts can come to more than was ordered: 6 from the
  // other till and 8 from this page.
  const { id: purchaseId, items } = await orderButter(10);
  await openSignedInPage(shop, { path: "/purchases" });
  await button("Réceptionner stock").click();
  // The locator matches the field only while it has the focus. Filling it therefore waits for the
  // scan to lead there, and a count of 0 means that the focus has gone.
  const quantity = page.locator("[aria-label='Quantité à recevoir Beurre 200 g']:focus");
  await scan("6180000000690");
  await quantity.fill("3");
  await scan("6180000000690");
  // What is typed next takes its place.
  await expect.poll(() => page.evaluate("String(getSelection())")).toBe("3");
  await quantity.fill("8");
  await scan("6180000000225");
  await waitForText("Ce produit ne fait pas partie de cette commande.");
  // A code from outside the order takes the focus off the quantity, so that digits typed next do
  // not end up in the wrong line.
  expect(await quantity.count()).toBe(0);
  const arrived = items.map(({ id }) => ({ purchaseItemId: id, quantityReceived: 6 }));
  // The other till receives 6 of the 10, which leaves 4. The 8 entered here are then too many,
  // although they were possible when they were typed.
  await shop.request("purchases:receive", { token, receipt: { purchaseId, items: arrived } });
  await button("Valider la réception stock").click();
  await waitForText("Partiellement reçu");
  await waitForText("Quantité reçue supérieure au restant.");
  // The status is brought up to date, but the refused entry stays, so that it can be corrected and
  // not typed again.
  expect(await field("Quantité à recevoir Beurre 200 g").inputValue()).toBe("8");
});

test("a new order can be received at once, whatever was searched before", async () => {
  await orderButter(3);
  await openSignedInPage(shop, { path: "/purchases", touch: false });
  await stage("Historique achats").click();
  // This search would hide an order for sugar. The new order has to be shown after it has been
  // created, even so.
  await searchField().fill("beurre");
  await searchField().press("Enter");
  await stage("Créer achat fournisseur").click();
  await field("Rechercher fournisseur").fill("port");
  // Enter takes the supplier found by the search, without a click on it.
  await field("Rechercher fournisseur").press("Enter");
  await scan("6180000000225");
  await field("Prix d’achat Sucre en poudre 1 kg").fill("450");
  await button("Créer achat").click();
  await waitForToast("Achat fournisseur créé.");
  await button("Réceptionner stock", sidePanel()).click();
  await field("Quantité à recevoir Sucre en poudre 1 kg").waitFor();

  await stage("Commandes en attente").click();
  await waitForText("Reste 1", sidePanel());
  // The test relies on the list giving the newest order first, which is the one for sugar.
  const [order] = await shop.request("purchases:list", { token });
  const arrived = order?.items.map(({ id }) => ({ purchaseItemId: id, quantityReceived: 1 })) ?? [];
  await shop.request("purchases:receive", { token, receipt: { purchaseId: order?.id ?? "", items: arrived } });
  // The receipt came in by way of the service. The announcement makes the open panel load it, so
  // the rest falls from 1 to 0 without a click.
  announceNews();
  await waitForText("Reste 0", sidePanel());
});

test("cancels an order without ever showing its costs to somebody who may not see them", async () => {
  const { reference } = await orderButter(3);
  // The permissions leave out purchases.cost.view, which the user who placed the order has.
  await openSignedInPage(shop, { path: "/purchases", permissions: ["purchases.read", "purchases.cancel"] });
  await button("Annuler", sidePanel()).click();
  await button("Confirmer annulation").click();
  await waitForToast("Achat annulé.");
  expect(await sidePanel().innerText()).toMatch(new RegExp(`Annulé\\s+${reference}`));
  // No amount may be left in the main area, whether in the list or in the panel.
  expect(await page.locator("main .money").count()).toBe(0);
});

test("draws a long list of orders as it is scrolled", async () => {
  // The reference is that of the oldest order here. The 70 that follow push it to the end of the
  // list.
  const { reference } = await orderButter(1);
  for (let count = 0; count < 70; count++) await orderButter(1);
  await openSignedInPage(shop, { path: "/purchases" });
  await rows().first().waitFor();
  // The row is not merely out of sight: it must not be in the page at all before the list is
  // scrolled.
  expect(await row(reference).count()).toBe(0);
  await expect
    .poll(async () => {
      // Bringing the last drawn row into view makes the list draw more. This is repeated until the
      // oldest order has its row.
      await rows().last().scrollIntoViewIfNeeded();
      return row(reference).count();
    })
    .toBe(1);
});
