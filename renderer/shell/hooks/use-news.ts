import { askAfterUnlock } from "../after-unlock.ts";
import { handsAtRest } from "../hands.ts";
import { newsEvent } from "../window-events.ts";
import { useWindowEvent } from "./use-window-event.ts";

interface Reading<Data> {
  ask: () => Promise<Data>;
  /** Answers false if the page has asked for something else or changed its data since, and so has to read again. */
  show: (data: Data) => boolean;
}

/**
 * Reads again what the page shows when other tills have changed it, without a sign of loading: nothing is disabled, and
 * a failure is forgotten. The answer is shown once nobody is using the page. Null reads nothing.
 */
export function useNews<Data>(begin: () => Reading<Data> | null): void {
  async function follow(): Promise<void> {
    const reading = begin();
    if (!reading) return;
    const data = await askAfterUnlock(reading.ask);
    await handsAtRest();
    if (!reading.show(data)) await follow();
  }
  useWindowEvent(newsEvent, () => void follow().catch(() => {}));
}
