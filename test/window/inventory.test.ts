// The inventory and its valuation, end to end.

import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { fillShop } from "../../scripts/fill-shop.ts";
import { announceNews } from "../fixtures/news.ts";
import { configurePeripherals } from "../fixtures/printers.ts";
import { insertProduct, productNamed } from "../fixtures/products.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  dialog,
  download,
  errorLine,
  field,
  goTo,
  holdReplies,
  intercept,
  isUncovered,
  openSignedInPage,
  page,
  pressKeys,
  refuseRequests,
  row,
  rows,
  scan,
  searchField,
  typeAndScan,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * One shop serves the whole file, and what one test books is still there for the next. So a test
 * that books stock reads the starting figure itself and expects a difference from it, not a fixed
 * number.
 */
let shop: TestShop;

// The sizes matter: the later tests ask for more than 200 movements and more than 200 stock lines,
// so that the journal and the valuation run over several pages and an export has to reach beyond
// the one on display.
beforeAll(async () => {
  shop = await openTestShop();
  await fillShop({ products: 260, customers: 2, movements: 300, sales: 10, days: 2 });
});
afterAll(() => shop.close());

/**
 * Looks up `page` at each call, so it follows whichever page the running test has opened.
 */
const panel = () => page.getByRole("form", { name: "Produit sélectionné" });
/**
 * Reads three figures: the stock now, the change and the stock afterwards. With 10 in stock and 24
 * typed they are "10", "+24" and "34"; with nothing typed the last two are dashes. `allInnerTexts`
 * doesn't wait for anything, which is why the callers poll it. Given a dialog, it reads the same
 * figures there.
 */
const outcome = (within = panel()) => within.locator(".outcome dd").allInnerTexts();

/**
 * The first line is the header, so n records make n + 1 lines. A line break at the end of the file
 * would add an empty one and upset the counts below.
 */
const exportedLines = async () => (await download(button("Exporter"))).content.toString().split("\n");

test("supplies a product by touch, once however often it is pressed, and exports its journal", async () => {
  // Far beyond the targets that the page is first sent.
  const { id, stockQuantity: stock } = productNamed("Sucre en poudre 1 kg");
  await openSignedInPage(shop, { path: `/inventory?productId=${id}`, touch: true });
  await field("Quantité à ajouter").tap();
  await pressKeys(..."24");
  await expect.poll(() => outcome()).toEqual([`${stock}`, "+24", `${stock + 24}`]);
  // The digits came from the keys on the screen, and the button that books them must not lie
  // beneath those keys.
  expect(await isUncovered(button("Valider"))).toBe(true);
  // Held before the double press, so that both presses fall while the first request is unanswered.
  // If each of them were sent, the stock would rise by 48.
  const release = holdReplies("stock:supply");
  await button("Valider").dblclick();
  // The entry seems lost.
  await field("Quantité à ajouter").fill("24");
  release();
  await waitForToast("Approvisionnement enregistré.");
  // The 24 that was filled in again during the wait is cleared together with the booked one. Were
  // it left in the field, the panel would offer the same delivery a second time.
  await expect.poll(() => outcome()).toEqual([`${stock + 24}`, "—", "—"]);
  // Read from the database and not from the page, this shows that one booking was made, whatever
  // the panel displays.
  expect(productNamed("Sucre en poudre 1 kg").stockQuantity).toBe(stock + 24);
  await expect.poll(() => rows().first().innerText()).toMatch(/Entrée\s+\+24/);

  // The journal is exported with the newest movement first, so the supply just booked is on the
  // second line.
  const [header, newest] = await exportedLines();
  // The byte order mark at the front tells spreadsheet programs that the text is UTF-8. Without
  // it, they may garble the accents in "Qté" and "Référence".
  expect(header).toBe("\uFEFFDate;Produit;Variante;Type;Qté;Stock avant;Stock après;Référence;Raison;Utilisateur");
  expect(newest).toMatch(/^"\d{4}-\d\d-\d\d \d\d:\d\d";/);
  expect(newest).toContain(`"Sucre en poudre 1 kg";"";"Entrée";"24";"${stock}";"${stock + 24}"`);
  await waitForToast("Export CSV généré.");

  // Makes exactly one export fail. The replacement puts the real function back as soon as it is
  // called and returns an address with no data behind it. The outer braces keep the constant local
  // to this script.
  await page.evaluate(`{
    const { createObjectURL } = URL;
    URL.createObjectURL = () => {
      URL.createObjectURL = createObjectURL;
      return "blob:https://orvela-pos.local/unreadable";
    };
  }`);
  // A second tap so soon would be taken for a double tap.
  await button("Exporter").press("Enter");
  await waitForText("Le fichier n’a pas été enregistré. Le disque est peut-être plein.", errorLine());
  await waitForToast("Le fichier n’a pas été enregistré. Le disque est peut-être plein.");
  // The real function is back by now, so this export succeeds, and a success has to take the old
  // error line away.
  await exportedLines();
  await errorLine().waitFor({ state: "detached" });
});

