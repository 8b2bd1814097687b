// Whole sales, as a cashier makes them: by touch, by keyboard, and with every kind of payment.
import type { Locator } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { closeCashDay } from "../fixtures/cash-day.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { startNetworkDrawer } from "../fixtures/network-drawer.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../fixtures/printers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { addCoupon, addPromotion } from "../fixtures/promotion-form.ts";
import { pin } from "../fixtures/users.ts";
import {
  button,
  dialog,
  errorLine,
  expectText,
  field,
  holdReplies,
  isUncovered,
  page,
  pressKeys,
  refuseRequests,
  row,
  scan,
  searchField,
  tillSize,
  waitForText,
  waitForToast,
} from "./page.ts";
import {
  addProduct,
  completedSale,
  countSales,
  expectAmount,
  expectTicket,
  lastSale,
  openTill,
  pay,
  recoveredTicket,
  resumeRecoveredTicket,
  scanAll,
  scannerIs,
  setUpTillShop,
  shop,
  takeCash,
  tool,
  waitForScanFocus,
} from "./till.ts";

setUpTillShop();

test("by touch alone: opens the day, picks tiles and a service, edits a line and gives change", async () => {
  // Closes the day that the shop starts with, so that the cashier has to open one from the till.
  await closeCashDay(shop);
  // The stock of 2 is what the tile runs into further down, on the third tap.
  const tea = addProduct("Thé", 800, { stockQuantity: 2 });
  addProduct("Livraison", 300, { kind: "SERVICE", stockQuantity: 0 });
  await addPromotion(shop, {
    name: "Heure du thé",
    scope: "PRODUCT",
    discountValue: "25",
    targets: [{ productId: tea.id }],
  });
  await openTill({ touch: true });

  // Even a service, which has no stock, can't be added before the day is open. The attempt leads
  // to the opening form.
  await button("Ajouter un service").tap();
  await waitForText("Une session de caisse ouverte est requise.");
  await waitForText(/^Attendu : .* Un autre montant demande une note\.$/);
  await field("Fond de caisse").tap();
  // The amount differs from the expected one, so the form asks for a note and refuses to open the
  // day until it has one.
  await pressKeys(..."5000");
  await button("Ouvrir la journée").tap();
  await waitForText("Note est obligatoire.");
  await field("Note").tap();
  await pressKeys("A", "✓");
  await button("Ouvrir la journée").tap();
  await waitForText("SESSION ACTIVE");

  await button("Cartes produits").tap();
  // A quarter off 800 makes the 600 on the tile.
  const teaTile = button(/Thé.*Prix promotionnel : 600/);
  await teaTile.tap();
  await teaTile.tap();
  expect(await teaTile.isDisabled()).toBe(true);
  // The tap is forced because Playwright would otherwise wait for the disabled tile to become
  // enabled. The till must explain why nothing is added.
  await teaTile.tap({ force: true });
  await waitForToast("Thé : 2 en stock.");
  await button(/Riz/, dialog("Cartes produits")).tap();
  await button("Fermer").tap();
  await button("Ajouter un service").tap();
  await button(/^Ajouter Livraison au ticket/).tap();
  await button("Ajuster Riz").tap();
  // The digit is pressed without touching the field first, and it replaces the quantity of 1: the
  // line ends at 3, not 13.
  await pressKeys("3");
  await button("Appliquer la quantité").tap();
  await expectTicket("2 Thé", "3 Riz", "1 Livraison");
  await waitForText("Heure du thé · -400", row("Thé"));
  // Two teas at 600, three Riz at 1000 and the delivery at 300 make 4500. The promotion accounts
  // for the 400 taken off the 1600 of the tea.
  await expectAmount("Total", 4500);

  await button("Mobile Money").tap();
  await button("MTN MoMo").tap();
  await field("Téléphone de l’acheteur (obligatoire)").tap();
  // Only touching the field must not bring up an error, so the text is read before the first key.
  expect(await errorLine(dialog("MTN MoMo")).innerText(), "an error before anything was typed").toBe("");
  for (const key of [..."97112233", "OK"]) await button(key).tap();
  await field("Montant payé").tap();
  for (const key of [..."500", "OK", "Confirmer le montant reçu"]) await button(key).tap();

  await button("Cash").tap();
  // 4000 is left to pay after the 500 of mobile money. The 4990 typed and the 10 added by the
  // shortcut make 5000, hence the change of 1000.
  for (const key of [..."4990", /^Ajouter 10/]) await button(key).tap();
  // Windows enlarges everything by a quarter on many small screens.
  await page.setViewportSize({ width: 1093, height: 582 });
  expect(await isUncovered(button("Confirmer le montant reçu"))).toBe(true);
  // The usual size comes back before the tap, so the small window serves only to check that the
  // button is in reach.
  await page.setViewportSize(tillSize);
  await button("Confirmer le montant reçu").tap();
  await scannerIs("prêt");
  await button(/^Payer/).tap();
  await expectAmount("À rendre au client", 1000);
  // Amounts are stored in cents: 450 000 is the total of 4500 francs, and the cash is recorded as
  // the 5000 received.
  expect(lastSale()).toMatchObject({
    totalCents: 450_000,
    payments: [
      { method: "MOBILE_MONEY", amountCents: 50_000 },
      { method: "CASH", receivedAmountCents: 500_000 },
    ],
  });
  await button("Nouvelle vente").last().tap();
  await scannerIs("prêt");
  await expectTicket();
});

