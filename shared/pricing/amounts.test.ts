/*
 * Pins the cent arithmetic that pricing rests on: rounding a share of an amount, splitting a total
 * over lines with and without a limit per line, and printing cents as decimals.
 */
import { expect, test } from "vitest";
import { allocateCents, allocateDiscount, applyBps, decimalFromCents, sumCents } from "./amounts.ts";

test.each([
  ["12.5 % of 3 × 3.33", 999, 1250, 125],
  ["half a cent goes up", 5, 1000, 1],
  ["an amount whose product with the rate is no safe integer", 9_000_000_000_000_001, 5000, 4_500_000_000_000_001],
])("a share of an amount: %s", (_, amountCents, rateBps, expected) => {
  expect(applyBps(amountCents, rateBps)).toBe(expected);
});

// Rounding a quarter of 2 cents up to 1 three times leaves -1 for the last line, which
// `allocateCents` accepts. 15 / 22 × 11 falls just below 7.5 in floating point and gives 7.
test.each([
  [1, [100, 100], [1, 0]],
  [10, [1, 2, 3], [2, 3, 5]],
  [11, [15, 7], [7, 4]],
  [2, [500, 500, 500, 500], [1, 1, 1, -1]],
  [0, [100], [0]],
  [-5, [100, 200], [0, 0]],
  [5, [0, 0], [0, 0]],
])("%i cents over %j", (totalCents, bases, expected) => {
  expect(allocateCents(totalCents, bases)).toEqual(expected);
});

test("a discount never takes more than a line has, nor gives it anything", () => {
  expect(allocateDiscount(2, [500, 500, 500, 500])).toEqual([1, 1, 0, 0]);
  expect(allocateDiscount(3, [1, 1, 1, 1, 0])).toEqual([1, 1, 1, 0, 0]);
  // Lines of one cent or nothing force the correction to walk back past lines that can neither
  // give nor take.
  for (const bases of [[1, 1, 1, 1, 1, 1, 1], [500, 0, 3, 1, 1], [7], [0, 0, 9]]) {
    for (let total = 0; total <= sumCents(bases); total++) {
      const shares = allocateDiscount(total, bases);
      expect(sumCents(shares)).toBe(total);
      for (const [line, share] of shares.entries()) {
        expect(share).toBeGreaterThanOrEqual(0);
        expect(share).toBeLessThanOrEqual(bases[line] ?? 0);
      }
    }
  }
});

test("decimal fields are filled with a point and two decimals", () => {
  expect([1234, -5, 0].map(decimalFromCents)).toEqual(["12.34", "-0.05", "0.00"]);
});
