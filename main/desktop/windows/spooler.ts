// What the helper process does for the printers. Every function blocks, and takes and returns plain data.
import { printerStatusBits as bits } from "../../../shared/printing/printer-status.ts";
import type { PrintHead, PrintOutcome, Size } from "../desktop.ts";
import { stoppedPrinter } from "../stopped-printer.ts";
import type { PrintedDocument } from "../system.ts";
import { measure, submit } from "./device.ts";
import { namedPapers, readSettings, type Setup, withPaper } from "./driver-settings.ts";
import { choosePaper, fitsWidth, type PrintArea, paperOf, printHeadOf } from "./paper.ts";
import { showPrintDialog } from "./print-dialog.ts";
import { deleteJob, printerStatus } from "./queues.ts";

export { listPrinters } from "./queues.ts";

const stoppingBits =
  bits.paused |
  bits.error |
  bits.pendingDeletion |
  bits.paperJam |
  bits.paperOut |
  bits.offline |
  bits.notAvailable |
  bits.doorOpen;
// A receipt's length is only known once it is laid out for the print head.
const usualReceiptMicrons = 150_000;

const invalidSettings = (why: string): PrintOutcome => ({ sent: false, reason: `invalid printer settings: ${why}` });

export function defaultPaper(printer: string): Size | null {
  const setup = readSettings(printer);
  return setup && measurePaper(setup);
}

export function printHead(printer: string, rollWidthMicrons?: number): PrintHead {
  const usual = readSettings(printer);
  const onRoll = usual && rollWidthMicrons && setUpFor(usual, { width: rollWidthMicrons, height: usualReceiptMicrons });
  return onRoll
    ? printHeadOf(requireArea(printer, onRoll), rollWidthMicrons)
    : printHeadOf(requireArea(printer, usual));
}

export async function print(printer: string, document: PrintedDocument): Promise<PrintOutcome> {
  const usual = readSettings(printer);
  if (!usual) return invalidSettings("the printer does not answer");
  const setup = document.paperMicrons ? setUpFor(usual, document.paperMicrons) : usual;
  return setup ? printWith(setup, document) : invalidSettings("the driver lacks this paper");
}

/** Null if the user cancels. */
export const askUser = (proposed: string | null): Setup | null =>
  showPrintDialog(proposed === null ? null : readSettings(proposed));

/** A receipt keeps its own length on a roll of its width. Any other paper stays as the user chose it. */
export function fitPage(chosen: Setup, wanted?: Size): { setup: Setup; pageMicrons: Size; head: PrintHead } {
  const paper = paperOf(requireArea(chosen.printer, chosen));
  const exact = wanted && fitsWidth(paper, wanted) && setUpFor(chosen, wanted);
  const [setup, pageMicrons] = exact ? [exact, wanted] : [chosen, paper];
  return { setup, pageMicrons, head: printHeadOf(requireArea(chosen.printer, setup), pageMicrons.width) };
}

export async function printWith(setup: Setup, { title, pdf }: PrintedDocument): Promise<PrintOutcome> {
  const { printer } = setup;
  // The job would wait, and come out when nobody expects it any more.
  const refusal = stoppedOutcome(printer);
  if (refusal) return refusal;
  const submitted = await submit(setup, title, pdf);
  if (!("job" in submitted)) return { sent: false, reason: submitted.reason };
  // What is reported as failed must not come out later. A job that can't be deleted has already been printed.
  const failure = stoppedOutcome(printer);
  return failure && deleteJob(printer, submitted.job) ? failure : { sent: true };
}

function stoppedOutcome(printer: string): PrintOutcome | null {
  const status = printerStatus(printer);
  return status & stoppingBits ? stoppedPrinter(printer, status) : null;
}

function requireArea(printer: string, setup: Setup | null): PrintArea {
  const area = setup && measure(setup);
  if (!area) throw new Error(`L’imprimante « ${printer} » ne répond pas.`);
  return area;
}

function measurePaper(setup: Setup): Size | null {
  const area = measure(setup);
  return area && paperOf(area);
}

/** The same settings on the wanted paper, or null if the driver does not take it. */
function setUpFor(setup: Setup, wanted: Size): Setup | null {
  const request = choosePaper(wanted, namedPapers(setup.printer), (tried) => measurePaper(withPaper(setup, tried)));
  return request && withPaper(setup, request);
}
