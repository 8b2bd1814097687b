// The printers of the system's print service.
import { setTimeout as wait } from "node:timers/promises";
import type { DesktopPrinter, PrintOutcome, Size } from "../desktop.ts";
import type { PrintedDocument, Printers } from "../system.ts";
import {
  askPrintService,
  type Group,
  groupTags,
  integer,
  keyword,
  mimeType,
  nameText,
  operations,
  uri,
  type Value,
} from "./ipp.ts";

const pollMs = 100;
const stoppedState = 5;
const completedState = 9;
const firstFinalJobState = 7;
const missingService = ["ENOENT", "ECONNREFUSED"];

export const printers: Printers = {
  async list() {
    try {
      const wanted = keyword("requested-attributes", ...describingAttributes);
      const [all, preferred] = await Promise.all([
        askPrintService(operations.getPrinters, "/", [wanted]),
        askPrintService(operations.getDefault, "/", [keyword("requested-attributes", "printer-name")]),
      ]);
      const defaultName = textOf(preferred.groups.find(isPrinter), "printer-name");
      return all.groups.filter(isPrinter).map((printer) => describe(printer, defaultName));
    } catch (error) {
      // The print service is not installed or not running.
      if (missingService.includes((error as NodeJS.ErrnoException).code ?? "")) return [];
      throw error;
    }
  },

  async defaultPaper(printer) {
    const reply = await askPrintService(operations.getPrinterAttributes, printerPath(printer), [
      uri("printer-uri", printerUri(printer)),
      keyword("requested-attributes", "media-default"),
    ]);
    return sizeOfMedia(textOf(reply.groups.find(isPrinter), "media-default"));
  },

  async lastJob() {
    const reply = await askPrintService(operations.getJobs, "/", [
      jobUri,
      user,
      keyword("which-jobs", "all"),
      keyword("requested-attributes", "job-id"),
    ]);
    const jobs = reply.groups.flatMap(({ attributes }) => attributes.get("job-id") ?? []);
    return Math.max(0, ...jobs.map(Number));
  },

  async print(printer, document) {
    const media = document.paperMicrons && (await mediaFor(printer, document.paperMicrons));
    if (media === null)
      return { sent: false, reason: "invalid printer settings: the printer does not offer this paper" };
    const job = await submit(printer, document, media);
    return typeof job === "string" ? { sent: false, reason: job } : followJob(printer, job);
  },
};

const describingAttributes = [
  "printer-name",
  "printer-info",
  "printer-location",
  "printer-state",
  "printer-state-reasons",
];
const isPrinter = ({ tag }: Group) => tag === groupTags.printer;
const textOf = (group: Group | undefined, name: string): string => String(group?.attributes.get(name)?.[0] ?? "");
const printerPath = (printer: string) => `/printers/${encodeURIComponent(printer)}`;
const printerUri = (printer: string) => `ipp://localhost${printerPath(printer)}`;
const jobUri = uri("printer-uri", "ipp://localhost/");
const user = nameText("requesting-user-name", process.env.USER ?? "orvela-pos");

function describe({ attributes }: Group, defaultName: string): DesktopPrinter {
  const text = (name: string) => String(attributes.get(name)?.[0] ?? "");
  const name = text("printer-name");
  return {
    name,
    displayName: text("printer-info"),
    description: text("printer-location"),
    status: statusBits(attributes.get("printer-state")?.[0], attributes.get("printer-state-reasons") ?? []),
    isDefault: name === defaultName,
  };
}

// Printer states are mapped to the status bits of Windows, which the rest of the application expects.
const reasonBits: Record<string, number> = {
  paused: 0x1,
  "media-jam": 0x8,
  "media-empty": 0x10,
  "media-needed": 0x10,
  offline: 0x80,
  "output-area-full": 0x800,
  "toner-low": 0x20000,
  "marker-supply-low": 0x20000,
  "toner-empty": 0x40000,
  "marker-supply-empty": 0x40000,
  "cover-open": 0x400000,
  "door-open": 0x400000,
};
const errorBit = 0x2;
const printingBit = 0x400;
const processingState = 4;

