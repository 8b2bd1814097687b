import { useEffect } from "react";
import { defaultPeripheralConfig, scannerSubmitMatches } from "../../../shared/settings/peripheral-config.ts";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { isTouchTarget, type TouchField } from "../touch-keyboard/field.ts";
import { resetValue } from "../touch-keyboard/writing.ts";
import { closeTouchKeyboardEvent, emitWindowEvent, strayScanEvent } from "../window-events.ts";
import { type BurstRules, createBurstDetector } from "./burst.ts";

/**
 * A scanner types into whatever has the focus and then presses Enter or Tab, which would save a product under a garbled
 * name or confirm a dialog. That key acts only in a field with `takesCodes`, where Tab does what Enter does. The code
 * takes the place of the text there and in the fields for codes; a field with `rejectsCodes` gets its former text back,
 * and a list its former choice.
 */
export function ScannerEnterGuard() {
  const scanner = useRuntimeSettings().settings?.peripheralConfig.scanner;
  const { minCodeLength, maxInterKeyDelayMs, submitKey } = scanner ?? defaultPeripheralConfig.scanner;
  const endsWithTab = scannerSubmitMatches(submitKey, "Tab");
  useEffect(
    () => guardKeys({ minCodeLength, maxInterKeyDelayMs }, endsWithTab),
    [minCodeLength, maxInterKeyDelayMs, endsWithTab],
  );
  return null;
}

const scanEnds = new WeakSet<Event>();

/** Whether a scanner has sent this Enter. In a field with `takesCodes`, a hand's Enter can mean something else. */
export const endsScan = (event: Event): boolean => scanEnds.has(event);

/** The shop's own rules are for scans outside of fields: in a field, they could take quick typing for a scan. */
const rulesInFields: BurstRules = { minCodeLength: 1, maxInterKeyDelayMs: 80 };

/** A hand types the PIN that it uses all day as fast as a scanner. Barcodes are longer, and other codes have letters. */
const quickPin = /^\d{1,7}$/;

function guardKeys(rulesOutside: BurstRules, endsWithTab: boolean): () => void {
  const placeInField = createBurstDetector(rulesInFields);
  const placeOutside = createBurstDetector(rulesOutside);
  const guarding = new AbortController();
  const { signal } = guarding;
  let burstStart: { target: EventTarget | null; content: Content } = { target: null, content: noContent };
  /** A code that no field has taken. */
  let scannedOutside: { event: KeyboardEvent; code: string } | null = null;
  /** The Tab of a field with `takesCodes`, which may answer that key itself. */
  let tabInField: { event: KeyboardEvent; field: HTMLInputElement } | null = null;

  function beforePage(event: KeyboardEvent) {
    const { target, key } = event;
    const [inField, outside] = [placeInField(event), placeOutside(event)];
    if (inField?.kind === "start") burstStart = { target, content: contentOf(target) };
    if (!(target instanceof Element) || (key === "Tab" && !endsWithTab)) return;
    const isField = target.matches("input, textarea, select");
    const place = isField ? inField : outside;
    if (place?.kind !== "end") return;
    const { code } = place;
    // A lock or a payment panel may have taken the focus during the code. Its field was still empty then.
    const isWhole = burstStart.target === target;
    if (target.matches("[data-secret]") && isWhole && quickPin.test(code)) return;
    if (!isField) scannedOutside = { event, code };
    else if (target instanceof HTMLInputElement && target.matches("[data-takes-codes]")) {
      replaceText(target, code);
      scanEnds.add(event);
      // The keys would cover what the code has found.
      emitWindowEvent(closeTouchKeyboardEvent);
      if (key === "Tab") tabInField = { event, field: target };
    } else {
      event.stopPropagation();
      drop(event, writeStrayCode(target, code, isWhole ? burstStart.content : noContent) ? undefined : code);
    }
  }

  /**
   * The till has collected the code by now, and keeps its last key from coming here. Otherwise that key would press the
   * row or the button that was pressed last.
   */
  function beforeElements(event: KeyboardEvent) {
    if (event !== scannedOutside?.event) return;
    event.stopPropagation();
    drop(event, scannedOutside.code);
  }
  function afterPage(event: KeyboardEvent) {
    if (event === tabInField?.event && !event.defaultPrevented) pressEnter(tabInField.field, event);
  }

  addEventListener("keydown", beforePage, { capture: true, signal });
  document.addEventListener("keydown", beforeElements, { capture: true, signal });
  addEventListener("keydown", afterPage, { signal });
  return () => guarding.abort();
}

/** `code` is given when no field holds it now: the page may take it, unless a dialog covers the page. */
function drop(event: KeyboardEvent, code?: string): void {
  event.preventDefault();
  const takenCode = document.querySelector(".modal") ? undefined : code;
  // Later: until React has seen the field get its former text back, the page takes the code for an unsaved change.
  setTimeout(() => emitWindowEvent(strayScanEvent, takenCode));
}

/** False where the field is no place for a code. */
function writeStrayCode(field: Element, code: string, before: Content): boolean {
  if (field instanceof HTMLSelectElement) chooseAgain(field, before.text);
  if (!isTouchTarget(field)) return false;
  if (field.matches("[type=checkbox], [type=radio]")) return false;
  if (field.matches("[data-touch-keyboard=code]")) replaceText(field, code);
  if (field.matches("[data-secret]")) {
    // Nobody sees the code there, and the right secret after it would count as a wrong one. No page is to get either.
    restore(field, before);
    return true;
  }
  if (!field.matches("[data-rejects-codes]")) return true;
  restore(field, before);
  return false;
}

interface Content {
  text: string;
  /** The next key then takes the place of the text. */
  isSelected: boolean;
}

const noContent: Content = { text: "", isSelected: false };

function contentOf(field: EventTarget | null): Content {
  if (field instanceof HTMLSelectElement) return { text: field.value, isSelected: false };
  if (!isTouchTarget(field)) return noContent;
  const { value: text, selectionStart, selectionEnd } = field;
  return { text, isSelected: selectionStart === 0 && selectionEnd === text.length };
}

function restore(field: TouchField, { text, isSelected }: Content): void {
  resetValue(field, text);
  if (isSelected) field.select();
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
