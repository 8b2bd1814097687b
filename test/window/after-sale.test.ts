// The sales history, returns and customers, end to end.
import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { openCashDay } from "../fixtures/cash-day.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../fixtures/printers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { addManager, returnGoods } from "../fixtures/returns.ts";
import { sell } from "../fixtures/sales.ts";
import { insertTaxCategory, setTaxMode } from "../fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  approveAs,
  button,
  checkbox,
  currentPath,
  dialog,
  expectText,
  field,
  fillIn,
  goTo,
  holdReplies,
  isUncovered,
  link,
  openSignedInPage,
  page,
  pressKeys,
  refuseRequests,
  row,
  rows,
  scan,
  searchField,
  sidePanel,
  touchKeyboard,
  typeAndScan,
  waitForText,
  waitForToast,
} from "./page.ts";

let shop: TestShop;
/** Somebody at another till: signing in on the page ends the earlier session of its user. */
let till: Pick<TestShop, "request" | "token">;
let manager: ReturnType<typeof addManager>;
let riceId: string;

beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop, 100_000);
  // Enough to sell for cash and to return a part or the whole of a sale, because `sellRice` and
  // `returnGoods` both send their requests as this user.
  const token = shop.signInWith([
    "sales.create",
    "sales.read",
    "payments.cash",
    "payments.refund",
    "returns.create",
    "returns.partial",
    "returns.full",
  ]);
  till = { request: shop.request, token };
  manager = addManager();
  // The tests share this product and its stock. At 1000 cents a piece, the sums on the page follow
  // from the quantity: two pieces are 20,00 and three are 30,00.
  riceId = insertProduct({ name: "Riz", sku: "RIZ-5K", salePriceCents: 1000, stockQuantity: 500 }).id;
  configurePeripherals("Caisse");
});
afterAll(() => shop.close());

const sellRice = (quantity: number) => sell(till, [{ productId: riceId, quantity }]);
/**
 * Reads what was stored, not what the page claims. It looks up by the sale alone, so it suits a
 * sale that has a single return.
 */
const returnOf = (saleId: string) =>
  getDatabaseClient().get("SaleReturn", { saleId }, { with: { items: true, refunds: true } });
const storedCustomer = (id: string) => getDatabaseClient().get("Customer", { id });
const invoiceField = () => field("Scanner facture, S-... ou paiement");
const record = (text: string) => page.locator(".record", { hasText: text });

/**
 * The name is the right one here, so a refusal after a wrong PIN is due to the PIN.
 */
const approve = (pin: string) => approveAs({ username: manager.managerUsername, pin });

test("finds a sale, reprints it once for two presses and cancels it", async () => {
  // The second sale is there to be filtered out: without it, the single row after the search would
  // prove nothing.
  const [sale] = [await sellRice(2), await sellRice(1)];
  resetPrinters(shop.desktop);
  await openSignedInPage(shop, { path: "/sales/history" });
  await row(sale.reference).waitFor();
  await expectText(page.locator(".card.flush"), "Ventes Aujourd’hui");
  await searchField().fill(sale.reference);
  await button("Rechercher").click();
  await waitForText("Recherche globale active");
  expect(await rows().count()).toBe(1);
  // Months count from 0, so this is 3 February 2025. The sale is moved after the list of today has
  // shown it and before its own page loads, because the dialog warns about the month in which it
  // was made.
  getDatabaseClient().updateOne("Sale", { id: sale.id }, { createdAt: new Date(2025, 1, 3) });
  await link(sale.reference).click();

  // While the reply is held, the first press is still unanswered when the second one arrives.
  // Released before the double click, the print could be over in between, and two receipts would
  // be legitimate.
  const release = holdReplies("printer:printReceipt");
  await button("Réimprimer").dblclick();
  release();
  await waitForToast(`Reçu ${sale.reference} envoyé`);
  expect(printedBy(shop.desktop)).toHaveLength(1);

  await button("Annuler").click();
  await waitForText("faites plutôt un retour", dialog());
  await waitForText("Les ventes et les taxes de février 2025 vont changer", dialog());
  await field("Raison d’annulation").fill("Doublon");
  // The first confirmation is refused and the dialog has to stay open with the message. After
  // `allow()` the same button is pressed again without a new reason, so the one that was typed
  // must have been kept.
  const allow = refuseRequests("sales:cancel", "SALE_LOCKED: Cette vente ne peut plus être annulée.");
  await button("Confirmer l’annulation").click();
  await waitForText("ne peut plus être annulée", dialog());
  allow();
  await button("Confirmer l’annulation").click();
  await waitForToast("Vente annulée.");
  expect(getDatabaseClient().get("Sale", { id: sale.id }).status).toBe("CANCELLED");
  expect(await button("Annuler").isDisabled()).toBe(true);
  // The link and its row together have added one page to the way back.
  await page.goBack();
  // The sale now dates from 2025, so it is found again by its reference and not in the list of
  // today. It keeps its row as a cancelled sale, but its 20,00 no longer count in the totals of
  // the page.
  await searchField().fill(sale.reference);
  await button("Rechercher").click();
  await row(sale.reference).waitFor();
  await expectText(page.locator(".figures"), "Total page 0,00 $US Payé page 0,00 $US");
});

