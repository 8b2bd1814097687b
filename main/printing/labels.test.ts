/*
 * Sends requests to the label channels of one test shop, then reads the documents that reached its
 * printers and the audit entries. The products are inserted once for all tests. Before each test
 * only the printers and the peripheral settings are set again, so a language, currency or price
 * that one test changes is still there for the next, and the order of the tests matters. Refused
 * jobs are checked twice: by their error code, and by the absence of any print page.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { auditedAs, withFailingAudit } from "../../test/fixtures/audit.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../../test/fixtures/printers.ts";
import { insertProduct } from "../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import type { ProductLabelJob } from "./labels.ts";

let shop: TestShop;
/**
 * Holds `labels.print` alone, which shows that the channels need no other permission.
 */
let token: string;
beforeAll(async () => {
  shop = await openTestShop();
  token = shop.signInWith(["labels.print"]);
  // The angle brackets test the escaping, the SKU beside a barcode gives a second code line, and
  // the purchase price is there to be hidden from the product list.
  insertProduct({ id: "tea", name: "Thé <vert>", sku: "THE", barcode: "6001234567892", purchasePriceCents: 70 });
  insertProduct({ id: "bare", name: "Vrac" });
  insertProduct({ id: "old", name: "Ancien", active: false });
  insertProduct({ id: "repair", name: "Réparation", kind: "SERVICE" });
  // `small` has no price of its own and takes the 19,99 € of the product, `large` has one, and
  // `gone` can't be printed.
  insertProduct({ id: "shirt", name: "Chemise", salePriceCents: 1999 }, [
    { id: "small", name: "Taille S", sku: "CAFÉ-S" },
    { id: "large", name: "Taille L", sku: "CH-L", priceCents: 2499 },
    { id: "gone", name: "Taille XS", active: false },
  ]);
  getDatabaseClient().update("Store", {}, { currency: "EUR" });
});
beforeEach(() => {
  resetPrinters(shop.desktop);
  // Differs from the system's default printer, so that a reply tells which of the two was chosen.
  configurePeripherals("Caisse", { printer: { labelPrinterName: "Étiquettes" } });
});
afterAll(() => shop.close());

const target = (productId: string, variantId?: string | null, quantity = 1) => ({ productId, variantId, quantity });
/**
 * The company name is off, so the first line of a label is the product's name.
 */
const everything = { showCompanyName: false, showProductName: true, showVariant: true, showPrice: true, showSku: true };
/**
 * `job` is spread last and can replace any default. Without a `printerName` the job goes to the
 * configured printer.
 */
const print = (items: ProductLabelJob["items"], job: Partial<ProductLabelJob> = {}) =>
  shop.request("labels:print", { token, job: { items, format: "STANDARD_50X30", ...everything, ...job } });

/** The lines of each label, with "|||" for its bars. */
const labelsOf = (html = "") =>
  [...html.matchAll(/<article>(.*?)<\/article>/gs)].map(([, label = ""]) =>
    [...label.matchAll(/<svg|<p [^>]*>(.*?)<\/p>/g)].map(([, text]) => text?.replace(/\s/g, " ") ?? "|||").join(" / "),
  );

test("each copy is a label with the article's own price and codes", async () => {
  const items = [target("tea", null, 2), target("shirt", "small"), target("shirt", "large"), target("bare")];
  expect(await print(items)).toEqual({ ok: true, printerName: "Étiquettes", simulated: false, labelCount: 5 });
  const [job] = printedBy(shop.desktop);
  // 50 by 30 mm, in microns.
  expect(job).toMatchObject({ silent: true, paperMicrons: { width: 50_000, height: 30_000 } });
  expect(labelsOf(job?.html)).toEqual([
    "Thé &lt;vert&gt; / 1,00 € / ||| / 6001234567892 / SKU THE",
    "Thé &lt;vert&gt; / 1,00 € / ||| / 6001234567892 / SKU THE",
    "Chemise / Taille S / 19,99 € / CAFÉ-S",
    "Chemise / Taille L / 24,99 € / ||| / CH-L",
    "Vrac / 1,00 €",
  ]);
  // Five copies of four targets, but three product ids, because both shirts are one product.
  expect(auditedAs("product_labels.printed")).toEqual([
    {
      format: "STANDARD_50X30",
      labelCount: 5,
      targetCount: 4,
      productIds: ["tea", "shirt", "bare"],
      printerName: "Étiquettes",
      trainingMode: false,
    },
  ]);
});

