/*
 * Checks how the typed form becomes the payload for the service, and which variants a search
 * offers. Most cases take a valid form from `formWith`, change a few fields and run it through
 * `payloadOf`, so the changed fields alone explain the outcome. The translations are real French
 * ones, but the assertions look at field names, values and ids rather than at messages.
 */
import { expect, test } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import type { ProductDetail } from "../../catalog/records.ts";
import type { Promotion } from "../records.ts";
import { type PromotionForm, readPromotionForm, toPromotionForm } from "./promotion-form.ts";
import { promotionProductOptions } from "./targets.ts";

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);
const option = (id: string) => ({ id, name: null });
/**
 * Valid as it stands, with the cart scope and 10 percent of the empty form. The product target is
 * there although the cart needs none, so that a test can see it left out.
 */
const formWith = (changes: Partial<PromotionForm>): PromotionForm => ({
  ...toPromotionForm(null),
  name: "Soldes",
  startsAt: "2026-03-01T08:00",
  targetSelection: { PRODUCT: [option("rice")], VARIANT: [], CATEGORY: [] },
  ...changes,
});

const payloadOf = (form: PromotionForm, stored: Promotion | null = null) => readPromotionForm(form, stored, t);

// The first row has two faults and expects the earlier check to win. "incomplete" is the text that
// the dialog puts in for a half-typed date, and an end equal to the start is refused too.
test.each<[Partial<PromotionForm>, string]>([
  [{ name: " ", startsAt: "" }, "name"],
  [{ discountValue: "  " }, "discountValue"],
  [{ startsAt: "" }, "startsAt"],
  [{ endsAt: "incomplete" }, "endsAt"],
  [{ endsAt: "2026-03-01T08:00" }, "endsAt"],
  [{ scope: "VARIANT" }, "targetSelection"],
  [{ discountValue: "101" }, "discountValue"],
  [{ discountType: "FIXED_AMOUNT", discountValue: "2.0.0" }, "discountValue"],
  [{ minCartSubtotal: "5,0,0" }, "minCartSubtotal"],
  [{ minQuantity: "0" }, "minQuantity"],
  [{ priority: "10 001" }, "priority"],
])("with %j the wrong field is %s", (changes, field) => {
  expect(() => payloadOf(formWith(changes))).toThrow(expect.objectContaining({ field }));
});

test("sends the numbers as they were meant", () => {
  // Spaces and the narrow no-break space U+202F group thousands, and the comma is a decimal mark.
  const typed = { discountValue: "2 000", minCartSubtotal: "10 000,5", minQuantity: "1\u202f000" };
  expect(payloadOf(formWith({ discountType: "FIXED_AMOUNT", ...typed }))).toMatchObject({
    discountValue: "2000.00",
    minCartSubtotal: "10000.50",
    minQuantity: 1000,
  });
});

test("sends only the targets of the chosen scope, and tells an empty priority from 0", () => {
  expect(payloadOf(formWith({ priority: "" }))).toMatchObject({
    priority: 100,
    minQuantity: null,
    endsAt: null,
    targets: [],
  });
  // A fallback by truthiness would turn this 0 into 100.
  expect(payloadOf(formWith({ priority: "0", scope: "PRODUCT" }))).toMatchObject({
    priority: 0,
    targets: [{ productId: "rice" }],
  });
});

test("keeps an offer that the form can't make, until the discount is changed", () => {
  const offer = { type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1 };
  // The start also goes through local time and back, so it has to come out as the same instant in
  // any time zone.
  const kept = { ...offer, priority: 0, startsAt: "2026-03-01T08:00:00.000Z" };
  const stored = { ...kept, discountType: "PERCENTAGE", discountValue: "0.00" } as Promotion;
  const payloadWith = (changes: Partial<PromotionForm>) =>
    payloadOf({ ...toPromotionForm(stored), name: "3 pour 2", ...changes }, stored);
  // "0" is read as "0.00", which equals the stored value, so the offer stays. The next two cases
  // change the value or the type, and either is enough to replace it.
  expect(payloadWith({ discountValue: "0" })).toMatchObject(kept);
  expect(payloadWith({ discountValue: "5" }).type).toBe("PERCENTAGE");
  expect(payloadWith({ discountType: "FIXED_AMOUNT" }).type).toBe("FIXED_AMOUNT");
});

test.each([
  ["sandal", ["38", "39"]],
  [" s-39 ", ["39"]],
  ["Sandales - 38", ["38"]],
])("a search for variants by %j offers %j", (query, ids) => {
  const variant = (id: string, active = true) => ({ id, name: id, sku: `S-${id}`, active });
  // Variant 40 matches "sandal" through its product but is inactive, so it must not be offered.
  const sandals = { name: "Sandales", active: true, variants: [variant("38"), variant("39"), variant("40", false)] };
  expect(promotionProductOptions("VARIANT", [sandals as ProductDetail], query).map(({ id }) => id)).toEqual(ids);
});