test("a sale on credit shows its note, can't be cancelled, and the dialog names the way that is left", async () => {
  const token = shop.signInWith(["sales.create", "sales.sell_on_credit", "payments.credit"]);
  const payments = [{ method: "CUSTOMER_CREDIT" as const, amountCents: 1000, note: "Pour le mariage" }];
  // The limit equals the price of one piece, 1000 cents, so the sale just fits into the credit.
  const customerId = insertCustomer({ creditLimitCents: 1000 }).id;
  const sale = await sell({ ...till, token }, [{ productId: riceId, quantity: 1 }], { customerId, payments });
  await openSignedInPage(shop, { path: `/sales/history/${sale.id}` });
  await waitForText("Pour le mariage");
  await button("Annuler").click();
  await waitForText("Faites un retour", dialog());
  // The reason and the confirmation are absent, not merely disabled: the dialog explains the other
  // way and offers nothing to fill in.
  expect(await field("Raison d’annulation").count()).toBe(0);
  expect(await button("Confirmer l’annulation").count()).toBe(0);
});

test("never shows a sale under the address of another", async () => {
  const sale = await sellRice(1);
  await openSignedInPage(shop, { path: `/sales/history/${sale.id}` });
  // The first sale has to be complete on the screen before the address changes. Otherwise there
  // would be nothing old that could wrongly stay under the new address, which belongs to no sale.
  await waitForText("Aucun retour associé");
  await goTo(`/sales/history/${crypto.randomUUID()}`);
  await waitForText("Élément introuvable.");
  expect(await button("Annuler").count()).toBe(0);
});

