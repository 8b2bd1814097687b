import { expect, test } from "vitest";
import { editAmount, editMobileMoneyPhone, parseMobileMoneyAmount, parsePaymentEntryAmount } from "./amount-text.ts";

test("a payment is above zero, and one of mobile money at most a million", () => {
  expect(["0,01", "0,00", "1 000 000,01"].map(parsePaymentEntryAmount)).toEqual([1, null, 100_000_001]);
  expect(["0,00", "1 000 000", "1000000,01"].map(parseMobileMoneyAmount)).toEqual([null, 100_000_000, null]);
});

/** "|" is the caret; two of them enclose a selection. */
test.each([
  [editAmount, "12,3|", "4", "12,34|"],
  [editAmount, "12,34|", "5", "12,34|"],
  [editAmount, "1 00|", "0", "1 000|"],
  [editAmount, "|", ",", "0,|"],
  [editAmount, "1.5|", ",", "1.5|"],
  [editAmount, "|1|2", "5", "5|2"],
  [editAmount, "|12", "backspace", "|12"],
  [editAmount, "12|3", "backspace", "1|3"],
  [editAmount, "1|23|4", "backspace", "1|4"],
  [editAmount, "1|2", "clear", "|"],
  [editMobileMoneyPhone, "|97 00", "+", "+|97 00"],
  [editMobileMoneyPhone, "97|", "+", "97|"],
  [editMobileMoneyPhone, "(97) 00-|", "1", "(97) 00-1|"],
  [editMobileMoneyPhone, `${"9".repeat(80)}|`, "1", `${"9".repeat(80)}|`],
])("a key of the keypad, case %#", (edit, before, key, after) => {
  const [start, last] = [before.indexOf("|"), before.lastIndexOf("|")];
  const { text, caret } = edit(before.replaceAll("|", ""), key, start, Math.max(start, last - 1));
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(after);
});