test("a product with a long name still shows which size is sold", async () => {
  const name = "Chemise en lin à manches longues, col officier et boutons de nacre";
  insertProduct({ name }, [
    { name: "Bleu / M", stockQuantity: 3 },
    { name: "Bleu / XL", stockQuantity: 3 },
  ]);
  await openTill({ size: tillSize });
  // The text fits both variants, so the product cards open for a choice instead of one being
  // added.
  await scanAll("chemise en lin");
  for (const size of ["Bleu / M", "Bleu / XL"]) {
    const onTile = page.getByText(size, { exact: true });
    // Finding the text in the page is not enough: it could be cut off or hidden behind something
    // else, and the cashier would pick the wrong size.
    expect(await isUncovered(onTile)).toBe(true);
    await onTile.click();
  }
  await button("Fermer").click();
  await expectTicket(`1 ${name} - Bleu / M`, `1 ${name} - Bleu / XL`);
  // On the ticket the size stands in a text of its own after the dash, so it can be checked apart
  // from the long name that might push it out of sight.
  for (const size of ["- Bleu / M", "- Bleu / XL"]) {
    expect(await isUncovered(page.getByText(size, { exact: true }))).toBe(true);
  }
});

test("no way out of the line editor drops a quantity or a discount without a question", async () => {
  await openTill();
  await scanAll("RIZ");
  await button("Ajuster Riz").click();
  const editor = dialog("Ajuster la ligne du panier");
  // Runs once for each of the two characters, which takes the quantity from 1 to 3.
  for (const _ of "12") await button("Augmenter la quantité").click();
  // Each way out has to raise the question, and answering it with "Annuler" leads back to the
  // editor with the change intact. The next way therefore starts from the same unsaved quantity.
  for (const leave of [
    () => button("Fermer", editor).click(),
    () => button("Fermer l’ajustement de ligne").click(),
    () => page.keyboard.press("Escape"),
  ]) {
    await leave();
    await button("Annuler", dialog("Modifications non enregistrées")).click();
  }
  // The focus is on a button, so the scan can't end up as text in a field. It must neither add an
  // article nor touch the quantity, which is still 3 afterwards.
  await button("Augmenter la quantité").focus();
  await scan("HUILE");
  await waitForText(/^Lecture non ajoutée/);
  expect(await field("Quantité", editor).inputValue()).toBe("3");

  await field("Remise", editor).fill("50");
  await button("Appliquer la remise ligne").click();
  // The discount is applied at once, but the quantity of 3 is not: one article at 1000 less 50.
  await expectAmount("Total", 950);
  // Enter behind "+" applies what is shown.
  await button("Augmenter la quantité").press("Enter");
  await editor.waitFor({ state: "detached" });
  await expectTicket("3 Riz");
  await expectAmount("Total", 2950);

  await button("Ajuster Riz").click();
  // Nothing was changed this time, so the editor closes without a question.
  await button("Fermer", editor).click();
  await editor.waitFor({ state: "detached" });
  await button("Ajuster Riz").click();
  await field("Quantité", editor).fill("9");
  await page.keyboard.press("Escape");
  // Leaving without saving drops the 9, and the ticket keeps the 3 applied before.
  await button("Quitter sans enregistrer").click();
  await scannerIs("prêt");
  await expectTicket("3 Riz");
});

