import { useLayoutEffect, useRef } from "react";
import { giveFocusBack, noteDisabledControl } from "./use-focus-return.ts";

/** A control loses the focus when it is disabled during a request. This gives the focus back afterwards. */
export function useKeptFocus(isBusy: boolean): void {
  const disabled = useRef<Element | null>(null);
  // Read while drawing: some browser versions take the focus away at the very moment the control is disabled.
  const focused = document.activeElement;
  useLayoutEffect(() => {
    if (!isBusy) return giveFocusBack(disabled.current);
    disabled.current = focused?.matches(":disabled") ? focused : null;
    noteDisabledControl(disabled.current);
  }, [isBusy]);
}