test("books article after article with a scanner, each on its own stock", async ({ onTestFinished }) => {
  // These are the stocks before any scan. The totals at the end of the loop are measured against
  // them.
  const [sugar, butter, sandals] = ["Sucre en poudre 1 kg", "Beurre 200 g", "Sandales"].map(productNamed);
  // On a busy machine, the first digit of a quantity would otherwise begin a search before the answer comes.
  configurePeripherals(null, { scanner: { maxInterKeyDelayMs: 500 } });
  // Runs even if the test fails halfway, so that the slow scanner setting doesn't reach the tests
  // after this one.
  onTestFinished(() => configurePeripherals(null));
  await openSignedInPage(shop, { path: `/inventory?productId=${sandals?.id}`, touch: false });
  await button("Filtrer (1)").waitFor();
  await page.locator("input:focus[inputmode=numeric]").waitFor();
  // Its size is still missing.
  await page.keyboard.type("6\n");
  // Enter behind the 6 leads to the missing variant. ArrowDown then chooses one by keys, and the
  // change reads +6.
  await field("Variante à modifier").and(page.locator(":focus")).waitFor();
  await page.keyboard.press("ArrowDown");
  await expect.poll(async () => (await outcome())[1]).toBe("+6");
  await page.keyboard.press("Enter");
  await waitForToast("Approvisionnement enregistré.");
  // The scan that follows has to replace this word: the field must then hold the barcode alone,
  // without "sucre" in front of it.
  await searchField().fill("sucre");
  // Both keys that may end a scan, Enter and Tab, are tried. The sugar comes twice with the butter
  // in between, so its 12 and its 3 must add up to 15 while the butter gets 7. `as const` keeps
  // the key names as literal types.
  for (const [product, end, quantity] of [
    [sugar, "Enter", "12"],
    [butter, "Tab", "7"],
    [sugar, "Tab", "3"],
  ] as const) {
    // With the answer held, the keys pressed behind the code arrive before the article is on
    // display. They must neither change the search nor disturb what follows.
    const release = holdReplies("stock:getInventoryOverview");
    await scan(product?.barcode ?? "", end);
    // The line feed of some scanners belongs to the code. Held for the digits that follow, Shift begins none yet.
    for (const key of ["Control+j", "Shift"]) await page.keyboard.press(key);
    release();
    await waitForText(product?.name ?? "", panel());
    expect(await searchField().inputValue()).toBe(product?.barcode);
    await page.locator("input:focus[inputmode=numeric]").waitFor();
    await page.keyboard.type(quantity);
    await expect.poll(async () => (await outcome())[1]).toBe(`+${quantity}`);
    await page.keyboard.press("Enter");
    // The dash shows that the entry was booked and cleared. The next article is scanned only after
    // that, so no open quantity is left behind.
    await expect.poll(async () => (await outcome())[1]).toBe("—");
  }
  expect(productNamed("Sucre en poudre 1 kg").stockQuantity).toBe((sugar?.stockQuantity ?? 0) + 15);
  expect(productNamed("Beurre 200 g").stockQuantity).toBe((butter?.stockQuantity ?? 0) + 7);

  // An amount that was not booked is not taken along to the next article, whose barcode becomes no part of the note.
  await field("Quantité à ajouter").fill("40");
  await field("Raison / note").focus();
  await typeAndScan("Don", butter?.barcode ?? "");
  await waitForToast(`Code lu : ${butter?.barcode}`);
  // The warning names the article that was left, not the one now in the panel, since the 40 was
  // meant for the sugar.
  await waitForToast("Sucre en poudre 1 kg : la quantité saisie n’a pas été enregistrée.");
  await waitForText("Beurre 200 g", panel());
  expect(await field("Quantité à ajouter").inputValue()).toBe("");
  // The note goes along to the next article, while the quantity does not.
  expect(await field("Raison / note").inputValue()).toBe("Don");
  // A count that was right leaves nothing to record.
  await button("Ajuster", panel()).click();
  await field("Stock réel compté").fill(`${productNamed("Beurre 200 g").stockQuantity}`);
  // "0" is a count that agrees with the stock, whereas the dash stands for nothing typed.
  await expect.poll(async () => (await outcome())[1]).toBe("0");
  // Behind the number of a delivery note, the next article is scanned.
  await field("Référence").fill("BL 7");
  await scan("0000000000000");
  // No product has this code, so the panel is emptied. The butter is left by this as well, but a
  // difference of 0 calls for no warning.
  await waitForText("Aucun produit sélectionné");
  expect(await page.getByText("Beurre 200 g : la quantité saisie").count()).toBe(0);

  // One that was typed is not continued when its article is scanned again. The reason of a count is its article's, too.
  await scan(butter?.barcode ?? "");
  expect([await field("Référence").inputValue(), await field("Raison obligatoire").inputValue()]).toEqual(["BL 7", ""]);
  await field("Stock réel compté").fill("1");
  await scan(butter?.barcode ?? "");
  await waitForToast("Beurre 200 g : la quantité saisie n’a pas été enregistrée.");
  expect(await field("Stock réel compté").inputValue()).toBe("");
  // Of one that was begun before the answer, the rest is none.
  await button("Exporter").focus();
  const release = holdReplies("stock:getInventoryOverview");
  await scan(sugar?.barcode ?? "");
  // No hand goes from the scanner to the keys any faster.
  await page.waitForTimeout(100);
  await page.keyboard.type("2");
  release();
  await waitForText("Sucre en poudre 1 kg", panel());
  await page.keyboard.type("4");
  // The 2 came before the answer and the 4 after it. Keeping the 4 alone would record a count of 4
  // where 24 was meant, so the field must hold neither.
  expect(await field("Stock réel compté").inputValue()).toBe("");
});

