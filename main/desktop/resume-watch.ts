import { now } from "../runtime/clock.ts";
import type { Stop } from "./emitter.ts";

const tickMs = 5000;
const sleptMs = 15_000;

/** Detects sleep by a jump of the clock between two timer ticks. */
export function watchForResume(onResume: () => void): Stop {
  let lastTick = now().getTime();
  const timer = setInterval(() => {
    const tick = now().getTime();
    if (tick - lastTick > sleptMs) onResume();
    lastTick = tick;
  }, tickMs);
  timer.unref();
  return () => clearInterval(timer);
}
