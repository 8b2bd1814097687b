/*
 * Checks what happens to the receipt and the drawer once a sale is stored: one automatic receipt
 * and one opening per sale, whatever is repeated, restarted or failing. Sales and payments are
 * inserted straight into the database, then handed to `peripherals:completeSale`, and the fake
 * desktop and network drawer show what came out. The cash day is shared by the tests, while
 * printers and settings are reset before each. A test that needs a silent or failing printer
 * replaces `answerPrint`.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from "vitest";
import type { Row } from "../../schema/tables.ts";
import { withFailingAudit } from "../../test/fixtures/audit.ts";
import { openCashDay } from "../../test/fixtures/cash-day.ts";
import { startNetworkDrawer } from "../../test/fixtures/network-drawer.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../../test/fixtures/printers.ts";
import { insertSale } from "../../test/fixtures/sale-rows.ts";
import { addUserWith, openSession } from "../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import type { PrintOutcome } from "../desktop/desktop.ts";

let shop: TestShop;
let cashSessionId: string;
let token: string;
/**
 * Both automatic steps are on. Tests that need a network drawer replace the `cashDrawer` part as a
 * whole, and so must repeat `autoOpenAfterCashSale`.
 */
const automatic = {
  printer: { autoPrintReceipt: true },
  cashDrawer: { driver: "PRINTER_DRIVER", autoOpenAfterCashSale: true },
} as const;
beforeAll(async () => {
  shop = await openTestShop();
  cashSessionId = (await openCashDay(shop)).id;
  // This token may read sales but not reprint a receipt, which a later test relies on. Reprints
  // use the shop's own token unless another is given.
  token = shop.signInWith(["sales.read"]);
});
beforeEach(() => {
  resetPrinters(shop.desktop);
  configurePeripherals("Caisse", automatic);
});
afterAll(() => shop.close());

/**
 * Writes the rows directly, so nothing is printed or opened before a test asks for it.
 */
function sell(method: Row<"Payment">["method"] = "CASH", fields: Partial<Row<"Sale">> = {}): string {
  const sale = insertSale({ cashSessionId, ...fields });
  getDatabaseClient().insert("Payment", { saleId: sale.id, createdBy: sale.userId, method, amountCents: 1000 });
  return sale.id;
}
const complete = (saleId: string, receiptOnly = false) =>
  shop.request("peripherals:completeSale", { token, saleId, receiptOnly });
const reprint = (saleId: string, asker = shop.token) => shop.request("printer:printReceipt", { token: asker, saleId });
const jobs = () => printedBy(shop.desktop);

test("a cash sale prints one receipt and sends one pulse, however often the till asks", async () => {
  const drawer = await startNetworkDrawer();
  onTestFinished(drawer.stop);
  configurePeripherals("Caisse", { ...automatic, cashDrawer: { ...drawer.settings, autoOpenAfterCashSale: true } });
  const saleId = sell();
  // The first two calls share one run, because the id is trimmed before it becomes the key. The
  // receipt-only call has a key of its own and runs beside them, so here the claim on the receipt
  // is what prevents a second print.
  const [first, second] = await Promise.all([complete(saleId), complete(` ${saleId} `), complete(saleId, true)]);
  const opened = { drawer: "SENT", drawerMessage: expect.stringContaining("Commande ESC/POS envoyée") };
  expect(first).toEqual({ print: "SENT", printMessage: "Reçu transmis à Caisse.", ...opened });
  expect(second).toEqual(first);
  // A finished run is not replayed: this call runs again, finds the receipt already sent, and
  // takes the drawer's answer from the event stored under the sale's trigger key.
  expect(await complete(saleId)).toEqual({ print: "SENT", printMessage: "Reçu déjà transmis.", ...opened });

  expect(jobs()).toMatchObject([{ printer: "Caisse", html: expect.not.stringContaining('class="reprint"') }]);
  await expect.poll(() => drawer.commands).toHaveLength(1);
  const { reference } = getDatabaseClient().get("Sale", { id: saleId });
  expect(getDatabaseClient().many("CashDrawerEvent", { triggerKey: `SALE:${saleId}` })).toMatchObject([
    { cashSessionId, reason: "CHANGE_GIVEN_AFTER_SALE", note: `Ouverture automatique après la vente ${reference}.` },
  ]);
});

