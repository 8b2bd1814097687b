/*
 * Polls a revision while the session is unlocked and compares it with the last one, kept in a ref
 * so that no render is caused. A changed counter becomes a window event.
 */
import { useEffect, useEffectEvent, useRef } from "react";
import { useAuth } from "./contexts/auth.tsx";
import { watchHands } from "./hands.ts";
import { useInterval } from "./hooks/use-interval.ts";
import { type ReplyOf, service } from "./service.ts";
import { emitWindowEvent, newsEvent, writtenEvent } from "./window-events.ts";

const askEveryMs = 3000;

/** Tells the open page when something has arrived from other tills, and when this one has written something. */
export function NewsWatch() {
  const { isSessionLocked } = useAuth();
  const known = useRef<ReplyOf<"cloudApi:getNewsRevision">>(null);

  async function ask() {
    const before = known.current;
    // A failed request keeps the earlier revision, so it announces nothing and the next success is
    // still compared with it.
    const now = await service.cloudApi.getNewsRevision().catch(() => before);
    known.current = now;
    // The first reply is only a starting point.
    if (!before || !now) return;
    if (now.received !== before.received) emitWindowEvent(newsEvent);
    if (now.written !== before.written) emitWindowEvent(writtenEvent);
  }
  const onShown = useEffectEvent(ask);
  useEffect(() => void onShown(), []);
  useInterval(ask, isSessionLocked ? null : askEveryMs);
  useEffect(watchHands, []);
  return null;
}