test("the product cards say how many products there are when they show only the first", async () => {
  // Sizes 10 to 62 make 53 products, three more than the cards show at once.
  for (let size = 10; size < 63; size++) addProduct(`Vis ${size}`, 100);
  await openTill({ touch: true, size: { width: 1024, height: 728 } });
  await button("Cartes produits").tap();
  const sheet = dialog("Cartes produits");
  const search = searchField(sheet);
  // The place of the search field is noted before anything is typed. If the results or the note
  // moved it, a finger already on its way would miss it.
  const placeBefore = await search.boundingBox();
  await search.tap();
  await pressKeys(..."VIS");
  const note = sheet.getByText("50 produits sur 53.");
  await note.waitFor();
  expect(await isUncovered(note)).toBe(true);
  expect(await search.boundingBox()).toEqual(placeBefore);
  // The keys for space and digits complete the search to "VIS 1". That fits sizes 10 to 19, ten
  // products that can all be shown, so the note has to go.
  await pressKeys("Espace", "123", "1");
  await note.waitFor({ state: "detached" });
});

const press = (key: string) => page.keyboard.press(key);
/**
 * Looks at the focus before each Tab, so a target that already has it costs no key. If Tab can't
 * reach the target the loop goes on until the test times out.
 */
async function tabTo(target: Locator) {
  while (!(await target.evaluate((element) => element.matches(":focus")))) await press("Tab");
}

test("by keyboard alone: a sale prints one receipt and opens the drawer once", async () => {
  const drawer = await startNetworkDrawer();
  onTestFinished(drawer.stop);
  // Clears what earlier tests printed, since the receipts are counted at the end.
  resetPrinters(shop.desktop);
  configurePeripherals("Caisse", {
    printer: { autoPrintReceipt: true },
    cashDrawer: { ...drawer.settings, autoOpenAfterCashSale: true },
  });
  await openTill();

  await scanAll("RIZ");
  await expectTicket("1 Riz");
  // The text is no code but the beginning of a name, so Enter opens the product cards with that
  // search instead of adding an article.
  await page.keyboard.type("hui\n");
  await dialog("Cartes produits").waitFor();
  await press("Enter");
  // The first Enter moves the focus to the result and only the second adds it. Waiting in between
  // keeps the second from landing in the search field.
  await dialog("Cartes produits").locator("button:focus", { hasText: "Huile" }).waitFor();
  await press("Enter");
  await press("Escape");
  await scannerIs("prêt");
  await expectAmount("Total", 1500);
  await waitForScanFocus();
  await tool("Suspendre").press("Enter");
  // The focus is part of the locator here and below, so the step fails unless the till has put it
  // on the expected button by itself.
  await page.locator("#pos-suspend-cart-button:focus").press("Enter");
  await dialog().locator(":focus").press("Enter");
  await waitForToast("Panier suspendu et sauvegardé.");
  await scannerIs("prêt");
  await waitForScanFocus();
  await tool(/^En attente/).press("Enter");
  await dialog(/^Paniers en attente/)
    .locator("button:focus", { hasText: "Reprendre" })
    .waitFor();
  await press("Enter");
  await scannerIs("prêt");
  await expectAmount("Total", 1500);
  await tabTo(button("Mobile Money"));
  await press("Enter");
  await tabTo(button("MTN MoMo"));
  await press("Enter");
  await page.keyboard.type("+22997112233");
  expect(await field(/^Téléphone de l’acheteur/).inputValue()).toBe("+22997112233");
  // The mobile payment is abandoned after its phone number was typed. It must not count, so the
  // cash that follows has the whole 1500 to cover.
  await press("Escape");
  await tabTo(button("Cash"));
  await press("Enter");
  await page.keyboard.type("2000\n");
  await waitForText("Versements reçus");

  const before = countSales();
  await button("Opérations caisse").press("Enter");
  await scannerIs("en pause");
  // The ticket is fully paid, so F9 would make the sale if it reached the till. While the cash
  // operations are open it must do nothing, as the unchanged number of sales shows.
  await press("F9");
  await press("Escape");
  await scannerIs("prêt");
  expect(countSales()).toBe(before);

  // Pressed twice in a row, as by an impatient hand: the first makes the sale and the second must
  // not make another.
  await press("F9");
  await press("F9");
  // 2000 received less 1000 for RIZ and 500 for HUILE.
  await expectAmount("À rendre au client", 500);
  await completedSale().locator("button:focus", { hasText: "Nouvelle vente" }).waitFor();
  await press("Enter");
  await scannerIs("prêt");
  // Polled because the printer and the drawer may finish after the sale is on the screen. One
  // sale, one receipt and one drawer command are expected.
  await expect
    .poll(() => [countSales() - before, printedBy(shop.desktop).length, drawer.commands.length])
    .toEqual([1, 1, 1]);

  await tool("Imprimer").click();
  await waitForToast(`Reçu ${lastSale().reference} envoyé à l’impression.`);
});