test("whoever sells gets the receipt and the drawer of an own sale, without the right to see sales", async () => {
  const seller = addUserWith("Awa", ["sales.create", "sales.reprint_receipt"]).id;
  // The first sale belongs to the seller and the second to another user. The same token succeeds
  // or is refused by ownership alone.
  const [own, other] = [sell("CASH", { userId: seller }), sell()];
  const sellerToken = openSession(seller);
  const completeAsSeller = (saleId: string) =>
    shop.request("peripherals:completeSale", { token: sellerToken, saleId, receiptOnly: false });
  expect(await completeAsSeller(own)).toMatchObject({ print: "SENT", drawer: "SENT" });
  await reprint(own, sellerToken);
  await expect(completeAsSeller(other)).rejects.toThrow("FORBIDDEN");
  await expect(reprint(other, sellerToken)).rejects.toThrow("FORBIDDEN");
});

describe("the drawer", () => {
  test("on the network does not wait for a printer that does not answer", async () => {
    const drawer = await startNetworkDrawer();
    onTestFinished(drawer.stop);
    configurePeripherals("Caisse", { ...automatic, cashDrawer: { ...drawer.settings, autoOpenAfterCashSale: true } });
    // The print job stays open until the test resolves it. The pulse must arrive in the meantime,
    // which fails if the drawer step awaits the receipt. The reply itself still waits for both.
    const printer = Promise.withResolvers<PrintOutcome>();
    shop.desktop.answerPrint = () => printer.promise;
    const completing = complete(sell());
    await expect.poll(() => drawer.commands).toHaveLength(1);
    printer.resolve({ sent: true });
    expect(await completing).toMatchObject({ print: "SENT", drawer: "SENT" });
  });

  test("of a printer driver opens with the receipt, or else with a blank page", async () => {
    const delegated = "Ouverture déléguée au pilote lors de l’impression automatique du reçu.";
    expect(await complete(sell())).toMatchObject({ drawer: "SENT", drawerMessage: delegated });
    expect(jobs()).toHaveLength(1);
    // Without a chosen printer the receipt cannot be printed silently, so it does not open the
    // drawer and a separate job has to. The second job counted below is that opening, not a
    // receipt.
    configurePeripherals(null, automatic);
    expect(await complete(sell())).toEqual({
      print: "FAILED",
      printMessage: "L’impression automatique exige le mode silencieux.",
      drawer: "SENT",
      drawerMessage: "Travail d’ouverture transmis au pilote Bureau.",
    });
    expect(jobs()).toHaveLength(2);
  });

  // In turn: no cash payment, no cash day on the sale, a receipt-only request, and automatic
  // opening switched off. The first three still ask for a receipt, so only the drawer's part of
  // the reply is compared.
  test("stays shut without cash, without a cash day, after a restart, and when it is not to open by itself", async () => {
    const shut = { drawer: "SKIPPED", drawerMessage: null };
    expect(await complete(sell("MOBILE_MONEY"))).toMatchObject(shut);
    expect(await complete(sell("CASH", { cashSessionId: null }))).toMatchObject(shut);
    expect(await complete(sell(), true)).toMatchObject(shut);
    configurePeripherals("Caisse");
    expect(await complete(sell())).toEqual({ print: "SKIPPED", printMessage: null, ...shut });
  });
});

