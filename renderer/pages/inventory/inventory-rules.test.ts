/*
 * Checks the pure rules of the stock pages without rendering anything: the preview of a change,
 * the turning of a target key into ids, the fill of the stock bar and the reference shown for a
 * movement.
 */
import { expect, test } from "vitest";
import type { Translate } from "../../../shared/translations/index.ts";
import { emptyFilters, movementPayload, movementReference } from "./movements.ts";
import { type ChangeMode, previewChange } from "./stock-change.ts";
import { fillPercent } from "./stock-targets.ts";

/**
 * Gives back the key itself, so the expected problems are keys and don't break when a translation
 * is reworded.
 */
const t: Translate = (key, ..._parameters) => key;

// Columns: mode, typed amount, reason, current stock (null when unknown), expected fields. A count
// needs a reason and a real difference: 4 on a stock of 10 with a blank reason is incomplete, and
// so is 10 on 10. A supply may go without a reason.
test.each<[ChangeMode, string, string, number | null, object]>([
  ["SUPPLY", "1 000", "", 10, { amount: 1000, after: 1010, isComplete: true }],
  ["SUPPLY", "5", "", null, { difference: 5, after: null, isComplete: true }],
  ["SUPPLY", "", "Livraison", 10, { problem: null, isComplete: false }],
  ["SUPPLY", "0", "", 10, { problem: "inventory.validation.positiveSupply" }],
  ["SUPPLY", "2,5", "", 10, { problem: "validation.wholeNumber", isComplete: false }],
  ["COUNTED", "0", "Casse", 10, { difference: -10, after: 0, isComplete: true }],
  ["COUNTED", "10", "Casse", 10, { difference: 0, isComplete: false }],
  ["COUNTED", "4", " ", 10, { after: 4, isComplete: false }],
  ["COUNTED", "4", "Casse", null, { difference: null, isComplete: false }],
  ["COUNTED", "", "", 10, { problem: null }],
  ["COUNTED", "", "Casse", 10, { problem: "inventory.validation.countedRequired" }],
  ["COUNTED", "-1", "", 10, { problem: "inventory.validation.countedInteger" }],
  ["DELTA", "0", "", 10, { problem: "inventory.validation.deltaRequired" }],
  ["DELTA", "-11", "Casse", 10, { after: -1, isComplete: false }],
  ["DELTA", "2", "Retrouvé", -5, { after: -3, isComplete: true }],
])("%s of %j with the reason %j on a stock of %s", (mode, amount, reason, stock, preview) => {
  // Compares the listed fields alone, so each row names just what it is about.
  expect(previewChange({ mode, amount, reason, reference: "" }, stock, t)).toMatchObject(preview);
});

// The last key says "variant" but has no variant part, and must give neither id.
test.each([
  ["product:rice", { productId: "rice", variantId: undefined }],
  ["variant:shirt:xl", { productId: "shirt", variantId: "xl" }],
  ["variant:shirt", { productId: undefined, variantId: undefined }],
])("the journal of %s", (targetKey, ids) => {
  expect(movementPayload({ ...emptyFilters, targetKey, query: "", page: 1 }, 25)).toMatchObject(ids);
});

// The bar is full at twice the threshold: 5 of 5 gives 50, and 12 of 5 would be 120 but stops at
// 100. With a threshold of 0, any stock fills it and none leaves it empty.
test.each([
  [5, 5, 50],
  [12, 5, 100],
  [3, 0, 100],
  [0, 0, 0],
])("a stock of %i with a threshold of %i fills %i %%", (stock, threshold, percent) => {
  expect(fillPercent(stock, threshold)).toBe(percent);
});

// INITIAL_STOCK is an internal code and becomes null, as a missing reference does; a real one
// passes unchanged.
test("an opening stock shows no code in the place of a reference", () => {
  const shown = ["INITIAL_STOCK", "TV-MAIN-1", null].map((reference) => movementReference({ reference }));
  expect(shown).toEqual([null, "TV-MAIN-1", null]);
});
