import { useCallback, useRef, useState } from "react";

export type Busy = ReturnType<typeof useBusy>;

/**
 * Lets one piece of work run at a time: `const [isSaving, whileSaving] = useBusy()`, then
 * `whileSaving(async () => { ... })`. A second press in the same moment is dropped, before anything is drawn.
 */
export function useBusy() {
  const [isBusy, setBusy] = useState(false);
  const isRunning = useRef(false);
  const run = useCallback(async (work: () => Promise<void>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    try {
      await work();
    } finally {
      isRunning.current = false;
      setBusy(false);
    }
  }, []);
  return [isBusy, run] as const;
}
