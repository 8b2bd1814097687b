// Prints through Wine's driver on the private spooler of scripts/test-windows.ts, and measures the dots that arrive.
import { execFileSync } from "node:child_process";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { mm, pdfWithBox } from "../../../test/fixtures/pdf.ts";
import { takePages } from "../../../test/spooler/spooler.ts";
import type { PrintHead, Size } from "../desktop.ts";
import type { DialogOrder, SystemPrintDialog } from "../system.ts";
import { printers } from "./printers.ts";

const outputFolder = process.env.ORVELA_TEST_WINE_PRINTED ?? "";
/**
 * In millimetres. On the sheet with margins of about 4 mm, the ink at 6 mm is already within
 * reach, so placeOf gives about -4 mm from the first reachable dot, which is the paper's corner.
 * With x at 3 the page would shift by about 1 mm and the expected blanks would no longer match.
 */
const box = { x: 6, y: 5, width: 40, height: 10 };
const about = (value: number, tolerance: number) => expect.toSatisfy((found) => Math.abs(found - value) <= tolerance);

const documentOf = (paperMicrons: Size, pageCount = 1) => ({
  title: "Reçu",
  pdf: pdfWithBox(paperMicrons, box, pageCount),
  paperMicrons,
});

/** The size of each page of the printer's next job, and the place of its ink. */
async function printedOn(printer: string) {
  return (await takePages(outputFolder, printer)).map(({ widthMm, heightMm, blankMm }) => {
    // A page without ink counts as having no blank edges, so its ink measures as large as the
    // paper and fails the comparison with the box.
    const { left = 0, right = 0, top = 0, bottom = 0 } = blankMm() ?? {};
    // Same order as pageWithBox: paper, left and top blank, then ink. On 80 mm with 6 blank on the
    // left and 34 on the right, the ink is 40 wide.
    return [widthMm, heightMm, left, top, widthMm - left - right, heightMm - top - bottom];
  });
}
// Wine rounds the edges of its paper down to whole points.
const pageWithBox = (widthMm: number, heightMm: number) => [
  ...[widthMm, heightMm, box.x, box.y].map((length) => about(length, 0.8)),
  ...[box.width, box.height].map((length) => about(length, 0.2)),
];

