// Where a scanner's keys would land right now, and when the scan field may take the focus.
import { hasGoneOn } from "../../../shell/hands.ts";
import { isEditableTarget } from "../../../shell/search-focus.ts";
import type { Till } from "../store/till.ts";
import type { ScannerSettings } from "./scanner-keys.ts";

export type ScannerStatus = "disabled" | "paused" | "needsFocus" | "ready";

export const scanField = (): HTMLInputElement | null => document.querySelector("[data-pos-scanner-input=true]");

/** Returns what stood there. */
export function emptyScanField(): string {
  const field = scanField();
  const text = field?.value.trim() ?? "";
  if (field) field.value = "";
  return text;
}

/** Call it before an answer is awaited. It then tells whether nobody has begun to type or opened anything since. */
export function watchOpenings(till: Till): () => boolean {
  const opened = () => {
    const { quickAction, entry, dialog } = till.get();
    return [quickAction, entry, dialog];
  };
  const before = opened();
  return () => !hasGoneOn() && opened().every((one, index) => one === before[index]);
}

/** Dialogs, the payment panels, the touch keyboard and the lock screen all have this role. */
export const isScannerOverlayOpen = (): boolean => document.querySelector("[role=dialog]") !== null;

/** Only `force` takes the focus away from another field. */
export function focusScanField({ blocked, force = false }: { blocked: boolean; force?: boolean }): void {
  if (blocked || document.hidden || isScannerOverlayOpen()) return;
  if (force || !isEditableTarget(document.activeElement)) scanField()?.focus({ preventScroll: true });
}

/** `isPaused` while a code would not reach the ticket at once. */
export function readScannerStatus(scanner: ScannerSettings, isPaused: boolean): ScannerStatus {
  if (!scanner.enabled) return "disabled";
  if (isPaused || isScannerOverlayOpen()) return "paused";
  if (!document.hasFocus() || document.hidden) return "needsFocus";
  const focused = document.activeElement;
  const isCaptured = scanner.globalCaptureEnabled && !isEditableTarget(focused);
  return focused === scanField() || isCaptured ? "ready" : "needsFocus";
}

/** A code that began outside the scan field is finished by the buffer, even when the field gets the focus meanwhile. */
export function scannerCaptureRoute(
  target: EventTarget | null,
  { pending, blocked }: { pending: boolean; blocked: boolean },
): "reset" | "ignore" | "capture" {
  if (blocked || isScannerOverlayOpen()) return "reset";
  if (target === scanField()) return pending ? "capture" : "ignore";
  return isEditableTarget(target) ? "reset" : "capture";
}

let pendingFocus: ReturnType<typeof setTimeout> | undefined;

/**
 * Waits until the page has been drawn anew. A newer call replaces the one that is still waiting. Meanwhile, keys may have
 * gone on to the means of payment.
 */
export function focusScanLater(delayMs: number, isBlocked: () => boolean): void {
  clearTimeout(pendingFocus);
  pendingFocus = setTimeout(() => {
    if (!isPaymentReachedByKeys()) focusScanField({ blocked: isBlocked() });
  }, delayMs);
}

const isPaymentReachedByKeys = (): boolean => document.querySelector("[data-payment-methods] :focus-visible") !== null;
