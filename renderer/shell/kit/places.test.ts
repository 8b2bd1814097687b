import { expect, test } from "vitest";
import { scrollMarkerOffset } from "../hooks/scroll-marker-offset.ts";
import { pageRange } from "./page-range.ts";
import { placePopup } from "./popup-place.ts";

const viewport = { width: 1180, height: 760 };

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

test.each([
  [{ scrollTop: 3, scrollHeight: 506, clientHeight: 500 }, null],
  [{ scrollTop: 250, scrollHeight: 1000, clientHeight: 500 }, 209],
  [{ scrollTop: 20, scrollHeight: 100, clientHeight: 60 }, 0],
])("the scroll marker of %o", (area, offset) => {
  expect(scrollMarkerOffset(area)).toBe(offset);
});
