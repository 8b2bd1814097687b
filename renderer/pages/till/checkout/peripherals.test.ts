import { expect, test, vi } from "vitest";
import { stoppedPrinterMessage } from "../../../../shared/printing/printer-errors.ts";
import { printerStatusBits } from "../../../../shared/printing/printer-status.ts";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import type { SalePeripheralsResult } from "../store/records.ts";
import type { Till } from "../store/till.ts";
import { createCompletedSalePeripheralDispatcher, peripheralWarning } from "./peripherals.ts";
import { runPeripherals } from "./receipt-actions.ts";

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

test("asks once for a sale, and again only after a failure, a reprint or another sale", async () => {
  const invoke = vi.fn().mockRejectedValueOnce(new Error("Printer")).mockResolvedValue({});
  const { request, forget } = createCompletedSalePeripheralDispatcher(invoke);
  // The dispatcher drops a failed answer before the caller sees the rejection, so the next request
  // asks anew.
  await expect(request({ saleId: "a" })).rejects.toThrow("Printer");
  // The second request joins the pending answer of the first: only the sale id is compared, not
  // receiptOnly.
  await Promise.all([request({ saleId: "a", receiptOnly: true }), request({ saleId: "a" })]);
  // Forgetting another sale leaves the answer for "a" in place, so the next request makes no call.
  forget("b");
  await request({ saleId: "a" });
  expect(invoke.mock.calls).toEqual([[{ saleId: "a" }], [{ saleId: "a", receiptOnly: true }]]);

  // Only the latest sale is remembered, so the return to "a" after "b" asks again: two calls so
  // far and three more make five.
  forget("a");
  for (const saleId of ["a", "b", "a"]) await request({ saleId });
  expect(invoke).toHaveBeenCalledTimes(5);
});

test("joins what went wrong with the receipt and the drawer", () => {
  vi.stubGlobal("document", { documentElement: { lang: "fr" } });
  const warning = (result: object) => peripheralWarning(result as SalePeripheralsResult, t);
  // The error code has its own translation, which wins over the message of the service.
  const failed = { print: "FAILED", printErrorCode: "RECEIPT_AUTOMATIC_NOT_SENT", printMessage: "Texte du service." };
  expect(warning({ ...failed, drawer: "NOT_CONFIGURED", drawerMessage: "Tiroir absent." })).toBe(
    `${t("errors.RECEIPT_AUTOMATIC_NOT_SENT")} · Tiroir absent.`,
  );
  // Here the reason is in the message, so the warning must still name the missing paper.
  const printMessage = stoppedPrinterMessage("Caisse", printerStatusBits.paperOut);
  expect(warning({ ...failed, printErrorCode: "PRINTER_JOB_FAILED", printMessage })).toContain("Papier manquant");
  // Messages that come with a success are dropped, and with no part left the result is null, not
  // an empty text.
  expect(warning({ print: "SENT", printMessage: "Imprimé.", drawer: "OPENED", drawerMessage: "Ouvert." })).toBeNull();
});

/** The errors that the till shows beside the sale. */
async function runFor(invoke: () => Promise<SalePeripheralsResult>, receiptOnly?: boolean) {
  const errors: (string | null | undefined)[] = [];
  const till: Partial<Till> = {
    t,
    peripherals: createCompletedSalePeripheralDispatcher(invoke),
    // The sale counts as still open, so errors arrive through set. This till has no notify.
    get: () => ({ record: { saleId: "a" } }) as ReturnType<Till["get"]>,
    set: ({ receiptError }) => errors.push(receiptError),
  };
  await runPeripherals(till as Till, { id: "a", reference: "TV-1" }, receiptOnly);
  return errors;
}

test.each([
  ["the receipt alone is asked for", 1, []],
  ["and only once", 2, ["Panne"]],
])("after a request that fails, %s", async (_, failures, reported) => {
  const invoke = vi.fn().mockResolvedValue({});
  for (let failure = 0; failure < failures; failure++) invoke.mockRejectedValueOnce(new Error("Panne"));
  expect(await runFor(invoke)).toEqual(reported);
  // The retry leaves the drawer out, and there is no third attempt even when it fails too.
  expect(invoke.mock.calls).toEqual([[{ saleId: "a", receiptOnly: false }], [{ saleId: "a", receiptOnly: true }]]);
});

test("a sale that is found again after its goods came back misses no receipt", async () => {
  const refusal = new Error("SALE_NOT_COMPLETED: Les périphériques de fin de vente exigent une vente payée.");
  // With receiptOnly there is no retry, and this one code is passed over in silence; another
  // failure would be reported.
  expect(await runFor(() => Promise.reject(refusal), true)).toEqual([]);
});