test("returns scanned goods with a split refund that a manager approves", async () => {
  // Three of the five pieces go back further down, for 30,00 in total.
  const sale = await sellRice(5);
  await openSignedInPage(shop, { path: "/returns/new?source=pos", touch: true });
  await waitForText("MODE RETOUR");
  await touchKeyboard().waitFor();
  await scan(sale.reference);
  await touchKeyboard().waitFor({ state: "detached" });
  await waitForText("Aucun article sélectionné.");
  await scan("HUILE");
  await waitForText("Ce produit ne fait pas partie de cette facture.");
  // The stored code is in capitals, so the case of a scanned code must not matter. A scan of an
  // article adds one piece, here from 0 to 1.
  await scan("riz-5k");
  await expect.poll(() => field("Montant").inputValue()).toBe("10,00");
  // With the focus in the quantity, the scan still has to count as one more piece and not be typed
  // into the field. A stray digit after it must not change the 2 either.
  await field("Quantité à retourner : Riz").focus();
  await scan("riz-5k");
  await expect.poll(() => field("Montant").inputValue()).toBe("20,00");
  await page.keyboard.type("7");
  expect(await field("Quantité à retourner : Riz").inputValue()).toBe("2");
  await page.locator(".stepper button").first().click();

  // The quantity goes from 2 down to 1 above, then up to 3 by two quick presses while the previews
  // are unanswered. The amount has to end at 30,00, the sum for the last press, whatever was asked
  // before it.
  const release = holdReplies("returns:getPreview");
  await page.locator(".stepper button").last().dblclick();
  release();
  await expect.poll(() => field("Montant").inputValue()).toBe("30,00");
  await page.getByRole("checkbox").click();
  // The keys come 100 ms apart, as from a person; a scanner types in a burst.
  await page.locator("tr.follows").getByRole("textbox").pressSequentially("Sac percé", { delay: 100 });
  await field("Quantité à retourner : Riz").tap();
  // The quantity is cleared and entered again as the same 3. The line's reason and its unticked
  // box have to outlive the moment in which the field is empty, which the stored line confirms at
  // the end.
  await pressKeys("Effacer", "3");
  // The line has a reason of its own by now, but that doesn't stand in for the reason of the whole
  // return.
  await waitForText("La raison du retour est obligatoire.");
  await field("Raison du retour").fill("Humidité");

  await button("Ajouter un mode").click();
  await field("Mode 2").selectOption("CARD");
  // Enter leaves the amount, so that the number scanned next becomes the reference of the card
  // refund and not a part of its sum.
  await field("Montant").last().press("Enter");
  await scan("TPE-778812");
  // Together with the cash that is already proposed, 12,5 exceeds the 30,00 of the return.
  // Lowering the cash to 17.5 makes the sum fit exactly. One amount is written with a comma and
  // the other with a point, and both count.
  await field("Montant").last().fill("12,5");
  await waitForText("ne peut pas dépasser le total du retour");
  await field("Montant").first().fill("17.5");
  await field("Raison du retour").tap();
  // The touch keyboard takes up a part of the screen, so being on the page isn't enough: the
  // manager's field has to be in sight as well.
  await expect.poll(() => isUncovered(field("Identifiant manager"))).toBe(true);
  // From the manager's badge.
  await field("Identifiant manager").focus();
  await scan(manager.managerUsername);
  await field("PIN manager").tap();
  await pressKeys(..."0000");
  expect(await field("PIN manager").inputValue()).toBe("0000");
  await button("Enregistrer retour").tap();
  await waitForText("Identifiant ou PIN manager invalide.");
  await expect.poll(() => isUncovered(field("Identifiant manager"))).toBe(true);
  // What is typed again can be read nowhere.
  expect(await field("PIN manager").and(page.locator(":focus")).inputValue()).toBe("");
  await approve(manager.managerPin);
  // An approval holds for the return as the manager saw it, so a changed quantity empties the PIN.
  // Going from 3 to 2 and back to 3 therefore needs a second approval, while the split into 17,50
  // and 12,50 has to survive the detour.
  await page.locator(".stepper button").first().click();
  expect(await field("PIN manager").inputValue()).toBe("");
  await page.locator(".stepper button").last().click();
  await approve(manager.managerPin);
  await button("Enregistrer retour").click();
  await button("Imprimer reçu retour").waitFor();
  await waitForText(/Cash 17,50.+ · Carte 12,50/);

  const stored = returnOf(sale.id);
  expect(stored.items).toMatchObject([{ quantity: 3, restockable: false, reason: "Sac percé" }]);
  // Sorted as text, because the query asks for no order. Cash has no reference, which shows as
  // "null".
  expect(
    stored.refunds.map(({ method, amountCents, reference }) => `${method} ${amountCents} ${reference}`).sort(),
  ).toEqual(["CARD 1250 TPE-778812", "CASH 1750 null"]);
  await button("Ouvrir la vente").click();
  await link(stored.reference).click();
  await waitForText("Non revendable");
});

