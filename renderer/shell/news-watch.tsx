import { useEffect, useEffectEvent, useRef } from "react";
import { useAuth } from "./contexts/auth.tsx";
import { watchHands } from "./hands.ts";
import { useInterval } from "./hooks/use-interval.ts";
import { service } from "./service.ts";
import { emitWindowEvent, newsEvent } from "./window-events.ts";

const askEveryMs = 3000;

/** Tells the open page when something has arrived from other tills. */
export function NewsWatch() {
  const { isSessionLocked } = useAuth();
  const known = useRef<number | null>(null);

  async function ask() {
    const revision = await service.cloudApi.getNewsRevision().catch(() => known.current);
    const isNews = known.current !== null && revision !== known.current;
    known.current = revision;
    if (isNews) emitWindowEvent(newsEvent);
  }
  const onShown = useEffectEvent(ask);
  useEffect(() => void onShown(), []);
  useInterval(ask, isSessionLocked ? null : askEveryMs);
  useEffect(watchHands, []);
  return null;
}
