/*
 * Pins down, as tables, how typed text turns into cents or a whole number and which fault a
 * refused text gets. Each row goes through one of the two parsers.
 */
import { expect, test } from "vitest";
import { parseMoneyCents, parseNonNegativeInteger } from "./amounts.ts";

test.each([
  ["12,5", 1250],
  ["5.05", 505],
  ["1 234 , 5", 123450],
  ["1\u202f234,50\u00a0", 123450],
  ["007", 700],
  ["21474836.47", 2147483647],
  ["21474836.48", "invalidMoney"],
  ["12.", "invalidMoney"],
  [".5", "invalidMoney"],
  ["+5", "invalidMoney"],
  ["1e3", "invalidMoney"],
  ["12,345", "invalidMoney"],
  ["1,234.56", "invalidMoney"],
  ["-0", "nonNegative"],
  ["- abc", "nonNegative"],
  [" ", "required"],
])("an amount typed as %j is %j", (text, expected) => {
  const { value, fault } = parseMoneyCents(text);
  // A successful parse has a null fault, so `??` passes on to the value; one expected column can
  // therefore hold both numbers and fault names.
  expect(fault ?? value).toBe(expected);
});

test.each([
  [" 42 ", 42],
  ["007", 7],
  ["4 2", "nonNegativeInteger"],
  ["2,5", "nonNegativeInteger"],
  ["-1", "nonNegativeInteger"],
  ["1e3", "nonNegativeInteger"],
  ["", "required"],
])("a whole number typed as %j is %j", (text, expected) => {
  const { value, fault } = parseNonNegativeInteger(text);
  expect(fault ?? value).toBe(expected);
});