test("by keyboard alone: F9 leads to the means of payment, and the choice of a customer to the amount", async () => {
  insertCustomer({ name: "Koffi Zinsou", creditLimitCents: 100_000 });
  const { id: customerId } = insertCustomer({ name: "Afi Mensah", creditLimitCents: 200_000 });
  await openTill();
  // There is nothing to pay for yet, so F9 only says what to do first.
  await press("F9");
  await waitForToast("Scannez un article pour démarrer");
  await scanAll("RIZ");
  await press("F3");
  await dialog("Cartes produits").waitFor();
  // F9 leads out of the product cards to the means of payment, and a scan made there still joins
  // the ticket. Two at 1000 make the 2000 awaited, with the focus on "Cash".
  await press("F9");
  await scan("RIZ");
  await expectAmount("Total", 2000);
  await page.locator("button:focus", { hasText: "Cash" }).waitFor();
  await tabTo(button("Crédit client"));
  await press("Enter");
  const type = (text: string) => page.keyboard.type(text);
  // Nobody has this name, though an article has.
  await type("riz\n");
  await waitForToast("Aucun résultat.");
  // The text stays in the field after a search without result, so the cashier can correct it. The
  // test empties it before the next name.
  expect(await field("Recherche clients").inputValue()).toBe("riz");
  await field("Recherche clients").fill("");
  // Enter chooses the customer whom the search finds. This one can owe only 1000 francs, half the
  // total, and is then exchanged for the other.
  await type("koffi\n");
  await waitForText("Koffi Zinsou", dialog("Crédit client"));
  await tabTo(button("Changer", dialog("Crédit client")));
  await press("Enter");
  await type("afi\n");
  await waitForText("Afi Mensah", dialog("Crédit client"));
  // The amount is typed without going to its field, since choosing the customer has put the focus
  // there. It takes up the whole credit limit of 200 000 cents.
  await type("2000\n");
  await scannerIs("prêt");
  await press("F9");
  await completedSale().waitFor();
  // The sale is on the second customer, so nothing of the first choice is left on it.
  expect(lastSale()).toMatchObject({ customerId, payments: [{ method: "CUSTOMER_CREDIT", amountCents: 200_000 }] });
  // Typed while the completed sale is still on screen: the code starts the next ticket without a
  // click on "Nouvelle vente".
  await type("HUILE\n");
  await expectTicket("1 Huile");
});