test("the next quantity is typed while the last one is still being booked", async () => {
  const [sugar, butter] = ["Sucre en poudre 1 kg", "Beurre 200 g"].map(productNamed);
  await openSignedInPage(shop, { path: `/inventory?productId=${sugar?.id}`, touch: false });
  await page.locator("input:focus[inputmode=numeric]").waitFor();
  await page.keyboard.type("12");
  await expect.poll(async () => (await outcome())[1]).toBe("+12");
  const release = holdReplies("stock:supply");
  await page.keyboard.press("Enter");
  await scan(butter?.barcode ?? "");
  await waitForText("Beurre 200 g", panel());
  await page.locator("input:focus[inputmode=numeric]").waitFor();
  await page.keyboard.type("2");
  // The answer for the sugar comes between the 2 and the 4. It may clear only the entry it belongs
  // to, so the butter's field still reads 24 afterwards.
  release();
  await waitForToast("Approvisionnement enregistré.");
  await page.keyboard.type("4");
  expect(await field("Quantité à ajouter").inputValue()).toBe("24");
  // A locator searches afresh at each use, so this one can count 0 here and 1 further down. It
  // leaves out the article's name and finds a warning about any of them.
  const notRecorded = page.getByText("la quantité saisie n’a pas été enregistrée");
  expect(await notRecorded.count()).toBe(0);

  // One that can't be sent yet is not lost without a word.
  const releaseSecond = holdReplies("stock:supply");
  await expect.poll(async () => (await outcome())[1]).toBe("+24");
  await page.keyboard.press("Enter");
  await scan(sugar?.barcode ?? "");
  await waitForText("Sucre en poudre 1 kg", panel());
  await page.locator("input:focus[inputmode=numeric]").waitFor();
  await page.keyboard.type("6");
  await page.keyboard.press("Enter");
  await scan(butter?.barcode ?? "");
  await waitForToast("Sucre en poudre 1 kg : la quantité saisie n’a pas été enregistrée.");
  // Only the sugar's 6 is reported. The butter's 24 is still under way, and announcing it as lost
  // would lead someone to enter it twice.
  expect(await notRecorded.count()).toBe(1);
  releaseSecond();
  await expect.poll(() => productNamed("Beurre 200 g").stockQuantity).toBe((butter?.stockQuantity ?? 0) + 24);

  // Nor is one that is refused once the page has been left.
  await field("Quantité à ajouter").fill("5");
  await expect.poll(async () => (await outcome())[1]).toBe("+5");
  const left = Promise.withResolvers<void>();
  // The refusal is given only once `left` is resolved, which is after the panel has gone.
  intercept("stock:supply", () => left.promise.then(() => ({ refusal: "FORBIDDEN: Accès refusé." })));
  await page.keyboard.press("Enter");
  await goTo("/customers");
  // If the refusal came before this, the panel could still show it. Here it has to reach someone
  // who is already among the customers.
  await panel().waitFor({ state: "detached" });
  left.resolve();
  await waitForToast("Beurre 200 g : la quantité saisie n’a pas été enregistrée.");
});