export function statusBits(state: Value | undefined, reasons: readonly Value[]): number {
  const bits = reasons.map((reason) => reasonBits[String(reason).replace(/-(report|warning|error)$/, "")] ?? 0);
  const known = bits.reduce((all, bit) => all | bit, 0);
  if (state === stoppedState) return known || errorBit;
  return state === processingState ? known | printingBit : known;
}

/** Returns the printer's media name for this size, or null if the printer would silently substitute another size. */
async function mediaFor(printer: string, { width, height }: Size): Promise<string | null> {
  const reply = await askPrintService(operations.getPrinterAttributes, printerPath(printer), [
    uri("printer-uri", printerUri(printer)),
    keyword("requested-attributes", "media-supported"),
  ]);
  const offered = (reply.groups.find(isPrinter)?.attributes.get("media-supported") ?? []).map(String);
  if (offered.some((media) => /^custom_(min|max)_/.test(media)))
    return `custom_orvela_${(width / 1000).toFixed(2)}x${(height / 1000).toFixed(2)}mm`;
  const isClose = (a: number, b: number) => Math.abs(a - b) <= 1000;
  const fits = (size: Size | null) => size && isClose(size.width, width) && isClose(size.height, height);
  return offered.find((media) => fits(sizeOfMedia(media))) ?? null;
}

/** Reads "iso_a4_210x297mm" or "na_letter_8.5x11in". */
export function sizeOfMedia(media: string): Size | null {
  const [, width, height, unit] = /_([\d.]+)x([\d.]+)(mm|in)$/.exec(media) ?? [];
  if (!width || !height) return null;
  const microns = unit === "mm" ? 1000 : 25_400;
  return { width: Math.round(Number(width) * microns), height: Math.round(Number(height) * microns) };
}

/** Returns the job number, or the reason why no job was created. */
async function submit(printer: string, { title, pdf }: PrintedDocument, media: string | undefined) {
  const reply = await askPrintService(
    operations.printJob,
    printerPath(printer),
    [
      uri("printer-uri", printerUri(printer)),
      user,
      nameText("job-name", title),
      mimeType("document-format", "application/pdf"),
    ],
    { jobAttributes: [...(media ? [keyword("media", media)] : []), keyword("print-scaling", "none")], document: pdf },
  );
  const job = reply.groups.find(({ tag }) => tag === groupTags.job)?.attributes.get("job-id")?.[0];
  return typeof job === "number"
    ? job
    : textOf(reply.groups[0], "status-message") || "The print service refused the job";
}

async function followJob(printer: string, job: number): Promise<PrintOutcome> {
  const jobAttributes = [jobUri, integer("job-id", job), user];
  for (;;) {
    const reply = await askPrintService(operations.getJobAttributes, "/", jobAttributes);
    const attributes = reply.groups.find(({ tag }) => tag === groupTags.job)?.attributes;
    const state = Number(attributes?.get("job-state")?.[0] ?? completedState);
    if (state === completedState) return { sent: true };
    if (state >= firstFinalJobState) return { sent: false, reason: String(attributes?.get("job-state-reasons")?.[0]) };
    const stopped = await stoppedReason(printer);
    if (stopped) {
      // Cancel the job, or it would stay queued and print when nobody expects it any more.
      await askPrintService(operations.cancelJob, "/", jobAttributes);
      return { sent: false, reason: `The printer has stopped: ${stopped}` };
    }
    await wait(pollMs);
  }
}

async function stoppedReason(printer: string): Promise<string | null> {
  const reply = await askPrintService(operations.getPrinterAttributes, printerPath(printer), [
    uri("printer-uri", printerUri(printer)),
    keyword("requested-attributes", "printer-state", "printer-state-reasons"),
  ]);
  const attributes = reply.groups.find(isPrinter)?.attributes;
  if (attributes?.get("printer-state")?.[0] !== stoppedState) return null;
  return attributes.get("printer-state-reasons")?.join(", ") ?? "unknown";
}