describe.runIf(outputFolder)("under Wine", () => {
  test("printers are listed with the default one, their paper and their print head", async () => {
    // An array must match in length and order too, so a fourth printer in the spooler would fail
    // this.
    expect(await printers.list()).toMatchObject([
      { name: "Labels", isDefault: false, status: 0 },
      { name: "Receipts", isDefault: true, status: 0 },
      { name: "Refusing", isDefault: false, status: 0 },
    ]);
    expect(await printers.defaultPaper("Receipts")).toEqual({ width: about(80_000, 500), height: about(200_000, 500) });
    // The resolution comes back undivided, because ceil(203 / 400) makes one drawn pixel cover one
    // dot.
    expect(await printers.printHead("Receipts")).toEqual({
      dotsPerInch: 203,
      topMicrons: about(4000, 500),
      rightMicrons: about(4000, 500),
      bottomMicrons: about(4000, 500),
      leftMicrons: about(4000, 500),
      widensShapes: false,
    });
    // Wine has no margins on a paper of our own size.
    expect(await printers.printHead("Receipts", 58_000)).toMatchObject({ leftMicrons: 0, rightMicrons: about(0, 500) });
  });

  test.each([
    ["a receipt", "Receipts", mm(80, 120), [pageWithBox(80, 120)]],
    ["the longest receipt", "Receipts", mm(80, 2000), [pageWithBox(80, 2000)]],
    ["three labels", "Labels", mm(50, 30), Array(3).fill(pageWithBox(50, 30))],
  ])("%s: paper and ink have their exact size", async (_, printer, paper, pages) => {
    // The expected pages also set how many pages the document gets, so three labels are sent as
    // one job.
    expect(await printers.print(printer, documentOf(paper, pages.length))).toEqual({ sent: true });
    expect(await printedOn(printer)).toEqual(pages);
  });

  // The unknown printer fails when its settings are read, before any job exists. The unreadable
  // document gets past that and fails when its pages are drawn.
  test.each([
    ["that the spooler refuses", "Refusing", {}, "refuse le travail"],
    ["for an unknown printer", "Nobody", {}, "invalid printer settings"],
    ["with an unreadable document", "Labels", { pdf: Buffer.from("nothing") }, "illisible"],
  ])("a job %s is not reported as sent", async (_, printer, changes, reason) => {
    const outcome = await printers.print(printer, { ...documentOf(mm(80, 120)), ...changes });
    expect(outcome).toEqual({ sent: false, reason: expect.stringContaining(reason) });
  });

  test("an unplugged printer is shown as offline and gets no job", async () => {
    const key = "HKLM\\System\\CurrentControlSet\\Control\\Print\\Printers\\Labels";
    const setAttributes = (value: string) =>
      void execFileSync("reg", ["add", key, "/v", "Attributes", "/t", "REG_DWORD", "/d", value, "/f"]);
    // Adds 0x400, the offline attribute, to the usual 0x40. The queue's own status stays 0, so the
    // 0x80 expected below comes from statusOf.
    setAttributes("0x440");
    // Runs after a failure as well. Otherwise Labels would stay offline and the dialog test that
    // prints on it would be refused.
    onTestFinished(() => setAttributes("0x40"));
    expect(await printers.list()).toContainEqual(expect.objectContaining({ name: "Labels", status: 0x80 }));
    const outcome = await printers.print("Labels", documentOf(mm(50, 30)));
    expect(outcome).toEqual({ sent: false, reason: expect.stringContaining("« Labels » est arrêtée") });
  });

  describe("the print dialog", () => {
    async function openDialog(order: Partial<DialogOrder>) {
      // Loaded on first use, so a run that skips this suite never loads it.
      const { findDialog, press } = await import("../../../test/wine/dialogs.ts");
      // Not awaited, since it settles only once the dialog is answered or given up.
      const outcome = (printers.dialog as SystemPrintDialog).print({
        printer: null,
        // Draws the page at the size that fitPage settled on, so the printed size shows which
        // paper was chosen.
        documentFor: async (page) => documentOf(page),
        givenUp: new AbortController().signal,
        ...order,
      });
      const dialog = await vi.waitUntil(findDialog, { timeout: 60_000 });
      // The promise travels inside an object: returned directly, it would be awaited along with
      // openDialog, before a button could be pressed.
      return {
        outcome,
        isOpen: () => findDialog() === dialog,
        press: (button: "OK" | "Cancel") => press(dialog, button),
      };
    }

    // Answers 140 mm only when given the head of a 203 dpi printer. The second fitPage then takes
    // 80 by 140, so a print of 120 would mean that the new layout was ignored.
    const layOutAgain = async ({ dotsPerInch }: PrintHead) => mm(80, dotsPerInch === 203 ? 140 : 120);
    test.each([
      [
        "a receipt at its length on the proposed printer",
        { printer: "Labels", paperMicrons: mm(80, 120) },
        "Labels",
        pageWithBox(80, 120),
      ],
      [
        "a receipt laid out again for the chosen printer",
        { paperMicrons: mm(80, 120), layOutAgain },
        "Receipts",
        pageWithBox(80, 140),
      ],
      ["a sheet on the paper of the default printer", {}, "Receipts", pageWithBox(80, 200)],
    ])("prints %s", async (_, order, printer, page) => {
      const { outcome, press } = await openDialog(order);
      press("OK");
      expect(await outcome).toEqual({ sent: true });
      expect(await printedOn(printer)).toEqual([page]);
    });

    test("does not hold up other calls, and reports that it was cancelled", async () => {
      const { outcome, press } = await openDialog({});
      // Asked while the dialog is still open. The dialog blocks a helper process of its own, so
      // the list is answered by another.
      expect(await printers.list()).toHaveLength(3);
      press("Cancel");
      expect(await outcome).toEqual({ sent: false, reason: "cancelled" });
    });

    test("closes when its job is given up", async () => {
      const job = new AbortController();
      const { outcome, isOpen } = await openDialog({ givenUp: job.signal });
      // Ends the helper process while askUser is still blocked in it, so the pending call rejects
      // instead of returning a cancelled outcome.
      job.abort();
      await expect(outcome).rejects.toThrow("ended without an answer");
      // Polled, because the window may outlast the rejection for a moment.
      await expect.poll(isOpen).toBe(false);
    });
  });
});
