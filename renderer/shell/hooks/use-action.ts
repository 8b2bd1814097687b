import { useToast } from "../contexts/toast.tsx";
import { applicationErrorCode, errorMessage, FieldError } from "../errors.ts";
import { emitWindowEvent, newsEvent } from "../window-events.ts";
import { type Busy, useBusy } from "./use-busy.ts";
import type { Failure } from "./use-failure.ts";

interface RunOptions {
  /** The toast after a success. */
  done?: string;
  /** The toast after a failure, beside the error line; `errorMessage` repeats that line. A wrong field gets no toast. */
  failed?: string | ((error: unknown) => string);
  /** Leaves the last failure on the page while this attempt runs. */
  keepsFailure?: boolean;
  /** What else a failure leads to, such as loading a list again. */
  onFailure?: (error: unknown) => void;
}

export interface Action {
  isBusy: boolean;
  /** True when the work has succeeded; false after a failure, and for a press that was dropped. */
  run: (work: () => unknown, options?: RunOptions) => Promise<boolean>;
}

/**
 * Something that the user asks for. It runs once however often the button is pressed, and says how it went:
 * `const saving = useAction(failure)`, then `saving.run(() => service.x.save(read(form)), { done: t("x.saved") })`.
 * Where there is no `failure` with an error line, the reason becomes a toast. Actions that are given the same
 * `sharedBusy` run one at a time.
 */
export function useAction(failure?: Pick<Failure, "report">, sharedBusy?: Busy): Action {
  const notify = useToast();
  const ownBusy = useBusy();
  const [isBusy, whileBusy] = sharedBusy ?? ownBusy;

  function tellFailure(error: unknown, { failed = failure ? undefined : errorMessage, onFailure }: RunOptions) {
    failure?.report(error);
    const standsAtItsField = failure !== undefined && error instanceof FieldError;
    // Another till may have done it already: the page then shows what has led to the refusal.
    if (applicationErrorCode(error)) emitWindowEvent(newsEvent);
    if (failed && !standsAtItsField) notify(typeof failed === "string" ? failed : failed(error), "bad");
    onFailure?.(error);
  }

  async function run(work: () => unknown, options: RunOptions = {}) {
    let isDone = false;
    await whileBusy(async () => {
      if (!options.keepsFailure) failure?.report(null);
      try {
        await work();
        isDone = true;
        if (options.done) notify(options.done, "good");
      } catch (error) {
        tellFailure(error, options);
      }
    });
    return isDone;
  }
  return { isBusy, run };
}
