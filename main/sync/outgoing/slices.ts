import { setImmediate as yieldToOthers } from "node:timers/promises";
import { transaction } from "../../database/client.ts";

const sliceMs = 10;

/** Long database work, written as a generator. It yields wherever the work so far may be committed. */
export type Steps<Result = void> = Generator<void, Result>;

/**
 * Runs the steps in transactions of about 10 ms, and lets sales through between them. A step that fails is rolled back
 * alone: the steps before it stay.
 */
export async function inSlices<Result>(steps: Steps<Result>): Promise<Result> {
  for (;;) {
    await yieldToOthers();
    const end = transaction(() => runSlice(steps));
    if (!end) continue;
    if ("error" in end) throw end.error;
    return end.result;
  }
}

/** Null while steps are left. */
function runSlice<Result>(steps: Steps<Result>): { result: Result } | { error: unknown } | null {
  const endMs = performance.now() + sliceMs;
  try {
    do {
      const step = transaction(() => steps.next());
      if (step.done) return { result: step.value };
    } while (performance.now() < endMs);
    return null;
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
