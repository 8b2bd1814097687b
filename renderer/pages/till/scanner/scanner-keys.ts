// A scanner types a code as fast keys and ends it with Enter or Tab. These rules tell a code from other keys.
import { type PeripheralConfig, scannerSubmitMatches } from "../../../../shared/settings/peripheral-config.ts";

export type ScannerSettings = PeripheralConfig["scanner"];
type SubmitKey = ScannerSettings["submitKey"];

export type ScannerKey = Pick<
  KeyboardEvent,
  "key" | "shiftKey" | "ctrlKey" | "altKey" | "metaKey" | "repeat" | "isComposing"
>;

const maxCodeLength = 120;

const hasCommandKey = (event: ScannerKey) => event.ctrlKey || event.altKey || event.metaKey;

/** What a key does in the scan field: submit its text, nothing at all, or what it does in any field. */
export function decideScannerKey(event: ScannerKey, text: string, submitKey: SubmitKey): "submit" | "swallow" | "pass" {
  if (event.isComposing) return "pass";
  const endsScan = scannerSubmitMatches(submitKey, event.key) && !hasCommandKey(event);
  const hasCode = text.trim() !== "";
  if (event.key === "Enter") return endsScan && hasCode && !event.repeat ? "submit" : "swallow";
  if (event.key !== "Tab" || !endsScan || event.shiftKey) return "pass";
  if (event.repeat) return "swallow";
  return hasCode ? "submit" : "pass";
}

/** Every result but "pass" keeps the key from the page. */
type ScannerCaptureResult =
  | { kind: "pass" | "swallow" }
  | { kind: "code"; code: string }
  | { kind: "rejected"; reason: "suffixMismatch" | "incomplete" };

/** Collects the keys that arrive outside every field, and accepts them as a code only at a scanner's speed. */
export function createScannerCaptureBuffer({ submitKey, maxInterKeyDelayMs, minCodeLength }: ScannerSettings) {
  let text = "";
  let lastKeyAt: number | null = null;
  let isInterrupted = false;

  function reset() {
    text = "";
    lastKeyAt = null;
    isInterrupted = false;
  }
  const hasPendingInput = () => text !== "" || isInterrupted;
  const isLate = (timeStamp: number) => lastKeyAt !== null && timeStamp - lastKeyAt > maxInterKeyDelayMs;
  const isModified = (event: ScannerKey) => event.isComposing || event.repeat || hasCommandKey(event);

  function judgeEnd(event: ScannerKey, timeStamp: number): ScannerCaptureResult {
    if (!hasPendingInput()) return { kind: "pass" };
    if (!scannerSubmitMatches(submitKey, event.key)) return { kind: "rejected", reason: "suffixMismatch" };
    const code = text.trim();
    const isCleanEnd = !isModified(event) && !(event.key === "Tab" && event.shiftKey) && !isLate(timeStamp);
    const isComplete = isCleanEnd && !isInterrupted && code.length >= minCodeLength;
    return isComplete ? { kind: "code", code } : { kind: "rejected", reason: "incomplete" };
  }

  function collect(character: string, timeStamp: number) {
    isInterrupted ||= isLate(timeStamp) || text.length >= maxCodeLength;
    if (isInterrupted) return;
    text += character;
    lastKeyAt = timeStamp;
  }

  /** `timeStamp` is the event's own: a busy page handles keys later than they were pressed. */
  function push(event: ScannerKey, timeStamp: number): ScannerCaptureResult {
    if (event.key === "Enter" || event.key === "Tab") {
      const result = judgeEnd(event, timeStamp);
      reset();
      return result;
    }
    if (isModified(event)) isInterrupted = hasPendingInput();
    else if (event.key === "Escape") reset();
    // By itself it presses a button; only within a code it is a part of it.
    else if (event.key === " " && (!hasPendingInput() || isLate(timeStamp))) isInterrupted = hasPendingInput();
    else if (event.key.length === 1) {
      collect(event.key, timeStamp);
      return { kind: "swallow" };
    }
    return { kind: "pass" };
  }

  return { push, reset, hasPendingInput };
}
