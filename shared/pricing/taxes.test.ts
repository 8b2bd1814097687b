/*
 * Checks tax calculation for single amounts and whole carts, mainly where cents have to be rounded
 * or shared out, along with the reading of stored modes and codes and the fixed price of services.
 * Expected values are written out in cents, and tax lines are expected in the order of their
 * codes.
 */
import { expect, test } from "vitest";
import { assertServicePrice } from "./service-price.ts";
import {
  calculateCartTaxes,
  calculateTaxes,
  normalizeConfiguredTaxMode,
  rateCodeValue,
  type TaxMode,
} from "./taxes.ts";

/**
 * The name defaults to the code, so sorting by name doesn't separate rates of equal code.
 */
const rate = (code: string, rateBps: number, name = code) => ({ code, name, rateBps });

// The last three columns are the subtotal, the tax and its lines. For 1000 with 18 % included, the
// subtotal is 847 and the tax 153; the rates get 84 and 67 whole cents, and the two left over make
// 85 and 68. With equal remainders, as in 51 and 50, the first code gets the extra cent.
test.each<[TaxMode, number, [string, number][], number, number, number[]]>([
  ["INCLUDED", 118, [["A", 1800]], 100, 18, [18]],
  ["INCLUDED", 999, [["A", 1800]], 847, 152, [152]],
  [
    "INCLUDED",
    1000,
    [
      ["B", 800],
      ["A", 1000],
    ],
    847,
    153,
    [85, 68],
  ],
  [
    "INCLUDED",
    1112,
    [
      ["A", 500],
      ["B", 500],
    ],
    1011,
    101,
    [51, 50],
  ],
  ["INCLUDED", 3, [["A", 10000]], 2, 1, [2]],
  [
    "ADDED",
    1000,
    [
      ["A", 1800],
      ["B", 500],
    ],
    1000,
    230,
    [180, 50],
  ],
  ["ADDED", 5, [["A", 1000]], 5, 1, [1]],
  ["ADDED", 15, [["A", 1000]], 15, 2, [2]],
  [
    "ADDED",
    1000,
    [
      ["A", 0],
      ["B", -5],
    ],
    1000,
    0,
    [],
  ],
  ["ADDED", -10, [["A", 1000]], 0, 0, []],
  ["DISABLED", 1000, [["A", 1000]], 1000, 0, []],
])("%s taxes of %i at %j", (mode, amountCents, rates, subtotal, tax, taxes) => {
  const result = calculateTaxes({ amountCents, mode, rates: rates.map(([code, bps]) => rate(code, bps)) });
  expect(result).toMatchObject({
    subtotalBeforeTaxCents: subtotal,
    taxTotalCents: tax,
    totalCents: mode === "INCLUDED" ? amountCents : subtotal + tax,
  });
  expect(result.taxLines.map((line) => line.taxAmountCents)).toEqual(taxes);
});

test("a cart adds up its lines, each rounded by itself, and merges taxes of one code and rate", () => {
  const vat = [rate("TVA", 1800)];
  const twice = calculateCartTaxes({
    mode: "INCLUDED",
    lines: [
      { lineKey: "a", amountCents: 999, rates: vat },
      { lineKey: "b", amountCents: 999, rates: vat },
    ],
  });
  // Taxing 1998 as one amount would give 1693 and 305, so these totals show that rounding happens
  // per line.
  expect(twice).toMatchObject({ subtotalBeforeTaxCents: 1694, taxTotalCents: 304, totalCents: 1998 });
  expect(twice.taxLines).toMatchObject([{ baseAmountCents: 1694, taxAmountCents: 304 }]);
  expect(twice.lines[0]?.taxLines).toMatchObject([{ baseAmountCents: 847, taxAmountCents: 152 }]);

  const lines = [
    { lineKey: "a", amountCents: 1000, rates: [rate("TVA1", 500), rate("tva_0", 100)] },
    { lineKey: "b", amountCents: 1000, rates: [rate("TVA1", 600), rate("TVA_1", 100)] },
  ];
  // The order is that of localeCompare, which puts the underscore before digits and doesn't sort
  // capitals first. One code at two rates stays two lines, in order of appearance.
  const { taxLines } = calculateCartTaxes({ mode: "ADDED", lines });
  expect(taxLines.map((line) => [line.taxCode, line.rateBps])).toEqual([
    ["tva_0", 100],
    ["TVA_1", 100],
    ["TVA1", 500],
    ["TVA1", 600],
  ]);
});

test("stored modes and codes of older shops", () => {
  // Matching is case-sensitive, so "added" counts as unknown and turns taxes off.
  expect(["ADDED", "ADVANCED", "added", "", null].map(normalizeConfiguredTaxMode)).toEqual([
    "ADDED",
    "INCLUDED",
    "DISABLED",
    "DISABLED",
    "DISABLED",
  ]);
  expect(rateCodeValue(null, "0192-abcdef")).toBe("UNSET-ABCDEF");
});

test("a service keeps its price, a product doesn't", () => {
  const service = { kind: "SERVICE", salePriceCents: 1000 };
  expect(() => assertServicePrice(service, 1001)).toThrow(expect.objectContaining({ code: "SERVICE_PRICE_FIXED" }));
  // Zero is a requested price like any other; only null and undefined fall back to the product's
  // own.
  expect(() => assertServicePrice(service, 0)).toThrow("Le tarif de ce service est fixé");
  for (const requested of [1000, null, undefined]) assertServicePrice(service, requested);
  assertServicePrice({ ...service, kind: "PRODUCT" }, 1);
});
