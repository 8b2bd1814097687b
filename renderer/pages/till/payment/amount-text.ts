// How the till reads typed amounts, and what a key of its keypad does to a text.
import { clamp } from "../../../../shared/pricing/amounts.ts";
import { formatNumber, money } from "../../../shell/format.ts";
import { withoutCurrency } from "../../../shell/typed-numbers.ts";
import type { TillState } from "../store/state.ts";

export const phoneMaxLength = 80;

/** An amount as the page prints it, without its currency: "2 500" in F CFA, "12,50" in euros. */
export const entryTextOf = (cents: number, currency: string): string =>
  withoutCurrency(money(cents, currency), currency);

/** What "exact" stands for: what was due at its press, or null until the price of that ticket is known. */
interface ExactAmount {
  /** With the codes that were still being looked up. */
  atPress: Promise<TillState>;
  cents: number | null;
}

export type EnteredAmount = string | ExactAmount;

export const isDueAwaited = (amount: EnteredAmount): amount is ExactAmount =>
  typeof amount !== "string" && amount.cents === null;

export const shownAmount = (amount: EnteredAmount, dueCents: number, currency: string): string =>
  typeof amount === "string" ? amount : entryTextOf(amount.cents ?? dueCents, currency);

export const decimalSeparator = (): string => formatNumber(1.5).replaceAll(/\d/g, "");

export interface EditedText {
  text: string;
  caret: number;
}

/** What a key of the keypad does to the text of its field. The field then says what is wrong with it, if anything is. */
export function editText(text: string, key: string, selectionStart = text.length, selectionEnd = selectionStart) {
  const start = clamp(selectionStart, 0, text.length);
  const end = clamp(selectionEnd, start, text.length);
  const replace = (from: number, typed: string): EditedText => ({
    text: text.slice(0, from) + typed + text.slice(end),
    caret: from + typed.length,
  });
  if (key === "clear") return { text: "", caret: 0 };
  if (key === "backspace") return replace(start === end ? Math.max(0, start - 1) : start, "");
  // ",5" is no number.
  return replace(start, start === 0 && /[.,]/.test(key) ? `0${key}` : key);
}
