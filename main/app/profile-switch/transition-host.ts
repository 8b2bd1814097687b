// The transition host is a separate process that covers the screen between the old and the new service process.
import { rm, rmdir } from "node:fs/promises";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { getDesktop } from "../../desktop/desktop.ts";
import { getRuntimeTransitionsDirectory } from "../../runtime/profile.ts";
import {
  cleanupRuntimeTransition,
  markRuntimeTransitionHostReady,
  type RuntimeTransition,
  readRuntimeTransitionState,
  type TransitionStage,
  updateRuntimeTransitionStage,
} from "./transition-state.ts";
import {
  createRuntimeTransitionWindow,
  keepRuntimeTransitionWindowVisible,
  updateRuntimeTransitionWindow,
} from "./transition-window.ts";

const readingIntervalMs = 120;
const watchdogMs = 90_000;
const closingDelayMs = 350;

/** Resolves when the next process is ready to take over, or the user has closed the window. */
export async function runRuntimeTransitionHost(transition: RuntimeTransition): Promise<void> {
  try {
    await showTransition(transition);
  } finally {
    await getDesktop().stop();
    await removeWindowFolder(transition.id);
  }
}

async function showTransition({ id, targetMode }: RuntimeTransition): Promise<void> {
  const window = await createRuntimeTransitionWindow({ targetMode, purpose: "switch" });
  await markRuntimeTransitionHostReady(id);
  const watchdog = setTimeout(() => void updateRuntimeTransitionStage(id, "ERROR").catch(() => {}), watchdogMs);
  let shown: TransitionStage = "PREPARING";
  while (window.isOpen() && shown !== "READY") {
    await wait(readingIntervalMs);
    keepRuntimeTransitionWindowVisible(window);
    const stage: TransitionStage = (await readRuntimeTransitionState(id))?.stage ?? shown;
    if (stage === shown) continue;
    shown = stage;
    await updateRuntimeTransitionWindow(window, stage);
  }
  clearTimeout(watchdog);
  if (shown === "READY") {
    await wait(closingDelayMs);
    await window.close();
    await cleanupRuntimeTransition(id);
  }
}

/**
 * The browser profile of the transition host. It is deleted afterwards. The browser loads libraries from its profile, so
 * no other account of the computer may write there.
 */
export const transitionWindowFolder = (id: string): string => path.join(getRuntimeTransitionsDirectory(), id, "window");

async function removeWindowFolder(id: string): Promise<void> {
  const folder = transitionWindowFolder(id);
  await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  // A failed switch leaves its state there for a day.
  await rmdir(path.dirname(folder)).catch(() => {});
}
