// The only way to a printer: choose it, wait for it, lay the document out in a hidden page, hand it over.
import {
  type Receipt58Profile,
  type ReceiptWidth,
  receiptRollGeometry,
} from "../../../shared/printing/receipt-paper.ts";
import { getDesktop, type PrintHead, type PrintPage, type Size, unknownPrintHead } from "../../desktop/desktop.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { barcodeLayoutScript } from "./barcode-layout.ts";
import { printerError, printerJobFailureError } from "./job-errors.ts";
import { PrinterJobQueue } from "./job-queue.ts";
import { PrinterJobScope } from "./job-scope.ts";
import { requireApplicationWindow } from "./preview.ts";
import { prepareReceiptPrintLayout, type RunScript } from "./receipt-layout.ts";
import { listSystemPrinters, selectSystemPrinter } from "./system-printers.ts";

export interface SystemPrintRequest {
  html: string;
  /** The printer's system name. Without one a silent job takes the default printer. */
  deviceName: string | null;
  /** False opens the print dialog. */
  silent: boolean;
  /** Makes it a receipt, whose page is as long as its content. */
  receiptWidth?: ReceiptWidth;
  receipt58Profile?: Receipt58Profile;
  /** A fixed page, as for labels. */
  pageSizeMicrons?: Size;
}

export interface SentJob {
  /** Null when the user chose the printer in the dialog. */
  printerName: string | null;
}

const printQueue = new PrinterJobQueue();

/** Never retries. Fails with a `PrinterJobError`, which tells whether the document may have been printed. */
export async function printHtmlWithSystemPrinter(request: SystemPrintRequest): Promise<SentJob> {
  const { deviceName, silent } = request;
  if (request.receiptWidth && request.pageSizeMicrons) {
    throw printerError(
      "PRINTER_SETTINGS_INVALID",
      "Un travail d’impression ne peut pas combiner un format reçu et un format étiquette.",
    );
  }
  const job = new PrinterJobScope(silent);
  try {
    const printers = await job.step(listSystemPrinters);
    const printer = selectSystemPrinter(printers, deviceName, silent);
    // The one that the dialog proposes, where most users leave it.
    const likely = printer ?? printers.find(({ isDefault }) => isDefault)?.name ?? null;
    const printerName = silent ? printer : null;
    await withPrintPage(job, printerName, (page) => printOnPage(job, page, { printer, likely }, request));
    return { printerName };
  } catch (error) {
    throw job.toJobError(error);
  } finally {
    job.finish();
  }
}

/** Waits for the printer and opens a page. The printer stays taken until that page is gone, even if it opens too late. */
async function withPrintPage(
  job: PrinterJobScope,
  queueName: string | null,
  use: (page: PrintPage) => Promise<void>,
): Promise<void> {
  const release = await printQueue.acquire(queueName, job.signal);
  let opening: Promise<PrintPage> | undefined;
  try {
    const page = await job.step(() => {
      opening = getDesktop().openPrintPage();
      return opening;
    });
    await use(page);
  } finally {
    job.finish();
    void closePage(opening).finally(release);
  }
}

async function closePage(opening: Promise<PrintPage> | undefined): Promise<void> {
  const page = await opening?.catch(() => undefined);
  try {
    await page?.close();
  } catch (error) {
    void technicalLogger.warn({
      category: "printer",
      event: "printer.window_cleanup_failed",
      message: "La fenêtre du travail d’impression n’a pas pu être entièrement nettoyée.",
      error,
    });
  }
}

interface PrinterChoice {
  printer: string | null;
  /** Whose paper and print head the document is laid out for. */
  likely: string | null;
}

async function printOnPage(
  job: PrinterJobScope,
  page: PrintPage,
  { printer, likely }: PrinterChoice,
  request: SystemPrintRequest,
): Promise<void> {
  const { html, silent } = request;
  page.onClosed(() => job.fail(pageClosed()));
  page.onPageGone(() => job.fail(rendererGone()));
  const load = () => page.load(html).catch(() => Promise.reject(loadFailed()));
  await job.step(load);
  const head = await job.step(() => printHeadFor(likely, request));
  const run = (script: string) => job.step(() => page.run(script));
  const paperMicrons = await job.step(() => layOut(run, request, head));

  if (!silent) requireApplicationWindow();
  const order = { printer, silent, ...(paperMicrons && { paperMicrons }) };
  const layOutAgain = (chosen: PrintHead, paper: Size) => load().then(() => layOut(run, request, chosen, paper));
  const outcome = await job.submit(() => page.print(order, layOutAgain));
  if (!outcome.sent) throw printerJobFailureError(outcome.reason);
}

async function printHeadFor(printer: string | null, { receiptWidth, silent }: SystemPrintRequest): Promise<PrintHead> {
  if (!printer) return unknownPrintHead;
  const roll = receiptWidth && receiptRollGeometry(receiptWidth);
  const asked = getDesktop().printHead(printer, roll ? roll.paperWidthMm * 1000 : undefined);
  // In the dialog, the user can still choose a printer that answers.
  return silent ? asked : asked.catch(() => unknownPrintHead);
}

const a4: Size = { width: 210_000, height: 297_000 };
const widestRollMicrons = 120_000;

/** Fits the document to the printer, and answers the size of its page. Null keeps the driver's paper. */
async function layOut(
  run: RunScript,
  { receiptWidth, receipt58Profile, pageSizeMicrons, silent }: SystemPrintRequest,
  head: PrintHead,
  chosenPaper?: Size,
): Promise<Size | null> {
  const sheet = (!silent && head.dialogPaper) || null;
  if (pageSizeMicrons) {
    await run(barcodeLayoutScript(head));
    return pageSizeMicrons;
  }
  if (receiptWidth) {
    const roll = receiptRollGeometry(receiptWidth, receipt58Profile);
    return prepareReceiptPrintLayout(run, { roll, page: receiptWidth === "A4_COMPACT" ? a4 : null, head, sheet });
  }
  // Coupons are cut out of whatever the user prints them on. On a roll they are laid out as a receipt.
  const paper = chosenPaper ?? sheet;
  if (!paper || paper.width > widestRollMicrons) return null;
  const widthMm = paper.width / 1000;
  return prepareReceiptPrintLayout(run, {
    roll: { paperWidthMm: widthMm, layoutWidthMm: widthMm },
    page: null,
    head,
    sheet,
  });
}

const pageClosed = () =>
  printerError("PRINTER_WINDOW_CLOSED", "La fenêtre d’impression a été fermée avant confirmation du travail.");
const rendererGone = () =>
  printerError("PRINTER_RENDERER_FAILED", "Le moteur de rendu s’est arrêté avant confirmation du travail.");
const loadFailed = () =>
  printerError("PRINTER_LOAD_FAILED", "Le document n’a pas pu être chargé. Aucun travail n’a été envoyé à Windows.");
