import { useEffect, useEffectEvent } from "react";
import { defaultPeripheralConfig, scannerSubmitMatches } from "../../../shared/settings/peripheral-config.ts";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { useToast } from "../contexts/toast.tsx";
import { createSearchTyping } from "../search-focus.ts";
import { isTouchTarget, isWritable, type TouchField, touchModeFromTarget } from "../touch-keyboard/field.ts";
import { isNumericMode } from "../touch-keyboard/keys.ts";
import {
  pressEnter,
  replaceSelection,
  resetValue,
  restoreText,
  type WrittenText,
  writtenText,
} from "../touch-keyboard/writing.ts";
import { closeTouchKeyboardEvent, emitWindowEvent, strayScanEvent } from "../window-events.ts";
import { createScanDetector, endsCode, longestScannerPauseMs, type Scan, textOf } from "./burst.ts";

/**
 * A scanner types into whatever has the focus and then presses Enter or Tab, which would save a product under a garbled
 * name, or let the next words land in another field. What becomes of the code depends on where it ends (`UseOfCodes`).
 */
export function ScannerEnterGuard() {
  const { t } = useI18n();
  const notify = useToast();
  const { scanner } = useRuntimeSettings().settings?.peripheralConfig ?? defaultPeripheralConfig;
  const { submitKey } = scanner;
  const submitsWithTab = useEffectEvent(() => scannerSubmitMatches(submitKey, "Tab"));
  const endsWithTab = useEffectEvent(() => submitKey === "TAB");
  const longestPauseMs = useEffectEvent(() => Math.max(longestScannerPauseMs, scanner.maxInterKeyDelayMs));
  const reportUnused = useEffectEvent((code: string) => notify(t("common.messages.unusedScan", { code }), "bad"));
  useEffect(() => {
    const detector = createScanDetector<Landing>();
    const typing = createSearchTyping();
    /** Judges the end of a code before the page answers it as that of a text. The till's own capture comes first. */
    function beforePage(event: KeyboardEvent) {
      const target = event.target as Element;
      const scan = endsCode(event) && detector.take(event, landingOn(target));
      const search = !scan && event.key === "Enter" && typing.write();
      if (scan) takeScan(event, target, scan, { endsWithTab, reportUnused });
      else if (search) {
        event.preventDefault();
        event.stopPropagation();
        pressEnter(search);
      }
      // By itself, a blank presses a button, ticks a box or opens a list or a calendar.
      else if (event.key === " " && !hasCaret(target) && detector.followsAtOnce(event)) event.preventDefault();
    }
    /** Notes every other key after the page, which may have moved the focus, as a payment panel does for a digit. */
    function afterPage(event: KeyboardEvent) {
      if (!endsCode(event)) detector.take(event, landingOn(document.activeElement));
      const isTab = event.key === "Tab" && endsScan(event) && !event.defaultPrevented;
      if (isTab && submitsWithTab()) pressEnterOfScan(event);
    }
    const guarding = new AbortController();
    const { signal } = guarding;
    // Before the till's own capture.
    window.addEventListener("keydown", (event) => typing.take(event, longestPauseMs()), { capture: true, signal });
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
  /** What stood in a field for text, and where the caret was. */
  former?: WrittenText;
  takeBack: () => void;
}

function landingOn(target: Element | null): Landing {
  if (target instanceof HTMLSelectElement) {
    const { value } = target;
    return { target, takeBack: () => chooseAgain(target, value) };
  }
  if (isTouchTarget(target) && target.matches("[data-codes]")) {
    const former = writtenText(target);
    return { target, former, takeBack: () => restoreText(target, former) };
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
  scan: Scan<Landing>,
  { endsWithTab, reportUnused }: { endsWithTab: () => boolean; reportUnused: (code: string) => void },
): void {
  const keys = [...firstKeysOf(scan), ...scan.keys];
  const isReplaced = target.matches("[data-codes=take], [data-codes=replace]");
  // The first key in each field knows what stood there before. A lock, a payment panel or the answer to the scan before
  // may have moved the focus in the middle of the code.
  const firstLandings = new Map(keys.toReversed().map(({ landing }) => [landing.target, landing]));
  const former = firstLandings.get(target)?.former;
  const typed = former && withReplaced(writtenText(target as TouchField), former);
  if (isReplaced) firstLandings.delete(target);
  for (const { takeBack } of firstLandings.values()) takeBack();

  const code = textOf(keys);
  // A secret may have been typed after all, and nobody is to read it.
  const taker = giveCode(target, code, typed);
  if (!taker) reportUnused(isSecret(target) ? "•••" : code);
  if (target.matches("[data-codes=take]")) {
    scanEnds.add(end);
    // The next search replaces this one.
    (target as TouchField).select();
    // The keys would cover what the code has found.
    emitWindowEvent(closeTouchKeyboardEvent);
    return;
  }
  // A quick hand may have typed a text. A field for codes stays open for the next one.
  const isText = taker === "field" && target.matches("[data-codes=offer]");
  if (isText && end.key === "Tab" && !endsWithTab()) return;
  end.preventDefault();
  end.stopPropagation();
}

/**
 * Where only codes are typed, the keys of the half second before may be the first ones of this code, if its scanner's radio
 * has stopped. They still stand right before it then.
 */
function firstKeysOf({ keys: [first], before }: Scan<Landing>): Scan<Landing>["before"] {
  const { target, former } = first?.landing ?? {};
  if (!former || !target?.matches("[data-codes=replace], [data-pos-scanner-input]")) return [];
  const standing = former.start === former.end ? former.text.slice(0, former.start) : "";
  let keys = before.filter(({ landing }) => landing.target === target);
  while (!standing.endsWith(textOf(keys))) keys = keys.slice(1);
  return keys;
}

/** The text as its keys have left it, behind what they have replaced. */
function withReplaced(typed: WrittenText, { text, start, end }: WrittenText): WrittenText {
  const caret = typed.start + end - start;
  return { text: text.slice(0, end) + typed.text.slice(start), start: caret, end: caret };
}

/** Gives the code to its field or to the page, whichever has a use for it. */
function giveCode(target: Element, code: string, typed?: WrittenText): "field" | "page" | null {
  const field = isTouchTarget(target) && isWritable(target) ? target : null;
  const use = field?.dataset.codes;
  if (field && (use === "take" || use === "replace")) replaceText(field, code);
  else if (field && use === "keep") keepCode(field, code);
  else if (isUsedByPage(target, code)) return "page";
  else if (field && typed && isForWords(field)) restoreText(field, typed);
  else return null;
  return "field";
}

const keptCodes = new WeakMap<TouchField, string>();

/** Writes the code behind the words, in the place of the one that was scanned there just before, or of itself. */
function keepCode(field: TouchField, code: string): void {
  const { text, end } = writtenText(field);
  const standing = [code, keptCodes.get(field) ?? ""].filter((one) => text.slice(0, end).endsWith(one));
  // One of them may end with the other.
  field.setSelectionRange(end - Math.max(0, ...standing.map(({ length }) => length)), end);
  replaceSelection(field, code);
  keptCodes.set(field, code);
}

function replaceText(field: TouchField, code: string): void {
  const text = field.maxLength >= 0 ? code.slice(0, field.maxLength) : code;
  if (field.value !== text) resetValue(field, text);
}

const isSecret = (target: Element) => target.matches("[data-secret]");

/** A number or a date would be spoilt, and so would a text that refuses codes. */
const isForWords = (field: TouchField) =>
  hasCaret(field) &&
  !isNumericMode(touchModeFromTarget(field)) &&
  !isSecret(field) &&
  !field.matches("[data-codes=refuse]");

/** No page gets what may be a secret, or what is scanned while a dialog covers it. */
function isUsedByPage(target: Element, code: string): boolean {
  const detail = isSecret(target) || document.querySelector(".modal") ? null : code;
  return !window.dispatchEvent(new CustomEvent(strayScanEvent, { detail, cancelable: true }));
}

/** In a field with `takesCodes`, a scanner's Tab does what its Enter does. */
function pressEnterOfScan(tab: KeyboardEvent): void {
  tab.preventDefault();
  pressEnter(tab.target as HTMLInputElement, (enter) => scanEnds.add(enter));
}
