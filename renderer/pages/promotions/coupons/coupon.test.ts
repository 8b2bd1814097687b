/*
 * Checks the wording of coupons in French, the matching of table lines to generated codes, the
 * wrapping of text and the naming of files. These are plain functions, so no page or canvas is
 * needed: the wrapping takes a length check in place of a font measurement. Codes and promotions
 * are cast from partial objects that hold little more than the fields under test.
 */
import { expect, test, vi } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import type { Promotion } from "../records.ts";
import { couponViewData, matchLinesToCodes, type PlainCode } from "./coupon.ts";
import { safeFileName, wrapText } from "./coupon-image.ts";

// Gives "fr" for whichever key is read.
vi.stubGlobal("localStorage", { getItem: () => "fr" });
const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

test("a coupon lists the terms of its code and, where that is known, of its promotion", () => {
  const code = { startsAt: null, expiresAt: "2027-01-31T12:00:00.000Z", maxRedemptions: 1 } as PlainCode;
  const [expires, bestPrice] = [
    expect.stringMatching(/^Expire le /),
    "Meilleure remise par article, plus la meilleure du panier",
  ];
  // toMatchObject ignores further properties of the coupon, but an array must match in length and
  // order, so an extra or misplaced condition fails.
  expect(couponViewData(code, undefined, t, "EUR")).toMatchObject({
    offerLabel: "Code promotionnel",
    conditions: [expires, "Usage unique", bestPrice],
  });

  const offer = { type: "PERCENTAGE", discountType: "PERCENTAGE", discountValue: "12.50" };
  const promotion = { ...offer, scope: "CATEGORY", minCartSubtotal: "0.00", minQuantity: 3 } as Promotion;
  // The start date is matched as 1 and any digit, since the local day of noon UTC depends on the
  // time zone.
  expect(
    couponViewData({ ...code, startsAt: "2027-01-15T12:00:00.000Z", maxRedemptions: 5 }, promotion, t, "EUR"),
  ).toMatchObject({
    offerLabel: "Pourcentage · 12,5\u00a0%",
    conditions: [
      expires,
      "5 utilisations maximum",
      expect.stringMatching(/^Valide à partir du 1\d janv/),
      expect.stringMatching(/^Minimum 0,00\s€ du même article$/),
      "Quantité minimum 3 du même article",
      "Cible : Catégorie",
      bestPrice,
    ],
  });
});

test("a coupon names the start of a promotion that is still to come", () => {
  const code = { startsAt: null, expiresAt: "2099-03-31T12:00:00.000Z", maxRedemptions: 1 } as PlainCode;
  // Keeps just the conditions that name the year 2099, which leaves out the texts without a date.
  // The clock is not faked, so the far-off year is what keeps the promotion in the future.
  const dates = (startsAt: string) => {
    const promotion = { type: "PERCENTAGE", discountValue: "10.00", scope: "CART", startsAt } as Promotion;
    return couponViewData(code, promotion, t, "EUR").conditions.filter((text) => text.includes("2099"));
  };
  expect(dates("2020-01-15T12:00:00.000Z")).toEqual([expect.stringContaining("31 mars")]);
  expect(dates("2099-02-15T12:00:00.000Z")).toEqual([
    expect.stringMatching(/^Expire le 31 mars/),
    expect.stringMatching(/^Valide à partir du 15 févr/),
  ]);
});

test("two codes with the same mask each go to their own line", () => {
  const codes = ["****-AAAA", "****-BBBB", "****-AAAA"].map((codeMasked) => ({ codeMasked }));
  const lines = [...codes, { codeMasked: "****-CCCC" }].map((code, index) => ({ ...code, id: `line${index}` }));
  // The first and third codes share a mask and are handed out in order, 0 to line0 and 2 to line2.
  // The fourth line has no code and is missing from the result.
  expect(Object.fromEntries(matchLinesToCodes(lines, codes))).toEqual({ line0: 0, line1: 1, line2: 2 });
});

test.each([
  ["  ", []],
  ["un  deux trois", ["un deux", "trois"]],
  ["un deux trois quatre", ["un deux", "trois..."]],
  ["anniversaire de", ["anniversaire", "de"]],
])("wraps %j in two lines of eight characters", (text, lines) => {
  // In the third case "trois quatre" is too long and both lines are taken, so "trois" gets the
  // dots. In the fourth, a word of twelve characters stays whole.
  expect(wrapText(text, (line) => line.length <= 8, 2)).toEqual(lines);
});

test("any code gives a safe file name", () => {
  // Accents go, runs of other characters become one hyphen or vanish at the ends, and a code
  // without letters or digits falls back to "coupon".
  expect(["ÉTÉ-AB12", "../A  B/", "***"].map(safeFileName)).toEqual(["ete-ab12", "a-b", "coupon"]);
});
