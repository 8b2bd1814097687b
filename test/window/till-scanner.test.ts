/*
 * Drives the till in a browser with bursts of keys and checks whether each code becomes a line of
 * the ticket or is reported as not added. A test puts its products and settings into the database
 * first, opens the till, scans, and then reads the ticket, the toasts and the fields that had the
 * focus. Many cases depend on the gap between a scan and its answer: replies of one channel are
 * held, something else is done on the page, and the held replies are released. A hold must
 * therefore be set before the scan or key that sends the request.
 */
import { setTimeout as wait } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { configurePeripherals } from "../fixtures/printers.ts";
import { insertProduct, storeId } from "../fixtures/products.ts";
import {
  button,
  dialog,
  errorLine,
  field,
  goTo,
  holdReplies,
  page,
  pressKeys,
  refuseRequests,
  scan,
  searchField,
  touchKeyboard,
  typeAndScan,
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
  resumeRecoveredTicket,
  scanAll,
  scanField,
  scannerIs,
  setUpTillShop,
  takeCash,
  tool,
  waitForScanFocus,
} from "./till.ts";

setUpTillShop();

/**
 * A key every 2 ms by its time stamp. Unlike the driver's keyboard, a scanner does not wait until the page has handled
 * the last one.
 */
async function sendAsScanner(keys: string): Promise<void> {
  // Raw protocol events let the next key go out while the page is still busy with the last one;
  // page.keyboard would wait for each.
  const browser = await page.context().newCDPSession(page);
  const sent: Promise<unknown>[] = [];
  // The protocol counts time in seconds, so Date.now() is divided by 1000 and a step of 0.002 is 2
  // ms.
  let timestamp = Date.now() / 1000;
  for (const text of keys) {
    const key = text === "\r" ? "Enter" : text;
    timestamp += 0.002;
    // The promise is kept and not awaited here, as waiting would slow the burst to the page's own
    // pace.
    sent.push(browser.send("Input.dispatchKeyEvent", { type: "keyDown", key, text, timestamp }));
    sent.push(browser.send("Input.dispatchKeyEvent", { type: "keyUp", key, timestamp }));
    // Paces the real sending. A timer may fire late, but the stamps still advance by exactly 2 ms
    // a key, so the page can tell a scanner by them.
    await wait(2);
  }
  // Returns once the browser has answered for the whole burst, and fails the test if one of the
  // keys was refused.
  await Promise.all(sent);
}

test("200 codes in a row each reach the ticket once and in order, and the full ticket is sold", {
  timeout: 180_000,
}, async () => {
  // Index 0 gives 6180000000000 and index 199 gives 6180000000199, so the codes differ in their
  // last three digits and a lost or swapped key would show up as a wrong line.
  const products = Array.from({ length: 200 }, (_, index) =>
    addProduct(`Article ${index}`, 10, { barcode: String(6180000000000 + index) }),
  );
  await openTill();
  await scannerIs("prêt");
  // One string without a pause between codes: 13 digits and Enter make 14 keys, so 200 codes are
  // 2800 keys, at least 5.6 seconds of sending.
  await sendAsScanner(products.map(({ barcode }) => `${barcode}\r`).join(""));
  const lines = products.map(({ name }) => `1 ${name}`);
  await expectTicket(...lines);

  await scanAll("RIZ", "6180000000199");
  await waitForToast("Le panier est plein (200 lignes).");
  await expectTicket(...lines.with(199, "2 Article 199"));
  // 199 lines of 10 F and one of 2 × 10 F make 2010 F, which the sale stores as 201,000 cents.
  await expectAmount("Total", 2010);
  await takeCash(2010);
  await pay();
  await completedSale().waitFor();
  expect(lastSale().totalCents).toBe(201_000);
});

