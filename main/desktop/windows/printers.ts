// The printers of Windows. A driver runs inside the process that calls it, and may block or crash it. So every call is
// made by a helper process, which can be ended at any time.
import { type HelperProcess, startHelperProcess } from "../../runtime/helper-process.ts";
import { remoteModule, type Threaded } from "../../runtime/worker.ts";
import type { PrintOutcome } from "../desktop.ts";
import type { DialogOrder, Printers } from "../system.ts";
import type * as spoolerModule from "./spooler.ts";

type Spooler = Threaded<typeof spoolerModule>;

// Every caller has given up long before.
const hungMs = 120_000;

export const printers: Printers = {
  list: () => inHelper((spooler) => spooler.listPrinters()),
  defaultPaper: (printer) => inHelper((spooler) => spooler.defaultPaper(printer)),
  printHead: (printer, rollWidthMicrons) => inHelper((spooler) => spooler.printHead(printer, rollWidthMicrons)),
  print: (printer, document) => inHelper((spooler) => spooler.print(printer, document)),
  dialog: {
    shownBy: "system",
    // A dialog may stay open for minutes, so it leaves the spare helper to the receipts.
    print: (order) => inHelper((spooler) => printWithDialog(spooler, order), order.givenUp, startHelperProcess),
  },
};

async function printWithDialog(spooler: Spooler, order: DialogOrder): Promise<PrintOutcome> {
  const chosen = await spooler.askUser(order.printer);
  if (!chosen) return { sent: false, reason: "cancelled" };
  const usual = await spooler.fitPage(chosen, order.paperMicrons);
  // A narrower print head makes a receipt longer.
  const paperMicrons = (await order.layOutAgain?.(usual.head, usual.pageMicrons)) ?? order.paperMicrons;
  const { setup, pageMicrons } = await spooler.fitPage(chosen, paperMicrons);
  return spooler.printWith(setup, await order.documentFor(pageMicrons));
}

/** The helper of the last call. Using it again saves the start of a process for each receipt. */
let spare: HelperProcess | null = null;

function takeHelper(): HelperProcess {
  const helper = spare?.isRunning() ? spare : startHelperProcess();
  spare = null;
  return helper;
}

async function inHelper<T>(
  use: (spooler: Spooler) => Promise<T>,
  givenUp = AbortSignal.timeout(hungMs),
  getHelper = takeHelper,
): Promise<T> {
  givenUp.throwIfAborted();
  const helper = getHelper();
  const stop = () => void helper.stop();
  givenUp.addEventListener("abort", stop);
  try {
    return await use(remoteModule(new URL("./spooler.ts", import.meta.url), helper.send));
  } finally {
    givenUp.removeEventListener("abort", stop);
    if (spare || givenUp.aborted) stop();
    else spare = helper;
  }
}
