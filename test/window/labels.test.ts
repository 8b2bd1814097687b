/*
 * Works the label page through its visible French labels against one test shop, and checks what is
 * sent to print, which quantities and products are refused, and how a printer's failure is worded.
 * The tests share the shop and its products, so a product inserted in one test is still there in
 * the next, and the counts of active products depend on it. The printers are put back before each
 * test. Results are read from toasts, the error line and the list of printed jobs.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { stoppedPrinter } from "../../main/desktop/stopped-printer.ts";
import { printerStatusBits } from "../../shared/printing/printer-status.ts";
import { configurePeripherals, printedBy, printer, resetPrinters } from "../fixtures/printers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  errorLine,
  field,
  goTo,
  openSignedInPage,
  page,
  refuseRequests,
  scan,
  searchField,
  waitForText,
  waitForToast,
} from "./page.ts";

let shop: TestShop;
let riceId: string;
beforeAll(async () => {
  shop = await openTestShop();
  riceId = insertProduct({ name: "Riz", sku: "RIZ-5", barcode: "6151100012345" }).id;
  insertProduct({ name: "Sandales", hasVariants: true }, [{ name: "Taille 40", sku: "SAN-40" }]);
  // "Étiquettes" is the saved label printer. The jobs below must go to it, and the test that lists
  // only "Bureau" counts on its absence.
  configurePeripherals(null, { printer: { labelPrinterName: "Étiquettes" } });
});
afterAll(() => shop.close());
// printedBy is compared with a whole list of jobs, length included, so jobs of an earlier test
// would make the comparison fail.
beforeEach(() => resetPrinters(shop.desktop));

const openLabels = (productId = "") => openSignedInPage(shop, { path: `/labels?productId=${productId}`, touch: false });
const print = () => button("Imprimer les étiquettes").click();

test("a queue of a product and a variant is printed, and single selection keeps the previewed entry", async () => {
  await openLabels();
  await field("Sélection multiple").check();
  await field("Sélectionner Sandales Taille 40").check();
  await field("Afficher la variante").check();
  await field("Sélectionner Riz").check();
  // 150 is above the upper limit and blocks printing. 100 is the limit itself and must pass.
  await field("Quantité pour Riz").fill("150");
  await waitForText("Entier de 1 à 100");
  expect(await button("Imprimer les étiquettes").isDisabled()).toBe(true);
  await field("Quantité pour Riz").fill("100");
  await waitForText("SKU RIZ-5");
  await print();
  // One label for the sandals and 100 for the rice make 101, and they leave as a single job.
  await waitForToast("101 étiquette(s) envoyée(s)");
  expect(printedBy(shop.desktop)).toMatchObject([
    { printer: "Étiquettes", html: expect.stringContaining("Taille 40") },
  ]);

  // Turning multiple selection off with two entries queued asks which to keep. The previewed one
  // is the rice, chosen last, with its 100 labels.
  await field("Sélection multiple").click();
  await button("Garder cette étiquette").click();
  await waitForText("1 article(s) · 100 étiquette(s)");
  expect(await field("Afficher la variante").isChecked()).toBe(false);
});

test("the product of the address is queued alone, and goes to the shop's printer when the setup fails", async () => {
  await openSignedInPage(shop, { touch: false });
  // Set before the label page is opened, so that its first request for the printers already fails.
  refuseRequests("labels:getPrinterSetup", "PRINTER_DISCOVERY_TIMEOUT: Trop long.");
  await goTo(`/labels?productId=${riceId}`);
  await waitForText("ne répond pas à la recherche d’imprimantes");
  await waitForText("1 produit(s) actif(s)");
  await print();
  await waitForToast("1 étiquette(s) envoyée(s)");
  expect(printedBy(shop.desktop)).toMatchObject([{ printer: "Étiquettes" }]);

  await searchField().fill("sand");
  await waitForText("Taille 40");
  await field("Quantité pour Riz").fill("3");
  await scan("6151100012345");
  await waitForText("6151100012345 · Stock");
  // Perhaps meant for the article that was scanned.
  await page.keyboard.type("5");
  expect(await field("Quantité pour Riz").inputValue()).toBe("3");
  await field("Sélection multiple").check();
  await scan("SAN-40");
  // The rice kept its 3 labels and the scanned sandals add 1, which makes 4.
  await waitForText("2 article(s) · 4 étiquette(s)");
  // The switch has the focus, and a blank would turn it off.
  await scan("SAN 40");
  await expect.poll(() => searchField().inputValue()).toBe("SAN 40");
  expect(await field("Sélection multiple").isChecked()).toBe(true);
});

test("an inactive product is refused above the ordinary list", async () => {
  await openLabels(insertProduct({ name: "Ancien savon", active: false }).id);
  await waitForText("2 produit(s) actif(s)");
  await waitForText("Un produit inactif ne peut pas être ajouté", errorLine());
});

test("a missing, a stopped, a jammed and a slow printer each say what is wrong", async () => {
  shop.desktop.printers = [printer("Bureau", { isDefault: true, status: printerStatusBits.paperJam })];
  await openLabels(riceId);
  const expectFailure = async (text: string) => {
    await print();
    await waitForText(text, errorLine());
  };
  await expectFailure("L’imprimante enregistrée est introuvable.");

  await field("Imprimante").selectOption("");
  await waitForText("Bourrage papier");
  // The list still reports a paper jam, but the answer to the print request says paused, and the
  // message must follow that answer.
  shop.desktop.answerPrint = () => stoppedPrinter("Bureau", printerStatusBits.paused);
  await expectFailure("« Bureau » est arrêtée : Impression en pause.");
  shop.desktop.answerPrint = () => stoppedPrinter("Bureau", printerStatusBits.paperJam);
  await expectFailure("« Bureau » est arrêtée : Bourrage papier.");
  refuseRequests("labels:print", "PRINTER_TIMEOUT: Trop long.");
  await expectFailure("dans le délai prévu");
});

test("a barcode that is too long for the label is missing in the preview, as on paper", async () => {
  await openLabels(insertProduct({ name: "Huile", sku: "EPICERIE-HUILE-ARACHIDE-5L-BEL-AIR" }).id);
  const barcode = page.getByRole("img", { name: "Code-barres de Huile" });
  // Without bars the image may have nothing visible, so the test waits for it to be attached only.
  await barcode.waitFor({ state: "attached" });
  expect(await barcode.locator("rect").count()).toBe(0);
  await field("Format").selectOption("LARGE_70X40");
  await expect.poll(() => barcode.locator("rect").count()).toBeGreaterThan(0);
});
