import { expect, test } from "vitest";
import { sizeOfMedia, statusBits } from "./printers.ts";

test.each([
  ["iso_a4_210x297mm", { width: 210_000, height: 297_000 }],
  ["na_letter_8.5x11in", { width: 215_900, height: 279_400 }],
  ["auto", null],
])("paper %s", (media, size) => {
  expect(sizeOfMedia(media)).toEqual(size);
});

test.each([
  ["idle", 3, ["none"], 0],
  ["printing with little toner", 4, ["toner-low-warning"], 0x20400],
  ["jammed and open", 5, ["media-jam-error", "door-open-report"], 0x400008],
  ["stopped for a reason of its own", 5, ["other"], 0x2],
])("a printer that is %s", (_, state, reasons, bits) => {
  expect(statusBits(state, reasons)).toBe(bits);
});
