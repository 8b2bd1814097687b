// The printers of the system's print service.
import { printerStatusBits as bits } from "../../../shared/printing/printer-status.ts";
import type { DesktopPrinter, PrintOutcome } from "../desktop.ts";
import type { PrintedDocument, Printers } from "../system.ts";
import {
  type Attribute,
  type Attributes,
  askPrintService,
  groupTags,
  type IppReply,
  integer,
  isSuccess,
  keyword,
  mimeType,
  nameText,
  operations,
  uri,
  type Value,
} from "./ipp.ts";
import { mediaFor, sizeOfMedia } from "./media.ts";

const printerStates = { processing: 4, stopped: 5 };
const jobStates = { canceled: 7, aborted: 8, completed: 9 };
/**
 * Either the socket doesn't exist, or nothing listens on it.
 */
const missingService = ["ENOENT", "ECONNREFUSED"];

const stateAttributes = ["printer-state", "printer-state-reasons"];
const describingAttributes = ["printer-name", "printer-info", "printer-location", ...stateAttributes];
/**
 * `printHead` takes the values apart in this same order of edges, so the two must change together.
 */
const marginAttributes = ["top", "right", "bottom", "left"].map((edge) => `media-${edge}-margin-supported`);

export const printers: Printers = {
  async list() {
    try {
      const [all, preferred] = await Promise.all([
        askPrintService(operations.getPrinters, "/", [keyword("requested-attributes", ...describingAttributes)]),
        askPrintService(operations.getDefault, "/", [keyword("requested-attributes", "printer-name")]),
      ]);
      // Without a default printer the reply has no printer group. The name is then empty, and no
      // named printer is marked as default.
      const defaultName = textOf(groupsOf(preferred, "printer")[0], "printer-name");
      return groupsOf(all, "printer").map((printer) => describe(printer, defaultName));
    } catch (error) {
      // The print service is not installed or not running.
      if (missingService.includes((error as NodeJS.ErrnoException).code ?? "")) return [];
      throw error;
    }
  },

  async defaultPaper(printer) {
    // Null when the printer names no default, or names one without a size, such as "auto".
    return sizeOfMedia(textOf(await askAbout(printer, ["media-default"]), "media-default"));
  },

  async printHead(printer) {
    const names = [...marginAttributes, "printer-resolution-default", "document-format-supported", "media-default"];
    const attributes = await askAbout(printer, names);
    // The widest that any of the driver's papers has, in hundredths of a millimetre.
    const [top = 0, right = 0, bottom = 0, left = 0] = marginAttributes.map((name) =>
      Math.max(0, ...(attributes.get(name) ?? []).map(Number)),
    );
    // Hundredths of a millimetre times ten are microns: 423 becomes 4230. A margin that the driver
    // doesn't report counts as 0, while an unreported resolution becomes null.
    return {
      dotsPerInch: Number(textOf(attributes, "printer-resolution-default")) || null,
      topMicrons: top * 10,
      rightMicrons: right * 10,
      bottomMicrons: bottom * 10,
      leftMicrons: left * 10,
      // For a driver that takes dots the service draws the page with Ghostscript, which fills shapes that way.
      widensShapes: attributes.get("document-format-supported")?.includes("application/vnd.cups-raster") ?? false,
      dialogPaper: sizeOfMedia(textOf(attributes, "media-default")),
    };
  },

  dialog: { shownBy: "browser", lastJob },

  // Asks for the state and papers first, submits the job, then checks on it. Known refusals come
  // back as an outcome with a reason, but a printer that can't be queried makes the promise
  // reject, because `askAbout` throws.
  async print(printer, document) {
    const attributes = await askAbout(printer, ["media-supported", ...stateAttributes]);
    // The job would wait, and come out when nobody expects it any more.
    if (isStopped(attributes)) return stopped(printer, attributes);
    const offered = (attributes.get("media-supported") ?? []).map(String);
    // Two empty results mean different things here. Undefined: the document names no paper, so the
    // job doesn't either and the printer uses its own. Null: a paper was wanted but the driver
    // lacks it, so nothing is submitted.
    const media = document.paperMicrons && mediaFor(offered, document.paperMicrons);
    if (media === null) return { sent: false, reason: "invalid printer settings: the driver lacks this paper" };
    // Any scaling would spoil the barcodes. Receipts are laid out within the margins of the print head instead.
    const reply = await submit(printer, document, [
      ...(media ? [keyword("media", media)] : []),
      keyword("print-scaling", "none"),
    ]);
    const job = groupsOf(reply, "job")[0]?.get("job-id")?.[0];
    // Both are needed: without a job number there would be nothing to confirm or cancel.
    if (isSuccess(reply) && typeof job === "number") return confirm(printer, job);
    return { sent: false, reason: `L’imprimante « ${printer} » refuse le travail : ${statusMessage(reply)}` };
  },
};

/**
 * The highest job number the service knows, finished jobs included, or 0 when it lists none. Jobs
 * 4, 9 and 7 give 9, whatever their order.
 */
async function lastJob(): Promise<number> {
  const reply = await askPrintService(operations.getJobs, "/", [
    uri("printer-uri", "ipp://localhost/"),
    user,
    keyword("which-jobs", "all"),
    keyword("requested-attributes", "job-id"),
  ]);
  return Math.max(0, ...groupsOf(reply, "job").map((job) => Number(textOf(job, "job-id"))));
}

const groupsOf = ({ groups }: IppReply, kind: keyof typeof groupTags): Attributes[] =>
  groups.filter(({ tag }) => tag === groupTags[kind]).map(({ attributes }) => attributes);
