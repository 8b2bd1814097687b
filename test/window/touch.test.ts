// A till without mouse and keyboard: fields, their errors and the touch keyboard, on the product pages.
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import type { Answer } from "../../main/runtime/dispatcher.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { sell } from "../fixtures/sales.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  field,
  goTo,
  heading,
  intercept,
  isUncovered,
  openSignedInPage,
  page,
  row,
  scan,
  tillSize,
  touchKeyboard,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * One shop serves every test here, so what a test stores is still there for the next one: the RIZ
 * product, the opened cash day, the sales.
 */
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
  insertProduct({ name: "Savon", sku: "SAV", barcode: "6180000000011", salePriceCents: 40_000 });
  insertProduct({ name: "Sucre", sku: "SUC", stockQuantity: 1 });
});
afterAll(() => shop.close());

/**
 * The .field element around an input, which also holds its error. errorOf therefore reads only the
 * alert of the named field, and an alert elsewhere on the page does not count.
 */
const frameOf = (name: string) => page.locator(".field", { has: field(name) });
const errorOf = (name: string) => frameOf(name).getByRole("alert").innerText();
/**
 * Polled, because the page may still be making room for the keyboard. The message puts the field's
 * name into the failure.
 */
const expectInSight = (name: string) => expect.poll(() => isUncovered(frameOf(name)), { message: name }).toBe(true);
const stored = (sku: string) => getDatabaseClient().get("Product", { sku });

/**
 * Each argument is the label of one key. A spread string gives one key per character, so ..."450"
 * taps 4, 5 and 0, while "Effacer" stays one key. The search is limited to the keyboard, so a page
 * button with the same label is not hit.
 */
async function tapKeys(...keys: string[]) {
  for (const key of keys) await button(key, touchKeyboard()).tap();
}

/** Fails when the target moves under the finger. */
async function pressSlowly(target: Locator) {
  // boundingBox gives null for an element that is not visible. expect.fail throws, so box is set
  // in all that follows.
  const box = (await target.boundingBox()) ?? expect.fail("not on the screen");
  // The protocol session sends the start and the end of a touch separately, which leaves time to
  // measure while the finger is down. It needs a Chromium browser.
  const screen = await page.context().newCDPSession(page);
  const touchPoints = [{ x: box.x + box.width / 2, y: box.y + box.height / 2 }];
  // With times of its own the press lasts 400 ms on any machine, and never becomes a long press.
  const timestamp = Date.now() / 1000;
  await screen.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints, timestamp });
  // The inner callback runs one frame after the outer one, so a layout change caused by touchStart
  // has been drawn before it is measured.
  await page.evaluate("new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))");
  // The count must be 1, so the caller has to have the keyboard open, and the press must not close
  // it before the finger is lifted.
  const [boxWhileDown, keyboardsWhileDown] = [await target.boundingBox(), await touchKeyboard().count()];
  await screen.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [], timestamp: timestamp + 0.4 });
  // Compared only after touchEnd, so that a failure does not leave a finger down on the page.
  expect([boxWhileDown, keyboardsWhileDown]).toEqual([box, 1]);
}

/** Taps at the place where the target was at first. The times are those of an impatient hand, on any machine. */
async function tapQuickly(target: Locator, taps: number, intervalMs = 200) {
  // The touch events use coordinates of the viewport and do not scroll by themselves, so the
  // target has to be in view before its box is read.
  await target.scrollIntoViewIfNeeded();
  const box = (await target.boundingBox()) ?? expect.fail("not on the screen");
  const screen = await page.context().newCDPSession(page);
  const touchPoints = [{ x: box.x + box.width / 2, y: box.y + box.height / 2 }];
  const start = Date.now() / 1000;
  for (let tap = 0; tap < taps; tap++) {
    // At 200 ms the taps carry the times 0, 0.2, 0.4 and 0.6 s, and each lasts 50 ms. The page
    // sees these times, while the test really waits only half the interval.
    const timestamp = start + (tap * intervalMs) / 1000;
    await screen.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints, timestamp });
    await screen.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [], timestamp: timestamp + 0.05 });
    // What the tap has caused is on the screen before the next one.
    await page.waitForTimeout(intervalMs / 2);
  }
}

