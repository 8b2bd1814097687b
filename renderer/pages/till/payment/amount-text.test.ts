/*
 * Checks the keypad's edits at a caret or over a selection, and how amounts and the decimal
 * separator are written by language and currency.
 */
import { expect, test, vi } from "vitest";
import { decimalSeparator, editText, entryTextOf } from "./amount-text.ts";

/** "|" is the caret; two of them enclose a selection. */
test.each([
  ["12,3|", "4", "12,34|"],
  ["2,00|", "0", "2,000|"],
  ["|", ",", "0,|"],
  ["1.5|", ",", "1.5,|"],
  ["|1|2", "5", "5|2"],
  ["|12", "backspace", "|12"],
  ["12|3", "backspace", "1|3"],
  ["1|23|4", "backspace", "1|4"],
  ["1|2", "clear", "|"],
  ["|97 00", "+", "+|97 00"],
])("a keypad turns %s by %s into %s", (before, key, after) => {
  // The second bar counts the first one in its index, hence the minus one: "1|23|4" selects from 1
  // to 3. With a single bar, the maximum keeps both ends equal.
  const [start, last] = [before.indexOf("|"), before.lastIndexOf("|")];
  const { text, caret } = editText(before.replaceAll("|", ""), key, start, Math.max(start, last - 1));
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(after);
});

test.each([
  ["fr", "XOF", "2\u00a0500", ","],
  ["fr", "EUR", "2\u00a0500,00", ","],
  ["en", "XOF", "2,500", "."],
  ["pt", "EUR", "2500,00", ","],
  ["fr", "TND", "2\u00a0500,00", ","],
])("in %s, the till writes 2500 %s as %s", (language, currency, text, separator) => {
  vi.stubGlobal("localStorage", { getItem: () => language });
  // Amounts are in hundredths for XOF too, although its text shows no decimals.
  expect([entryTextOf(250_000, currency), decimalSeparator()]).toEqual([text, separator]);
});
