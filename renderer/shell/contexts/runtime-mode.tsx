/*
 * Loads whether the application runs in production or training and shares that with the requests
 * that change it. Both changes go through `leave`, which raises `switching` before the request and
 * lowers it only on failure. While the loaded mode is training, the body carries a class for it.
 */
import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useState } from "react";
import { errorMessageIfAny } from "../errors.ts";
import { useLatest } from "../hooks/use-latest.ts";
import { service } from "../service.ts";

type RuntimeModeInfo = Awaited<ReturnType<typeof service.runtime.getMode>>;

interface RuntimeMode {
  /** Production or training; null until it is known. */
  info: RuntimeModeInfo | null;
  isTraining: boolean;
  booting: boolean;
  /** True from the request for another profile until the application restarts. */
  switching: boolean;
  error: string | null;
  switchMode(mode: RuntimeModeInfo["mode"]): Promise<void>;
  resetTrainingProfile(): Promise<void>;
  refresh(): Promise<void>;
}

const RuntimeModeContext = createContext<RuntimeMode | null>(null);

export function RuntimeModeProvider({ children }: { children: ReactNode }) {
  const {
    data: info,
    error: loadError,
    isLoading,
    reload,
  } = useLatest(() => service.runtime.getMode(), [], { ignoresNews: true });
  const [switching, setSwitching] = useState(false);
  const [switchError, setSwitchError] = useState<unknown>(null);

  const isTraining = info?.isTraining ?? false;
  // A layout effect runs before the browser paints, so the class and the content change together.
  // Until the mode is known the class is off.
  useLayoutEffect(() => {
    document.body.classList.toggle("training", isTraining);
  }, [isTraining]);

  const mode = useMemo<RuntimeMode>(() => {
    /** Succeeds just before the application ends, so there is nothing to do afterwards. */
    async function leave(request: () => Promise<unknown>) {
      setSwitching(true);
      setSwitchError(null);
      try {
        await request();
      } catch (failure) {
        setSwitchError(failure);
        setSwitching(false);
        // Stored and thrown again: `error` shows the failure to every consumer, while the caller's
        // own promise rejects as well.
        throw failure;
      }
    }
    // A failed change hides a failed load until the next attempt or `refresh` clears it.
    const failure = switchError ?? loadError;
    return {
      info,
      isTraining,
      booting: info === null && isLoading,
      switching,
      error: errorMessageIfAny(failure),
      switchMode: (mode) => leave(() => service.runtime.switchMode({ mode })),
      resetTrainingProfile: () => leave(() => service.runtime.resetTrainingProfile()),
      async refresh() {
        setSwitchError(null);
        await reload();
      },
    };
  }, [info, isTraining, loadError, isLoading, switching, switchError, reload]);
  return <RuntimeModeContext value={mode}>{children}</RuntimeModeContext>;
}

export function useRuntimeMode(): RuntimeMode {
  const mode = useContext(RuntimeModeContext);
  if (!mode) throw new Error("RuntimeModeProvider manquant.");
  return mode;
}