// Two mistakes are made at once, an unfinished price and a SKU that Savon already has. The price
// is reported first, and the SKU only once the price is right.
test("a product is created by touch, with its price and every error in sight", async () => {
  await openSignedInPage(shop, { path: "/products/new", touch: true, currency: "XOF" });
  await expectInSight("Prix vente");
  await field("Nom du produit").tap();
  // The stored name is "Riz", so Maj holds for one letter only, although the keys are labelled in
  // capitals.
  await tapKeys("Maj", "R", "I", "Z");
  expect(await isUncovered(button("Créer le produit"))).toBe(true);
  await field("Régime fiscal").selectOption({ index: 1 });
  await field("SKU").fill("SAV");
  await tapKeys("✓");
  await field("Prix vente").tap();
  // The dot in the pattern accepts whatever kind of space stands between F and CFA.
  expect(await frameOf("Prix vente").innerText()).toMatch(/F.CFA/);
  await tapKeys(..."4,5,");
  // Taken with the keyboard open and no error shown. The same value after the failed press proves
  // that the error message has not shifted the field.
  const topBefore = (await frameOf("Prix vente").boundingBox())?.y;

  await pressSlowly(button("Créer le produit"));
  expect(await errorOf("Prix vente")).toBe("Prix vente doit être un montant valide.");
  await expectInSight("Prix vente");
  expect((await frameOf("Prix vente").boundingBox())?.y).toBe(topBefore);
  // The price stored at the end is 45_000 cents, thus 450: these keys replaced the rejected "45,"
  // and were not added to it.
  await tapKeys(..."450");
  await pressSlowly(button("Créer le produit"));

  expect(await errorOf("SKU")).toContain("Ce SKU est déjà utilisé");
  await expectInSight("SKU");
  // The refusal stands at its field alone, not in a general notice as well.
  expect(await page.locator(".notice").count()).toBe(0);
  // The product is found under exactly "RIZ" below, so nothing of "SAV" is left, and this field
  // gets capitals without Maj.
  await tapKeys("Effacer", ..."RIZ", "✓");
  await button("Créer le produit").tap();
  await waitForToast("Produit créé.");
  expect(stored("RIZ")).toMatchObject({ name: "Riz", salePriceCents: 45_000 });
});

test.each([tillSize, { width: 1024, height: 768 }, { width: 1180, height: 760 }, { width: 1440, height: 920 }])(
  "every field of a crowded page stays clear of the keys at $width x $height",
  async (size) => {
    // The filters and the form of Sucre are opened together, to leave as little room as possible
    // above the keys.
    await openSignedInPage(shop, { path: "/products", touch: true, size });
    await button("Filtres").tap();
    await row("Sucre").tap();
    await field("Prix vente").tap();
    // Enough of the next field to touch it
    await expect.poll(() => isUncovered(frameOf("Prix achat").locator("span").first())).toBe(true);
    for (const name of ["Nom", "Prix vente", "SKU", "Seuil bas", "Description"]) {
      await field(name).tap();
      // The keyboard shows the name of the field it writes to. Waiting for it keeps the checks
      // from running before the keyboard has turned to this field.
      await touchKeyboard().getByText(name, { exact: true }).waitFor();
      await expectInSight(name);
      expect(await isUncovered(button("Sauvegarder les informations")), name).toBe(true);
      // Closes the keyboard, so each field has to make it open again.
      await tapKeys("✓");
    }
    await field("Régime fiscal").selectOption({ index: 1 });
    // This barcode belongs to Savon, so the save is refused at every size and the error has to
    // come into sight.
    await field("Code-barres").fill("6180000000011");
    await page.keyboard.press("Enter");
    expect(await errorOf("Code-barres")).toContain("Ce code-barres est déjà utilisé");
    await expectInSight("Code-barres");
  },
);

// Each case brings its page to the point where only lastField and the action are left. The order
// counts: the first case opens the cash day for the ones after it.
test.each([
  {
    path: "/cash",
    size: tillSize,
    begin: () => field("Espèces comptées").fill("1000"),
    lastField: "Note d’ouverture",
    action: "Confirmer l’ouverture",
    result: /Journée de caisse ouverte/,
  },
  // On the day that has just been opened.
  ...[tillSize, { width: 1024, height: 600 }].map((size) => ({
    path: "/returns/new",
    size,
    async begin() {
      // The sale is made by request with a token of its own, not through the page, which only has
      // to find it by its reference.
      const till = { request: shop.request, token: shop.signInWith(["sales.create"]) };
      const { reference } = await sell(till, [{ productId: stored("SUC").id, quantity: 1 }]);
      // The test has tapped nothing yet: the keyboard is already up on this page, and the scan has
      // to work with it open.
      await touchKeyboard().waitFor();
      await scan(reference);
      await button("Ajouter une unité : Sucre").tap();
      await field("Raison du retour : Sucre").tap();
      await expect.poll(() => isUncovered(field("Raison du retour : Sucre"))).toBe(true);
    },
    lastField: "Raison du retour",
    action: "Enregistrer retour",
    result: "Retour enregistré avec succès",
  })),
])("$action is pressed with the keys still open", async ({ path, size, begin, lastField, action, result }) => {
  await openSignedInPage(shop, { path, touch: true, size });
  await begin();
  await field(lastField).tap();
  // The exact match matters for returns: "Raison du retour : Sucre", the field tapped before, must
  // not pass for "Raison du retour".
  await touchKeyboard().getByText(lastField, { exact: true }).waitFor();
  await tapKeys("A");
  await expectInSight(lastField);
  await expect.poll(() => isUncovered(button(action))).toBe(true);
  await pressSlowly(button(action));
  await waitForText(result);
});

