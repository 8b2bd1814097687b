import { type RefObject, useEffect } from "react";
import { hasGoneOn } from "../hands.ts";
import { focusField } from "../kit/fields/focus-field.ts";
import { type FormField, fieldsIn } from "../next-field.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../window-events.ts";
import { useFocusReturn } from "./use-focus-return.ts";

/** The first field that must still be filled in, or else the first that takes text. */
function nextField(box: Element): FormField | undefined {
  const shown = fieldsIn(box);
  const isMissing = ({ required, value }: FormField) => required && value === "";
  return shown.find(isMissing) ?? shown.find((field) => !field.matches("select"));
}

/** Gives the focus to what is needed next in a box that has just opened: a field, the main button, or the box itself. */
export function focusNext(box: HTMLElement): void {
  const field = nextField(box);
  const mainButton = box.querySelector<HTMLElement>("button.primary:enabled");
  if (field) focusField(field);
  else (mainButton ?? box).focus({ preventScroll: true });
  // It would cover what has just opened. It comes once a finger touches the field.
  emitWindowEvent(closeTouchKeyboardEvent);
}

/**
 * For a form, or what follows it, that opens inside a page: it takes the focus at once, and again at each further of the
 * `openings`, unless an answer opens it to somebody who has gone on. Once it has gone, what opened it has the focus again.
 */
export function useFormFocus(box: RefObject<HTMLElement | null>, openings = 1): void {
  useFocusReturn();
  useEffect(() => {
    if (openings > 0 && box.current && !hasGoneOn()) focusNext(box.current);
  }, [box, openings]);
}
