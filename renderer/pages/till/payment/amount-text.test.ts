import { expect, test } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import {
  editAmount,
  editMobileMoneyPhone,
  parseMobileMoneyAmount,
  parsePaymentEntryAmount,
  parseRequiredMoney,
} from "./amount-text.ts";

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

test("reads a payment as cents above zero, and nothing else", () => {
  expect(["12,5", "12.50", " 7 ", "9999999,99"].map(parsePaymentEntryAmount)).toEqual([1250, 1250, 700, 999_999_999]);
  const refused = ["", "0", "0,00", "-5", "+5", "1 000", "1,234", "1.000,50", ",5", "5,", "9".repeat(17)];
  expect(refused.filter((text) => parsePaymentEntryAmount(text) !== null)).toEqual([]);
  expect(["1000000", "1000000,01"].map(parseMobileMoneyAmount)).toEqual([100_000_000, null]);
});

test("reads a float with blanks, and zero", () => {
  const read = (text: string) => parseRequiredMoney(text, { name: "fund", label: "Fond" }, t);
  expect([read("9 ,5"), read("0.00")]).toEqual([950, 0]);
  expect(() => read(" ")).toThrow("Fond est obligatoire.");
  expect(() => read("12.345")).toThrow("Fond doit être un montant valide");
});

/** "|" is the caret; two of them enclose a selection. */
test.each([
  [editAmount, "12,3|", "4", "12,34|"],
  [editAmount, "12,34|", "5", "12,34|"],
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
