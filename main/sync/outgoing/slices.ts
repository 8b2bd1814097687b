import { setImmediate as yieldToOthers } from "node:timers/promises";
import { transaction } from "../../database/client.ts";

const sliceMs = 10;

/** Long database work, written as a generator. It yields wherever the work so far may be committed. */
export type Steps<Result = void> = Generator<void, Result>;

/**
 * Runs the steps in transactions of about 10 ms, and lets the till sell between them. A step that fails is rolled back
 * alone: the steps before it stay.
 */
export async function inSlices(steps: Steps): Promise<void> {
  for (;;) {
    await yieldToOthers();
    const outcome = transaction(() => runSlice(steps));
    if (outcome === "done") return;
    if (outcome !== "more") throw outcome.error;
  }
}

function runSlice(steps: Steps): "done" | "more" | { error: unknown } {
  const endMs = performance.now() + sliceMs;
  try {
    do {
      if (transaction(() => steps.next()).done) return "done";
    } while (performance.now() < endMs);
    return "more";
  } catch (error) {
    return { error };
  }
}

/** Runs all steps now, for a caller that holds a transaction. */
export function atOnce<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
