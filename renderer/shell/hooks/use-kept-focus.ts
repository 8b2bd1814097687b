import { useLayoutEffect, useRef } from "react";
import { giveFocusBack } from "./use-dialog-focus.ts";

/** A control that is disabled while something runs, such as the button that began it, loses the focus by that. */
export function useKeptFocus(isBusy: boolean): void {
  const disabled = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (!isBusy) return giveFocusBack(disabled.current);
    const focused = document.activeElement;
    disabled.current = focused?.matches(":disabled") ? focused : null;
  }, [isBusy]);
}
