/*
 * Runs print jobs against a fake desktop and a fake clock, to check which printer is chosen, how
 * jobs wait for one another, what a failure says about the paper, and which page size is ordered.
 * The print helper turns success and failure alike into one plain value, so a table row can state
 * a whole outcome. Spies sit on FakePrintPage.prototype because a job opens its page itself, out
 * of the test's reach. The last tests cover roll lengths and the preview window.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { printedBy, printer, resetPrinters } from "../../../test/fixtures/printers.ts";
import { type PrintOutcome, setDesktop } from "../../desktop/desktop.ts";
import { FakeDesktop, FakePrintPage } from "../../desktop/fake-desktop.ts";
import { isPrinterJobDefinitelyNotSent } from "./job-errors.ts";
import { previewHtmlReceipt } from "./preview.ts";
import { printHtmlWithSystemPrinter, type SystemPrintRequest } from "./print-job.ts";
import { rollPageLength } from "./receipt-layout.ts";
import { listSystemPrinters } from "./system-printers.ts";

let desktop: FakeDesktop;
beforeEach(() => {
  // Deadlines of 30 and 120 seconds pass at once, and only when a test moves the clock.
  vi.useFakeTimers();
  desktop = new FakeDesktop();
  resetPrinters(desktop);
  setDesktop(desktop);
});
// The prototype is shared by all tests, so a spy left on it would leak into the next one.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * Its type fits the result of any step, so it can replace each of them.
 */
const never = () => new Promise<never>(() => {});
/**
 * Without an argument it moves no time, and only lets pending promises and timers that are due
 * run.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

/** The printer's name, or the failure's code and whether it proves that nothing was printed. */
const print = (request: Partial<SystemPrintRequest> = {}): Promise<string | null> =>
  printHtmlWithSystemPrinter({ html: "<p>", deviceName: "Caisse", silent: true, ...request }).then(
    ({ printerName }) => printerName,
    (error) => `${error.code} ${isPrinterJobDefinitelyNotSent(error) ? "NOT_SENT" : "UNKNOWN"}`,
  );

describe("choosing the printer", () => {
  // Each row holds the requested name, silent or not, the outcome, and the printer that the page
  // was ordered on. A silent job needs an exact name after trimming, and a blank one means the
  // default, "Bureau". A dialog job accepts an unknown name and just proposes nothing. Undefined
  // means that no page was ordered.
  test.each([
    [" Caisse ", true, "Caisse", "Caisse"],
    [" ", true, "Bureau", "Bureau"],
    ["caisse", true, "PRINTER_NOT_FOUND NOT_SENT", undefined],
    ["Caisse", false, null, "Caisse"],
    ["Ailleurs", false, null, null],
    [null, false, null, null],
  ])("%j, silent %s", async (deviceName, silent, result, ordered) => {
    expect(await print({ deviceName, silent })).toBe(result);
    expect(printedBy(desktop)[0]?.printer).toBe(ordered);
  });

  test("without a default printer, or without any", async () => {
    // This printer isn't the default, so a silent job that names none has nowhere to go.
    desktop.printers = [printer("Caisse")];
    expect(await print({ deviceName: null })).toBe("PRINTER_NOT_CONFIGURED NOT_SENT");
    // With no printer at all, even the dialog is refused.
    desktop.printers = [];
    expect(await print({ silent: false })).toBe("PRINTER_NOT_CONFIGURED NOT_SENT");
  });

  test("the list has the default first, then goes by display name", async () => {
    // "zz" must sort as "Atelier", and an empty display name falls back to the printer's name.
    desktop.printers.push(printer("zz", { displayName: "Atelier" }), printer("Dépôt", { displayName: "" }));
    const names = (await listSystemPrinters()).map(({ displayName }) => displayName);
    expect(names).toEqual(["Bureau", "Atelier", "Caisse", "Dépôt", "Étiquettes"]);
  });
});

