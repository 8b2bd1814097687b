import { useCallback, useEffect, useMemo, useState } from "react";
import { errorMessage, FieldError } from "../errors.ts";

export interface Failure {
  /** For the error line; null when nothing has failed. */
  text: string | null;
  /** The name of the field that stopped the form, for marking it. */
  wrongField: string | null;
  /** Takes whatever was thrown; null begins a new attempt. */
  report: (error: unknown) => void;
  /** The user is putting it right: the mark goes, the text stays until the next attempt. */
  unmark: () => void;
}

/**
 * Why the last attempt of a page failed. The field that stopped it gets the focus. `arisen` is what failed without an
 * attempt, such as a list that a form needs: it is told until the next one.
 */
export function useFailure(arisen: unknown = null): Failure {
  const [error, setError] = useState<unknown>(null);
  const [isMarked, setMarked] = useState(false);
  const report = useCallback((next: unknown) => {
    setError(next);
    setMarked(next instanceof FieldError);
  }, []);
  const unmark = useCallback(() => setMarked(false), []);

  useEffect(() => {
    if (arisen) report(arisen);
  }, [arisen, report]);
  useEffect(() => {
    if (error instanceof FieldError) document.getElementsByName(error.field)[0]?.focus();
  }, [error]);

  return useMemo(
    () => ({
      text: error === null ? null : errorMessage(error),
      wrongField: isMarked && error instanceof FieldError ? error.field : null,
      report,
      unmark,
    }),
    [error, isMarked, report, unmark],
  );
}
