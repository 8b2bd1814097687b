import type { TouchField } from "./field.ts";

// Everything written here reaches the page as if it had been typed on a real keyboard.

export function replaceSelection(field: TouchField, text: string): void {
  const isNeutral = neutralReplacementValue(field) === field.value;
  const { start, end } = isNeutral ? { start: 0, end: field.value.length } : selectionOf(field);
  const written = field.value.slice(0, start) + text + field.value.slice(end);
  const value = field.maxLength >= 0 ? written.slice(0, field.maxLength) : written;
  setNativeValue(field, value, Math.min(start + text.length, value.length), "insertText", text);
}

export function removeBeforeCursor(field: TouchField): void {
  const { start, end } = selectionOf(field);
  if (end === 0) return;
  const before = field.value.slice(0, start);
  const kept = start === end ? before.replace(/.$/su, "") : before;
  setNativeValue(field, kept + field.value.slice(end), kept.length, "deleteContentBackward");
}

export function clearTarget(field: TouchField): void {
  resetValue(field, field.dataset.touchClearValue ?? "");
}

export function resetValue(field: TouchField, value: string): void {
  setNativeValue(field, value, value.length, "deleteContentBackward");
}

/** Where the form's own button is disabled, nothing happens. */
export function pressEnter(field: TouchField, prepare?: (enter: KeyboardEvent) => void): void {
  const enter = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  prepare?.(enter);
  if (field.dispatchEvent(enter)) field.form?.querySelector<HTMLButtonElement>("button:not([type=button])")?.click();
}

export interface WrittenText {
  text: string;
  start: number;
  end: number;
}

export const writtenText = (field: TouchField): WrittenText => ({ text: field.value, ...selectionOf(field) });

/** Also brings back the caret or the selection. The focus stays where it is. */
export function restoreText(field: TouchField, { text, start, end }: WrittenText): void {
  writeAsTyped(field, text, "deleteContentBackward");
  selectRange(field, start, end);
  scheduleSelection(field, start, end, text);
}

/** The value that stands for "nothing yet", such as 0: the next key takes its place. */
function neutralReplacementValue(field: TouchField): string | undefined {
  return field.dataset.touchClearValue || undefined;
}

/** So that it also gives way to a key of a real keyboard. */
export function selectNeutralValue(field: TouchField): void {
  const neutral = neutralReplacementValue(field);
  if (neutral !== undefined && neutral === field.value) scheduleSelection(field, 0, neutral.length, neutral);
}

function selectionOf(field: TouchField): { start: number; end: number } {
  const start = field.selectionStart ?? field.value.length;
  return { start, end: field.selectionEnd ?? start };
}

type InputType = "insertText" | "deleteContentBackward";

function setNativeValue(
  field: TouchField,
  value: string,
  caret: number,
  inputType: InputType,
  data: string | null = null,
): void {
  writeAsTyped(field, value, inputType, data);
  field.focus({ preventScroll: true });
  // Writing the same text again leaves it selected: "12" typed over a selected "1" would give "2".
  if (field.value === value) selectRange(field, caret, caret);
  scheduleSelection(field, caret, caret, value);
}

function writeAsTyped(field: TouchField, value: string, inputType: InputType, data: string | null = null): void {
  const former = field.value;
  writeValue(field, value);
  // A field for numbers empties itself when it can't read its text, as after "2,".
  if (value !== "" && field.value === "") writeValue(field, former);
  else field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType, data }));
}

/** Uses the prototype's setter: React replaces the element's own, and would ignore a change made through it. */
function writeValue(field: TouchField, value: string): void {
  const prototype = field instanceof HTMLTextAreaElement ? HTMLTextAreaElement.prototype : HTMLInputElement.prototype;
  Object.getOwnPropertyDescriptor(prototype, "value")?.set?.call(field, value);
}

/** Repeated for a moment, since a field may lose its caret when it is redrawn. Skipped once the value has changed. */
function scheduleSelection(field: TouchField, start: number, end: number, expectedValue: string): void {
  const apply = () => {
    // A selection was made on purpose, by the user or the page, and is kept.
    const isSelected = field.selectionStart !== field.selectionEnd;
    if (field.isConnected && field.value === expectedValue && !isSelected) selectRange(field, start, end);
  };
  requestAnimationFrame(apply);
  for (const delayMs of [0, 40, 120]) setTimeout(apply, delayMs);
}

function selectRange(field: TouchField, start: number, end: number): void {
  try {
    field.setSelectionRange(start, end);
  } catch {
    // Fields for numbers and addresses have no caret that could be placed; they are written at their end.
  }
}