describe("the queue", () => {
  // The jobs being sent, by their HTML. An entry appears when the page's print is called, and
  // calling its function reports the document as sent.
  let finish: Map<string, () => void>;
  const running = () => [...finish.keys()];
  // The pause afterwards lets the queue hand the printer to the next job before the test looks.
  const end = async (html: string) => {
    finish.get(html)?.();
    finish.delete(html);
    await pass();
  };
  beforeEach(() => {
    finish = new Map();
    vi.spyOn(FakePrintPage.prototype, "print").mockImplementation(function (this: FakePrintPage) {
      return new Promise<PrintOutcome>((resolve) => finish.set(this.html, () => resolve({ sent: true })));
    });
  });

  // "second" waits for the printer of "first". "late" waits although "Bureau" is free, because the
  // dialog came before it, and the dialog itself waits until no printer is busy.
  test("printers work side by side, a dialog runs alone and is not overtaken", async () => {
    void print({ html: "first" });
    void print({ html: "second" });
    void print({ html: "label", deviceName: "Étiquettes" });
    void print({ html: "dialog", silent: false });
    void print({ html: "late", deviceName: "Bureau" });
    await pass();
    expect(running()).toEqual(["first", "label"]);
    await end("first");
    expect(running()).toEqual(["label", "second"]);
    await end("label");
    await end("second");
    expect(running()).toEqual(["dialog"]);
    await end("dialog");
    expect(running()).toEqual(["late"]);
    await end("late");
  });

  test("the deadline covers the wait, and a job that gives up lets the next one pass", async () => {
    const closing = Promise.withResolvers<void>();
    // Only the first page hangs while closing; later ones close as usual.
    vi.spyOn(FakePrintPage.prototype, "close").mockReturnValueOnce(closing.promise);
    void print({ html: "stuck" });
    await pass();
    await end("stuck");
    const dialog = print({ html: "dialog", silent: false });
    // The dialog has used 100 of its 120 seconds in the queue. The two jobs added now have 30
    // seconds of their own, so they are still within time when it gives up 20 seconds later.
    await pass(100_000);
    void print({ html: "label", deviceName: "Étiquettes" });
    void print({ html: "receipt" });
    await pass(20_000);
    expect(await dialog).toBe("PRINTER_PREPARATION_TIMEOUT NOT_SENT");
    // The first printer stays taken until its page is gone.
    expect(running()).toEqual(["label"]);
    closing.resolve();
    await end("label");
    expect(running()).toEqual(["receipt"]);
    await end("receipt");
  });
});

describe("a failure tells whether paper may have come out", () => {
  const page = FakePrintPage.prototype;
  // Like during below, it returns a function, so that the spy is set inside the test and not while
  // the table is built.
  const refusing = (reason: string) => () => vi.spyOn(page, "print").mockResolvedValue({ sent: false, reason });
  // The step itself never ends, so the failure has to come from the event or from the deadline.
  const during = (step: "load" | "print", happen: (page: FakePrintPage) => unknown) => () =>
    vi.spyOn(page, step).mockImplementation(function (this: FakePrintPage) {
      happen(this);
      return never();
    });
  const hanging = () => {};

  // The same event gives NOT_SENT while loading and UNKNOWN once the document is being sent. The
  // cancelled row also contains "Invalid printer settings", which proves that cancelling is looked
  // for first. A height that arrives as the string "1000" is refused. The last column changes the
  // request.
  test.each<[string, string, () => unknown, Partial<SystemPrintRequest>?]>([
    ["PRINTER_DISCOVERY_TIMEOUT NOT_SENT", "no list", () => vi.spyOn(desktop, "listPrinters").mockReturnValue(never())],
    ["PRINTER_JOB_FAILED NOT_SENT", "no page", () => vi.spyOn(desktop, "openPrintPage").mockRejectedValue(new Error())],
    ["PRINTER_LOAD_FAILED NOT_SENT", "load fails", () => vi.spyOn(page, "load").mockRejectedValue(new Error())],
    ["PRINTER_PREPARATION_TIMEOUT NOT_SENT", "load hangs", during("load", hanging)],
    ["PRINTER_WINDOW_CLOSED NOT_SENT", "closed while loading", during("load", (open) => open.close())],
    ["PRINTER_WINDOW_CLOSED UNKNOWN", "closed while sending", during("print", (open) => open.close())],
    ["PRINTER_RENDERER_FAILED UNKNOWN", "crash while sending", during("print", (open) => open.pageGone.emit())],
    ["PRINTER_LAYOUT_FAILED NOT_SENT", "script fails", () => vi.spyOn(page, "run").mockRejectedValue(new Error())],
    ["PRINTER_LAYOUT_FAILED NOT_SENT", "script hangs", () => vi.spyOn(page, "run").mockReturnValue(never())],
    ["PRINTER_LAYOUT_FAILED NOT_SENT", "no height", () => vi.spyOn(page, "run").mockResolvedValue("1000")],
    ["PRINTER_TIMEOUT UNKNOWN", "sending hangs", during("print", hanging)],
    ["PRINTER_DIALOG_TIMEOUT UNKNOWN", "dialog left open", during("print", hanging), { silent: false }],
    ["PRINTER_JOB_CANCELLED NOT_SENT", "cancelled", refusing("Invalid printer settings, job CANCELED")],
    ["PRINTER_SETTINGS_INVALID NOT_SENT", "paper refused", refusing("Invalid printer settings")],
    ["PRINTER_JOB_FAILED UNKNOWN", "any other reason", refusing("Bourrage")],
    ["PRINTER_SETTINGS_INVALID NOT_SENT", "two sizes", hanging, { pageSizeMicrons: { width: 1, height: 1 } }],
    [
      "PRINTER_WINDOW_UNAVAILABLE NOT_SENT",
      "dialog without a window",
      () => vi.spyOn(desktop, "hasMainWindow").mockReturnValue(false),
      { silent: false },
    ],
  ])("%s: %s", async (expected, _, arrange, request) => {
    arrange();
    // A receipt width makes the layout script run. It also clashes with the row that gives a page
    // size of its own.
    const outcome = print({ receiptWidth: "80MM", ...request });
    // Long enough for the dialog's deadline, the longer of the two.
    await pass(120_000);
    expect(await outcome).toBe(expected);
    // However the job failed, its page must not stay open.
    expect(desktop.printPages.filter((open) => open.isOpen())).toEqual([]);
    vi.restoreAllMocks();
    // The printer must be free again: a job that kept its place in the queue would block this one.
    expect(await print()).toBe("Caisse");
  });

  test("a confirmation after the deadline is not a success, even before the timer has fired", async () => {
    desktop.answerPrint = () => {
      // The clock jumps past the silent deadline just as the answer arrives, while the timer
      // hasn't run. The check after the step has to notice it.
      vi.spyOn(performance, "now").mockReturnValue(performance.now() + 30_000);
      return { sent: true };
    };
    expect(await print()).toBe("PRINTER_TIMEOUT UNKNOWN");
  });

  test("a page that opens after the deadline is closed unused", async () => {
    const late = new FakePrintPage(desktop);
    // The page opens after 40 seconds, 10 seconds after the job has failed. Nobody waits for it
    // any more, yet it must be closed.
    vi.spyOn(desktop, "openPrintPage").mockReturnValue(new Promise((resolve) => setTimeout(resolve, 40_000, late)));
    const outcome = print();
    await pass(40_000);
    expect(await outcome).toBe("PRINTER_PREPARATION_TIMEOUT NOT_SENT");
    expect([late.isOpen(), late.orders]).toEqual([false, []]);
  });
});

