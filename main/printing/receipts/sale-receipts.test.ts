/*
 * These tests print and preview receipts through the shop's requests and compare three things: the
 * reply, the pages that reached the test desktop, and the audit rows of the sale. One shop serves
 * the whole file, while the printers are reset before each test and "Caisse" is saved as the
 * receipt printer. Most requests come from a cashier with few permissions, and the shop's own
 * token stands for a second session with wider ones.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { auditRowsOf, withFailingAudit } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../../../test/fixtures/printers.ts";
import { insertSale } from "../../../test/fixtures/sale-rows.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { PrintOutcome } from "../../desktop/desktop.ts";
import { now } from "../../runtime/clock.ts";

let shop: TestShop;
let cashier: string;
beforeAll(async () => {
  shop = await openTestShop();
  shop.setTime(now());
  // This session lacks `sales.reprint_old_receipt`, which the test of old receipts relies on.
  cashier = shop.signInWith(["sales.read", "sales.reprint_receipt"]);
});
beforeEach(() => {
  resetPrinters(shop.desktop);
  configurePeripherals("Caisse");
});
afterAll(() => shop.close());

const print = (saleId: string, token = cashier) => shop.request("printer:printReceipt", { token, saleId });
const preview = (saleId: string, token = cashier) => shop.request("printer:previewReceipt", { token, saleId });

test("a double press prints one copy, and a colleague must wait for it", async () => {
  const { id, reference, createdAt } = insertSale();
  // The printer's answer is held back, so the first print is still running when the colleague
  // asks.
  const printer = Promise.withResolvers<PrintOutcome>();
  shop.desktop.answerPrint = () => printer.promise;
  const presses = Promise.all([print(id), print(id)]);
  // Waiting for the page proves that the print has begun. Without it, the colleague's request
  // could come first and be the one that prints.
  await expect.poll(() => printedBy(shop.desktop)).toHaveLength(1);
  // Another token makes another request hash, so this request can't share the cashier's outcome.
  // It meets the running operation of the sale and is refused instead of waiting.
  await expect(print(id, shop.token)).rejects.toThrow("PRINTER_RECEIPT_BUSY");
  printer.resolve({ sent: true });
  const sent = { ok: true, printerName: "Caisse", simulated: false };
  // Both presses get the same reply, though only one page was printed.
  expect(await presses).toEqual([sent, sent]);
  expect(printedBy(shop.desktop)).toMatchObject([{ silent: true, html: expect.stringContaining('class="reprint"') }]);
  expect(auditRowsOf(id).find(({ action }) => action === "receipt.reprinted")?.metadata).toEqual({
    saleId: id,
    saleReference: reference,
    originalCreatedAt: createdAt.toISOString(),
    printerName: "Caisse",
    trainingMode: false,
  });
  // Once the first print has ended, the sale is free again and a new request prints another copy.
  expect(await print(id, shop.token)).toEqual(sent);
});

test("without a receipt printer the dialog opens, and a failed audit is only a warning", async () => {
  configurePeripherals(null);
  // Only the row written after the print is made to fail. The claim row goes in before printing,
  // and its failure would stop the print.
  const reply = await withFailingAudit(() => print(insertSale().id), "receipt.reprinted");
  expect(reply).toEqual({ ok: true, printerName: null, simulated: false, warningCode: "PRINTER_AUDIT_FAILED" });
  expect(printedBy(shop.desktop)).toMatchObject([{ silent: false, printer: null }]);
});

test("a receipt needs the right for old ones once its cash day is closed, or else from the next day", async () => {
  // Going back 25 hours gives an earlier calendar day at any time of day, even on a day that lasts
  // 25 hours when the clocks change.
  const createdAt = new Date(now().getTime() - 25 * 3_600_000);
  const ofOpenDay = insertSale({ cashSessionId: (await openCashDay(shop)).id, createdAt });
  // The sale is from an earlier day, yet the cashier may print it because its cash day is still
  // open.
  await print(ofOpenDay.id);
  await closeCashDay(shop);
  // The first sale is old because its cash day is closed, the second because it has none and was
  // made on an earlier day.
  for (const { id } of [ofOpenDay, insertSale({ createdAt })]) {
    await expect(print(id)).rejects.toThrow("RECEIPT_OLD_PERMISSION_REQUIRED");
    await expect(preview(id)).rejects.toThrow("RECEIPT_OLD_PERMISSION_REQUIRED");
    await print(id, shop.token);
  }
});

test("a print and a preview need the id of a sale", async () => {
  for (const channel of ["printer:printReceipt", "printer:previewReceipt"] as const) {
    await expect(shop.requestUnchecked(channel, { token: cashier })).rejects.toThrow("VALIDATION_ERROR: ");
  }
});

test("a preview prints nothing and leaves no trace", async () => {
  const { id, reference } = insertSale();
  expect(await preview(id)).toEqual({ ok: true });
  expect(shop.desktop.previewWindows.at(-1)?.options.html).toContain(reference);
  // The empty audit list also shows that a preview doesn't take the claim, so the sale can still
  // get its automatic receipt.
  expect([printedBy(shop.desktop), auditRowsOf(id)]).toEqual([[], []]);
});

test("the customer's contact is printed while the settings show it", async () => {
  const { id: customerId } = insertCustomer({ name: "Amina Diallo", phone: "+221 77 123", email: "amina@example.com" });
  const sale = insertSale({ customerId });
  // The same sale is printed under both settings, so the setting alone explains the difference.
  for (const showCustomerContact of [true, false]) {
    const receiptConfig = JSON.stringify({ content: { showCustomerContact } });
    getDatabaseClient().update("CompanySettings", {}, { receiptConfig });
    await print(sale.id);
    const html = printedBy(shop.desktop).at(-1)?.html;
    // The name is expected in both rounds: the setting hides the phone and the email only.
    expect(html).toContain("Amina Diallo");
    expect([html?.includes("+221 77 123"), html?.includes("amina@example.com")]).toEqual(
      Array(2).fill(showCustomerContact),
    );
  }
});
