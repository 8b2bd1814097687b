/*
 * Feeds plain numbers to the layout helpers of popups, paging, the scroll marker, table columns
 * and the ring chart. Each table row pairs an input with its exact result, so edge cases such as
 * an empty list sit beside ordinary ones.
 */
import { expect, test } from "vitest";
import { scrollMarkerOffset } from "../hooks/use-scroll-marker.ts";
import { placePopup } from "./dialogs/popup-place.ts";
import { ringArcs } from "./figures/chart-scales.ts";
import { columnsToDrop } from "./lists/column-fit.ts";
import { pageRange } from "./lists/page-range.ts";

const viewport = { width: 1180, height: 760 };

// Below, the popup starts 6 px under its anchor: 144 + 6 = 150. Above, `bottom` counts from the
// lower edge of the window: 760 - 600 + 6 = 166.
test.each([
  [
    "below its anchor",
    { top: 100, bottom: 144, left: 40, width: 500 },
    { top: 150, left: 40, width: 500, maxHeight: 360 },
  ],
  [
    "above near the bottom",
    { top: 600, bottom: 644, left: 40, width: 90 },
    { bottom: 166, left: 40, width: 360, maxHeight: 360 },
  ],
  [
    "inside the right edge",
    { top: 20, bottom: 64, left: 1000, width: 90 },
    { top: 70, left: 808, width: 360, maxHeight: 360 },
  ],
])("a popup opens %s", (_name, anchor, place) => {
  expect(placePopup(anchor, viewport)).toEqual(place);
});

test.each([
  [
    { page: 3, pageSize: 20, total: 45 },
    { from: 41, to: 45, totalPages: 3 },
  ],
  [
    { page: 1, pageSize: 20, total: 0 },
    { from: 0, to: 0, totalPages: 1 },
  ],
])("pages of %o", (paging, range) => {
  expect(pageRange(paging)).toEqual(range);
});

// The last area is halfway down yet expects 0. `toBe` also tells 0 from -0.
test.each([
  [{ scrollTop: 3, scrollHeight: 506, clientHeight: 500 }, null],
  [{ scrollTop: 250, scrollHeight: 1000, clientHeight: 500 }, 209],
  [{ scrollTop: 20, scrollHeight: 100, clientHeight: 60 }, 0],
])("the scroll marker of %o", (area, offset) => {
  expect(scrollMarkerOffset(area)).toBe(offset);
});

const columns = [
  { key: "name", kind: "name" },
  { key: "sku", dispensable: "early" },
  { key: "barcode", dispensable: true },
  { key: "date", dispensable: true },
  { key: "category", dispensable: "late" },
  { key: "price" },
] as const;

// At 800 px everything just fits: 300 + 5 × 100. At 650, dropping the early column leaves 700, so
// `date` goes too, before `barcode`, which has the same rank but stands further left.
test.each([
  [800, 300, []],
  [799, 300, ["sku"]],
  [650, 300, ["sku", "date"]],
  [650, 150, []],
  [200, 300, ["sku", "date", "barcode", "category"]],
  // One endless name does not empty the table.
  [900, 2000, []],
])("in %i px, names of %i px drop %j", (roomPx, name, dropped) => {
  const widths = { name, sku: 100, barcode: 100, date: 100, category: 100, price: 100 };
  expect(columnsToDrop(columns, widths, roomPx)).toEqual(dropped);
});

// Sizes ignore the sign: 300 of 400 is 75%, and -100 takes the other 25%.
test("a ring draws shares by their size, and nothing where there is nothing to share", () => {
  expect(ringArcs([300, 0, -100])).toBe(
    "var(--series-1) 0.00% 75.00%, var(--series-2) 75.00% 75.00%, var(--series-3) 75.00% 100.00%",
  );
  expect(ringArcs([0, 0])).toBeUndefined();
});
