// Shows start-up progress, either in this process's window or, after a profile switch, in the transition host.
import { setTimeout as wait } from "node:timers/promises";
import type { TransitionWindow } from "../../desktop/desktop.ts";
import { resolveRuntimeMode } from "../../runtime/profile.ts";
import {
  getRuntimeTransitionId,
  readRuntimeTransitionState,
  type TransitionStage,
  updateRuntimeTransitionStage,
} from "./transition-state.ts";
import { createRuntimeTransitionWindow, updateRuntimeTransitionWindow } from "./transition-window.ts";

const minimumDisplayMs = 650;

let activeRuntimeTransitionId: string | null = null;
let startupTransitionWindow: TransitionWindow | null = null;
let shownLongEnough: Promise<void> = Promise.resolve();

/** Whether the transition host process shows this start-up and its failure. */
export const isShownByTransitionHost = (): boolean => activeRuntimeTransitionId !== null;

export async function openStartupTransition(): Promise<void> {
  const id = getRuntimeTransitionId();
  activeRuntimeTransitionId = id && (await readRuntimeTransitionState(id)) ? id : null;
  if (activeRuntimeTransitionId) return;
  startupTransitionWindow = await createRuntimeTransitionWindow({
    targetMode: resolveRuntimeMode(),
    purpose: "startup",
  });
  shownLongEnough = wait(minimumDisplayMs);
}

export async function setStartupTransitionStage(stage: TransitionStage): Promise<void> {
  if (activeRuntimeTransitionId) await updateRuntimeTransitionStage(activeRuntimeTransitionId, stage);
  if (startupTransitionWindow) await updateRuntimeTransitionWindow(startupTransitionWindow, stage);
}

export async function finishStartupTransition(): Promise<void> {
  await setStartupTransitionStage("READY");
  await shownLongEnough;
  await closeStartupTransition();
}

/** If the user has closed the window before it was ready, the transition host has nothing left to wait for. */
export async function releaseTransitionHost(): Promise<void> {
  const id = activeRuntimeTransitionId;
  const stage = id && (await readRuntimeTransitionState(id))?.stage;
  if (stage && stage !== "READY" && stage !== "ERROR") await updateRuntimeTransitionStage(id, "READY");
}

export async function closeStartupTransition(): Promise<void> {
  const window = startupTransitionWindow;
  startupTransitionWindow = null;
  if (window?.isOpen()) await window.close();
}
