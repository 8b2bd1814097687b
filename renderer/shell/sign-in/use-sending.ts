import { useEffect } from "react";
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
  const { text: error, errorOf, unmark } = failure;
  // It stands under the button, which a low screen may show at its lower edge. The page behind the lock has notices too.
  useEffect(() => {
    if (error) document.querySelector(".notice:not([inert] *)")?.scrollIntoView({ block: "nearest" });
  }, [error]);
  return { isBusy, error, errorOf, unmark, send: run, clearError: () => failure.report(null) };
}
