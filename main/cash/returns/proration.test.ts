/*
 * Checks that shares of an amount are rounded to whole cents as expected, both when units come
 * back one at a time and when a total is split by weights.
 */
import { expect, test } from "vitest";
import { allocateCentsByWeight, nextShareCents, prorateCents } from "./proration.ts";

test.each([
  [100, [33, 34, 33]],
  [5, [3, 2]],
  [1, [0, 1, 0, 0]],
])("%i cents come back unit by unit as %j", (amountCents, shares) => {
  // Each share is the difference of two rounded running totals: for 100 over three units these are
  // 33, 67 and 100, hence 33, 34 and 33.
  expect(shares.map((_, previous) => nextShareCents(amountCents, shares.length, previous, 1))).toEqual(shares);
});

test("a share stays exact where amount times quantity leaves the safe integers", () => {
  expect(prorateCents(999_999_999_999, 2_000_000, 1_000_000)).toBe(500_000_000_000);
  expect(prorateCents(100, 3, 4)).toBe(100);
});

test.each([
  [10, [1, 1, 1], [4, 3, 3]],
  [7, [1, 2], [2, 5]],
  [5, [0, 0], [0, 0]],
  [5, [-3, 1], [0, 5]],
  [-5, [1, 1], [0, 0]],
])("%i cents by the weights %j are %j", (totalCents, weights, shares) => {
  expect(allocateCentsByWeight(totalCents, weights)).toEqual(shares);
});
