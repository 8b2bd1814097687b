import { useEffect, useRef } from "react";

/** For the main button of a dialog that opens while the till is still busy: Enter then does the next step. */
export function useFocusWhenEnabled(isEnabled: boolean) {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (isEnabled) button.current?.focus();
  }, [isEnabled]);
  return button;
}
