// Polls the window, because the browser reports neither moves nor display changes and has no minimum size.
import type { Bounds, Size, WindowState } from "../desktop.ts";
import { Emitter } from "../emitter.ts";
import type { BrowserPage, WindowPlace } from "./browser-page.ts";

const intervalMs = 1000;

/**
 * Keeps the last observed place and work areas, which the getters return without asking the
 * browser. `start` must have resolved before `workArea` is called, because reducing the empty
 * initial list throws.
 */
export class WindowWatch {
  readonly moved = new Emitter<void>();
  readonly restored = new Emitter<void>();
  readonly displaysChanged = new Emitter<void>();
  minimumSize: Size = { width: 1, height: 1 };
  readonly #page: BrowserPage;
  #place: WindowPlace = { bounds: { x: 0, y: 0, width: 0, height: 0 }, state: "normal" };
  #workAreas: Bounds[] = [];
  #polling = false;

  constructor(page: BrowserPage) {
    this.#page = page;
  }

  async start(): Promise<void> {
    // Read before the timer starts, so that the first poll compares with real values and reports
    // no move from the placeholder.
    [this.#place, this.#workAreas] = await Promise.all([this.#page.place(), readWorkAreas(this.#page)]);
    const timer = setInterval(() => void this.poll(), intervalMs);
    timer.unref();
    this.#page.closed.subscribe(() => clearInterval(timer));
  }

  get state(): WindowState {
    return this.#place.state;
  }
  get bounds(): Bounds {
    return this.#place.bounds;
  }

  /** The work area of the display that holds most of the window. */
  workArea(): Bounds {
    const shared = (area: Bounds) => overlap(area, this.#place.bounds);
    // Only a larger share wins, so a tie, or a window outside every display, falls to the earliest
    // area in the list.
    return this.#workAreas.reduce((best, area) => (shared(area) > shared(best) ? area : best));
  }

  setBounds(bounds: Bounds): void {
    // Stored at once, so the getters show it and a poll that finds these bounds reports no move.
    this.#place = { ...this.#place, bounds };
    void this.#page.setBounds(bounds).catch(() => {});
  }

  async poll(): Promise<void> {
    // While a slow poll is still waiting, later ones are skipped, so two never compare with the
    // same old values.
    if (this.#polling || !this.#page.isOpen()) return;
    this.#polling = true;
    try {
      const [place, workAreas] = await Promise.all([this.#page.place(), readWorkAreas(this.#page)]);
      const [before, areasBefore] = [this.#place, this.#workAreas];
      // Replaced before anything is emitted, so listeners already read the new values.
      this.#place = place;
      this.#workAreas = workAreas;
      if (JSON.stringify(workAreas) !== JSON.stringify(areasBefore)) this.displaysChanged.emit();
      if (place.state !== "normal") return;
      // Leaving another state is reported as a restore alone, even if the bounds differ too.
      if (before.state !== "normal") this.restored.emit();
      else if (!sameBounds(place.bounds, before.bounds)) this.moved.emit();
      this.#keepMinimumSize();
    } catch {
      // The window has just closed.
    } finally {
      this.#polling = false;
    }
  }

  #keepMinimumSize(): void {
    const { bounds } = this.#place;
    const width = Math.max(bounds.width, this.minimumSize.width);
    const height = Math.max(bounds.height, this.minimumSize.height);
    // With a minimum of 400 by 300, a window of 350 by 500 becomes 400 by 500 and keeps its x and
    // y.
    if (width !== bounds.width || height !== bounds.height) this.setBounds({ ...bounds, width, height });
  }
}

/** The main display comes first. */
async function readWorkAreas(page: BrowserPage): Promise<Bounds[]> {
  const { screenInfos } = await page.send("Emulation.getScreenInfos");
  return screenInfos
    .toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
    .map(({ availLeft, availTop, availWidth, availHeight }) => ({
      x: availLeft,
      y: availTop,
      width: availWidth,
      height: availHeight,
    }));
}

const sameBounds = (a: Bounds, b: Bounds): boolean =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

function overlap(a: Bounds, b: Bounds): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  // Both must be positive: for areas apart in both directions, two negative extents would multiply
  // to a positive area.
  return width > 0 && height > 0 ? width * height : 0;
}
