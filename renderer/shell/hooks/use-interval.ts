import { useEffect, useEffectEvent } from "react";

/** Runs again and again while the component is shown; an interval of null rests. */
export function useInterval(run: () => void, intervalMs: number | null): void {
  const tick = useEffectEvent(run);
  useEffect(() => {
    if (intervalMs === null) return;
    const timer = setInterval(() => tick(), intervalMs);
    return () => clearInterval(timer);
  }, [intervalMs]);
}
