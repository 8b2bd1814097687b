import { useLayoutEffect, useRef } from "react";
import { askAfterUnlock } from "../after-unlock.ts";
import { handsAtRest } from "../hands.ts";
import { readAgainEvent, writtenEvent } from "../window-events.ts";
import { useIsMounted } from "./use-is-mounted.ts";
import { useWindowEvent } from "./use-window-event.ts";

interface Reading<Data> {
  ask: () => Promise<Data>;
  /** Answers false if the page has asked for something else or changed its data since, and so has to read again. */
  show: (data: Data) => boolean;
}

export interface NewsOptions {
  /** What tells of news. */
  event?: string;
  /** Reads again after each write of this till, too. */
  followsWrites?: boolean;
}

/**
 * Reads again what the page shows when other tills have changed it, without a sign of loading: nothing is disabled, and
 * a failure is forgotten. It asks and shows the answer once nobody is using the page, and only once for all that has
 * arrived until then. Null reads nothing.
 */
export function useNews<Data>(
  begin: () => Reading<Data> | null,
  { event = readAgainEvent, followsWrites = false }: NewsOptions = {},
): void {
  const state = useRef<"current" | "outdated" | "reading">("current");
  const isMounted = useIsMounted();
  // What begins a reading may have changed with the one before.
  const newest = useRef(begin);
  useLayoutEffect(() => {
    newest.current = begin;
  });

  async function follow(): Promise<void> {
    const isUnderWay = state.current !== "current";
    state.current = "outdated";
    if (isUnderWay) return;
    while (state.current === "outdated") {
      await handsAtRest();
      state.current = "reading";
      const isShown = await readAgain().catch(() => true);
      if (!isShown) state.current = "outdated";
    }
    state.current = "current";
  }

  async function readAgain(): Promise<boolean> {
    const reading = isMounted() ? newest.current() : null;
    if (!reading) return true;
    const data = await askAfterUnlock(reading.ask);
    await handsAtRest();
    return reading.show(data);
  }
  useWindowEvent(event, () => void follow());
  useWindowEvent(writtenEvent, () => followsWrites && void follow());
}