test("a shelf is counted by keys, and each count leads to the next article unless it is refused", async () => {
  const [sugar, butter] = ["Sucre en poudre 1 kg", "Beurre 200 g"].map(productNamed);
  await openSignedInPage(shop, { path: `/inventory?productId=${sugar?.id}`, touch: false });
  // The lookups may yield undefined as far as the types know. The default then types nothing
  // instead of the word "undefined".
  const type = (text: string | number = "") => page.keyboard.type(`${text}`);
  // Matches the search field only while it has the focus, so waiting for it means waiting for the
  // focus.
  const searched = searchField().and(page.locator(":focus"));
  await button("Ajuster", panel()).click();
  await type(sugar?.stockQuantity);
  await expect.poll(async () => (await outcome())[1]).toBe("0");
  // A count equal to the stock needs neither a reason nor a request. Enter goes straight on to the
  // next article.
  await page.keyboard.press("Enter");
  await searched.waitFor();
  await type(`${butter?.sku}\n`);
  await waitForText("Beurre 200 g", panel());
  await page.locator("input:focus[inputmode=numeric]").waitFor();
  // A count that differs from the stock needs a reason, so Enter leads there before anything is
  // sent.
  await type("391\n");
  await field("Raison obligatoire").and(page.locator(":focus")).waitFor();
  await type("Inventaire");
  const stopRefusing = refuseRequests("stock:adjust", "STOCK_INSUFFICIENT: Ajustement impossible.");
  await page.keyboard.press("Enter");
  await waitForText("Ajustement impossible.", errorLine());
  // After a refusal the focus returns to the count, the likely thing to change. The reason is
  // still filled in, so one more Enter sends the entry again.
  await page.locator("input:focus[inputmode=numeric]").waitFor();
  stopRefusing();
  const release = holdReplies("stock:adjust");
  await page.keyboard.press("Enter");
  // Typed while the answer is held. Once the adjustment is through, the search field must have the
  // focus and the whole code, with no character lost.
  await type(sugar?.sku ?? "");
  release();
  await waitForToast("Ajustement enregistré.");
  expect([productNamed("Beurre 200 g").stockQuantity, await searched.inputValue()]).toEqual([391, sugar?.sku]);

  // What follows a press on the other kind of entry is the code of its first article.
  await button("Approvisionner", panel()).click();
  await searched.waitFor();
  await type(`${sugar?.sku}\n`);
  await waitForText("Sucre en poudre 1 kg", panel());
  await page.locator("input:focus[inputmode=numeric]").waitFor();
  // This time the article has just been looked up, and the digits after the press must be its
  // count. The change of 0 shows that they arrived there and not in the search.
  await button("Ajuster", panel()).click();
  await type(sugar?.stockQuantity);
  await expect.poll(async () => (await outcome())[1]).toBe("0");
  await button("Approvisionner", panel()).click();
  await searched.waitFor();
  // A count must not turn into a delivery when the kind of entry changes, or the whole stock would
  // be added to itself.
  expect(await field("Quantité à ajouter").inputValue()).toBe("");
  // Whoever presses one of its movements may want to put it right.
  await row("Sucre en poudre 1 kg").first().click();
  await button("Ajuster", panel()).click();
  await page.locator("input:focus[inputmode=numeric]").waitFor();
});

