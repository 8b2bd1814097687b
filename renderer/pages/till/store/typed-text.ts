// What stands typed in a field of the till counts without its Enter, too: before its panel closes, and before a payment.
import { useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { useWindowEvent } from "../../../shell/hooks/use-window-event.ts";
import { submitStandingCode } from "../scanner/scanner-focus.ts";
import { type Till, until } from "./till.ts";

const submitTypedEvent = "orvela-pos-submit-typed";

/** Submits what is typed in the open panel. False when a field refuses it: the text then stays in sight with its fault. */
export const submitPanel = (): boolean => window.dispatchEvent(new Event(submitTypedEvent, { cancelable: true }));

/** The same, with the code that stands in the scan field. */
export function submitTyped(): boolean {
  submitStandingCode();
  return submitPanel();
}

/** The same, and waits for the answers that may change the ticket. */
export async function takeTyped(till: Till): Promise<boolean> {
  const isTaken = submitTyped();
  await until(till, ({ lookUps }) => lookUps === 0);
  return isTaken;
}

/** For a field that `submit` takes or refuses. Returns what Enter does: it submits an untouched text, too. */
export function useTypedText(text: string, submit: () => boolean, { asksToLeave = true } = {}): () => boolean {
  const { t } = useI18n();
  const [taken, setTaken] = useState<string | null>(text);
  if (taken !== null && text !== taken) setTaken(null);
  const isTyped = taken === null && text.trim() !== "";
  useLeaveGuard(isTyped && asksToLeave, unsavedChangesQuestion(t));
  useWindowEvent(submitTypedEvent, (event) => {
    if (!isTyped) return;
    if (submit()) setTaken(text);
    else event.preventDefault();
  });
  return () => (isTyped || submit()) && submitPanel();
}
