// How the till reads typed amounts, and what a key of its keypad does to a text.
import { clamp } from "../../../../shared/pricing/amounts.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import { readCents } from "../../../shell/format.ts";

const maxMobileMoneyCents = 100_000_000;
export const phoneMaxLength = 80;

/** The cents of an amount above zero with at most two decimals; null for any other text. */
export function parsePaymentEntryAmount(text: string): number | null {
  const cents = readCents(text.trim());
  return cents === 0 ? null : cents;
}

export function parseMobileMoneyAmount(text: string): number | null {
  const cents = parsePaymentEntryAmount(text);
  return cents !== null && cents <= maxMobileMoneyCents ? cents : null;
}

/** An amount that may be zero and may hold blanks, as a counted float does. */
export function parseRequiredMoney(text: string, field: { name: string; label: string }, t: Translate): number {
  const { name, label } = field;
  const compact = text.replaceAll(/\s/g, "");
  if (compact === "") throw new FieldError(name, t("sales.posUi.validation.required", { label }));
  const cents = readCents(compact);
  if (cents === null) throw new FieldError(name, t("sales.posUi.validation.invalidAmount", { label }));
  return cents;
}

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

const editDigits = keyEditor((text) => /^\d*(?:[.,]\d{0,2})?$/.test(text));

export const editAmount: KeyEditor = (text, key, ...selection) => {
  const edited = editDigits(text, key, ...selection);
  return key === "," && edited.text === "," ? { text: "0,", caret: 2 } : edited;
};

export const editMobileMoneyPhone = keyEditor((text) => text.length <= phoneMaxLength && /^\+?[\d\s().-]*$/.test(text));