test("a customer with discounts and a code pays by points, credit, mobile money and cash", async () => {
  const customer = insertCustomer({ name: "Mireille Dossou", creditLimitCents: 100_000, loyaltyPoints: 300 });
  const coupon = await addCoupon(shop, 200);
  await openTill();
  await scanAll("RIZ", "RIZ", "RIZ", "HUILE");

  // The 100 typed for this line becomes a percentage, so HUILE is free and the ticket falls from
  // 3500 to 3000. The 10 percent on the whole ticket then leaves 2700.
  await button("Ajuster Huile").click();
  await field("Remise", dialog()).fill("100");
  await button("Remise ligne en pourcentage").click();
  await button("Appliquer la remise ligne").click();
  await tool("Remises & promos").click();
  await field("Remise globale").fill("10");
  await button("Remise en pourcentage").click();
  await press("Enter");
  await expectAmount("Total", 2700);
  // The unknown code comes first, to show that it changes nothing and stands in the way of no
  // other. The valid one then takes 200 off the 2700.
  for (const code of ["INCONNU", coupon]) {
    await tool("Remises & promos").click();
    await field("Code promo").fill(code);
    await field("Code promo").press("Enter");
    if (code === "INCONNU") await waitForToast("Code promo introuvable.");
  }
  await expectAmount("Total", 2500);

  await button("Points fidélité").click();
  await waitForText("Sélectionnez un client pour utiliser la fidélité.");
  await button("Choisir un client").click();
  await field("Recherche clients").fill("mireille");
  await button(/Mireille Dossou/).click();
  // One point more than the customer has is refused. A point is worth one franc here, so all 300
  // pay 300.
  await field("Montant du versement").fill("301");
  await waitForText("Solde fidélité insuffisant.");
  await field("Montant du versement").fill("300");
  await button("Confirmer le versement").click();
  await button("Crédit client").click();
  await field("Montant du versement").fill("1000");
  // The double click must give one payment of 1000, not two. It uses up the customer's credit
  // limit.
  await button("Confirmer le versement").dblclick();

  await button("Mobile Money").click();
  // This operator has no merchant phone set up in the test shop, so the till names what is missing
  // and the cashier goes back to choose another.
  await button("M-Pesa").click();
  await waitForText("Téléphone marchand manquant.");
  await button("Opérateurs").click();
  await button("MTN MoMo").click();
  await field("Montant payé").fill("700");
  await page.keyboard.press("Enter");
  // Enter leads from the last field to the one that is missing or wrong, whose text gives way.
  const phone = field("Téléphone de l’acheteur (obligatoire)");
  await phone.and(page.locator(":focus")).waitFor();
  await button(/^Clavier tactile — Téléphone/).click();
  // Five digits are too few for a phone number, so the payment can't be confirmed yet.
  for (const key of "97001") await button(key).click();
  await page.keyboard.press("Escape");
  await waitForText("Saisissez un numéro de téléphone valide");
  expect(await button("Confirmer le montant reçu").isDisabled()).toBe(true);
  // Enter leads back to the phone field with its text ready to be replaced. Otherwise the new
  // number would be added to the 97001 already there.
  await field("Montant payé").press("Enter");
  await page.keyboard.type("97 00-12 34");
  await button("Confirmer le montant reçu").click();
  // 300 in points, 1000 on credit, 700 by mobile money and this 500 make up the 2500.
  await takeCash(500);
  await pay();

  await completedSale().waitFor();
  // The payments are recorded in the order in which they were taken, and the phone number without
  // the space and the dash that were typed.
  expect(lastSale()).toMatchObject({
    customerId: customer.id,
    totalCents: 250_000,
    payments: [
      { method: "LOYALTY_POINTS", amountCents: 30_000 },
      { method: "CUSTOMER_CREDIT", amountCents: 100_000 },
      { method: "MOBILE_MONEY", amountCents: 70_000, reference: "MTN MoMo", customerPhone: "97001234" },
      { method: "CASH", amountCents: 50_000 },
    ],
  });
});

