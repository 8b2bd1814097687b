// Measures how long the till waits until the spooler has a receipt or a sheet of labels, with the real browser and CUPS.
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { completeSalePeripherals } from "../../main/cash/end-of-sale.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import { printProductLabels } from "../../main/printing/labels.ts";
import { configurePeripherals } from "../../test/fixtures/printers.ts";
import { startRealPrinting } from "../../test/spooler/real-printing.ts";
import type { Spooler } from "../../test/spooler/spooler.ts";
import { measureStall, median, type Report } from "../measure.ts";

export async function measure(report: Report): Promise<void> {
  const { spooler, stop } = await startRealPrinting();
  try {
    spooler.addPrinter("thermal");
    configurePeripherals("thermal", { printer: { autoPrintReceipt: true, labelPrinterName: "thermal" } });
    const root = getDatabaseClient().get("User", { isRootSuperAdmin: true });
    const { token } = authenticateUserSession(root.id, "PIN_LOGIN_SUCCESS");
    await measureReceipts(report, token, spooler);
    await measureLabels(report, token, spooler);
  } finally {
    await stop();
  }
}

async function measureReceipts(report: Report, token: string, spooler: Spooler): Promise<void> {
  const timesMs: number[] = [];
  for (const sale of getDatabaseClient().many("Sale", { status: "PAID" }, { take: 21 })) {
    const startedMs = performance.now();
    const { print, printMessage } = await completeSalePeripherals(token, sale.id, { receiptOnly: false });
    timesMs.push(performance.now() - startedMs);
    if (print !== "SENT") throw new Error(`The receipt was not printed: ${printMessage}`);
    await spooler.takePages("thermal");
  }
  const [firstMs = 0, ...laterMs] = timesMs;
  report("First receipt, which starts the print browser", `${firstMs.toFixed(0)} ms`);
  report(
    "Later receipts (aim: below 300 ms)",
    `${median(laterMs).toFixed(0)} ms, at most ${Math.max(...laterMs).toFixed(0)} ms`,
  );
}

async function measureLabels(report: Report, token: string, spooler: Spooler): Promise<void> {
  const scannable = { kind: "PRODUCT", active: true, hasVariants: false, barcode: is({ not: null }) } as const;
  const products = getDatabaseClient().many("Product", scannable, { take: 100 });
  const items = products.map(({ id }) => ({ productId: id, quantity: 5 }));
  const shown = { showCompanyName: true, showProductName: true, showVariant: false, showPrice: true, showSku: true };
  const { totalMs, stallMs } = await measureStall(() =>
    printProductLabels(token, { items, format: "STANDARD_50X30", ...shown }),
  );
  const { length } = await spooler.takePages("thermal");
  report(`${length} labels`, `${totalMs.toFixed(0)} ms; longest pause of the till ${stallMs.toFixed(0)} ms`);
}