test("a code that can't be sold says why, and does not hold up those behind it", async () => {
  addProduct("Sel", 200, { stockQuantity: 2 });
  addProduct("Sucre", 900, { active: false });
  await openTill();
  // With the answers held, the six codes are scanned before the first one is resolved. Two of the
  // three SEL use up the stock of 2, the third is refused, and RIZ at the end must still get
  // through.
  const release = holdReplies("products:resolveScan");
  await scanAll("SEL", "SUCRE", "SEL", "SEL", "INCONNU", "RIZ");
  release();
  // Waits for the three messages side by side, so the test does not depend on the order in which
  // they show.
  await Promise.all(
    ["Sel : 2 en stock.", "SUCRE : Ce produit est inactif", "INCONNU : Aucun résultat."].map(waitForToast),
  );
  await expectTicket("2 Sel", "1 Riz");

  // Beside the product cards, too.
  await scan("uil");
  // "uil" is no code but part of a name, so it becomes the search text of the product cards.
  expect(await searchField(dialog("Cartes produits")).inputValue()).toBe("uil");
  await scan("RIZ");
  await searchField().click();
  // The focus is in the search field now. The unknown code between the two HUILE must not cost the
  // second one, and none of these keys may stay behind "uil".
  for (const code of ["HUILE", "PERDU", "HUILE"]) await scan(code);
  await waitForToast("PERDU : Aucun résultat.");
  await expectTicket("2 Sel", "2 Riz", "2 Huile");
  expect(await searchField().inputValue()).toBe("uil");

  // Closing the cards gives up the search: opened again, they list Huile with an empty field. RIZ
  // and Enter in that field then count like a scan, from 2 Riz to 3.
  await button("Fermer").click();
  await button("Cartes produits").click();
  await button(/Huile/, dialog("Cartes produits")).waitFor();
  expect(await searchField(dialog("Cartes produits")).inputValue()).toBe("");
  await searchField().fill("RIZ");
  await searchField().press("Enter");
  await expectTicket("2 Sel", "3 Riz", "2 Huile");

  // The anchors make this the complete list of what was not added. Once Sucre is active and
  // scanned again, its entry goes and the others stay.
  await waitForText(/^SUCRE, Sel, INCONNU, PERDU$/);
  getDatabaseClient().update("Product", { name: "Sucre" }, { active: true });
  await scan("SUCRE");
  await waitForText(/^Sel, INCONNU, PERDU$/);
});

test("a cashier who has no code is told where to turn the cards on, and finds every product by its category", async () => {
  const { id: categoryId } = getDatabaseClient().insert("Category", { storeId: storeId(), name: "Quincaillerie" });
  // More than a search lists at once.
  for (let number = 10; number < 61; number++) addProduct(`Bac ${number}`, 100);
  // The loop makes 51 articles named "Bac", 10 to 60, so this one is the 52nd match for "bac" and
  // is looked for by its category.
  addProduct("Bac en zinc", 4500, { categoryId });
  insertProduct({ name: "Chemise", sku: "CHEMISE" }, [
    { name: "L", stockQuantity: 3 },
    { name: "M", stockQuantity: 3 },
  ]);
  const showCards = (posProductTilesEnabled: boolean) =>
    getDatabaseClient().update("CompanySettings", {}, { posProductTilesEnabled });
  // Registered before the cards are switched off, and run even if an expectation fails, so that
  // the tests after this one find them on again.
  onTestFinished(() => void showCards(true));
  showCards(false);
  await openTill();
  await scanAll("bac");
  await waitForText(/^bac : Les cartes produits sont désactivées.* un administrateur peut les activer dans Paramètres/);
  await scanAll("CHEMISE");
  await waitForText(/^CHEMISE : Sélectionnez une variante active.* un administrateur peut/);
  await page.keyboard.press("F3");
  await waitForToast("Les cartes produits sont désactivées.");

  // The till is opened again after the change, so the second half starts with the cards on.
  showCards(true);
  await openTill();
  await scanAll("bac");
  await button("Quincaillerie").click();
  await button(/Bac en zinc/).click();
  await button("Fermer").click();
  await expectTicket("1 Bac en zinc");

  // The text names one variant, so a click on the product's card adds size M without a further
  // choice between L and M.
  await scanAll("Chemise - M");
  await button(/Chemise/, dialog("Cartes produits")).click();
  await button("Fermer").click();
  await expectTicket("1 Bac en zinc", "1 Chemise - M");
});