test("the change follows a ticket that shrinks or grows after cash was taken", async () => {
  await openTill();
  await scanAll("RIZ", "HUILE");
  await expectAmount("Total", 1500);
  // Exactly the total at this moment. Change arises only because HUILE is removed afterwards,
  // which leaves 1000 to pay.
  await takeCash(1500);
  await button("Ajuster Huile").click();
  await button("Retirer du panier").click();
  await expectAmount("Total", 1000);
  await pay();
  await expectAmount("À rendre au client", 500);
  // Closing the completed sale with Escape must not lose the change, so a toast repeats it.
  await completedSale().locator("button:focus").press("Escape");
  await waitForToast(/enregistrée\. À rendre au client : 500/);

  await scanAll("RIZ");
  await expectTicket("1 Riz");
  await takeCash(5000);
  await scanAll("HUILE");
  await expectAmount("Total", 1500);
  // The 5000 was taken for a total of 1000. With HUILE the total is 1500, so the change goes down
  // from 4000 to 3500.
  await waitForText("À rendre 3 500 F CFA", page.getByRole("complementary"));
  await pay();
  await expectAmount("À rendre au client", 3500);
  // The amount is the part that the shop keeps and the change is recorded beside it. Together they
  // make the 500 000 cents received.
  expect(lastSale().payments).toMatchObject([{ amountCents: 150_000, changeAmountCents: 350_000 }]);
});

test("the change of a sale is the recorded one, also when Pay is quicker than the new total", async () => {
  await openTill();
  await scanAll("RIZ");
  await expectAmount("Total", 1000);
  await takeCash(5000);
  // The new price is held back, so the page still knows the total of 1000 when Pay is pressed.
  // Change worked out from that would be 4000, while the recorded sale gives 3500.
  const releaseQuote = holdReplies("promotions:price-cart");
  const releaseReceipt = holdReplies("peripherals:completeSale");
  await scanAll("HUILE");
  await expectTicket("1 Riz", "1 Huile");
  await pay();
  releaseQuote();
  // The drawer is open and the receipt still printing.
  await expectAmount("À rendre au client", 3500);
  releaseReceipt();
  // The amount beside the means of payment is the 1500 kept, not the 5000 handed over.
  await expectText(
    completedSale(),
    "Montant reçu 5 000 F CFA À rendre au client 3 500 F CFA Mode de paiement Cash 1 500",
  );
  expect(lastSale().payments).toMatchObject([{ amountCents: 150_000, changeAmountCents: 350_000 }]);
});

// Both ways of paying are tried, since the button and the key must each wait for the price.
test.each<[string, () => Promise<void>]>([
  ["Pay", pay],
  ["F9", () => press("F9")],
])("hands that are ahead of the price pay exactly, and %s waits with them", async (_, payAtOnce) => {
  await openTill();
  await scanAll("RIZ");
  await expectAmount("Total", 1000);
  const releaseQuote = holdReplies("promotions:price-cart");
  await scanAll("HUILE");
  await expectTicket("1 Riz", "1 Huile");
  // "Montant exact" is pressed while the total with HUILE is still on its way. It has to mean the
  // price to come, 1500, and not the 1000 last shown.
  for (const name of ["Cash", "Montant exact", "Confirmer le montant reçu"]) await button(name).click();
  await payAtOnce();
  releaseQuote();
  await completedSale().waitFor();
  // An exact payment has no change, so null is recorded.
  expect(lastSale().payments).toMatchObject([{ amountCents: 150_000, changeAmountCents: null }]);
});

