/*
 * Opens the small window that accompanies a profile change, and raises it or tells it the current
 * stage for as long as it is open. The page is built once, in the shop's language; later stages
 * reach it through a function called inside the page, without loading it again.
 */
import { getDesktop, type TransitionWindow } from "../../desktop/desktop.ts";
import { type TransitionWindowPurpose, transitionBackground, transitionHtml } from "./transition-page.ts";
import type { TransitionStage } from "./transition-state.ts";

export function createRuntimeTransitionWindow(options: TransitionWindowPurpose): Promise<TransitionWindow> {
  return getDesktop().openTransitionWindow({
    title: "Orvela POS",
    html: transitionHtml(options, getDesktop().shopLanguage()),
    size: { width: 540, height: 360 },
    background: transitionBackground,
    purpose: options.purpose,
  });
}

export function keepRuntimeTransitionWindowVisible(window: TransitionWindow): void {
  if (window.isOpen()) window.keepInFront();
}

export async function updateRuntimeTransitionWindow(window: TransitionWindow, stage: TransitionStage): Promise<void> {
  // The page may be closing, in which case the stage no longer matters.
  if (window.isOpen()) await window.call("__setRuntimeStage", stage).catch(() => {});
}