// 123,450 cents must read 1,234.50, although this currency is usually written without decimals.
test("a label speaks the shop's language and hides no cents of its price", async () => {
  getDatabaseClient().update("CompanySettings", {}, { displayLanguage: "en" });
  getDatabaseClient().update("Store", {}, { currency: "XOF" });
  getDatabaseClient().updateOne("Product", { id: "bare" }, { salePriceCents: 123_450 });
  await print([target("bare")]);
  expect(labelsOf(printedBy(shop.desktop)[0]?.html)).toEqual(["Vrac / F CFA 1,234.50"]);
});

// A blank company name gives way to a fallback. With every other switch off, the bars and their
// code still remain.
test("a label shows only what was asked for", async () => {
  getDatabaseClient().update("CompanySettings", {}, { companyName: " " });
  const shown = { showCompanyName: true, showProductName: false, showVariant: false, showPrice: false, showSku: false };
  await print([target("tea"), target("shirt", "large")], shown);
  expect(labelsOf(printedBy(shop.desktop)[0]?.html)).toEqual([
    "Orvela POS / ||| / 6001234567892",
    "Orvela POS / ||| / CH-L",
  ]);
});

// The paper is out by the time the audit fails, so the reply stays `ok` and carries a warning
// code.
test("null names the system's default printer, and a failed audit is only a warning", async () => {
  const reply = await withFailingAudit(() => print([target("tea")], { printerName: null }));
  expect(reply).toMatchObject({ ok: true, printerName: "Bureau", warningCode: "PRINTER_AUDIT_FAILED" });
});

// The rows also fix the order of the checks. The duplicates name an unknown product, yet are
// refused as duplicates: a variant left out equals null. Five times 100 copies plus one makes 501,
// over the limit for a job, while 101 copies of one item already fail the schema.
test.each([
  ["LABEL_DUPLICATE_TARGET", [target("missing"), target("missing", null)]],
  ["LABEL_JOB_TOO_LARGE", [..."abcde"].map((id) => target(id, null, 100)).concat(target("f"))],
  ["VALIDATION_ERROR", [target("tea", null, 101)]],
  ["LABEL_PRODUCT_NOT_FOUND", [target("tea"), target("missing"), target("old")]],
  ["LABEL_SERVICE_UNSUPPORTED", [target("repair")]],
  ["LABEL_PRODUCT_INACTIVE: Le produit « Ancien »", [target("old")]],
  ["LABEL_VARIANT_REQUIRED", [target("shirt")]],
  ["LABEL_VARIANT_INACTIVE", [target("shirt", "gone")]],
  ["LABEL_VARIANT_INVALID", [target("tea", "small")]],
])("%s prints nothing", async (refusal, items) => {
  await expect(print(items)).rejects.toThrow(refusal);
  // No page was even opened: a refusal comes before the print job starts.
  expect(shop.desktop.printPages).toEqual([]);
});

// Three products are left without the inactive one and the service. The page number is sent as
// text and read as a number.
test("the screen gets the active products without their cost, and the printers", async () => {
  const page = await shop.request("labels:listProducts", { token, page: "2", pageSize: 1 });
  expect(page).toMatchObject({ total: 3, totalPages: 3, items: [{ id: "tea", purchasePriceCents: 0 }] });
  await expect(shop.request("labels:listProducts", { token, pageSize: 51 })).rejects.toThrow("VALIDATION_ERROR");
  const setup = await shop.request("labels:getPrinterSetup", { token });
  expect([setup.defaultPrinter, setup.printers.length]).toEqual(["Étiquettes", 3]);
  await expect(shop.request("labels:getPrinterSetup", { token: shop.signInWith([]) })).rejects.toThrow("FORBIDDEN");
});
