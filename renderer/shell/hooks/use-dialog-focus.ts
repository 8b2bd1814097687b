import { type KeyboardEvent, type RefObject, useEffect } from "react";
import { useFocusReturn } from "./use-focus-return.ts";
import { focusNext } from "./use-form-focus.ts";

export const focusable = [
  "button:enabled",
  "input:enabled:not([type=hidden])",
  "select:enabled",
  "textarea:enabled",
  "summary",
  "a[href]",
  "[tabindex]:not([tabindex='-1'])",
].join(", ");

/**
 * Brings the focus into a dialog that has just opened, keeps Tab inside it, and gives the focus back to what opened it.
 * Returns the dialog's key handler.
 */
export function useDialogFocus(dialog: RefObject<HTMLElement | null>, first?: string) {
  useFocusReturn();
  useEffect(() => {
    const box = dialog.current;
    const hasFocus = () => box?.contains(document.activeElement);
    if (first && !hasFocus()) box?.querySelector<HTMLElement>(first)?.focus({ preventScroll: true });
    // What should get it may be hidden.
    if (box && !hasFocus()) focusNext(box);
  }, [dialog, first]);

  return function keepTabInside(event: KeyboardEvent) {
    const box = dialog.current;
    if (event.key !== "Tab" || !box?.contains(event.target as Node)) return;
    const stops = [...box.querySelectorAll<HTMLElement>(focusable)].filter((element) => element.checkVisibility());
    const current = document.activeElement;
    const isLeaving = event.shiftKey ? current === stops[0] || current === box : current === stops.at(-1);
    if (!isLeaving) return;
    event.preventDefault();
    stops.at(event.shiftKey ? -1 : 0)?.focus();
  };
}