test("the scanner is ready once the till has read its saved tickets, and a code that comes sooner waits or is reported", async () => {
  await openTill();
  // The order of the rounds matters. RIZ is scanned with no ticket saved and is added after the
  // wait; the ticket it makes is then found in the second round, where HUILE is reported instead.
  // That same ticket is resumed after the loop.
  for (const [code, outcome] of [
    ["RIZ", () => expectTicket("1 Riz")],
    ["HUILE", () => waitForToast("Lecture non ajoutée")],
  ] as const) {
    await goTo("/customers");
    // The old till must be gone first, or its scan field could be taken for that of the new one.
    await scanField().waitFor({ state: "detached" });
    const release = holdReplies("recovery:getAvailable");
    await goTo("/sales");
    await scannerIs("en pause");
    await scan(code);
    // Without arguments the ticket must be empty: while the saved tickets are being read, the code
    // has not counted yet.
    await expectTicket();
    release();
    await outcome();
  }
  await resumeRecoveredTicket();
  await scannerIs("prêt");
  await expectTicket("1 Riz");

  // The page before can stand there for another moment, but its search may not take the code.
  await goTo("/products");
  await searchField().waitFor();
  // Both statements run in one go inside the page, so the event is sent before the products page
  // has had time to give way to the till.
  const scanOnTheWay = `location.hash = "/sales";
    dispatchEvent(new CustomEvent("orvela-pos-stray-scan", { detail: "HUILE", cancelable: true }))`;
  // dispatchEvent returns false when a listener calls preventDefault on a cancelable event. True
  // therefore means that no listener claimed the code.
  expect(await page.evaluate(scanOnTheWay), "is left to be reported").toBe(true);
});

test("a scan that a dialog overtakes is dropped with a warning; under a payment panel it still counts", async () => {
  await openTill();
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  const release = holdReplies("products:resolveScan");
  await scan("HUILE");
  await button("Ajuster Riz").click();
  await scannerIs("en pause");
  await page.keyboard.press("F6");
  // 1.5 is no whole number: neither the plus button nor the apply button may round it or close the
  // dialog, and the text stays for the cashier to correct.
  await field("Quantité").fill("1.5");
  await button("Augmenter la quantité").click();
  await waitForText("Saisissez un nombre entier, sans point ni virgule.");
  await button("Appliquer la quantité").click();
  expect(await field("Quantité").inputValue()).toBe("1.5");
  await page.keyboard.press("Escape");
  await button("Quitter sans enregistrer").click();
  // The dialog is closed again by now. HUILE is dropped all the same, because the dialog came up
  // while its answer was on the way.
  release();
  await waitForText("Lecture non ajoutée");
  await expectTicket("1 Riz");

  await button("Cash").click();
  await scannerIs("en pause");
  await scanField().click();
  await scan("HUILE");
  await expectTicket("1 Riz", "1 Huile");
});

test("a scan that a lock overtakes is reported, and Pay waits for the answer to the others", async () => {
  await openTill();
  // Returns a function that ends the refusals. The first RIZ is lost to the lock and has to be
  // scanned again, so a total of 1000 F means that it was not added twice.
  const acceptScans = refuseRequests("products:resolveScan", "SESSION_LOCKED: Session verrouillée.");
  await scanAll("RIZ");
  await waitForToast("Lecture non ajoutée");
  acceptScans();
  await scanAll("RIZ");
  await expectAmount("Total", 1000);
  await takeCash(5000);

  const before = countSales();
  // Pay is pressed while HUILE is still unanswered. The answer raises the total from 1000 F to
  // 1500 F, so no sale is made until Pay is pressed once more for the new total; 5000 F then leave
  // 3500 F of change.
  const release = holdReplies("products:resolveScan");
  await scan("HUILE");
  await pay();
  release();
  await waitForToast("Le panier a changé : le total est passé de 1 000 F CFA à 1 500 F CFA.");
  expect(countSales()).toBe(before);
  await pay();
  await expectAmount("À rendre au client", 3500);
});

