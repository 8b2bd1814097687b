/*
 * Builds the rows of keys for a field's mode as plain data, without handlers. The number modes go
 * through numericRows and the others through alphaRows, with isNumericMode as the test that also
 * narrows the type for either call. A key carries either a value to write or an action that the
 * component looks up. Nothing here keeps state: shift and symbols come in as arguments, so the
 * rows are built anew for each state.
 */
import type { TouchKeyboardMode } from "./field.ts";

export type KeyAction = "backspace" | "clear" | "shift" | "symbols" | "letters" | "close";

export interface Key {
  label: string;
  /** What the key writes, or else what it does. */
  value?: string;
  /**
   * Goes before the value when the key is pressed, so a key that writes text must leave it out.
   */
  action?: KeyAction;
  size?: "lg" | "xl";
}

interface KeyLabels {
  clear: string;
  space: string;
  shift: string;
  shiftActive: string;
}

/**
 * Any layout but "AZERTY", undefined included, gives the QWERTY rows.
 */
function keyboardLetterRows(layout: string | undefined) {
  const [top, middle, bottom] =
    layout === "AZERTY" ? ["AZERTYUIOP", "QSDFGHJKLM", "WXCVBN"] : ["QWERTYUIOP", "ASDFGHJKL", "ZXCVBNM"];
  return { top: [...top], middle: [...middle], bottom: [...bottom] };
}

const type = (texts: Iterable<string>): Key[] => [...texts].map((text) => ({ label: text, value: text }));
const typeLower = (letters: string[]): Key[] => letters.map((label) => ({ label, value: label.toLowerCase() }));

const backspace: Key = { label: "⌫", action: "backspace" };
const wideBackspace: Key = { ...backspace, size: "lg" };
const ok: Key = { label: "✓", action: "close", size: "lg" };
const clearKey = (labels: KeyLabels): Key => ({ label: labels.clear, action: "clear", size: "lg" });
const spaceKey = (labels: KeyLabels): Key => ({ label: labels.space, value: " ", size: "xl" });

type NumericMode = Extract<TouchKeyboardMode, "numeric" | "integer" | "phone">;

/**
 * A number mode that this test left out would go to alphaRows, whose default case shows letters.
 */
export function isNumericMode(mode: TouchKeyboardMode): mode is NumericMode {
  return mode === "numeric" || mode === "integer" || mode === "phone";
}

export function numericRows(mode: NumericMode, labels: KeyLabels): Key[][] {
  // The Record type demands a last row for every member of NumericMode, so a new one can't be
  // forgotten here.
  const lastRows: Record<NumericMode, Key[]> = {
    numeric: [...type("0,."), backspace],
    integer: [...type("0"), wideBackspace],
    phone: [...type("+0"), backspace],
  };
  return [type("123"), type("456"), type("789"), lastRows[mode], [clearKey(labels), ok]];
}

export function alphaRows(
  shifted: boolean,
  symbols: boolean,
  mode: Exclude<TouchKeyboardMode, NumericMode>,
  layout: string | undefined,
  labels: KeyLabels,
): Key[][] {
  const letters = keyboardLetterRows(layout);
  switch (mode) {
    case "email":
      return [
        type("1234567890"),
        typeLower(letters.top),
        typeLower(letters.middle),
        [...type("@"), ...typeLower(letters.bottom), backspace],
        [...type("-_."), { label: ".com", value: ".com", size: "lg" }, ok],
      ];
    case "code":
      return [
        type("1234567890"),
        type(letters.top),
        type(letters.middle),
        type(letters.bottom),
        [...type("-_/.:#"), wideBackspace],
        [clearKey(labels), spaceKey(labels), ok],
      ];
    // Symbols win over shift: with both set, the symbol page shows.
    default:
      return symbols ? symbolRows(labels) : letterRows(letters, shifted, labels);
  }
}

function letterRows(letters: ReturnType<typeof keyboardLetterRows>, shifted: boolean, labels: KeyLabels): Key[][] {
  // Shift changes what is written, not the caption: the key "A" writes "a" without it and "A" with
  // it.
  const typeLetters = shifted ? type : typeLower;
  const shift: Key = { label: shifted ? labels.shiftActive : labels.shift, action: "shift", size: "lg" };
  return [
    typeLetters(letters.top),
    typeLetters(letters.middle),
    [shift, ...typeLetters(letters.bottom), wideBackspace],
    [{ label: "123", action: "symbols", size: "lg" }, ...type(","), spaceKey(labels), ...type("."), ok],
  ];
}

function symbolRows(labels: KeyLabels): Key[][] {
  return [
    type("1234567890"),
    type("@#$%&*()/\\"),
    [{ label: "ABC", action: "letters", size: "lg" }, ...type("-_'\":"), wideBackspace],
    [...type(",."), spaceKey(labels), ok],
  ];
}
