/*
 * Checks adding, replacing and removing quick amounts, and the refusals that protect the list's
 * limits.
 */
import { expect, test } from "vitest";
import type { Translate } from "../../../../shared/translations/index.ts";
import { withoutQuickAmount, withQuickAmount } from "./quick-amounts.ts";

/**
 * Returns the key itself, so that a refusal can be recognized by a part of its key.
 */
const t: Translate = (key, ..._parameters) => key;
const five = [500, 400, 300, 200, 100];

// "2 000" is read as 200,000 cents and goes to the end, unsorted. An amount that is already listed
// is not repeated, even when it replaces another. A full list still allows a replacement.
test.each<[number[], string, number | null, number[]]>([
  [[5000, 500], "2 000", null, [5000, 500, 200_000]],
  [[500, 2000], "20", null, [500, 2000]],
  [[500, 1000, 2000], "20", 1000, [500, 2000]],
  [five, "9", 300, [500, 400, 900, 200, 100]],
])("%j with %s in the place of %s", (amounts, text, editedCents, expected) => {
  expect(withQuickAmount(amounts, { text, editedCents }, t)).toEqual(expected);
});

test("refuses what is no amount, a sixth amount, and the removal of the last one", () => {
  for (const [text, refusal] of [
    ["0", "quickAmountPositive"],
    ["2.0.0", "invalidMoney"],
    ["1000000,01", "invalidMoney"],
  ] as const) {
    expect(() => withQuickAmount([500], { text, editedCents: null }, t), text).toThrow(refusal);
  }
  expect(() => withQuickAmount(five, { text: "9", editedCents: null }, t)).toThrow("quickAmountMaximum");
  expect(() => withoutQuickAmount([500], 500, t)).toThrow("quickAmountMinimum");
});