test("an article counts wherever its keys have landed, and is reported where the till can't take it", async () => {
  addProduct("Savon", 300, { barcode: "6180000000690" });
  await openTill();
  const warnings = page.getByText(/^Lecture non ajoutée/);
  async function expectMissedScan(code = "HUILE", typed = "") {
    // An earlier warning must have gone, or it would be taken for the one that this scan has to
    // cause.
    await warnings.waitFor({ state: "detached" });
    await typeAndScan(typed, code);
    await warnings.waitFor();
  }
  await scanAll("RIZ");
  // The scanner rests after its first keys.
  await typeAndScan("618", "0000000690");
  // The two parts, 618 and 0000000690, were joined to the barcode of Savon despite the pause
  // between them.
  await expectTicket("1 Riz", "1 Savon");
  await tool("Note").click();
  await field("Note").fill("Pour ");
  // "Ama" is typed by hand and stays in the note; the keys of HUILE that follow are taken out
  // again and counted as an article.
  await typeAndScan("Ama", "HUILE");
  await expectTicket("1 Riz", "1 Savon", "1 Huile");
  expect(await field("Note").inputValue()).toBe("Pour Ama");
  await tool("Client").click();
  await button("+ Nouveau client").click();
  // A barcode of digits alone could pass for a phone number, so both fields must get back exactly
  // what was typed before the scan.
  for (const [name, typed] of Object.entries({ Téléphone: "97 00 12", Nom: "Ama" })) {
    await field(name).fill(typed);
    await expectMissedScan("6180000000690");
    expect(await field(name).inputValue()).toBe(typed);
    await field(name).fill("");
  }
  await button("Annuler", dialog()).click();
  await button("Ajouter un service").click();
  await searchField(dialog()).click();
  await expectMissedScan();
  await page.keyboard.press("Escape");
  await button("Cash").click();
  // The first digit lands on the panel's button, the others in its field.
  await scan("6180000000690");
  await expectTicket("1 Riz", "2 Savon", "1 Huile");
  expect(await field("Montant reçu").inputValue()).toBe("");
  await page.keyboard.press("Escape");
  await button("Mobile Money").click();
  await button("MTN MoMo").click();
  // The caret goes from 700| to 70|0, and "12" makes it 7012|0. The digits of 8020 are removed,
  // and the caret must be back in its place too: the 5 typed next gives 701250 and not 701205.
  await field("Montant payé").fill("700");
  await page.keyboard.press("ArrowLeft");
  await typeAndScan("12", "8020");
  await waitForToast("8020 : Aucun résultat.");
  expect(await field("Montant payé").inputValue()).toBe("70120");
  await page.keyboard.type("5");
  expect(await field("Montant payé").inputValue()).toBe("701250");
  await page.keyboard.press("Escape");

  await button("Cash").click();
  // The ticket comes to 1000 + 2 × 300 + 500 = 2100 F, so 3000 F cover it and F9 can send the
  // sale.
  await field("Montant reçu").fill("3000");
  await page.keyboard.press("Enter");
  await scannerIs("prêt");
  const release = holdReplies("recovery:submit");
  await page.keyboard.press("F9");
  await expectMissedScan();
  release();
  // The button for a new sale has the focus here. The Enter that ends a scan must not press it, so
  // the finished sale has to be still in view afterwards.
  await completedSale().locator("button:focus", { hasText: "Nouvelle vente" }).waitFor();
  await expectMissedScan();
  expect(await completedSale().isVisible()).toBe(true);
  await button("Verrouiller la caisse").dispatchEvent("click");
  await page.locator("input[data-secret]:focus").waitFor();
  await expectMissedScan();
  // The PIN field has the focus when the code arrives. Its keys must not stay there, and its Enter
  // must not submit them.
  expect(await page.locator("input[data-secret]").inputValue()).toBe("");
  expect(await errorLine(dialog("Caisse verrouillée")).count(), "the code was tried as a PIN").toBe(0);
});

