// Starts and evaluates the missions. Each operation reads and writes the progress synchronously, so none overtakes another.
// Channels and the progress file call a mission a "scenario".
import {
  type TrainingDashboard,
  type TrainingDashboardScenario,
  type TrainingEvaluation,
  type TrainingScenarioId,
  trainingScenarioDefinitions,
} from "../../shared/training/scenarios.ts";
import { requireAuth, type SessionContext } from "../access/session/session.ts";
import { now } from "../runtime/clock.ts";
import { AppError } from "../runtime/errors.ts";
import { isTrainingMode } from "../runtime/profile.ts";
import { evaluateScenarioState } from "./criteria.ts";
import {
  readProgress,
  scenarioIdSchema,
  type TrainingAttempt,
  type TrainingProgress,
  type TrainingProgressEntry,
  writeProgress,
} from "./progress-file.ts";

/** All accounts share one progress, because a trainee changes accounts between missions. */
const trainingProfileProgressKey = "training-profile";

/**
 * Reads without saving. Without a stored entry, the missions all appear as not started.
 */
export function getTrainingDashboard(token: string): TrainingDashboard {
  requireTrainee(token);
  return dashboardFor(entryOf(readProgress()));
}

/** Also starts a mission again, which takes back its completion. */
export function startTrainingScenario(token: string, id: TrainingScenarioId): TrainingDashboard {
  requireTrainee(token);
  // The type isn't checked at run time. An unknown id throws here, before the progress is read or
  // changed.
  const scenarioId = scenarioIdSchema.parse(id);
  const progress = readProgress();
  const entry = entryOf(progress);
  const attempts = attemptOf(entry, scenarioId).attempts + 1;
  entry.activeScenarioId = scenarioId;
  // The spread clears the completion and the last criteria, while the count goes on: a mission
  // with 1 attempt gets 2. A mission that was active before keeps its start time and can still be
  // evaluated.
  entry.scenarios[scenarioId] = { ...noAttempt, attempts, startedAt: now().toISOString() };
  saveEntry(progress, entry);
  return dashboardFor(entry);
}

export function evaluateTrainingScenario(token: string, id: TrainingScenarioId): TrainingEvaluation {
  const session = requireTrainee(token);
  const scenarioId = scenarioIdSchema.parse(id);
  const progress = readProgress();
  const entry = entryOf(progress);
  const attempt = attemptOf(entry, scenarioId);
  if (attempt.startedAt === null) {
    throw new AppError("TRAINING_SCENARIO_NOT_STARTED", "Commencez le scénario avant de demander sa validation.");
  }

  // The start time is the lower limit for what the criteria look at, so a new start makes the
  // trainee do the work again.
  const criteria = evaluateScenarioState(session, scenarioId, new Date(attempt.startedAt));
  const completed = criteria.every(({ passed }) => passed);
  const evaluatedAt = now().toISOString();
  // A mission may be evaluated while another one is active. That other one must then stay active.
  if (completed && entry.activeScenarioId === scenarioId) entry.activeScenarioId = null;
  // A failed evaluation keeps an earlier completion; just a new start clears it.
  const completedAt = completed ? evaluatedAt : attempt.completedAt;
  entry.scenarios[scenarioId] = { ...attempt, completedAt, lastCriteria: criteria };
  saveEntry(progress, entry);
  return { scenarioId, completed, criteria, evaluatedAt };
}

/** What was recorded in the training shop stays. */
export function resetTrainingProgress(token: string): TrainingDashboard {
  requireTrainee(token);
  const progress = readProgress();
  // Removes the shared entry alone. Entries under other keys are written back as they were read.
  delete progress.users[trainingProfileProgressKey];
  writeProgress(progress);
  return dashboardFor(entryOf(progress));
}

/**
 * The profile is checked before the session, so production gives the same refusal whether or not
 * the token is valid.
 */
function requireTrainee(token: string): SessionContext {
  if (!isTrainingMode()) {
    throw new AppError("TRAINING_MODE_REQUIRED", "Cette action est réservée au profil de formation isolé.");
  }
  return requireAuth(token);
}

/**
 * A new entry isn't part of the progress yet, so changes to it are lost unless saveEntry puts it
 * in.
 */
const entryOf = ({ users }: TrainingProgress): TrainingProgressEntry =>
  users[trainingProfileProgressKey] ?? { activeScenarioId: null, scenarios: {} };

const saveEntry = (progress: TrainingProgress, entry: TrainingProgressEntry) =>
  writeProgress({ ...progress, users: { ...progress.users, [trainingProfileProgressKey]: entry } });

/**
 * This one object stands for each mission without a record. Callers must copy it, as the spreads
 * above do, because a change to it would show in all of them.
 */
const noAttempt: TrainingAttempt = { attempts: 0, startedAt: null, completedAt: null, lastCriteria: [] };
const attemptOf = ({ scenarios }: TrainingProgressEntry, id: TrainingScenarioId) => scenarios[id] ?? noAttempt;

function dashboardFor(entry: TrainingProgressEntry): TrainingDashboard {
  // The list follows the definitions, not the file, so its order is fixed and a stored id without
  // a definition is not shown.
  const scenarios = trainingScenarioDefinitions.map((definition) => {
    const attempt = attemptOf(entry, definition.id);
    return { ...definition, state: stateOf(attempt), ...attempt };
  });
  return {
    activeScenarioId: entry.activeScenarioId,
    completedCount: scenarios.filter(({ state }) => state === "COMPLETED").length,
    totalCount: scenarios.length,
    scenarios,
  };
}

function stateOf({ startedAt, completedAt }: TrainingAttempt): TrainingDashboardScenario["state"] {
  // A completed mission has a start time too, so completion must be tested first.
  if (completedAt) return "COMPLETED";
  return startedAt ? "IN_PROGRESS" : "NOT_STARTED";
}
