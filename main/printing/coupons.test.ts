/*
 * Drives the coupon channels through a whole test shop, from the request to the fake desktop and
 * the audit log. All tests share one shop, whose receipt printer is set to "Caisse", and the
 * printers are reset before each test. The print helper sends the same two-coupon job each time,
 * with only the given fields or the token replaced.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { auditedAs, withFailingAudit } from "../../test/fixtures/audit.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../../test/fixtures/printers.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import type { PromotionCouponPrintJob } from "./coupons.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  configurePeripherals("Caisse");
});
beforeEach(() => resetPrinters(shop.desktop));
afterAll(() => shop.close());

/**
 * The spaces around the code must be trimmed away, and the promotion's name has characters that
 * HTML must escape.
 */
const coupon = {
  code: " NOEL-42 ",
  promotionName: "Thé & <café>",
  batchName: "Décembre",
  offerLabel: "10 %",
  couponLabel: "Coupon",
  conditions: ["Une fois"],
};
const job: PromotionCouponPrintJob = { title: "Coupons", language: "pt", coupons: [coupon, coupon] };
const print = (changes: Partial<PromotionCouponPrintJob> = {}, token = shop.token) =>
  shop.request("printer:printPromotionCoupons", { token, job: { ...job, ...changes } });

test("a sheet goes through the dialog, which proposes the receipt printer unless the job names none", async () => {
  // The right to export reports is enough by itself. The name is null although "Caisse" was
  // proposed, because the user may choose another printer in the dialog.
  expect(await print({}, shop.signInWith(["reports.export"]))).toEqual({
    ok: true,
    printerName: null,
    simulated: false,
  });
  // A failed audit only adds a warning: the sheet has already been handed over.
  const unaudited = await withFailingAudit(() => print({ printerName: null }));
  expect(unaudited.warningCode).toBe("PRINTER_AUDIT_FAILED");
  const sheets = printedBy(shop.desktop);
  expect(sheets).toMatchObject([
    { printer: "Caisse", silent: false },
    { printer: null, silent: false },
  ]);
  expect(sheets[0]?.html).toContain("<h1>Thé &amp; &lt;café&gt;</h1>");
  expect(sheets[0]?.html.match(/aria-label="NOEL-42"/g)).toHaveLength(2);
  // One entry for two sheets, since the second audit was made to fail.
  expect(auditedAs("promotion_coupons.printed")).toEqual([
    { couponCount: 2, language: "pt", printerName: null, status: "SENT" },
  ]);
});

test("a preview and a cancelled dialog are audited too", async () => {
  await shop.request("printer:previewPromotionCoupons", { token: shop.signInWith(["promotions.create"]), job });
  expect(shop.desktop.previewWindows[0]?.options.html).toContain('<html lang="pt">');
  expect(auditedAs("promotion_coupons.previewed")).toEqual([{ couponCount: 2, language: "pt" }]);
  // The word "cancel" in the reason is what turns this refusal into PRINTER_JOB_CANCELLED.
  shop.desktop.answerPrint = () => ({ sent: false, reason: "cancelled" });
  await expect(print()).rejects.toThrow("PRINTER_JOB_CANCELLED: Impression annulée.");
  expect(auditedAs("promotion_coupons.print_failed")).toEqual([{ couponCount: 2, language: "pt", status: "FAILED" }]);
});

test("permissions are checked first, then the job", async () => {
  // The empty list is invalid too, so FORBIDDEN shows which check comes first.
  await expect(print({ coupons: [] }, shop.signInWith(["promotions.read"]))).rejects.toThrow(
    "FORBIDDEN: Permission insuffisante pour imprimer des coupons promotionnels.",
  );
  // In turn: no coupon, a letter outside printable ASCII, and a condition that is empty once
  // trimmed.
  for (const coupons of [[], [{ ...coupon, code: "NOËL" }], [{ ...coupon, conditions: [" "] }]]) {
    await expect(print({ coupons })).rejects.toThrow("VALIDATION_ERROR");
  }
  expect(shop.desktop.printPages).toEqual([]);
});
