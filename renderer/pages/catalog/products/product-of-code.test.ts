/*
 * Pins how a code is matched to one product across its own codes and those of its variants.
 */
import { expect, test } from "vitest";
import type { ProductDetail } from "../records.ts";
import { exactProductMatch } from "./product-of-code.ts";

test("a code opens the product that has it, itself or in a variant, in other capitals only if no other one could be meant", () => {
  const product = (id: string, sku: string | null, ...barcodes: string[]) =>
    ({
      id,
      sku,
      barcode: null,
      variants: barcodes.map((barcode) => ({ sku: null, barcode })),
    }) as unknown as ProductDetail;
  const products = [product("water", "EAU"), product("shirt", null, "abc", "DEF"), product("tea", "def")];
  // "DEF" and "def" each have an exact owner, but "Def" fits both and finds none. A mere
  // beginning, "d", or a blank finds none either.
  expect([" eau ", "ABC", "DEF", "def", "Def", "d", " "].map((code) => exactProductMatch(products, code)?.id)).toEqual([
    "water",
    "shirt",
    "shirt",
    "tea",
    undefined,
    undefined,
    undefined,
  ]);
});
