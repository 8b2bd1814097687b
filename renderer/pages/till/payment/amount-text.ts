// How the till reads typed amounts, and what a key of its keypad does to a text.
import { clamp } from "../../../../shared/pricing/amounts.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";

const maxMobileMoneyCents = 100_000_000;
export const phoneMaxLength = 80;

/** Null for a text that is no amount above zero. */
export const parsePaymentEntryAmount = (text: string): number | null => readAmount(text, { min: 1 }).value;

export const parseMobileMoneyAmount = (text: string): number | null =>
  readAmount(text, { min: 1, max: maxMobileMoneyCents }).value;

/** An amount as the keypad would type it, such as "12,50". */
export const entryTextOf = (cents: number): string =>
  `${Math.floor(cents / 100)},${String(cents % 100).padStart(2, "0")}`;

export interface EditedText {
  text: string;
  caret: number;
}

type KeyEditor = (text: string, key: string, selectionStart?: number, selectionEnd?: number) => EditedText;

/** Builds the editing of a field that takes only the texts which `accepts` lets through. */
function keyEditor(accepts: (text: string) => boolean): KeyEditor {
  return (text, key, selectionStart = text.length, selectionEnd = selectionStart) => {
    const start = clamp(selectionStart, 0, text.length);
    const end = clamp(selectionEnd, start, text.length);
    if (key === "clear") return { text: "", caret: 0 };
    if (key === "backspace") {
      const caret = start === end ? Math.max(0, start - 1) : start;
      return { text: text.slice(0, caret) + text.slice(end), caret };
    }
    const candidate = text.slice(0, start) + key + text.slice(end);
    return accepts(candidate) ? { text: candidate, caret: start + 1 } : { text, caret: start };
  };
}

const editDigits = keyEditor((text) => /^[\d\s]*(?:[.,]\d{0,2})?$/.test(text));

export const editAmount: KeyEditor = (text, key, ...selection) => {
  const edited = editDigits(text, key, ...selection);
  return key === "," && edited.text === "," ? { text: "0,", caret: 2 } : edited;
};

export const editMobileMoneyPhone = keyEditor((text) => text.length <= phoneMaxLength && /^\+?[\d\s().-]*$/.test(text));
