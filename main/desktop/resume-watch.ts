import { now } from "../runtime/clock.ts";
import type { Stop } from "./emitter.ts";

const tickMs = 5000;
const sleptMs = 15_000;

/** No timer runs while the computer sleeps: the clock has then jumped between two ticks. */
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