test("a line that is taken off a return and entered again goes back into stock", async () => {
  const sale = await sellRice(3);
  await openSignedInPage(shop, { path: "/returns/new", touch: false });
  await invoiceField().click();
  await scan(sale.reference);
  await waitForText("Aucun article sélectionné.");
  await scan("RIZ-5K");
  const [quantity, restock] = [field("Quantité à retourner : Riz"), checkbox("Remettre en stock : Riz")];
  // This choice is what the test follows: it has to outlive a correction of the quantity, but not
  // the removal of the line.
  await restock.uncheck();
  // A code that begins with a 0, and a quantity that is corrected.
  await quantity.focus();
  // Typed into the focused quantity, the leading 0 would take the line off and forget that the
  // goods stay out of stock.
  await scan("0123456789012");
  await waitForText("Ce produit ne fait pas partie de cette facture.");
  await quantity.click();
  // An empty field is a quantity in the middle of being corrected. The box disappears with it, but
  // comes back unticked once the 2 is typed.
  await page.keyboard.press("Backspace");
  await restock.waitFor({ state: "detached" });
  await page.keyboard.type("2");
  expect(await restock.isChecked()).toBe(false);

  // A 0, unlike the empty field, takes the line off. Entered again, it starts afresh with the box
  // ticked.
  await quantity.fill("0");
  await restock.waitFor({ state: "detached" });
  await quantity.fill("1");
  expect(await restock.isChecked()).toBe(true);
  // The same by the button, which goes from 1 to 0. The box was unticked while a preview was still
  // unanswered, and that late reply must not bring the old choice back.
  const release = holdReplies("returns:getPreview");
  await restock.uncheck();
  release();
  await button("Retirer une unité : Riz").click();
  await restock.waitFor({ state: "detached" });
  await quantity.fill("2");
  expect(await restock.isChecked()).toBe(true);
});

test("says before anything is filled in which permission a return needs", async () => {
  const sale = await sellRice(2);
  // The right to refund is missing at first, so the receipt can't even be entered. The second
  // sign-in adds it and still lacks the right to a total return.
  const permissions = ["returns.read", "returns.create", "returns.partial"] as const;
  await openSignedInPage(shop, { path: "/returns/new", permissions });
  await waitForText(/: Rembourser un paiement$/);
  expect(await invoiceField().isDisabled()).toBe(true);

  await openSignedInPage(shop, { path: "/returns/new", permissions: [...permissions, "payments.refund"] });
  await invoiceField().fill(sale.reference);
  await invoiceField().press("Enter");
  // One of the two pieces is a partial return, which this user may make, so the page asks just for
  // the reason. The second piece turns it into a total return, and the missing permission is
  // named.
  await button("Ajouter une unité : Riz").click();
  await waitForText("La raison du retour est obligatoire.");
  await button("Ajouter une unité : Riz").click();
  await waitForText("Permission(s) manquante(s) : Faire un retour total");
});

test("a long sale scrolls to each scanned article, and to the error of a code that it doesn't have", async () => {
  // Thirty lines don't fit on the screen at once, so an article that is scanned can be out of
  // sight. One piece of each is in stock, and the sale takes it.
  const products = Array.from({ length: 30 }, (_, index) =>
    insertProduct({ name: `Savon ${index}`, sku: `S-${index}`, salePriceCents: 500, stockQuantity: 1 }),
  );
  const sale = await sell(
    till,
    products.map(({ id }) => ({ productId: id, quantity: 1 })),
  );
  await openSignedInPage(shop, { path: "/returns/new?source=pos", touch: true });
  await waitForText("MODE RETOUR");
  await scan(sale.reference);
  await waitForText("Aucun article sélectionné.");
  // The two articles stand far apart, so the page has to move again for the second one. Its reason
  // and its quantity both have to be in sight.
  for (const number of [28, 12]) {
    await scan(`S-${number}`);
    await expect.poll(() => isUncovered(field(`Raison du retour : Savon ${number}`))).toBe(true);
    expect(await isUncovered(field(`Quantité à retourner : Savon ${number}`))).toBe(true);
  }
  // The next article may be scanned while the reason of the last one is still being typed, or from the field for receipts.
  await field("Raison du retour : Savon 12").focus();
  // The code follows the typed word directly. It has to be split off as an article, leaving
  // "percé" in the reason of the line before.
  await typeAndScan("percé", "S-20");
  await expect.poll(() => isUncovered(field("Raison du retour : Savon 20"))).toBe(true);
  expect(await field("Raison du retour : Savon 12").inputValue()).toBe("percé");
  // This field expects the number of a receipt, yet the code of an article in the open sale still
  // selects that article.
  await searchField().first().focus();
  await scan("S-3");
  await expect.poll(() => isUncovered(field("Raison du retour : Savon 3"))).toBe(true);
  await field("Quantité à retourner : Savon 12").focus();
  await scan("HUILE");
  await expect.poll(() => isUncovered(page.getByText("Ce produit ne fait pas partie de cette facture."))).toBe(true);
});

