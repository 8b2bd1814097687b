import { useEffect, useEffectEvent } from "react";

/** Repeats `run` while the component is shown. An interval of null pauses it. */
export function useInterval(run: () => void, intervalMs: number | null): void {
  const tick = useEffectEvent(run);
  useEffect(() => {
    if (intervalMs === null) return;
    const timer = setInterval(() => tick(), intervalMs);
    return () => clearInterval(timer);
  }, [intervalMs]);
}
