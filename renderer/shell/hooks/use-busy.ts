import { useCallback, useEffect, useRef, useState } from "react";
import { giveFocusBack } from "./use-dialog-focus.ts";

/**
 * Lets one piece of work run at a time: `const [isSaving, whileSaving] = useBusy()`, then
 * `whileSaving(async () => { ... })`. A second press in the same moment is dropped, before anything is drawn.
 */
export function useBusy() {
  const [isBusy, setBusy] = useState(false);
  const isRunning = useRef(false);
  // The pressed button is disabled meanwhile and loses the focus by it.
  const focused = useRef<Element | null>(null);
  const run = useCallback(async (work: () => Promise<void>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    focused.current = document.activeElement;
    setBusy(true);
    try {
      await work();
    } finally {
      isRunning.current = false;
      setBusy(false);
    }
  }, []);
  useEffect(() => {
    if (!isBusy) giveFocusBack(focused.current);
  }, [isBusy]);
  return [isBusy, run] as const;
}