test("a printer that does not answer holds up no sale, and its failure stays with the sale it belongs to", async () => {
  resetPrinters(shop.desktop);
  configurePeripherals("Caisse", { printer: { autoPrintReceipt: true } });
  await openTill();
  await scanAll("RIZ");
  await takeCash(1000);
  // The outcome of the printing is held back so that the cashier can begin the next ticket before
  // the failure is known.
  const releaseReceipt = holdReplies("peripherals:completeSale");
  shop.desktop.answerPrint = () => ({ sent: false, reason: "Bourrage" });
  await pay();
  await completedSale().locator("button:focus", { hasText: "Nouvelle vente" }).press("Enter");
  // Read before the second sale, as lastSale() would then give that one.
  const first = lastSale().reference;
  await scanAll("HUILE");
  await expectTicket("1 Huile");
  releaseReceipt();
  // Another ticket is on the screen by now, so the message has to name the sale whose receipt
  // failed.
  await waitForToast(new RegExp(`^Vente ${first} : .* n’a pas confirmé l’impression`));

  await tool("Imprimer").click();
  // This time the cashier asked for the receipt directly, so the message begins with the printer
  // and not with a sale.
  await waitForToast(/^\S+ n’a pas confirmé l’impression/);
  shop.desktop.answerPrint = () => ({ sent: true });
  await takeCash(500);
  await pay();
  await completedSale().waitFor();
  // The failure belongs to the first sale and must not appear on the second, which printed.
  expect(await errorLine(completedSale()).count()).toBe(0);
});

// The second entry of each case sets the lock up and returns the function that releases it. The
// first case holds nothing back, so its release does nothing.
test.each([
  ["while it records a sale", () => () => {}],
  ["by the service, before its page knows it,", () => holdReplies("auth:lockSession")],
])("a till that is locked %s prints and opens the drawer once it is unlocked", async (_, holdLock) => {
  resetPrinters(shop.desktop);
  const drawer = await startNetworkDrawer();
  onTestFinished(drawer.stop);
  configurePeripherals("Caisse", {
    printer: { autoPrintReceipt: true },
    cashDrawer: { ...drawer.settings, autoOpenAfterCashSale: true },
  });
  await openTill();
  await scanAll("RIZ");
  await takeCash(1500);
  const releaseSale = holdReplies("recovery:submit");
  const before = countSales();
  await pay();
  // The page has no answer yet, so the database is asked. From here on the sale exists while the
  // till still takes it to be under way.
  await expect.poll(countSales).toBe(before + 1);
  const releaseLock = holdLock();
  await button("Verrouiller la caisse").click();
  // The answer to the sale arrives when the lock has already been asked for. The ticket empties,
  // but receipt and drawer are checked only after the unlock.
  releaseSale();
  await expectTicket();
  releaseLock();
  await dialog("Caisse verrouillée").locator("input").fill(pin);
  await button("Déverrouiller").click();
  await expectAmount("À rendre au client", 500);
  // Exactly one of each: the lock must neither swallow the receipt and the drawer command nor
  // cause them twice.
  await expect.poll(() => [printedBy(shop.desktop).length, drawer.commands.length]).toEqual([1, 1]);
  expect(await errorLine(completedSale()).count()).toBe(0);
});

test("a service whose price has changed can be paid only at the new price", async () => {
  const { id } = addProduct("Coupe", 2000, { kind: "SERVICE", stockQuantity: 0 });
  await openTill();
  await scanAll("COUPE");
  await takeCash(5000);
  // The price goes from 2000 to 2500 francs in the database, so the till learns of it only when it
  // is refreshed.
  getDatabaseClient().updateOne("Product", { id }, { salePriceCents: 250_000 });
  await button("Rafraîchir la caisse").click();
  await waitForText("Le prix du service a changé.");
  // The 5000 received covers either price, so it is the changed price that keeps Pay off.
  expect(await button(/^Payer/).isDisabled()).toBe(true);

  // The first attempt to update the prices is made to fail. The ticket must survive it, so that
  // the same button succeeds once the refusal is lifted.
  const acceptListings = refuseRequests("recovery:getAvailable", "RECOVERY_CORRUPTED: Données invalides.");
  await button("Actualiser les tarifs").click();
  await waitForText("Les données de récupération sont invalides");
  acceptListings();
  await button("Actualiser les tarifs").click();
  // The ticket comes back with its new price as an offer, so the cashier sees the change before
  // going on.
  await waitForText("Un prix ou le total a changé.", recoveredTicket());
  await resumeRecoveredTicket();
  await waitForToast("Prix ou taxes actualisés");
  await expectAmount("Total", 2500);
});

