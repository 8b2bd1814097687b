/*
 * Checks the arithmetic that places the main window, first as pure functions on given work areas,
 * then through syncMainWindowBounds on a fake window whose state and bounds can be read back.
 */
import { expect, test } from "vitest";
import { FakeMainWindow } from "../../desktop/fake-desktop.ts";
import { syncMainWindowBounds } from "./main-window.ts";
import { clampWindowBoundsToWorkArea, getInitialMainWindowBounds, getMainWindowMinimumSize } from "./window-bounds.ts";

const area = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

// In the first case the window is centred: (1920 - 1440) / 2 = 240 and (1040 - 920) / 2 = 60. The
// third rounds 1500.6 down to 1500, so x is 1920 + 30. The last raises a width of 0.4 to 1.
test.each([
  [area(0, 0, 1920, 1040), area(240, 60, 1440, 920), { width: 1180, height: 760 }],
  [area(0, 0, 1366, 728), area(0, 0, 1366, 728), { width: 1180, height: 728 }],
  [area(1920, 30, 1500.6, 900.9), area(1950, 30, 1440, 900), { width: 1180, height: 760 }],
  [area(0, 0, 0.4, 700), area(0, 0, 1, 700), { width: 1, height: 700 }],
])("opens on %j at %j", (workArea, bounds, minimumSize) => {
  expect(getInitialMainWindowBounds(workArea)).toEqual(bounds);
  expect(getMainWindowMinimumSize(workArea)).toEqual(minimumSize);
});

// In the second case the bottom edge decides: 1040 - 800 leaves 240 as the lowest possible y.
test.each([
  [area(100, 100, 1200, 800), area(100, 100, 1200, 800)],
  [area(-50, 900, 1200, 800), area(0, 240, 1200, 800)],
  [area(500, 500, 4000, 3000), area(0, 0, 1920, 1040)],
])("%j is brought inside as %j", (bounds, inside) => {
  expect(clampWindowBoundsToWorkArea(bounds, area(0, 0, 1920, 1040))).toEqual(inside);
});

test("a window follows its display", () => {
  const place = () => ({ bounds: area(900, 300, 1440, 920), minimumSize: { width: 1180, height: 760 } });
  const workArea = area(0, 0, 1366, 728);
  const window = new FakeMainWindow(1, { title: "", icon: "", place }, workArea);
  window.windowState = "maximised";
  // While the window is maximised, only the minimum size follows the display.
  syncMainWindowBounds(window, workArea);
  expect([window.smallest, window.currentBounds]).toEqual([{ width: 1180, height: 728 }, area(900, 300, 1440, 920)]);
  window.windowState = "normal";
  syncMainWindowBounds(window, workArea, { reposition: false });
  // Without repositioning, the size shrinks to the work area but the corner stays at 900, 300, so
  // the window still hangs over the edge.
  expect(window.currentBounds).toEqual(area(900, 300, 1366, 728));
  syncMainWindowBounds(window, workArea);
  expect(window.currentBounds).toEqual(workArea);
});