test("corrects a variant by a difference, and shows a refusal inside the dialog", async () => {
  await openSignedInPage(shop, { path: `/inventory?productId=${productNamed("Sandales").id}`, touch: true });
  await field("Variante à modifier").selectOption("Sandales - 40");
  await button("Ajuster").tap();
  await button("Options avancées").tap();
  const adjustment = dialog("Ajuster le stock");
  await button("Delta manuel").tap();
  await waitForText("Saisissez un delta manuel non nul.");
  await field("Quantité à ajouter ou retirer").and(page.locator(":focus")).waitFor();
  // The tap asks for the keys on the screen, which `pressKeys` then uses. The 2 with its sign
  // changed is the -2 found in the journal below.
  await field("Quantité à ajouter ou retirer").tap();
  await pressKeys("2");
  await button("Changer le signe").tap();
  await field("Raison obligatoire", adjustment).fill("Vol");
  const stopRefusing = refuseRequests("stock:adjust", "STOCK_INSUFFICIENT: Ajustement impossible.");
  await button("Valider l’ajustement").click();
  await waitForText("Ajustement impossible.", adjustment);
  stopRefusing();
  // Taken after the refusal and before the second press, so it is still the stock without the
  // correction. The dialog has kept the entry, and the same button sends it again.
  const [before] = await outcome(adjustment);
  await button("Valider l’ajustement").click();
  await waitForToast("Ajustement enregistré.");
  // The flag lets the dot match line breaks too, as the cells of a row may be on separate lines.
  expect(await row("Vol").innerText()).toMatch(/Sandales\s+40.*Ajustement\s+-2/s);
  await expect.poll(() => outcome()).toEqual([`${Number(before) - 2}`, "—", "—"]);
});

test("exports the whole journal, shows a row's product in the panel, and narrows the journal by a search", async () => {
  await openSignedInPage(shop, { path: "/inventory", touch: false });
  // The expected number comes from the shop itself and not from the page, with a token for this
  // one permission.
  const { total } = await shop.request("stock:getMovements", { token: shop.signInWith(["stock.movements.read"]) });
  expect(total).toBeGreaterThan(200);
  expect(await exportedLines()).toHaveLength(total + 1);
  // The words stand in the opposite order to the product's name, and must find it all the same.
  await searchField().fill("poudre sucre");
  await button("Rechercher").click();
  await expect.poll(() => rows().filter({ hasNotText: "Sucre en poudre" }).count()).toBe(0);
  await button("Filtrer").click();
  await button("Réinitialiser").click();
  // Two digits behind the slash show that the journal is whole again after the reset.
  await waitForText(/^Page 1 \/ \d\d/);
  // The page is sent only the first 75 targets by name, so this one must be asked for.
  const late = rows()
    .locator("[data-column=product] b", { hasText: /^[L-Z]/ })
    .first();
  await late.click();
  await waitForText(await late.innerText(), panel());

  // What another till adds takes the place of this one among the first.
  const early = rows()
    .locator("[data-column=product] b", { hasText: /^[A-C]/ })
    .first();
  await early.click();
  await waitForText(await early.innerText(), panel());
  await field("Quantité à ajouter").fill("24");
  // A plain `Number` will do while the figure is below a thousand and has no space in it.
  const trackedArticles = async () => Number(await page.locator(".figures dd").first().innerText());
  const before = await trackedArticles();
  // These 75 names, A100 to A174, sort near the front and fill as many places as the page is first
  // sent. The chosen product may drop out of that list, but its panel and the 24 typed there must
  // stay.
  for (let number = 100; number < 175; number++) insertProduct({ name: `A${number}` });
  announceNews();
  await expect.poll(trackedArticles).toBe(before + 75);
  expect(await field("Quantité à ajouter").inputValue()).toBe("24");
});

