import { useCallback, useEffect, useLayoutEffect, useMemo, useState } from "react";
import { useToast } from "../contexts/toast.tsx";
import { errorMessage, wrongFieldOf } from "../errors.ts";
import { focusField } from "../kit/fields/focus-field.ts";
import { useIsMounted } from "./use-is-mounted.ts";

export interface Failure {
  /** For the error line; null when nothing has failed, or when the text stands under its field. */
  text: string | null;
  /** For the `error` of the field with this `name`. */
  errorOf: (name: string) => string | undefined;
  /** Takes whatever was thrown; null begins a new attempt. */
  report: (error: unknown) => void;
  /** The user is changing this field, so its error goes. */
  unmark: (name: string) => void;
}

/**
 * Why the last attempt of a page failed. An error that names a field stands under that field, which gets the focus.
 * `loadError` is what failed without an attempt, such as a list that a form needs: it is shown until the next attempt, or
 * until it has been loaded after all.
 */
export function useFailure(loadError: unknown = null): Failure {
  const [error, setError] = useState<unknown>(null);
  const [lacksField, setLacksField] = useState(false);
  const unmark = useCallback(
    (name: string) => setError((now: unknown) => (wrongFieldOf(now) === name ? null : now)),
    [],
  );

  useReportedError(loadError, setError);
  useEffect(() => () => setError((now: unknown) => (now === loadError ? null : now)), [loadError]);
  useLayoutEffect(() => {
    const name = wrongFieldOf(error);
    const field = name === null ? undefined : findField(name);
    // The error line takes over where the field is not on the screen, or shows no errors.
    setLacksField(name !== null && !field?.closest(".field")?.querySelector("[role=alert]"));
    if (field) focusField(field);
  }, [error]);

  return useMemo(
    () => ({
      text: error === null || (wrongFieldOf(error) !== null && !lacksField) ? null : errorMessage(error),
      errorOf: (name) => (wrongFieldOf(error) === name ? errorMessage(error) : undefined),
      report: setError,
      unmark,
    }),
    [error, lacksField, unmark],
  );
}

/** The failure of a dialog that can be closed while it works: whatever fails after that is a toast. */
export function useDialogFailure(): Failure {
  const failure = useFailure();
  const notify = useToast();
  const isMounted = useIsMounted();
  const { report } = failure;
  const reportOrNotify = useCallback(
    (error: unknown) => (isMounted() ? report(error) : notify(errorMessage(error), "bad")),
    [isMounted, report, notify],
  );
  return { ...failure, report: reportOrNotify };
}

/** Hands each failure of a load to an error line that belongs to another component. */
export function useReportedError(error: unknown, report: Failure["report"]): void {
  useEffect(() => {
    if (error) report(error);
  }, [error, report]);
}

/** A page and its dialog may both have a field of this name: the one that shows the error is meant. */
function findField(name: string): HTMLElement | undefined {
  const fields = [...document.getElementsByName(name)];
  return fields.findLast((field) => field.ariaInvalid === "true") ?? fields.at(-1);
}
