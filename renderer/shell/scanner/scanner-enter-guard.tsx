import { useEffect, useEffectEvent } from "react";
import { defaultPeripheralConfig, scannerSubmitMatches } from "../../../shared/settings/peripheral-config.ts";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { useToast } from "../contexts/toast.tsx";
import { isTouchTarget, type TouchField } from "../touch-keyboard/field.ts";
import { resetValue, restoreText, writtenText } from "../touch-keyboard/writing.ts";
import { closeTouchKeyboardEvent, emitWindowEvent, strayScanEvent } from "../window-events.ts";
import { createScanDetector, endsCode, type Scan, textOf } from "./burst.ts";

/**
 * A scanner types into whatever has the focus and then presses Enter or Tab, which would save a product under a garbled
 * name, or let the next words land in another field. What becomes of the code depends on where it ends, as `data-codes`
 * says: a field can "take" it and act on it, as a search does, "keep" it, or "reject" it. Then the page may use it, or it
 * is reported.
 */
export function ScannerEnterGuard() {
  const { t } = useI18n();
  const notify = useToast();
  const { submitKey } = (useRuntimeSettings().settings?.peripheralConfig ?? defaultPeripheralConfig).scanner;
  const submitsWithTab = useEffectEvent(() => scannerSubmitMatches(submitKey, "Tab"));
  const reportUnused = useEffectEvent((code: string) => notify(t("common.messages.unusedScan", { code }), "bad"));
  useEffect(() => {
    const detector = createScanDetector<Landing>();
    /** Judges the end of a code before the page answers it as that of a text. The till's own capture comes first. */
    function beforePage(event: KeyboardEvent) {
      const target = event.target as Element;
      const scan = endsCode(event) && detector.take(event, landingOn(target));
      if (scan) takeScan(event, target, scan, reportUnused);
      // By itself, a blank presses a button, ticks a box or opens a list or a calendar.
      else if (event.key === " " && !hasCaret(target) && detector.followsAtOnce(event)) event.preventDefault();
    }
    /** Notes every other key after the page, which may have moved the focus, as a payment panel does for a digit. */
    function afterPage(event: KeyboardEvent) {
      if (!endsCode(event)) detector.take(event, landingOn(document.activeElement));
      const isTab = event.key === "Tab" && endsScan(event) && !event.defaultPrevented;
      if (isTab && submitsWithTab()) pressEnter(event);
    }
    const guarding = new AbortController();
    const { signal } = guarding;
    document.addEventListener("keydown", beforePage, { capture: true, signal });
    window.addEventListener("keydown", afterPage, { signal });
    return () => guarding.abort();
  }, []);
  return null;
}

const scanEnds = new WeakSet<Event>();

/** Whether a scanner has sent this Enter. In a field with `takesCodes`, a hand's Enter can mean something else. */
export const endsScan = (event: Event): boolean => scanEnds.has(event);

const hasCaret = (target: Element) => isTouchTarget(target) && target.selectionStart !== null;

/** What a key may have changed, and how to take it back. */
interface Landing {
  target: Element | null;
  takeBack: () => void;
}

function landingOn(target: Element | null): Landing {
  if (target instanceof HTMLSelectElement) {
    const { value } = target;
    return { target, takeBack: () => chooseAgain(target, value) };
  }
  if (isTouchTarget(target) && target.matches("[data-codes]")) {
    const before = writtenText(target);
    return { target, takeBack: () => restoreText(target, before) };
  }
  return { target, takeBack: () => {} };
}

/** The first digits of a code choose an option that begins with them, such as "3M". */
function chooseAgain(select: HTMLSelectElement, value: string): void {
  if (select.value === value) return;
  select.value = value;
  select.dispatchEvent(new Event("change", { bubbles: true }));
}

function takeScan(
  end: KeyboardEvent,
  target: Element,
  { code, landings, before }: Scan<Landing>,
  reportUnused: (code: string) => void,
): void {
  const field = isTouchTarget(target) && target.matches("[data-codes=take], [data-codes=keep]") ? target : null;
  // The first key in each field knows what stood there before. A lock, a payment panel or the answer to the scan before
  // may have moved the focus in the middle of the code.
  const firstKeys = new Map(landings.toReversed().map((landing) => [landing.target, landing]));
  if (field) firstKeys.delete(field);
  for (const { takeBack } of firstKeys.values()) takeBack();

  // The other fields that take codes are searches, in which a name may have been typed just before.
  const isOnlyForCodes = field?.matches("[data-codes=keep], [data-pos-scanner-input]");
  const beginning = isOnlyForCodes ? textOf(before.filter(({ landing }) => landing.target === field)) : "";
  // What stood typed in the till's scan field, without its Enter, is a code of its own.
  if (field?.matches("[data-pos-scanner-input]")) {
    const standing = field.value.slice(0, Math.max(0, field.value.lastIndexOf(beginning + code)));
    if (standing !== "") window.dispatchEvent(new CustomEvent(strayScanEvent, { detail: standing }));
  }
  if (field) replaceText(field, beginning + code);
  // A secret may have been typed after all, and nobody is to read it.
  else if (target.matches("[data-secret]")) offer(null, () => reportUnused("•••"));
  else offer(code, () => reportUnused(code));

  if (field?.dataset.codes === "take") {
    scanEnds.add(end);
    // The next search replaces this one.
    field.select();
    // The keys would cover what the code has found.
    emitWindowEvent(closeTouchKeyboardEvent);
    return;
  }
  end.preventDefault();
  end.stopPropagation();
}

function replaceText(field: TouchField, code: string): void {
  const text = field.maxLength >= 0 ? code.slice(0, field.maxLength) : code;
  if (field.value !== text) resetValue(field, text);
}

/** The page may use the code, unless a dialog covers it. */
function offer(code: string | null, reportUnused: () => void): void {
  const detail = document.querySelector(".modal") ? null : code;
  // Later: until React has seen the field get its former text back, the page takes the code for an unsaved change.
  setTimeout(() => {
    const isUnused = window.dispatchEvent(new CustomEvent(strayScanEvent, { detail, cancelable: true }));
    if (isUnused) reportUnused();
  });
}

/** In a field with `takesCodes`, a scanner's Tab does what its Enter does. */
function pressEnter(tab: KeyboardEvent): void {
  const field = tab.target as HTMLInputElement;
  tab.preventDefault();
  const enter = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  scanEnds.add(enter);
  if (field.dispatchEvent(enter)) field.form?.querySelector<HTMLButtonElement>("button:not([type=button])")?.click();
}
