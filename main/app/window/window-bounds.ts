// Where the main window opens on a display, and how it stays inside.
import type { Bounds, Size } from "../../desktop/desktop.ts";

const preferredSize: Size = { width: 1440, height: 920 };
const preferredMinimumSize: Size = { width: 1180, height: 760 };

/**
 * Rounds down to whole pixels and yields at least 1, so that a tiny or empty work area gives no
 * size of zero.
 */
const workAreaSize = (workArea: Bounds): Size => ({
  width: Math.max(1, Math.floor(workArea.width)),
  height: Math.max(1, Math.floor(workArea.height)),
});

const smaller = (a: Size, b: Size): Size => ({
  width: Math.min(a.width, b.width),
  height: Math.min(a.height, b.height),
});

export const getMainWindowMinimumSize = (workArea: Bounds): Size =>
  smaller(preferredMinimumSize, workAreaSize(workArea));

/**
 * Centres the preferred size in the work area. On one of 1366 by 728, both sides are cut to the
 * display and the window fills it from its corner.
 */
export function getInitialMainWindowBounds(workArea: Bounds): Bounds {
  const usable = workAreaSize(workArea);
  const { width, height } = smaller(preferredSize, usable);
  return {
    x: Math.floor(workArea.x + (usable.width - width) / 2),
    y: Math.floor(workArea.y + (usable.height - height) / 2),
    width,
    height,
  };
}

/**
 * Shrinks first and moves afterwards, because the room left for moving depends on the final size.
 */
export function clampWindowBoundsToWorkArea(bounds: Bounds, workArea: Bounds): Bounds {
  const usable = workAreaSize(workArea);
  const width = Math.max(1, Math.min(Math.floor(bounds.width), usable.width));
  const height = Math.max(1, Math.min(Math.floor(bounds.height), usable.height));
  // With a height of 800 in a work area of 1040, free is 240, so a y of 900 becomes 240 and one of
  // -50 becomes 0. free is not negative, as the size was cut to the usable area before.
  const into = (position: number, start: number, free: number) =>
    Math.floor(Math.min(Math.max(position, start), start + free));
  return {
    x: into(bounds.x, workArea.x, usable.width - width),
    y: into(bounds.y, workArea.y, usable.height - height),
    width,
    height,
  };
}