test("tells the taxes that a refund includes from those that come on top", async () => {
  // 2500 basis points are 25 %. Included in a price of 10,00, the tax is 10,00 - 10,00 / 1,25 =
  // 2,00 and the refund stays at 10,00. Added on top, it is 2,50 and the refund becomes 12,50.
  insertTaxCategory("tva", [{ rateBps: 2500 }]);
  const taxed = { sku: "SAVON", salePriceCents: 1000, taxable: true, stockQuantity: 10 };
  const { id: productId } = insertProduct({ name: "Savon", ...taxed });
  const sales = [];
  for (const mode of ["INCLUDED", "ADDED"] as const) {
    setTaxMode(mode, "tva");
    sales.push(await sell(till, [{ productId, quantity: 1 }]));
  }
  // Switched off before the returns are made: a refund has to follow the taxes of its sale, not
  // the setting of the moment. It also keeps the tax out of the sales of later tests.
  setTaxMode("DISABLED");
  await openSignedInPage(shop, { path: "/returns" });
  const abandon = button("Quitter sans enregistrer");
  for (const [index, sums] of [
    "Dont taxes 2,00 $US Total à rembourser 10,00",
    "Taxes retournées 2,50 $US Total à rembourser 12,50",
  ].entries()) {
    await button("Nouveau retour").click();
    // The first round leaves a return filled in, so starting another one asks for confirmation. In
    // the first round there is nothing to lose and no such question.
    if (index > 0) await abandon.click();
    await scan(sales[index]?.reference ?? "");
    await button("Ajouter une unité : Savon").click();
    await expectText(page.locator("main"), sums);
  }
});

test("takes a receipt that is scanned at once or typed by touch, and shows its articles", async () => {
  const [first, second] = [await sellRice(1), await sellRice(1)];
  await openSignedInPage(shop, { path: "/returns", touch: true });
  // The page focuses a field by itself, so a scan works without a touch. That must not open the
  // touch keyboard, which would cover the page before anybody wants to type.
  await page.locator("input:focus").waitFor();
  expect(await touchKeyboard().count()).toBe(0);
  await scan(first.reference);
  await waitForText(first.reference, page.locator(".steps"));
  await expect.poll(() => isUncovered(page.locator(".steps .stepper"))).toBe(true);
  await button("Nouveau retour").tap();
  await button("Filtres").tap();
  // A receipt that is scanned while a date has the focus still has to open its return.
  await field("Date début").focus();
  await scan(second.reference);
  await waitForText(second.reference, page.locator(".steps"));

  const invoice = searchField().first();
  await invoice.tap();
  await invoice.fill(first.reference);
  await button("Trouver facture").tap();
  await waitForText(first.reference, page.locator(".steps"));
  await expect.poll(() => isUncovered(page.locator(".steps .stepper"))).toBe(true);
});

test("goes on to another sale than the address names, without a manager's name that was left behind", async () => {
  const [first, second] = [await sellRice(1), await sellRice(1)];
  // Coming from this sale puts it into the address. The return must nevertheless switch to the
  // second sale when that one is looked up.
  await openSignedInPage(shop, { path: `/sales/history/${first.id}` });
  await button("Retours", page.locator(".page-head")).click();
  await page.locator(".stepper button").last().click();
  await expect.poll(() => field("Montant").inputValue()).toBe("10,00");
  await field("Mode 1").selectOption("CARD");
  await approve(manager.managerPin);

  // Filling in the number doesn't load the sale yet. It stays there while the two buttons below
  // are tried and their questions are declined; the third way is the search itself.
  await invoiceField().fill(second.reference);
  // Three ways to drop what was filled in, and each asks first.
  for (const way of ["Réinitialiser", "Nouveau retour"]) {
    await button(way).press("Enter");
    await button("Annuler", dialog("Modifications non enregistrées")).click();
  }
  await button("Trouver facture").click();
  await button("Quitter sans enregistrer").click();
  await waitForText(second.reference, page.locator(".steps"));
  await page.locator(".stepper button").last().click();
  await field("Raison du retour").fill("Erreur");
  // Nobody has approved this return, and it needs no approval. The card and the manager of the
  // abandoned one must not hold it up.
  await expect.poll(() => button("Enregistrer retour").isEnabled()).toBe(true);
  await field("Note interne").press("Tab");
  await page.locator("button:focus", { hasText: "Enregistrer retour" }).waitFor();
  await button("Ajouter un mode").click();
  // A negative refund must be refused, not set off against the other one. Once its row is removed,
  // the return is valid again.
  await field("Montant").last().fill("-200");
  await waitForText("Montant ne peut pas être négatif.");
  expect(await button("Enregistrer retour").isDisabled()).toBe(true);
  await button("Supprimer", page.locator(".field-rows")).last().click();
  await button("Enregistrer retour").click();
  await button("Voir détail retour").click();
  await waitForText(`Vente d’origine ${second.reference}`);
  // The sale had one piece, so returning it makes the return a total one.
  expect(returnOf(second.id).type).toBe("TOTAL");
});

