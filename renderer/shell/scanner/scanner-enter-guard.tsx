import { useEffect, useEffectEvent } from "react";
import { defaultPeripheralConfig, scannerSubmitMatches } from "../../../shared/settings/peripheral-config.ts";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { useToast } from "../contexts/toast.tsx";
import { isTouchTarget, type TouchField } from "../touch-keyboard/field.ts";
import { resetValue, restoreText, writtenText } from "../touch-keyboard/writing.ts";
import { closeTouchKeyboardEvent, emitWindowEvent, strayScanEvent } from "../window-events.ts";
import { createScanDetector, longestStallMs, quickMs, type Scan, type ScanRules } from "./burst.ts";

/**
 * A scanner types into whatever has the focus and then presses Enter or Tab, which would save a product under a garbled
 * name or confirm a dialog. That key acts only in a field with `takesCodes`, where Tab does what Enter does. The code
 * takes the place of the text there and in the fields for codes. Every other field gets its former text back, and a list
 * its former choice: the page may take the code, or else it is reported.
 */
export function ScannerEnterGuard() {
  const { t } = useI18n();
  const notify = useToast();
  const scanner = useRuntimeSettings().settings?.peripheralConfig.scanner;
  const { minCodeLength, maxInterKeyDelayMs, submitKey } = scanner ?? defaultPeripheralConfig.scanner;
  const endsWithTab = scannerSubmitMatches(submitKey, "Tab");
  const reportUnused = useEffectEvent(() => notify(t("common.messages.unusedScan"), "bad"));
  useEffect(
    () => guardKeys({ minCodeLength, maxInterKeyDelayMs, isField: false }, endsWithTab, reportUnused),
    [minCodeLength, maxInterKeyDelayMs, endsWithTab],
  );
  return null;
}

const scanEnds = new WeakSet<Event>();

/** Whether a scanner has sent this Enter. In a field with `takesCodes`, a hand's Enter can mean something else. */
export const endsScan = (event: Event): boolean => scanEnds.has(event);

/** The shop's own rules are for scans outside of fields: in a field, they could take quick typing for a scan. */
const rulesInFields: ScanRules = { minCodeLength: 1, maxInterKeyDelayMs: 80, isField: true };
/** A hand types the PIN or the password that it uses all day almost as fast as a scanner. */
const rulesInSecrets: ScanRules = { ...rulesInFields, maxInterKeyDelayMs: quickMs };

const ticks = "[type=checkbox], [type=radio]";

/** What holds no code. */
const isStray = (target: Element) => target.matches(`select, ${ticks}, [data-rejects-codes], [data-secret]`);
const isField = (target: Element) => target.matches("input, textarea, select");
const isPressedByBlank = (target: Element) => !isField(target) || target.matches(ticks);
const isSecret = (target: Element) => target.matches("[data-secret]");

/** Where a key has landed, and how to take back what it does there. */
interface Landing {
  target: EventTarget | null;
  undo: () => void;
}