test("the code after a coupon, a discount or a customer's name is an article, unless it is a customer's own", async () => {
  // The name contains "Huile" on purpose: in the customer search, a scan of HUILE could otherwise
  // pass for a search that finds her.
  const { customerCode } = insertCustomer({ name: "Afi Huilerie" });
  await openTill({ touch: true });
  await scannerIs("prêt");
  await scanAll("RIZ", "HUILE");
  await expectTicket("1 Riz", "1 Huile");
  await tool("Remises & promos").click();
  await field("Code promo").tap();
  await touchKeyboard().waitFor();
  await scan("HUILE");
  await expectTicket("1 Riz", "2 Huile");
  // The coupon is still being checked when HUILE is scanned, and the article is on the ticket
  // before that answer is released.
  const release = holdReplies("promotion-codes:validate-code");
  await field("Code promo").fill("INCONNU");
  await field("Code promo").press("Enter");
  await scan("HUILE");
  await expectTicket("1 Riz", "3 Huile");
  release();
  await waitForToast("Code promo introuvable.");

  await tool("Remises & promos").tap();
  await field("Remise globale").tap();
  await scan("HUILE");
  // Two scans surround the discount and must leave no key in it: 1000 + 5 × 500 − 100 = 3400 F.
  await pressKeys(..."100");
  await page.keyboard.press("Enter");
  await scan("HUILE");
  await expectTicket("1 Riz", "5 Huile");
  await expectAmount("Total", 3400);

  await tool("Client").tap();
  await field("Recherche clients").fill("Afi");
  for (const _ of [1, 2]) await scan("HUILE");
  await expectTicket("1 Riz", "7 Huile");
  expect(await field("Recherche clients").inputValue()).toBe("");
  // The same field takes a customer's own code as the choice of that customer, which the button to
  // change her confirms.
  await scan(customerCode);
  await button("Changer").waitFor();
});

test("with global capture a code counts wherever no field has the focus", async () => {
  // Must be set before the till opens. Half a second between keys is slow enough for typing by
  // hand, which the amount below puts to the test.
  configurePeripherals(null, { scanner: { globalCaptureEnabled: true, submitKey: "ENTER", maxInterKeyDelayMs: 500 } });
  await openTill();
  await tool("Retour").focus();
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  // The focused button is a toggle: had the Enter of the scan reached it, it would be pressed now.
  expect(await tool("Retour").getAttribute("aria-pressed")).toBe("false");

  // The pauses that the shop allows a scanner are those of a hand, too.
  await button("Cash").click();
  await page.keyboard.type("1000");
  await page.keyboard.press("Enter");
  await button(/^Confirmer le retrait de Cash 1.000/).waitFor();

  // A hand rests before it scans.
  await tool("Note").press("Space", { delay: 250 });
  await scannerIs("en attente de focus");
  await scan("HUILE");
  await expectTicket("1 Riz", "1 Huile");
  expect(await field("Note").inputValue()).toBe("");
  await tool("Note").click();
  await scannerIs("prêt");
  // The shop's submit key is Enter, so a code that ends with Tab is not added but reported.
  await tool("Retour").focus();
  await scan("HUILE", "Tab");
  await waitForText("Fin de lecture non reconnue.");
  await expectTicket("1 Riz", "1 Huile");

  // A key that went astray before a dialog is no part of the code after it.
  await page.keyboard.press("x");
  await tool("Vider").click();
  // No hand is as fast as a test: keys within a tenth of a second belong to one code.
  await button("Annuler", dialog()).click({ delay: 250 });
  // Joined with the stray key, the code would read xHUILE and find nothing.
  await scanAll("HUILE");
  await expectTicket("1 Riz", "2 Huile");
});

test("the touch keyboard opens on the scan field only by its button, and sends the code", async () => {
  await openTill({ touch: true });
  await scanField().tap();
  await scannerIs("prêt");
  await button("Ouvrir le clavier tactile pour saisir un code-barres").tap();
  // Spreading "RIZ" gives one key for each letter, and ✓ stands in for the scanner's Enter.
  await pressKeys(..."RIZ", "✓");
  await expectTicket("1 Riz");
  await scannerIs("prêt");

  // A real keyboard beside it edits the line.
  await waitForScanFocus();
  await button("Ajuster Riz").press("Enter");
  await touchKeyboard().waitFor();
  // The typed 2 sets the quantity of the line, and the scan after it adds one more, which makes 3.
  await page.keyboard.type("2\n");
  await expectTicket("2 Riz");
  await scan("RIZ");
  await expectTicket("3 Riz");

  // In both panels the touch keyboard is open when the key is pressed. F9 must still bring the
  // focus to the means of payment and F2 must bring it back to the scanner.
  for (const [panel, name] of [
    ["Note", "Note"],
    ["Remises & promos", "Remise globale"],
  ] as const) {
    await tool(panel).tap();
    await field(name).tap();
    await touchKeyboard().waitFor();
    await page.keyboard.press("F9");
    await page.locator("[data-payment-methods] button:focus").waitFor();
    await field(name).tap();
    await touchKeyboard().waitFor();
    await page.keyboard.press("F2");
    await scannerIs("prêt");
  }
});
