/*
 * Checks paper names, status bits and the confirmation of a job without a print service. Only
 * `askPrintService` is mocked, while the tags, codes and helpers beside it stay real. The paper
 * and status functions are pure and need no replies.
 */
import { expect, test, vi } from "vitest";
import { askPrintService, groupTags, operations } from "./ipp.ts";
import { mediaFor, sizeOfMedia } from "./media.ts";
import { printers, statusBits } from "./printers.ts";

vi.mock(import("./ipp.ts"), async (original) => ({ ...(await original()), askPrintService: vi.fn() }));

test.each([
  ["iso_a4_210x297mm", { width: 210_000, height: 297_000 }],
  ["na_letter_8.5x11in", { width: 215_900, height: 279_400 }],
  ["auto", null],
])("paper %s", (media, size) => {
  expect(sizeOfMedia(media)).toEqual(size);
});

// The range runs from 25.4 by 25.4 to 80 by 3000 mm. A4 is too wide for it but offered by name;
// 80.5 mm is too wide and 20 mm too short, with no paper within 1 mm.
test.each([
  [80_000, 120_456, "custom_orvela_80.00x120.46mm"],
  [210_000, 297_000, "iso_a4_210x297mm"],
  [80_500, 3_000_000, null],
  [40_000, 20_000, null],
])("the driver's name for %d by %d microns", (width, height, media) => {
  const offered = ["iso_a4_210x297mm", "custom_min_1x1in", "custom_max_80x3000mm"];
  expect(mediaFor(offered, { width, height })).toBe(media);
});

test.each([
  ["idle", 3, ["none"], 0],
  ["printing with little toner", 4, ["toner-low-warning"], 0x20400],
  ["jammed and open", 5, ["media-jam-error", "door-open-report"], 0x400008],
  ["stopped for a reason of its own", 5, ["other"], 0x2],
])("a printer that is %s", (_, state, reasons, bits) => {
  expect(statusBits(state, reasons)).toBe(bits);
});

test("a job that the service no longer knows is not reported as sent", async () => {
  // There is no printer group, so nothing says that the printer is stopped, and the missing job
  // state alone decides.
  const accepted = { status: 0, groups: [{ tag: groupTags.job, attributes: new Map([["job-id", [7]]]) }] };
  const notFound = { status: 0x406, groups: [] };
  vi.mocked(askPrintService).mockImplementation(async (operation) =>
    operation === operations.getJobAttributes ? notFound : accepted,
  );
  expect(await printers.print("Caisse", { title: "Reçu", pdf: new Uint8Array() })).toEqual({
    sent: false,
    reason: "L’imprimante « Caisse » n’a pas confirmé le travail.",
  });
});
