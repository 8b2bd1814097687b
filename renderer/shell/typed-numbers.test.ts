/*
 * Checks how typed text becomes a number, a decimal or an amount without its currency, against the
 * real translations and number formats. The only thing replaced is the storage from which the
 * language is read, so each table runs in the language held by the variable `language`. The
 * readers return either a value or a fault, and the tables put whichever is expected in their last
 * column.
 */
import { expect, test, vi } from "vitest";
import {
  decimalAsHeld,
  decimalAsShown,
  readAmount,
  readPercent,
  readWholeNumber,
  withoutCurrency,
} from "./typed-numbers.ts";

let language = "fr";
// The getter reads `language` at each call, so assigning the variable is enough to switch. Imports
// are evaluated before this line, so nothing may depend on the stub while the modules load.
vi.stubGlobal("localStorage", { getItem: () => language });

const texts = { invalid: "invalid", missing: "missing", tooLow: "too low", tooHigh: "too high" };
const signed = { min: -5000 };
const positive = { min: 1 };

// Amounts are compared in cents and percentages in basis points. "1.234,5" loses its grouping
// point, then 1234 * 100 + 50 gives 123,450. "12,34,567" has a group of two digits, so no
// separator is removed and the text is refused. Seventeen nines can be read, but their cents
// exceed the largest safe integer, hence "too high".
test.each([
  [readAmount, "12,5", {}, 1250],
  [readAmount, "5.05", {}, 505],
  [readAmount, " 007 ", {}, 700],
  [readAmount, "0.00", {}, 0],
  [readAmount, "2 000", {}, 200_000],
  [readAmount, "1\u202f234\u00a0567,50", {}, 123_456_750],
  [readAmount, "1,234.56", {}, 123_456],
  [readAmount, "1.234,5", {}, 123_450],
  [readAmount, "12,345,678", {}, 1_234_567_800],
  [readAmount, "12,34,567", {}, "invalid"],
  [readAmount, "1,234,56", {}, "invalid"],
  [readAmount, "1234,567", {}, "invalid"],
  [readAmount, "0,500", {}, "invalid"],
  [readAmount, "12.", {}, "invalid"],
  [readAmount, ",5", {}, "invalid"],
  [readAmount, "+5", {}, "invalid"],
  [readAmount, "1e3", {}, "invalid"],
  [readAmount, "0x10", {}, "invalid"],
  [readAmount, "2000 F", {}, "invalid"],
  [readAmount, "10%", {}, "invalid"],
  [readAmount, "-200", {}, "too low"],
  [readAmount, "0", positive, "too low"],
  [readAmount, "0.01", positive, 1],
  [readAmount, "20", { max: 2000 }, 2000],
  [readAmount, "20,01", { max: 2000 }, "too high"],
  [readAmount, "9".repeat(17), {}, "too high"],
  [readAmount, "\u00a0", {}, "missing"],
  [readAmount, " ", { empty: 0 }, 0],
  [readPercent, "12,5 %", {}, 1250],
  [readPercent, "100", {}, 10_000],
  [readPercent, "100,01", {}, "too high"],
  [readPercent, "%", {}, "missing"],
  [readWholeNumber, "1\u202f440", {}, 1440],
  [readWholeNumber, "007", {}, 7],
  [readWholeNumber, "1.234.567", {}, 1_234_567],
  [readWholeNumber, "1,234.56", {}, "invalid"],
  [readWholeNumber, "2,5", {}, "invalid"],
  [readWholeNumber, "1e2", {}, "invalid"],
  [readWholeNumber, "-1", {}, "too low"],
  [readWholeNumber, "- 12", signed, -12],
  [readWholeNumber, "+12", signed, 12],
  [readWholeNumber, "-5001", signed, "too low"],
  [readWholeNumber, "--5", signed, "invalid"],
])("%o reads %j in a field of %j as %j", (read, text, bounds, expected) => {
  const { value, fault } = read(text, { ...texts, ...bounds });
  // `??` and not `||`: a correct 0 has to be compared as a value, and a refusal carries null
  // there.
  expect(fault ?? value).toBe(expected);
});

test.each([
  ["fr", "0.00", "0,00"],
  ["pt", "-12.5", "-12,5"],
  ["en", "12.50", "12.50"],
  ["fr", "7", "7"],
  ["fr", "1.440", "1.440"],
])("in %s a field shows the decimal %j as %j and reads it back", (shownIn, held, shown) => {
  language = shownIn;
  expect([decimalAsShown(held), decimalAsHeld(shown)]).toEqual([shown, held]);
  language = "fr";
});

/**
 * The grouping blank that French formatting prints may be a special one, so `\s` stands in for it.
 */
const decimalComma = /^La virgule sépare les décimales. Pour les milliers, écrivez 18\s500.$/;
const decimalPoint = "The point separates the decimals. For thousands, write 18,500.";

// "18,500" matches as grouped thousands, then 18500 is formatted for comparison. English prints it
// just as typed and accepts it; French prints a blank, so the reader gets an explanation.
test.each([
  ["fr", readAmount, "18,500", decimalComma],
  ["fr", readWholeNumber, "18,500", decimalComma],
  ["fr", readAmount, "18.500", /^Le point/],
  ["en", readAmount, "18,500", 1_850_000],
  ["en", readWholeNumber, "18,500", 18_500],
  ["en", readAmount, "18.500", decimalPoint],
  ["pt", readAmount, "18.500", 1_850_000],
  ["pt", readAmount, "18,500", /^A vírgula/],
  // No percentage has thousands.
  ["fr", readPercent, "12.345", "too high"],
  ["en", readPercent, "12.345", "too high"],
  ["pt", readPercent, "12,345", "too high"],
])("one separator before three digits is read as people write it in %s: %o %j", (code, read, text, expected) => {
  language = code;
  const { value, fault } = read(text, texts);
  if (typeof expected === "number") expect(value).toBe(expected);
  else expect(fault).toMatch(expected);
});

// "200O" ends in a letter that is no sign of the currency, so the text stays whole and isn't cut
// to 200. "18,500 TND" loses its last 0 because French prints dinars with a decimal comma; in
// English that comma groups thousands.
test.each([
  ["fr", "XOF", "2\u00a0000 F\u00a0CFA", "2\u00a0000"],
  ["fr", "XOF", "2000f", "2000"],
  ["fr", "XOF", "200O", "200O"],
  ["fr", "XOF", "12 €", "12 €"],
  ["en", "GHS", "GHS 18,608.00", "18,608.00"],
  ["en", "GHS", "G", "G"],
  ["pt", "EUR", "€ -5", "-5"],
  ["fr", "XOF", "500", "500"],
  ["fr", "TND", "18,500 TND", "18,50"],
  ["en", "TND", "18,500", "18,500"],
])("in %s with %s, %j is the number %j", (code, currency, text, number) => {
  language = code;
  expect(withoutCurrency(text, currency)).toBe(number);
});