// The quantities differ so that the sales can be told apart in the list, where the test picks the
// one with seven pieces.
test("asks which sale is meant where two shops gave out the same number, unless the cashier comes from that sale", async () => {
  const [own, joined] = [await sellRice(2), await sellRice(7)];
  // The second sale gets the number of the first with an ending. Typing the plain number matches
  // the first exactly, and the page still has to ask, since the customer may hold either receipt.
  const reference = `${own.reference}-1A2B3C4D`;
  getDatabaseClient().updateOne("Sale", { id: joined.id }, { reference });
  await openSignedInPage(shop, { path: "/returns/new", touch: true });
  await invoiceField().fill(own.reference);
  await invoiceField().press("Enter");
  await waitForText("Plusieurs ventes portent ce numéro");
  expect(await field("Quantité à retourner : Riz").count()).toBe(0);
  await row("7 × Riz").click();
  await waitForText(reference);
  await field("Quantité à retourner : Riz").waitFor();

  await goTo(`/sales/history/${own.id}`);
  await button("Retours").click();
  await field("Quantité à retourner : Riz").waitFor();
  // The blank at the end matters: without it, the longer number of the other sale would match too.
  await expectText(page.locator(".steps"), `Facture sélectionnée ${own.reference} `);
});

test("cancels a return, and its late answer leaves the dialog of another one open", async () => {
  const first = await returnGoods(till, await sellRice(1), [1]);
  const second = await returnGoods(till, await sellRice(1), [1]);
  // Sets the return back to February 2025, which the dialog has to name in its warning.
  getDatabaseClient().updateOne("SaleReturn", { id: first.returnId }, { createdAt: new Date(2025, 1, 3) });
  await openSignedInPage(shop, { path: `/returns?return=${first.returnId}` });
  await button("Annuler retour", page.locator("footer")).click();
  await waitForText("Les ventes et les taxes de février 2025 vont changer", dialog());
  await field("Raison d’annulation").fill("Erreur de saisie");
  await approve("000000");
  await button("Confirmer annulation").click();
  await waitForText("Identifiant ou PIN manager invalide.", dialog());
  expect(await field("PIN manager").inputValue()).toBe("");
  await approve(manager.managerPin);
  // The dialog of the first return is closed and that of the second one opened before the first
  // answer arrives. The answer may update its own record and show a message, but must not close a
  // dialog that now belongs to another return.
  const release = holdReplies("returns:cancel");
  await button("Confirmer annulation").click();
  await button("Fermer", dialog()).last().click();
  await button("Annuler retour", record(second.returnNumber)).click();
  release();
  await waitForToast(`Retour ${first.returnNumber} annulé.`);
  await waitForText("Annulé", record(first.returnNumber));
  expect(await dialog().textContent()).toContain(second.returnNumber);
});

