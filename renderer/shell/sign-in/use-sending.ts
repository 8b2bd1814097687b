import { useAction } from "../hooks/use-action.ts";
import { type Failure, useFailure } from "../hooks/use-failure.ts";

/** What the forms of one card share: one request at a time, and one line that says why the last one failed. */
export interface Sending extends Pick<Failure, "errorOf" | "unmark"> {
  isBusy: boolean;
  error: string | null;
  /** Answers whether it succeeded. */
  send: (request: () => Promise<void>) => Promise<boolean>;
  clearError: () => void;
}

export function useSending(): Sending {
  const failure = useFailure();
  const { isBusy, run } = useAction(failure);
  const { errorOf, unmark } = failure;
  return { isBusy, error: failure.text, errorOf, unmark, send: run, clearError: () => failure.report(null) };
}
