import { type RefObject, useEffect } from "react";
import { focusField } from "../kit/fields/focus-field.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../window-events.ts";
import { useFocusReturn } from "./use-focus-return.ts";

type FormField = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** What is needed next: the first field that must still be filled in, or else the first that takes text. */
function nextField(box: Element): FormField | undefined {
  const fields = [...box.querySelectorAll<FormField>("input:read-write, textarea:read-write, select:enabled")];
  const shown = fields.filter((field) => field.checkVisibility());
  const isMissing = ({ required, value }: FormField) => required && value === "";
  return shown.find(isMissing) ?? shown.find((field) => !field.matches("select"));
}

/** Readies what has just opened for typing. False when it has no field. */
export function focusNextField(box: Element): boolean {
  const field = nextField(box);
  if (!field) return false;
  focusField(field);
  // It would cover what has just opened. It comes once a finger touches the field.
  emitWindowEvent(closeTouchKeyboardEvent);
  return true;
}

/**
 * For a form that opens inside a page: it takes the focus at once, and again at each further of the `openings`. Once it
 * has gone, what opened it has the focus again.
 */
export function useFormFocus(box: RefObject<HTMLElement | null>, openings = 1): void {
  useFocusReturn();
  useEffect(() => {
    if (openings === 0 || !box.current) return;
    box.current.scrollIntoView({ block: "nearest" });
    focusNextField(box.current);
  }, [box, openings]);
}
