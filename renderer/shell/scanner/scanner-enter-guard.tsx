import { useEffect } from "react";
import { defaultPeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { resetValue } from "../touch-keyboard/writing.ts";
import { closeTouchKeyboardEvent, emitWindowEvent, strayScanEvent } from "../window-events.ts";
import { type BurstRules, createBurstDetector } from "./burst.ts";

/**
 * A scanner types into whatever has the focus and then presses Enter, which would save a product under a garbled name or
 * confirm a dialog. That Enter acts only in a field with `takesCodes`. A field with `rejectsCodes` also gets its
 * former text back.
 */
export function ScannerEnterGuard() {
  const scanner = useRuntimeSettings().settings?.peripheralConfig.scanner;
  const { minCodeLength, maxInterKeyDelayMs } = scanner ?? defaultPeripheralConfig.scanner;
  useEffect(() => guardEnter({ minCodeLength, maxInterKeyDelayMs }), [minCodeLength, maxInterKeyDelayMs]);
  return null;
}

function guardEnter(rules: BurstRules): () => void {
  const placeInBurst = createBurstDetector(rules);
  const guarding = new AbortController();
  const { signal } = guarding;
  let strayEnter: KeyboardEvent | null = null;
  let textBeforeBurst = "";

  function beforePage(event: KeyboardEvent) {
    const { target } = event;
    const place = placeInBurst(event);
    // A payment panel sends the first digit on into its field, which is still empty.
    if (place === "start") textBeforeBurst = target instanceof HTMLInputElement ? target.value : "";
    if (place !== "end" || !(target instanceof Element)) return;
    if (target instanceof HTMLInputElement && target.matches("[data-takes-codes]")) {
      // The next code replaces this one instead of being appended to it.
      target.select();
      // The keys would cover what the code has found.
      return emitWindowEvent(closeTouchKeyboardEvent);
    }
    if (target instanceof HTMLInputElement && target.matches("[data-rejects-codes]"))
      resetValue(target, textBeforeBurst);
    strayEnter = event;
    // Outside of fields a page may collect the code itself, as the till does: it still receives this Enter.
    if (!target.matches("input, textarea, select")) return;
    event.stopPropagation();
    drop(event);
  }
  function drop(event: KeyboardEvent) {
    event.preventDefault();
    emitWindowEvent(strayScanEvent);
  }

  addEventListener("keydown", beforePage, { capture: true, signal });
  addEventListener("keydown", (event) => event === strayEnter && drop(event), { signal });
  return () => guarding.abort();
}