// A pixel is 25,400 / 96 microns, so 1000 px make 264,583.3; with 2,000 more, rounded up, that is
// 266,584. 20 px would give about 7,292 and are raised to 10,000. A4 keeps its fixed size whatever
// the script measures, and AUTO orders no size.
test.each([
  [1000, { receiptWidth: "80MM" }, { width: 80_000, height: 266_584 }],
  [20, { receiptWidth: "58MM" }, { width: 58_000, height: 10_000 }],
  [Number.NaN, { receiptWidth: "A4_COMPACT" }, { width: 210_000, height: 297_000 }],
  [1000, { receiptWidth: "AUTO" }, undefined],
] as const)("the page of a document %i px high: %o", async (heightPx, request, paperMicrons) => {
  desktop.answerScript = () => heightPx;
  expect(await print(request)).toBe("Caisse");
  expect(printedBy(desktop)[0]?.paperMicrons).toEqual(paperMicrons);
});

// A page holds at most 2,000,000 microns, 2,000 of them added to the content. 5,900,000 in three
// pages is 1,966,666.7 each, plus 20,000 and 2,000, rounded up to 1,988,667. 5,980,000 in three
// would need 2,015,334, so it takes four pages of 1,517,000.
test.each([
  [1_998_000, 0, 2_000_000],
  // Just too long for one page: two halves, each with room for a line that moves to the next one.
  [1_998_001, 20_000, 1_021_001],
  [5_900_000, 20_000, 1_988_667],
  [5_980_000, 20_000, 1_517_000],
])("the pages of a roll for %i microns, whose tallest part has %i", (contentMicrons, tallestMicrons, length) => {
  expect(rollPageLength(contentMicrons, tallestMicrons, 2000)).toBe(length);
});

test("a preview replaces the one before, also on a double press", async () => {
  // Both calls start before any window is open, so the second must wait for the first window in
  // order to close it.
  await Promise.all([previewHtmlReceipt("first"), previewHtmlReceipt("second")]);
  expect(desktop.previewWindows.map((window) => [window.options.html, window.isOpen()])).toEqual([
    ["first", false],
    ["second", true],
  ]);
});
