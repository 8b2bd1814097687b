import { expect, test } from "vitest";
import { readAmount, readPercent, readWholeNumber } from "./typed-numbers.ts";

const texts = { invalid: "invalid", missing: "missing", tooLow: "too low", tooHigh: "too high" };
const signed = { min: -5000 };
const positive = { min: 1 };

test.each([
  [readAmount, "12,5", {}, 1250],
  [readAmount, "5.05", {}, 505],
  [readAmount, " 007 ", {}, 700],
  [readAmount, "0.00", {}, 0],
  [readAmount, "2 000", {}, 200_000],
  [readAmount, "1\u202f234\u00a0567,50", {}, 123_456_750],
  [readAmount, "2.000", {}, "invalid"],
  [readAmount, "2,000", {}, "invalid"],
  [readAmount, "1,234.56", {}, "invalid"],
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
  [readWholeNumber, "2.000", {}, "invalid"],
  [readWholeNumber, "2,5", {}, "invalid"],
  [readWholeNumber, "1e2", {}, "invalid"],
  [readWholeNumber, "-1", {}, "too low"],
  [readWholeNumber, "- 12", signed, -12],
  [readWholeNumber, "+12", signed, 12],
  [readWholeNumber, "-5001", signed, "too low"],
  [readWholeNumber, "--5", signed, "invalid"],
])("%o reads %j in a field of %j as %j", (read, text, bounds, expected) => {
  const { value, fault } = read(text, { ...texts, ...bounds });
  expect(fault ?? value).toBe(expected);
});
