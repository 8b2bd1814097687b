/*
 * Shares the training dashboard and the actions on its missions through one context value. The
 * dashboard is loaded only for a signed-in user in the training profile. Actions run through
 * `during`, which marks the work, keeps its failure and hands the failure on to the caller, while
 * their fresh dashboard goes to `setData` and so to the readers of the context.
 */
import { createContext, type ReactNode, useContext, useMemo, useState } from "react";
import type { TrainingDashboard, TrainingEvaluation, TrainingScenarioId } from "../../../shared/training/scenarios.ts";
import { errorMessageIfAny } from "../errors.ts";
import { useLatest } from "../hooks/use-latest.ts";
import { service } from "../service.ts";
import { useAuth } from "./auth.tsx";
import { useRuntimeMode } from "./runtime-mode.tsx";

interface Training {
  /** Null outside the training profile. */
  dashboard: TrainingDashboard | null;
  /**
   * Also true during a reset, but not while a mission is started or judged.
   */
  loading: boolean;
  /** The mission that is being started or judged. */
  workingScenarioId: TrainingScenarioId | null;
  /**
   * A failed action hides a failed load until the next action or refresh clears it.
   */
  error: string | null;
  refresh(): Promise<void>;
  startScenario(scenarioId: TrainingScenarioId): Promise<TrainingDashboard>;
  evaluateScenario(scenarioId: TrainingScenarioId): Promise<TrainingEvaluation>;
  resetProgress(): Promise<void>;
}

type Work = { kind: "scenario"; scenarioId: TrainingScenarioId } | { kind: "reset" };

const TrainingContext = createContext<Training | null>(null);

export function TrainingProvider({ children }: { children: ReactNode }) {
  const { token } = useAuth();
  const { isTraining } = useRuntimeMode();
  const latest = useLatest<TrainingDashboard>(
    token && isTraining ? () => service.training.getDashboard({ token }) : null,
    [token, isTraining],
  );
  const [work, setWork] = useState<Work | null>(null);
  const [workError, setWorkError] = useState<unknown>(null);

  const { data: dashboard, error, isLoading, reload, setData } = latest;
  // The functions are made anew whenever a dependency changes, even when work starts or ends. An
  // effect that lists one of them runs again each time.
  const training = useMemo<Training>(() => {
    async function during<Result>(next: Work, request: (token: string) => Promise<Result>): Promise<Result> {
      // Thrown before any state is touched, so this refusal reaches only the caller and not
      // `error`.
      if (!token) throw new Error("Session requise.");
      setWork(next);
      setWorkError(null);
      try {
        // Without the await, a rejection would bypass the catch, and the finally would clear the
        // work while the request still ran.
        return await request(token);
      } catch (failure) {
        setWorkError(failure);
        throw failure;
      } finally {
        setWork(null);
      }
    }
    const failure = workError ?? error;
    return {
      dashboard,
      loading: isLoading || work?.kind === "reset",
      workingScenarioId: work?.kind === "scenario" ? work.scenarioId : null,
      error: errorMessageIfAny(failure),
      async refresh() {
        setWorkError(null);
        await reload();
      },
      startScenario: (scenarioId) =>
        during({ kind: "scenario", scenarioId }, async (token) => {
          const next: TrainingDashboard = await service.training.startScenario({ token, scenarioId });
          setData(next);
          return next;
        }),
      evaluateScenario: (scenarioId) =>
        during({ kind: "scenario", scenarioId }, async (token) => {
          const evaluation: TrainingEvaluation = await service.training.evaluateScenario({ token, scenarioId });
          // The evaluation is returned to the caller, so the dashboard takes a second request. The
          // mission counts as working until both are through, and a failure of either rejects the
          // call.
          setData(await service.training.getDashboard({ token }));
          return evaluation;
        }),
      resetProgress: () =>
        during({ kind: "reset" }, async (token) => setData(await service.training.resetProgress({ token }))),
    };
  }, [token, dashboard, error, isLoading, reload, setData, work, workError]);
  return <TrainingContext value={training}>{children}</TrainingContext>;
}

export function useTraining(): Training {
  const training = useContext(TrainingContext);
  if (!training) throw new Error("TrainingProvider manquant.");
  return training;
}