/**
 * Gives the first value as text, and empty text when the attribute or the whole group is missing,
 * so callers needn't check for either.
 */
const textOf = (attributes: Attributes | undefined, name: string): string => String(attributes?.get(name)?.[0] ?? "");
const statusMessage = (reply: IppReply) => textOf(groupsOf(reply, "operation")[0], "status-message");
const user = nameText("requesting-user-name", process.env.USER ?? "orvela-pos");

function askPrinter(
  printer: string,
  operation: number,
  more: Attribute[],
  job?: Parameters<typeof askPrintService>[3],
) {
  // The name is encoded because it becomes part of a path: "Caisse 2" gives
  // "/printers/Caisse%202". The same path goes into the printer's address below.
  const path = `/printers/${encodeURIComponent(printer)}`;
  return askPrintService(operation, path, [uri("printer-uri", `ipp://localhost${path}`), user, ...more], job);
}

/**
 * Fetches the named attributes of one printer. A refusal throws with the service's own message;
 * attributes the printer lacks are simply absent, so every reader needs a fallback.
 */
async function askAbout(printer: string, names: string[]): Promise<Attributes> {
  const reply = await askPrinter(printer, operations.getPrinterAttributes, [keyword("requested-attributes", ...names)]);
  if (!isSuccess(reply)) throw new Error(`L’imprimante « ${printer} » ne répond pas : ${statusMessage(reply)}`);
  return groupsOf(reply, "printer")[0] ?? new Map();
}

function describe(attributes: Attributes, defaultName: string): DesktopPrinter {
  const name = textOf(attributes, "printer-name");
  return {
    name,
    displayName: textOf(attributes, "printer-info"),
    description: textOf(attributes, "printer-location"),
    status: statusOf(attributes),
    isDefault: name === defaultName,
  };
}

// Printer states are mapped to the status bits of Windows, which the rest of the application expects.
const reasonBits: Record<string, number> = {
  paused: bits.paused,
  "media-jam": bits.paperJam,
  "media-empty": bits.paperOut,
  "media-needed": bits.paperOut,
  offline: bits.offline,
  "output-area-full": bits.outputFull,
  "toner-low": bits.tonerLow,
  "marker-supply-low": bits.tonerLow,
  "toner-empty": bits.noToner,
  "marker-supply-empty": bits.noToner,
  "cover-open": bits.doorOpen,
  "door-open": bits.doorOpen,
};

/**
 * Reasons come with a severity at the end, which is cut off before the lookup: "toner-low-warning"
 * is found as "toner-low". Unknown reasons, "none" among them, add no bit, and repeated ones
 * change nothing.
 */
export function statusBits(state: Value | undefined, reasons: readonly Value[]): number {
  const known = reasons
    .map((reason) => reasonBits[String(reason).replace(/-(report|warning|error)$/, "")] ?? 0)
    .reduce((all, bit) => all | bit, 0);
  // The general error bit is used only when no known reason explains the stop. A jam with an open
  // door gives just those two bits, while "other" gives the error bit.
  if (state === printerStates.stopped) return known || bits.error;
  return state === printerStates.processing ? known | bits.printing : known;
}

const statusOf = (attributes: Attributes): number =>
  statusBits(attributes.get("printer-state")?.[0], attributes.get("printer-state-reasons") ?? []);
/**
 * Looks at the state alone. A printer that reports a reason such as low toner but isn't stopped
 * still takes jobs.
 */
const isStopped = (attributes: Attributes) => attributes.get("printer-state")?.[0] === printerStates.stopped;

async function stopped(printer: string, attributes: Attributes): Promise<PrintOutcome> {
  // Imported late: it brings all texts with it, and the window opens only when this file is loaded.
  const { stoppedPrinter } = await import("../stopped-printer.ts");
  return stoppedPrinter(printer, statusOf(attributes));
}

/**
 * The title is cut to 60 code points, which take at most 4 bytes each in UTF-8, so 240 bytes at
 * the most. Spreading the string first keeps the cut from splitting an emoji in half.
 */
const submit = (printer: string, { title, pdf }: PrintedDocument, jobAttributes: Attribute[]) =>
  askPrinter(
    printer,
    operations.printJob,
    // A name of more than 255 bytes is refused.
    [nameText("job-name", [...title].slice(0, 60).join("")), mimeType("document-format", "application/pdf")],
    { jobAttributes, document: pdf },
  );

/** An accepted job counts as sent unless its printer has stopped meanwhile: 500 labels take minutes to come out. */
async function confirm(printer: string, job: number): Promise<PrintOutcome> {
  const attributes = await askAbout(printer, stateAttributes);
  const jobId = integer("job-id", job);
  const reply = await askPrinter(printer, operations.getJobAttributes, [jobId]);
  // Undefined when the service no longer knows the job, since such a reply has no job group; this
  // isn't taken as success.
  const state = groupsOf(reply, "job")[0]?.get("job-state")?.[0];
  // Comes before the look at the printer: a finished job stays sent even if the printer has
  // stopped since.
  if (state === jobStates.completed) return { sent: true };
  // Waiting and printing jobs both count, so the caller needn't wait for the last page.
  const isOnItsWay = state !== undefined && state !== jobStates.canceled && state !== jobStates.aborted;
  if (isOnItsWay && !isStopped(attributes)) return { sent: true };
  // What is reported as failed must not come out later.
  await askPrinter(printer, operations.cancelJob, [jobId]);
  // A stopped printer explains more than a missing confirmation, so its message goes first. By now
  // the job has been asked to cancel in both cases.
  if (isStopped(attributes)) return stopped(printer, attributes);
  return { sent: false, reason: `L’imprimante « ${printer} » n’a pas confirmé le travail.` };
}