test("whoever may only read the stock sees it without its journal, and enters no quantity", async () => {
  const { id } = productNamed("Beurre 200 g");
  await openSignedInPage(shop, { path: `/inventory?productId=${id}`, permissions: ["stock.read"] });
  await expect.poll(() => field("Quantité à ajouter").isDisabled()).toBe(true);
  await waitForText("Permission insuffisante.");
  await expect.poll(() => page.locator(".figures dd").first().innerText()).toMatch(/^\d{3}$/);
  // The journal is not empty, it is only closed to this user. Saying that there are no movements
  // would be wrong.
  expect(await page.getByText("Aucun mouvement trouvé").count()).toBe(0);
  expect(await errorLine().count()).toBe(0);
});

test("values the whole stock or a selection over several pages, and exports either", async () => {
  await openSignedInPage(shop, { path: "/inventory/valuation" });
  const token = shop.signInWith(["stock.read", "products.cost.view"]);
  // One line more than a page shows: 25 from the first page and the first of the second, the same
  // 26 that are selected below.
  const { total, items } = await shop.request("stock:getValuation", { token, pageSize: 26 });
  expect(total).toBeGreaterThan(200);
  await waitForText(`${total} ligne(s) de stock`);
  const lines = await exportedLines();
  expect(lines).toHaveLength(total + 1);
  // As a French spreadsheet reads amounts.
  expect(lines[1]).toMatch(/(;"-?\d+,\d\d"){5}$/);

  await field("Sélectionner la page").check();
  await button("Suivant").click();
  await waitForText(/^Page 2 \//);
  // Adds a line to the 25 chosen on the first page, so a selection has to outlast turning the
  // page.
  await rows().first().click();
  await waitForText("26 ligne(s) de stock");
  // Tab moves the focus down the table. Whatever row it reaches must be scrolled into view and not
  // lie beneath something else.
  for (let press = 0; press < 30; press++) await page.keyboard.press("Tab");
  expect(await isUncovered(page.locator("tr:focus, tr :focus"))).toBe(true);
  await rows().first().focus();
  // The row has the focus. A scanner's Enter must not press it again.
  await scan("6180000000017");
  const units = items.reduce((sum, { stockQuantity }) => sum + stockQuantity, 0);
  // The figure may be written with spaces between the thousands, so they are removed before the
  // comparison.
  const expectUnits = (count: number) =>
    expect
      .poll(async () => (await page.locator(".figures > div:last-child dd").first().innerText()).replace(/\s/g, ""))
      .toBe(`${count}`);
  // Had the scan pressed the row, its line would have left the selection and its units the sum.
  await expectUnits(units);
  expect(await exportedLines()).toHaveLength(27);
  // A line without a variant has its stock on the product's own record, which is the one changed
  // here.
  const sold = items.findLast(({ variantId }) => variantId === null);
  getDatabaseClient().update(
    "Product",
    { id: sold?.productId ?? "" },
    { stockQuantity: (sold?.stockQuantity ?? 0) - 1 },
  );
  // The change went straight into the database, so the page has to be told of it. The selection
  // must stay, with its sum one lower.
  announceNews();
  await expectUnits(units - 1);

  await field("Trier par").selectOption("Nom du produit");
  await waitForText(/^Page 1 \//);
  // Sorting anew returns to the first page and drops the selection, so the figures cover the whole
  // stock again.
  await waitForText(`${total} ligne(s) de stock`);
});
