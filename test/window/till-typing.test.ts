// What a cashier has typed, given up or scanned at an unusual moment, and what becomes of it on the ticket.
import { expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { allPermissionKeys } from "../../shared/access/permission-catalog.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { configurePeripherals } from "../fixtures/printers.ts";
import { addCoupon } from "../fixtures/promotion-form.ts";
import {
  button,
  dialog,
  expectText,
  field,
  goTo,
  holdReplies,
  page,
  pressKeys,
  scan,
  waitForText,
  waitForToast,
} from "./page.ts";
import {
  completedSale,
  countSales,
  expectAmount,
  expectTicket,
  lastSale,
  openTill,
  pay,
  resumeRecoveredTicket,
  scanAll,
  scanField,
  scannerIs,
  setUpTillShop,
  shop,
  startNewSale,
  takeCash,
  tool,
} from "./till.ts";

// The sums below rest on 1000 F for a Riz and 500 F for a Huile. Stored totals are in cents, so
// 950 F is 95,000.
setUpTillShop();

/**
 * This and the next helper name no field: the keys go to whatever has the focus, so the step
 * before them decides where they land.
 */
const press = (key: string) => page.keyboard.press(key);
const type = (text: string) => page.keyboard.type(text);
/**
 * A function and not a constant, like the one below it, so each use looks the element up anew
 * after the panel was closed and opened.
 */
const discounts = () => tool("Remises & promos");
const discount = () => field("Remise globale");
/** Until then, "exact" stands for a price that is on its way. */
const waitForPrice = () => page.locator("[data-outdated=true]").waitFor({ state: "detached" });
/** No hand is as fast as a test: what is scanned sooner continues what was typed. */
const handTakesScanner = () => page.evaluate("new Promise((done) => setTimeout(done, 700))");

test("a text counts by its own Enter, ✓ or button alone, and is named before money is taken", async () => {
  insertCustomer({ name: "Kofi Mensah" });
  await openTill({ touch: true });
  await scanAll("RIZ");
  await discounts().tap();
  await discount().tap();
  // Applied by its ✓, the discount of 50 F takes the total from 1000 F to 950 F.
  await pressKeys(..."50", "✓");
  await discount().waitFor({ state: "detached" });
  await expectAmount("Total", 950);
  await discounts().tap();
  // Changing the unit turns the 50 in the field into 50 %, but that alone applies nothing: the
  // ticket keeps its 50 F off instead of falling to 500 F.
  await button("Remise en pourcentage").tap();
  await takeCash(2000);
  await waitForToast("Pas appliqué : remise de 50 %.");
  await expectAmount("Total", 950);

  // Three texts are now left without their own Enter: the discount, the customer search and the
  // code. The message names the first and the last; a search with no customer chosen is no loss to
  // the ticket.
  await button("Remise en montant").tap();
  await discount().fill("500");
  await tool("Client").tap();
  await field("Recherche clients").fill("Kof");
  await button(/Kofi Mensah/).waitFor();
  await scanField().fill("HUILE");
  await button("Cash").tap();
  await waitForToast("Pas appliqué : remise de 500, code « HUILE ».");
  await press("Escape");
  const before = countSales();
  // F9 names the texts once more instead of paying. After that warning, the Pay button goes
  // through with the sale as the ticket stands, for 950 F and without a customer.
  await press("F9");
  await waitForToast("Pas appliqué : remise de 500, code « HUILE ».");
  await expect.poll(() => button(/^Payer/).isEnabled()).toBe(true);
  expect(countSales()).toBe(before);
  await pay();
  await completedSale().waitFor();
  expect(lastSale()).toMatchObject({ totalCents: 95_000, customerId: null });

  await startNewSale();
  // Texts that were never applied belong to the old sale and must not turn up in the next one.
  expect(await scanField().inputValue()).toBe("");
  await discounts().tap();
  expect(await discount().inputValue()).toBe("");
  await press("Escape");
  await discounts().tap();

  // F9 leads to the means of payment, where the next text would take the place of this one.
  await scanAll("RIZ");
  await scanField().fill("HUILE");
  await press("F9");
  await waitForToast("Pas appliqué : code « HUILE ».");
});

test("a scan counts once, and takes the place of what stands in the scan field", async () => {
  await openTill();
  await scannerIs("prêt");
  // Typed without Enter, so it is not on the ticket yet. The scan replaces it: the field must not
  // become RIZRIZ, nor may the article count twice.
  await type("RIZ");
  await handTakesScanner();
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  await type("sel");
  await handTakesScanner();
  await scanAll("HUILE");
  await expectTicket("1 Riz", "1 Huile");
  // The text that a scan pushed out is not lost silently but listed for the cashier.
  await expectText(page.locator("main"), "Pas dans le panier : sel");

  // The ticket is emptied while a code stands in the scan field. The next scan must add Huile and
  // not bring that Riz along.
  await type("RIZ");
  await tool("Vider").click();
  await button(/^Vider/, dialog()).click();
  await expectTicket();
  await handTakesScanner();
  await scanAll("HUILE");
  await expectTicket("1 Huile");
});

test("a discount that was deleted again, or a letter in the scan field, is in the way of no sale", async () => {
  await openTill();
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  await type("i");
  await button("Cash").click();
  // The line break is the Enter that confirms the amount in the cash panel.
  await type("2000\n");
  await discounts().click();
  // An emptied field is no discount that waits to be applied, so the sale must come to the full
  // 1000 F.
  await discount().fill("50");
  await discount().fill("");
  await waitForPrice();
  const before = countSales();
  await pay();
  // An article would leave unpaid, so its code is named once more.
  await handTakesScanner();
  // The pause before this gives a sale made by mistake time to appear. The first Pay names the
  // leftover "i", the second one sells.
  expect(countSales()).toBe(before);
  await pay();
  await completedSale().waitFor();
  expect(lastSale().totalCents).toBe(100_000);
});

test("who may not discount a line can't do so with the touch keyboard's ✓", async () => {
  // One permission is taken away and the others stay, so a disabled field can be put down to this
  // one.
  const permissions = allPermissionKeys.filter((key) => key !== "sales.apply_line_discount");
  await openTill({ touch: true, permissions });
  await scanAll("RIZ");
  await button("Ajuster Riz").tap();
  expect(await field("Remise", dialog()).isDisabled()).toBe(true);
});

test("a late answer cuts off no discount that is being typed", async () => {
  const coupon = await addCoupon(shop, 100);
  await openTill();
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  // The first round gives 1000 − 100 for the coupon − 200 = 700 F. In the second there are two
  // Riz, and 400 takes the place of 200: 2000 − 100 − 400 = 1500 F.
  for (const [text, francs, begin] of [
    ["200", 700, () => scan(coupon)],
    ["400", 1500, () => scan("RIZ").then(() => press("F9"))],
  ] as const) {
    await discounts().click();
    await field("Code promo").click();
    const release = holdReplies("products:resolveScan");
    await begin();
    await discount().click();
    // The first two digits are typed before the answer and the rest after it. If the answer moved
    // the focus, the discount would stop at 20 or 40 and the last digit would land elsewhere.
    await type(text.slice(0, 2));
    release();
    await handTakesScanner();
    await type(`${text.slice(2)}\n`);
    await expectAmount("Total", francs);
  }
});

test("a customer who was entered is on the ticket, whatever is done before the answer", async () => {
  const { id: awa } = insertCustomer({ name: "Awa Agossou" });
  const { id: yao } = insertCustomer({ name: "Yao Dossou" });
  await openTill({ touch: true });
  const search = () => field("Recherche clients");
  const closeKeyboard = () => button("Fermer le clavier tactile").click();
  async function enterYao() {
    await search().fill("Yao");
    await press("Enter");
  }
  // Each pair holds what is done before the search answers and the customer that the sale must
  // have. Closing the keyboard, scanning, changing the panel or clicking the field again keeps
  // Awa. A further letter makes the text a new one that nobody entered, so there is no customer. A
  // second name that is entered wins over the first.
  for (const [goOn, customerId] of [
    [closeKeyboard, awa],
    [() => scan("HUILE"), awa],
    [() => discounts().click(), awa],
    [() => type("x").then(closeKeyboard), null],
    [() => type("x").then(() => pressKeys("✓")), null],
    [enterYao, yao],
    [() => search().click().then(closeKeyboard), awa],
  ] as const) {
    await scanAll("RIZ");
    await expectTicket("1 Riz");
    await tool("Client").click();
    await type("Awa");
    // Set before Enter, so that the follow-up step runs while the customer is still unknown to the
    // page.
    const release = holdReplies("customers:search");
    await press("Enter");
    await goOn();
    release();
    // 2000 F cover each round, including the one where HUILE raises the total to 1500 F.
    await takeCash(2000);
    await waitForPrice();
    await pay();
    await completedSale().waitFor();
    expect(lastSale()).toMatchObject({ customerId });
    await startNewSale();
  }
});

test("a late answer opens what a finger has asked for, unless the finger has gone on typing", async () => {
  await openTill({ touch: true });
  await scannerIs("prêt");
  const openKeyboard = button("Ouvrir le clavier tactile pour saisir un code-barres");
  await openKeyboard.tap();
  // RI matches no code exactly. Its answer is held until the cashier has begun the next text, so
  // it has to be listed as not added instead of opening the cards over the typing.
  const releaseFirst = holdReplies("products:resolveScan");
  await pressKeys("R", "I", "✓");
  // Sooner, it would be the second half of a double tap.
  await handTakesScanner();
  await openKeyboard.tap();
  await pressKeys("H");
  releaseFirst();
  await waitForText(/^RI$/);
  await pressKeys("U");
  // The H from before the answer and the U from after it are both there: the field was neither
  // cleared nor left.
  expect(await scanField().inputValue()).toBe("HU");
  await press("Escape");

  // The focus returns to the scan field by itself.
  const releaseSearch = holdReplies("products:resolveScan");
  // This time nothing is typed after the tap, so the late answer may open the cards that the tap
  // asked for.
  await scanField().fill("ri");
  await button("Rechercher").tap();
  await handTakesScanner();
  releaseSearch();
  await button(/Riz/, dialog("Cartes produits")).tap();
  await press("Escape");
  await expectTicket("1 Riz");

  await tool("Suspendre").tap();
  const releaseScan = holdReplies("products:resolveScan");
  // HUILE is still unanswered when the suspend button is tapped. The dialog must wait for it or
  // catch up, and count 2 articles, the Riz and the Huile.
  await scan("HUILE");
  await page.locator("#pos-suspend-cart-button").tap();
  await handTakesScanner();
  releaseScan();
  await expectText(dialog("Suspendre ce panier"), "2 articles");
});

test("a coupon counts that is scanned before its article, or with the scanner switched off", async () => {
  const [first, second] = [await addCoupon(shop, 100), await addCoupon(shop, 200)];
  await openTill();
  // The coupon comes when there is nothing on the ticket to take it off. Enter is pressed below
  // without typing a code, so the field must have kept it: 1000 − 100 = 900 F.
  await scanAll(first, "RIZ");
  await expectTicket("1 Riz");
  await discounts().click();
  await field("Code promo").press("Enter");
  await expectAmount("Total", 900);

  // With the scanner off, the keys of a scan are plain typing in the coupon field. The second
  // coupon replaces the first: 1000 − 200 = 800 F, where both together would give 700 F.
  configurePeripherals(null, { scanner: { enabled: false } });
  await openTill();
  await resumeRecoveredTicket();
  await discounts().click();
  await field("Code promo").click();
  await scan(second);
  await expectAmount("Total", 800);
});

test("the exact amount is the total at its press, whatever is scanned or taken off after it", async () => {
  // Makes one quick button of 500,000 cents, the 5000 F that are pressed at the end.
  getDatabaseClient().update("CompanySettings", {}, { paymentQuickAmountsCents: "[500000]" });
  await openTill();
  await scanAll("RIZ", "HUILE");
  await expectAmount("Total", 1500);
  await button("Cash").click();
  // The exact amount is read off the price, so the press has to wait until 1500 F has settled.
  await waitForPrice();
  await button("Montant exact").click();
  await button("Ajuster Huile").click();
  await button("Retirer du panier").click();
  await expectAmount("Total", 1000);
  // The amount was fixed at 1500 F when the button was pressed. With Huile gone the total is 1000
  // F, and the difference of 500 F is change.
  await button("Confirmer le montant reçu").click();
  await pay();
  await expectText(completedSale(), "À rendre au client 500 F CFA");
  await startNewSale();

  // Now the price itself is late. The exact amount is pressed with one Riz on the ticket, so it
  // stays 1000 F although HUILE then brings the total to 1500 F.
  const release = holdReplies("promotions:price-cart");
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  await button("Mobile Money").click();
  await button("MTN MoMo").click();
  await button("Montant exact").click();
  await field(/^Téléphone de l’acheteur/).fill("97112233");
  await scanField().click();
  await scan("HUILE");
  await expectTicket("1 Riz", "1 Huile");
  release();
  await expectAmount("Total", 1500);
  await button("Confirmer le montant reçu").click();
  await button(/^Confirmer le retrait de MTN MoMo 1.000/).waitFor();

  // A larger note was given in the place of the exact amount.
  await button("Cash").click();
  await button("Montant exact").click();
  await button(/^Ajouter 5.000/).click();
  // The 5000 F replace the exact amount and are not added to it. The dot in the pattern accepts
  // whatever character separates the thousands.
  expect(await field("Montant reçu").inputValue()).toMatch(/^5.000$/);
});

test("a ticket that was left right after Pay has its last article, and a begun discount keeps none from coming back", async () => {
  await openTill();
  await scanAll("RIZ");
  await takeCash(2000);
  await waitForPrice();
  // Two separate holds, since the code has to be answered first and the price only after the till
  // was left.
  const releaseScan = holdReplies("products:resolveScan");
  const releasePrice = holdReplies("promotions:price-cart");
  await scan("HUILE");
  await pay();
  releaseScan();
  await expectTicket("1 Riz", "1 Huile");
  await goTo("/products");
  // The price is released once the old till is gone, so its answer comes too late to finish the
  // payment there. The ticket must already have been saved with Huile.
  await scanField().waitFor({ state: "detached" });
  releasePrice();
  await goTo("/sales");
  await resumeRecoveredTicket();
  await expectTicket("1 Riz", "1 Huile");

  await tool("Suspendre").click();
  await page.locator("#pos-suspend-cart-button").click();
  await button("Suspendre le panier").click();
  await waitForToast("Panier suspendu et sauvegardé.");
  await discounts().click();
  // Typed but not applied. It must neither block the suspended ticket from being resumed nor be
  // taken off it: the total is the full 1500 F.
  await discount().fill("100");
  await tool(/^En attente/).click();
  await button("Reprendre").click();
  await expectTicket("1 Riz", "1 Huile");
  await expectAmount("Total", 1500);
});