test("an item that is deactivated while it is on the ticket is named, and the rest can be paid", async () => {
  const { id: saltId } = addProduct("Sel", 300);
  // Each variant has a barcode of its own, so a scan adds that size directly.
  const variants = ["M", "L"].map((name) => ({ name, barcode: `polo-${name}`, stockQuantity: 5 }));
  const polo = { name: "Polo", salePriceCents: 500_000, taxable: false, variants };
  const { id: productId } = await shop.request("products:save", { token: shop.token, product: polo });
  await openTill();
  await scanAll("RIZ", "SEL", "polo-L", "polo-M");
  // 1000 for RIZ, 300 for SEL and twice 5000 for the polos.
  await expectAmount("Total", 11_300);
  getDatabaseClient().update("Product", { id: saltId }, { active: false });
  getDatabaseClient().update("ProductVariant", { productId, name: "M" }, { active: false });
  // The articles were deactivated in the database only. This further scan makes the till look at
  // the ticket again and notice them.
  await scan("RIZ");
  // Each article is removed before the next message is awaited, so the cashier can clear them one
  // at a time. The other size of the polo stays on the ticket.
  for (const name of ["Sel", "Polo - M"]) {
    await waitForText(`« ${name} » n’est plus en vente. Retirez cet article du panier.`);
    await button(`Ajuster ${name}`).click();
    await button(/^(Supprimer|Retirer)/, dialog("Ajuster la ligne")).click();
  }
  await expectTicket("2 Riz", "1 Polo - L");
  await expect.poll(() => errorLine().count()).toBe(0);
  // What is left comes to twice 1000 and one polo at 5000.
  await takeCash(7000);
  await pay();
  await completedSale().waitFor();
});

test("a cashier with few permissions creates a customer, who stays in sight when the record can't be read", async () => {
  // Takes the phone number that the new customer is given first, so that the creation is refused
  // as a duplicate.
  insertCustomer({ phone: "97001122" });
  // The role may create customers but has no right to read them, nor to give discounts or to take
  // payments.
  await openTill({ permissions: ["pos.access", "sales.create", "products.read", "customers.create"] });
  await scanAll("RIZ");
  await tool("Remises & promos").click();
  const forbidden = [
    field("Remise globale"),
    button("Mobile Money"),
    button("Crédit client"),
    button("Points fidélité"),
  ];
  for (const control of forbidden) expect(await control.isDisabled()).toBe(true);
  // A code that nothing has must be reported with its text, also for this role.
  await scan("INCONNU");
  await waitForToast("INCONNU : Aucun résultat.");

  await page.keyboard.press("F6");
  await waitForToast("Votre rôle ne permet pas de faire des retours.");
  await tool("Client").click();
  // The choice of a suggestion sends a keystroke without a key.
  await field("Recherche clients").dispatchEvent("keydown");
  await button("+ Nouveau client").click();
  await field("Nom").fill("Dossou");
  await field("Téléphone").fill("97001122");
  await button("Créer et sélectionner").click();
  await waitForText("Un client avec ce téléphone existe déjà.", dialog());
  await page.keyboard.press("Escape");
  await button("Annuler", dialog()).click();
  await button("+ Nouveau client").click();
  // The abandoned form must not come back with the refused entry.
  expect(await field("Nom").inputValue()).toBe("");
  await field("Nom").fill("Dossou");
  await field("Téléphone").fill("97003344");
  await button("Créer et sélectionner").click();

  // The customer was created, but this role can't read the record, hence the error line. The
  // choice must hold all the same, and it can still be undone.
  await errorLine().waitFor();
  await waitForText("Client sélectionné", page.getByRole("main"));
  await button("Retirer").click();
  await waitForText("Client non associé");
});