function guardKeys(rulesOutside: ScanRules, endsWithTab: boolean, reportUnused: () => void): () => void {
  const detector = createScanDetector<Landing>();
  const guarding = new AbortController();
  const { signal } = guarding;
  /** A code that no field has taken. */
  let scannedOutside: { event: KeyboardEvent; code: string } | null = null;
  /** The Tab of a field with `takesCodes`, which may answer that key itself. */
  let tabInField: { event: KeyboardEvent; field: HTMLInputElement } | null = null;
  let landing: Landing | undefined;
  let silence: ReturnType<typeof setTimeout> | undefined;

  function beforePage(event: KeyboardEvent) {
    const { target, key } = event;
    if (!(target instanceof Element)) return;
    landing = landingOf(target);
    const scan = detector.take(event, landing, rulesFor(target));
    clearTimeout(silence);
    // The keys that a busy page has yet to handle come first.
    silence = setTimeout(() => {
      silence = setTimeout(endUnended);
    }, longestStallMs);
    // Whoever types a PIN and then presses Enter has tried it, however quick the digits were.
    const isAttempt = !scan?.isEnded && isSecret(target);
    if (scan && isStray(target) && !isAttempt) {
      drop(event);
      takeOut(scan, target);
    } else if (scan?.isEnded && (key === "Enter" || endsWithTab)) takeEnd(event, target, scan);
  }
  function rulesFor(target: Element): ScanRules {
    if (!isField(target)) return rulesOutside;
    return isSecret(target) ? rulesInSecrets : rulesInFields;
  }

  /** The last key of a scan in a field that holds the code, or outside of fields. */
  function takeEnd(event: KeyboardEvent, target: Element, { code, moments }: Scan<Landing>) {
    undoAll(moments);
    if (!isField(target)) scannedOutside = { event, code };
    else if (target instanceof HTMLInputElement && target.matches("[data-takes-codes]")) {
      replaceText(target, code);
      scanEnds.add(event);
      // The keys would cover what the code has found.
      emitWindowEvent(closeTouchKeyboardEvent);
      if (event.key === "Tab") tabInField = { event, field: target };
    } else {
      if (isTouchTarget(target) && target.matches("[data-touch-keyboard=code]")) replaceText(target, code);
      drop(event);
      offer(null);
    }
  }

  function takeOut({ code, moments }: Scan<Landing>, target: Element) {
    undoAll(moments);
    // It may be a secret after all, which no page is to show.
    offer(isSecret(target) ? null : code, reportUnused);
  }

  /** The scanner sends neither Enter nor Tab, and the next press would already count the code as typed. */
  function endUnended() {
    const target = landing?.target;
    if (!(target instanceof Element && isStray(target)) || target.matches("[type^=date]")) return;
    const scan = detector.takeUnended();
    if (scan && /^\S*\d\S*$/.test(scan.code)) takeOut(scan, target);
  }

  /**
   * The till has collected the code by now, and keeps its last key from coming here. Otherwise that key would press the
   * row or the button that was pressed last.
   */
  function beforeElements(event: KeyboardEvent) {
    const { target } = event;
    if (target instanceof Element && isPressedByBlank(target) && detector.isBlankOfCode(rulesFor(target))) drop(event);
    if (event !== scannedOutside?.event) return;
    drop(event);
    offer(scannedOutside.code, reportUnused);
  }
  function afterPage(event: KeyboardEvent) {
    // A payment panel sends its first digit on into its field.
    if (landing && document.activeElement !== event.target) Object.assign(landing, landingOf(document.activeElement));
    if (event === tabInField?.event && !event.defaultPrevented) pressEnter(tabInField.field, event);
  }

  addEventListener("keydown", beforePage, { capture: true, signal });
  addEventListener("pointerdown", endUnended, { capture: true, signal });
  document.addEventListener("keydown", beforeElements, { capture: true, signal });
  addEventListener("keydown", afterPage, { signal });
  return () => {
    guarding.abort();
    clearTimeout(silence);
  };
}

function drop(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

/** The page may take the code, unless a dialog covers it. Null: no page is to have it, but the till tells that it was lost. */
function offer(code: string | null, reportUnused?: () => void): void {
  const detail = document.querySelector(".modal") ? null : code;
  // Later: until React has seen the field get its former text back, the page takes the code for an unsaved change.
  setTimeout(() => {
    const isUnused = window.dispatchEvent(new CustomEvent(strayScanEvent, { detail, cancelable: true }));
    if (isUnused) reportUnused?.();
  });
}

const landingOf = (target: EventTarget | null): Landing => ({ target, undo: undoOf(target) });

function undoOf(target: EventTarget | null): () => void {
  if (target instanceof HTMLSelectElement) {
    const { value } = target;
    return () => chooseAgain(target, value);
  }
  if (!isTouchTarget(target) || !isStray(target) || target.matches(ticks)) return () => {};
  const before = writtenText(target);
  return () => restoreText(target, before);
}

/** A lock, a payment panel or the answer to the scan before may have moved the focus in the middle of the code. */
function undoAll(landings: readonly Landing[]): void {
  const first = new Map(landings.toReversed().map(({ target, undo }) => [target, undo]));
  for (const undo of first.values()) undo();
}

/** The first digits of a code choose an option that begins with them, such as "3M". */
function chooseAgain(select: HTMLSelectElement, value: string): void {
  if (select.value === value) return;
  select.value = value;
  select.dispatchEvent(new Event("change", { bubbles: true }));
}

/** The next code replaces this one instead of being appended to it. */
function replaceText(field: TouchField, code: string): void {
  const text = field.maxLength >= 0 ? code.slice(0, field.maxLength) : code;
  if (field.value !== text) resetValue(field, text);
  field.select();
}

function pressEnter(field: HTMLInputElement, tab: KeyboardEvent): void {
  tab.preventDefault();
  const enter = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  scanEnds.add(enter);
  if (field.dispatchEvent(enter)) field.form?.querySelector<HTMLButtonElement>("button:not([type=button])")?.click();
}
