// Switches between the production and training profiles: this process ends and a new one starts.
import { z } from "zod";
import { getDesktop } from "../../desktop/desktop.ts";
import { AppError } from "../../runtime/errors.ts";
import {
  buildRuntimeRelaunchArgs,
  getBaseRuntimeRoot,
  isPackagedRun,
  isTrainingMode,
  type RuntimeMode,
  requestTrainingProfileReset,
  resolveRuntimeMode,
} from "../../runtime/profile.ts";
import { finishBeforeQuit, isQuitting } from "../../runtime/quitting.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { quit } from "../quit.ts";
import { assertDevelopmentRelaunchPossible, scheduleDevelopmentRelaunch } from "./development-relaunch.ts";
import { transitionWindowFolder } from "./transition-host.ts";
import {
  beginRuntimeTransition,
  type RuntimeTransition,
  transitionHostArgs,
  updateRuntimeTransitionStage,
  waitForRuntimeTransitionHost,
  withRuntimeTransitionId,
} from "./transition-state.ts";

/**
 * Any other mode makes `parse` throw before anything is scheduled.
 */
const switchSchema = z.object({ mode: z.enum(["production", "training"]) });

export async function switchRuntimeMode(payload: z.input<typeof switchSchema>): Promise<{ ok: true }> {
  const { mode } = switchSchema.parse(payload);
  // Asking for the mode that is already running succeeds without a relaunch.
  if (mode !== resolveRuntimeMode()) await finishBeforeQuit(scheduleRelaunch(mode));
  return { ok: true };
}

export async function resetTrainingProfile(): Promise<{ ok: true }> {
  if (!isTrainingMode()) {
    throw new AppError("TRAINING_MODE_REQUIRED", "La réinitialisation est réservée au mode formation.");
  }
  // Goes from training to training, which `switchRuntimeMode` would skip as no change. The current
  // process still has to end, so this calls the relaunch directly.
  await finishBeforeQuit(scheduleRelaunch("training", { resetTrainingProfile: true }));
  return { ok: true };
}

/**
 * Set before the first `await`, so a second request that arrives during the preparation finds it
 * and returns. It is reset only on failure; after a successful handover this process is about to
 * end.
 */
let relaunchScheduled = false;

/** Hands over to a new process. Does nothing if a relaunch is already under way. */
async function scheduleRelaunch(mode: RuntimeMode, options: { resetTrainingProfile?: boolean } = {}): Promise<void> {
  if (relaunchScheduled) return;
  relaunchScheduled = true;
  const development = !isPackagedRun();
  const data = { fromMode: resolveRuntimeMode(), toMode: mode, development };
  const log = (event: string, message: string) =>
    technicalLogger.info({ category: "lifecycle", event: `runtime_mode.${event}`, message, data });
  // Stays null until the transition has begun, which tells the error handling whether there is a
  // stage to update.
  let transition: RuntimeTransition | null = null;
  try {
    // Checked before the host starts, so no transition window opens for a relaunch that cannot
    // happen.
    if (development) assertDevelopmentRelaunchPossible();
    await log("switch_requested", "A runtime mode switch was requested.");
    transition = await beginRuntimeTransition(mode);
    // The transition has to begin first, since its id goes into the host's arguments and window
    // folder. Waiting for the host afterwards ensures that its window is up before this process
    // goes away.
    await launchRuntimeTransitionHost(transition);
    await waitForRuntimeTransitionHost(transition.id);
    // The user may have closed the window meanwhile: no process will follow.
    if (isQuitting()) return await updateRuntimeTransitionStage(transition.id, "READY");
    await log("transition_host_ready", "The independent runtime transition host is visible.");
    if (options.resetTrainingProfile) requestTrainingProfileReset();
    if (development) scheduleDevelopmentRelaunch(transition);
    else {
      // The first two entries of `process.argv` are the executable and the script, so only the
      // real arguments are passed on.
      const args = buildRuntimeRelaunchArgs(process.argv.slice(2), mode, options);
      getDesktop().relaunchAfterStop(withRuntimeTransitionId(args, transition.id));
    }
    await log("handoff_scheduled", "The runtime mode handoff process was scheduled.");
    // The delay lets the reply reach the page first.
    setTimeout(() => void quit(), 80);
  } catch (error) {
    // The ERROR stage makes the host show the failure and a button to close it; otherwise it would
    // show progress until its own time limit. A failure to write the stage is ignored so that the
    // original error is the one logged and thrown.
    if (transition) await updateRuntimeTransitionStage(transition.id, "ERROR").catch(() => {});
    await technicalLogger.error({
      category: "lifecycle",
      event: "runtime_mode.switch_failed",
      message: "The runtime mode handoff could not be scheduled.",
      error,
      data,
    });
    // Lets the user try the switch again.
    relaunchScheduled = false;
    throw error;
  }
}

/**
 * The host inherits this process's environment, with the data directory set to the base folder.
 * Its window folder lies under the transition's id, and the host deletes it when it ends.
 */
function launchRuntimeTransitionHost(transition: RuntimeTransition): Promise<void> {
  return getDesktop().startCompanion({
    args: transitionHostArgs(transition),
    windowFolder: transitionWindowFolder(transition.id),
    environment: { ...process.env, ORVELA_POS_DATA_DIR: getBaseRuntimeRoot() },
  });
}