test("a second tap, quick or slow, touches nothing that takes the place of the first", async () => {
  await openSignedInPage(shop, { path: "/products", touch: true });
  // The slow pair: the second tap comes 0.5 s after the first, when the form may already lie under
  // the finger. "Retour Produits" shows that the form is still open.
  await tapQuickly(button("Nouveau produit"), 2, 500);
  await button("Retour Produits").waitFor();
  await goTo("/products");
  await row("Savon").tap();
  // The quick pair, 0.2 s apart: the keyboard opened by the first tap may move the page, yet the
  // focus has to stay in this field.
  await tapQuickly(field("Prix achat"), 2);
  await touchKeyboard().getByText("Prix achat", { exact: true }).waitFor();
  expect(await field("Prix achat").evaluate((input) => input.matches(":focus"))).toBe(true);
});

test("what is pressed next, or again, stays where it is", async () => {
  await openSignedInPage(shop, { path: "/customers", touch: true });
  await button("Nouveau client").tap();
  await field("Téléphone").tap();
  await touchKeyboard().waitFor();
  // Measured with the keyboard open and compared once it is gone. If closing it moved the button,
  // a finger already on its way would miss.
  const place = await button("Créer le client").boundingBox();
  await tapKeys("✓");
  await touchKeyboard().waitFor({ state: "detached" });
  expect(await button("Créer le client").boundingBox()).toEqual(place);
  await button("Annuler").tap();

  const till = { request: shop.request, token: shop.signInWith(["sales.create"]) };
  const { id: productId } = insertProduct({ name: "Riz 25 kg", salePriceCents: 2_100_000, stockQuantity: 9 });
  const { reference } = await sell(till, [{ productId, quantity: 9 }]);
  await goTo("/returns/new");
  await heading("Retours").waitFor();
  await scan(reference);
  // All four taps go to the place measured before the first. A button that moved as the quantity
  // grew would miss some, and the field would not reach 4. Nine units were sold, so 4 is within
  // what can be returned.
  await tapQuickly(button("Ajouter une unité : Riz 25 kg"), 4);
  await expect.poll(() => field("Quantité à retourner : Riz 25 kg").inputValue()).toBe("4");
});

test("the buttons that turn the pages of a list stay under the finger, up to a short last page", async () => {
  const till = { request: shop.request, token: shop.signInWith(["sales.create"]) };
  const { id: productId } = insertProduct({ name: "Pain", stockQuantity: 99 });
  // One loop fills several lists at once, so that each has a second page. The stock of 99 covers
  // the 26 units sold.
  for (let count = 0; count < 26; count++) {
    await sell(till, [{ productId, quantity: 1 }]);
    insertProduct({ name: `Livraison ${count}`, kind: "SERVICE" });
    insertCustomer({ name: `Client ${count}` });
  }
  await openSignedInPage(shop, { touch: true });
  for (const [path, size] of [
    ["/sales/history", tillSize],
    ["/inventory", tillSize],
    ["/customers", tillSize],
    ["/services", tillSize],
    ["/customers", { width: 1024, height: 600 }],
  ] as const) {
    await page.setViewportSize(size);
    await goTo(path);
    // The pattern accepts totals from 2 to 9 only, so a list with one page fails here, and the
    // last character is the whole number: "Page 1 / 3" gives 3.
    const pages = Number((await page.getByText(/^Page 1 \/ [2-9]$/).innerText()).at(-1));
    const place = await button("Suivant").boundingBox();
    for (let number = 2; number <= pages; number++) {
      await button("Suivant").tap();
      // Without this wait the button could be measured while the previous page is still shown.
      await waitForText(`Page ${number} / ${pages}`);
      expect(await button("Suivant").boundingBox(), path).toEqual(place);
    }
    expect(await isUncovered(button("Suivant")), path).toBe(true);
  }
});

test("a touched amount is replaced, and a scan into the name neither changes nor saves it", async () => {
  await openSignedInPage(shop, { path: "/products", touch: true });
  // Counts the saves and still passes each one on to the service, so the product is really
  // written.
  const saves = vi.fn((askService: () => Promise<Answer>) => askService());
  intercept("products:save", saves);
  await row("Savon").tap();
  await field("Régime fiscal").selectOption({ index: 1 });
  await field("Nom").tap();
  // The name has the focus here. The single save counted below and the stored name "Savon" show
  // that the scan did neither harm.
  await scan("6180000000690");
  await field("Prix vente").tap();
  await tapKeys("4");
  // The first key writes the text that is already there.
  await field("Prix vente").tap();
  // The field holds "4" from before. Touched again it is replaced, which gives 450; keys added to
  // the old text would give 4450.
  await tapKeys(..."450");
  await page.keyboard.press("Enter");
  await waitForToast("Produit sauvegardé.");
  expect(saves).toHaveBeenCalledOnce();
  expect(stored("SAV")).toMatchObject({ name: "Savon", salePriceCents: 45_000 });
});
