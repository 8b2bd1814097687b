import { useCallback, useEffect, useLayoutEffect, useMemo, useState } from "react";
import { useToast } from "../contexts/toast.tsx";
import { ChangedElsewhere, errorMessage, fieldTexts, wrongFieldOf } from "../errors.ts";
import { hasGoneOn } from "../hands.ts";
import { fieldFrame, focusField } from "../kit/fields/focus-field.ts";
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
 * Why the last attempt of a page failed. An error that names a field stands under that field, which gets the focus unless
 * somebody has gone on. After any other error, an emptied PIN or password gets it: typed elsewhere, it could be read.
 * `loadError` is what failed without an attempt, such as a list that a form needs: it is shown until the next attempt, or
 * until it has been loaded after all.
 */
export function useFailure(loadError: unknown = null): Failure {
  const [error, setError] = useState<unknown>(null);
  /** Texts that can't be seen at their fields: the error line takes them over. */
  const [hidden, setHidden] = useState<readonly string[]>([]);
  const unmark = useCallback(
    (name: string) =>
      // What others have changed stays in sight while the answer to it is being typed.
      setError((now: unknown) => (now instanceof ChangedElsewhere || wrongFieldOf(now) !== name ? now : null)),
    [],
  );

  useReportedError(loadError, setError);
  useEffect(() => () => setError((now: unknown) => (now === loadError ? null : now)), [loadError]);
  useLayoutEffect(() => {
    const wrong = [...fieldTexts(error)].map(([name, text]) => ({ field: findField(name), text }));
    const [first, ...others] = wrong;
    const isHidden = first && !errorAt(first.field);
    const leadsThere = !hasGoneOn();
    const field = error && !first ? emptiedSecret() : first?.field;
    if (leadsThere && field) focusField(field);
    const below = (isHidden || leadsThere ? others : wrong).filter(({ field }) => !isInSight(errorAt(field)));
    setHidden([...(isHidden ? [first.text] : []), ...below.map(({ field, text }) => withLabel(field, text))]);
  }, [error]);

  return useMemo(() => {
    const texts = fieldTexts(error);
    const isGeneral = error !== null && texts.size === 0;
    return {
      text: isGeneral ? errorMessage(error) : hidden.join(" ") || null,
      errorOf: (name) => texts.get(name),
      report: setError,
      unmark,
    };
  }, [error, hidden, unmark]);
}

/** A required PIN or password that is empty after a failure was sent, and emptied when it was refused. */
const emptiedSecret = () => [...document.querySelectorAll<HTMLElement>("[data-secret]:invalid")].at(-1);

const errorAt = (field: HTMLElement | undefined) => field && fieldFrame(field).querySelector("[role=alert]");

/** Not scrolled away: a long form shows the first of its errors. */
function isInSight(element: Element | null | undefined): boolean {
  if (!element) return false;
  const { left, top, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

function withLabel(field: HTMLElement | undefined, text: string): string {
  const label = field && fieldFrame(field).querySelector(":scope > span > span")?.textContent;
  return label ? `${label} · ${text}` : text;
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
export function findField(name: string): HTMLElement | undefined {
  const fields = [...document.getElementsByName(name)];
  return fields.findLast((field) => field.ariaInvalid === "true") ?? fields.at(-1);
}