test("creates a customer after a wrong e-mail, a wrong limit and a taken phone, then deactivates and activates her", async () => {
  // Stored with blanks and typed without them below, this is the same number and counts as taken.
  insertCustomer({ name: "Bio Rachid", phone: "97 00 00 01" });
  await openSignedInPage(shop, { path: "/customers" });
  await button("Nouveau client").click();
  await fillIn({ Nom: "Rachid", Téléphone: "97000001" });
  const release = holdReplies("customers:create");
  await button("Créer le client").click();
  // Closed while the request is unanswered, the dialog can't show the refusal any more, so it has
  // to appear as a toast.
  await button("Annuler", dialog()).click();
  release();
  await waitForToast("Un client avec ce téléphone existe déjà.");

  await button("Nouveau client").click();
  await field("Nom").fill("Dossou");
  await field("Téléphone").fill("97000001");
  // The mistakes are corrected one at a time in the same dialog, so the name and the phone have to
  // survive each refusal.
  await field("Email").fill("dossou.bj");
  await button("Créer le client").click();
  await waitForText("Saisissez une adresse email valide", dialog());
  await field("Email").fill("");
  await field("Limite crédit").fill("mille");
  await button("Créer le client").click();
  await waitForText("doit être un montant valide", dialog());
  // A blank between the thousands is accepted: 1 500 is stored as 150 000 cents.
  await field("Limite crédit").fill("1 500");
  await button("Créer le client").click();
  await waitForText("Un client avec ce téléphone existe déjà.", dialog());
  await field("Téléphone").fill("97000002");
  await button("Créer le client").click();
  await waitForText("97000002", sidePanel());

  const { id } = getDatabaseClient().get("Customer", { name: "Dossou" });
  await expect.poll(currentPath).toBe(`/customers?customerId=${id}`);
  await button("Désactiver").click();
  await button("Désactiver", dialog()).click();
  await button("Activer").click();
  await waitForToast(/CUST-\S+ activé/);
  expect(storedCustomer(id)).toMatchObject({ active: true, creditLimitCents: 150_000, phone: "97000002" });
});

test("settles the credit of the customer whom a search has found, also once it is emptied", async () => {
  const debtor = insertCustomer({ name: "Tossa Rosine", creditLimitCents: 9000, balanceDueCents: 5000 });
  // These fill the first page of the list, so that the debtor is no longer on it once the search
  // is emptied.
  for (let number = 1; number <= 12; number++) insertCustomer({ name: `Client ${number}` });
  const spent = { type: "REDEEMED", pointsDelta: -3, amountCents: 300, reason: "Achat" } as const;
  getDatabaseClient().insert("CustomerLoyaltyMovement", { ...spent, customerId: debtor.id });
  insertCustomer({ name: "Agbo Koffi" });
  await openSignedInPage(shop, { path: `/customers?customerId=${debtor.id}` });
  for (const name of ["Agbo Koffi", "Client 12", "Client 1", "Tossa Rosine"]) {
    await searchField().fill(name);
    // The pattern covers the whole text because "Client 1" is also the beginning of "Client 12",
    // which the search before it has left open.
    await waitForText(new RegExp(`^${name}$`), sidePanel());
  }
  await searchField().fill("");
  // She stands on the second one.
  await waitForText("Page 1 / 2");
  await button("Crédit", sidePanel()).click();
  await button("Régler crédit").click();
  // 60,00 is more than the 50,00 that are owed.
  await field("Montant").fill("60");
  expect(await button("Enregistrer le règlement").isDisabled()).toBe(true);
  await page.keyboard.press("Enter");
  await waitForText("Le règlement dépasse le solde crédit ouvert.", dialog());
  // After the refused Enter, typing replaces the wrong amount. Appended to it, the text would read
  // "6012,5".
  await page.keyboard.type("12,5");
  expect(await field("Montant").inputValue()).toBe("12,5");
  await field("Référence").fill("Virement TX11223344");
  // A scanned code takes the place of the one before and leaves the typed word alone. The second
  // code ends with the third, and the last one is scanned twice; in the end "Virement TX99887766"
  // remains, without leftovers or repetition.
  for (const code of ["TX11223344", "00TX99887766", "TX99887766", "TX99887766"]) await scan(code);
  await field("Note", dialog()).fill("Acompte");
  await button("Enregistrer le règlement").click();
  await waitForText("Crédit réduit", sidePanel());
  await button("Régler crédit").and(page.locator(":focus")).waitFor();
  // An Enter that was held for too long proposes no other payment.
  for (const _ of "12") await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  expect(await dialog().count()).toBe(0);
  await scan("6180000000690");
  await waitForToast(/6180000000690/);
  await waitForText("Cash - Virement TX99887766 : Acompte", sidePanel());
  // 5000 - 1250 = 3750 cents are still owed.
  expect(storedCustomer(debtor.id).balanceDueCents).toBe(3750);
  await button("Fidélité", sidePanel()).click();
  await expectText(record("Achat"), "-3 pts -3,00 $");

  // When the next customer can't be loaded, the panel has to go. Left open, it would show the
  // accounts of the one before beside another name.
  refuseRequests("customers:summary", "NOT_FOUND: Client introuvable.");
  await searchField().fill("");
  await record("Agbo Koffi").click();
  await waitForText("Élément introuvable.");
  expect(await sidePanel().count()).toBe(0);
});