describe("a receipt that was tried is never printed again by itself", () => {
  test("when it is known not to have been sent", async () => {
    const saleId = sell();
    // The missing printer fails both steps: the receipt is not sent, so the drawer tries a job of
    // its own on the same printer.
    configurePeripherals("Débranchée", automatic);
    expect(await complete(saleId)).toMatchObject({ printErrorCode: "PRINTER_NOT_FOUND", drawer: "FAILED" });
    // The printer works again, but the failed attempt has used up the automatic receipt. The reply
    // reports that instead of printing.
    configurePeripherals("Caisse", automatic);
    expect(await complete(saleId, true)).toMatchObject({
      print: "FAILED",
      printErrorCode: "RECEIPT_AUTOMATIC_NOT_SENT",
    });
    expect(jobs()).toEqual([]);

    // A copy by hand that may have come out makes it uncertain; one that did come out settles it.
    shop.desktop.answerPrint = () => ({ sent: false, reason: "Bourrage" });
    await expect(reprint(saleId)).rejects.toThrow("PRINTER_JOB_FAILED: Bourrage");
    expect(await complete(saleId, true)).toMatchObject({ printErrorCode: "RECEIPT_AUTOMATIC_UNCONFIRMED" });
    resetPrinters(shop.desktop);
    await reprint(saleId);
    // The one job since the reset is the copy made by hand; the automatic request added none.
    expect(await complete(saleId, true)).toMatchObject({ print: "SENT", printMessage: "Reçu déjà transmis." });
    expect(jobs()).toHaveLength(1);
  });

  test("when its outcome was not recorded before a restart", async () => {
    const saleId = sell();
    // The receipt comes out but its outcome cannot be written. The reply is therefore SENT with a
    // warning, while the stored claim stays without a result.
    const unaudited = await withFailingAudit(() => complete(saleId, true), "receipt.automatically_printed");
    expect(unaudited).toMatchObject({ print: "SENT", printWarningCode: "PRINTER_AUDIT_FAILED" });
    expect(jobs()).toHaveLength(1);
    await shop.close();
    // The new shop must replace the shared variable, since later tests and the final close use it.
    // The sale is still stored, but whether its receipt came out is unknown, so nothing is
    // printed.
    shop = await openTestShop();
    resetPrinters(shop.desktop);
    expect(await complete(saleId, true)).toMatchObject({ printErrorCode: "RECEIPT_AUTOMATIC_UNCONFIRMED" });
    expect(jobs()).toEqual([]);
  });

  test("when a copy by hand is on its way", async () => {
    const saleId = sell();
    const printer = Promise.withResolvers<PrintOutcome>();
    shop.desktop.answerPrint = () => printer.promise;
    const copy = reprint(saleId);
    // The copy must have reached the printer before the automatic request starts. That request
    // then waits for the copy's outcome, and answers that the receipt was already sent.
    await expect.poll(jobs).toHaveLength(1);
    const waiting = complete(saleId, true);
    printer.resolve({ sent: true });
    await copy;
    expect(await waiting).toMatchObject({ print: "SENT", printMessage: "Reçu déjà transmis." });
    expect(jobs()).toHaveLength(1);
  });
});

test("a refused reprint, or a claim that could not be written, does not cost the sale its receipt", async () => {
  const saleId = sell();
  await expect(reprint(saleId, token)).rejects.toThrow("FORBIDDEN");
  // The failing audit stops the claim before printing and the drawer event from being recorded, so
  // both parts report "disk full". As no claim was kept, the next request may still print.
  const failed = await withFailingAudit(() => complete(saleId));
  expect(failed).toEqual({ print: "FAILED", printMessage: "disk full", drawer: "FAILED", drawerMessage: "disk full" });
  expect(await complete(saleId, true)).toMatchObject({ print: "SENT", printMessage: "Reçu transmis à Caisse." });
});

test("only a paid sale is completed", async () => {
  await expect(complete(sell("CASH", { status: "CANCELLED" }))).rejects.toThrow("SALE_NOT_COMPLETED");
  // An unknown sale is refused while it is loaded, before the check on its status.
  await expect(complete("unknown")).rejects.toThrow("NOT_FOUND: Vente introuvable.");
  for (const channel of ["peripherals:completeSale", "printer:printReceipt"] as const) {
    // An object whose `toString` is not a function throws when converted to text. The schema has
    // to reject it before that, so that the caller gets a validation error.
    const payload = { token: shop.token, saleId: { toString: 1 } };
    await expect(shop.requestUnchecked(channel, payload), channel).rejects.toThrow("VALIDATION_ERROR: ");
  }
  expect(jobs()).toEqual([]);
});