test("a customer whose row is pressed while a search is being answered stays open", async () => {
  for (const name of ["Abalo Afi", "Zannou Yao"]) insertCustomer({ name });
  await openSignedInPage(shop, { path: "/customers", touch: false });
  await waitForText("Abalo Afi", sidePanel());
  // The row is pressed after the search was sent and before its reply. The found customer would
  // normally open by herself, but the later choice of the user wins.
  const release = holdReplies("customers:list");
  await searchField().fill("Zannou Yao");
  await record("Abalo Afi").click();
  release();
  await waitForText("1 résultat(s)");
  await waitForText("Abalo Afi", sidePanel());
  // The same name is a new search when it is typed once more.
  for (const name of ["Zannou", "Zannou Yao"]) await searchField().fill(name);
  await waitForText("Zannou Yao", sidePanel());
});

test("a sale leads back to the customer or the search where it was opened, also after a return", async () => {
  const customerId = insertCustomer({ name: "Quenum Ida" }).id;
  // A page of the history holds 24 sales, so 25 leave exactly one for the second page, where the
  // row can be found by "TV-" alone.
  for (let sold = 0; sold < 25; sold++) await sell(till, [{ productId: riceId, quantity: 1 }], { customerId });
  await openSignedInPage(shop, { path: `/customers?customerId=${customerId}` });
  await waitForText("Quenum Ida", sidePanel());
  await link("Clients").click();
  await button("Ventes", sidePanel()).click();
  await record("TV-").first().click();
  await button("Retours", page.locator(".page-head")).click();
  await page.locator(".stepper button").last().click();
  await field("Raison du retour").fill("Erreur");
  await button("Enregistrer retour").click();
  await button("Ouvrir la vente").click();
  // Making the return and opening the sale from it have added pages in between. The button still
  // has to lead to the customer, not back into the finished return.
  await button("Retour").click();
  await waitForText("Quenum Ida", sidePanel());

  await link("Historique ventes").click();
  await button("Filtrer").click();
  await searchField().fill("quenum");
  await field("Paiement").selectOption("CASH");
  await button("Filtrer").last().click();
  await waitForText("1-24 sur 25");
  await button("Suivant").click();
  await waitForText("25-25 sur 25");
  await row("TV-").click();
  await button("Retour à l’historique").click();
  await waitForText("25-25 sur 25");
  // The page number alone isn't enough: the search and the payment filter have to be filled in
  // again too.
  expect([await searchField().inputValue(), await field("Paiement").inputValue()]).toEqual(["quenum", "CASH"]);
});

test("masks the accounts that a user may not see", async () => {
  const { id } = insertCustomer({ name: "Houngbo", balanceDueCents: 5000 });
  await openSignedInPage(shop, {
    path: `/customers?customerId=${id}`,
    permissions: ["customers.read", "customers.credit.update"],
  });
  await button("Crédit", sidePanel()).click();
  await waitForText("Mouvements non autorisés");
  expect(await sidePanel().getByText("Masqué").count()).toBe(3);
  expect(await button("Régler crédit").isDisabled()).toBe(true);
  expect(await button("Ventes", sidePanel()).isDisabled()).toBe(true);

  // Gives the customer a payment, which the second user may see. Two figures stay masked even so,
  // because the history doesn't include the rest of the account.
  await sell(till, [{ productId: riceId, quantity: 1 }], { customerId: id });
  await openSignedInPage(shop, {
    path: `/customers?customerId=${id}`,
    permissions: ["customers.read", "customers.history.view"],
  });
  await button("Paiements", sidePanel()).click();
  await waitForText("Total payé");
  expect(await sidePanel().getByText("Masqué").count()).toBe(2);
});
