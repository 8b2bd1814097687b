/*
 * Checks how typed text finds articles, and what an order form reports as its problem and sends as
 * its payload. One small catalogue is flattened into choices that the tests share, and one valid
 * order is varied case by case. The language is French, which is why the expected amounts have a
 * decimal comma.
 */
import { expect, test, vi } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import type { ProductDetail } from "../../catalog/records.ts";
import { emptyOrder, type OrderForm, orderPayload, orderProblem } from "./order-form.ts";
import { choicesMeant, flattenProductChoices, rankProductChoices } from "./product-choices.ts";

// The translator below is given its language directly; this serves code that reads it from
// storage. Imports run before this line, so it only reaches reads made later.
vi.stubGlobal("localStorage", { getItem: () => "fr" });
const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

function product(name: string, sku: string, variants: object[] = []) {
  const shared = { barcode: null, active: true, salePriceCents: 900, hasVariants: variants.length > 0 };
  return { id: name, name, sku, ...shared, variants } as ProductDetail;
}

/**
 * For the search "riz" each article stands for one rank: Tongs by its exact code, RIZ by its name,
 * Sac by the beginning of its code, Riz brisé by the beginning of its name, and Galette by a later
 * word. Huile and the inactive size 42 must not turn up.
 */
const choices = flattenProductChoices([
  product("Galette de riz", "GAL"),
  product("RIZ", "R1"),
  product("Riz brisé", "BRI"),
  product("Sac", "RIZ-SAC"),
  product("Tongs", "riz", [
    { id: "40", name: "40", active: true, sku: null, priceCents: 0 },
    { id: "42", name: "42", active: false },
  ]),
  product("Huile", "HUI"),
]);

// Size 40 has no code and takes "riz" from its product, but its price of 0 counts as a price and
// isn't replaced by 900.
test("an exact code comes first, then the exact name and beginnings, and a variant inherits only what it lacks", () => {
  const ranked = rankProductChoices(choices, " RIZ ");
  expect(ranked.map(({ name }) => name)).toEqual(["Tongs - 40", "RIZ", "Sac", "Riz brisé", "Galette de riz"]);
  expect(rankProductChoices(choices, "BRISE riz").map(({ name }) => name)).toEqual(["Riz brisé"]);
  expect(ranked[0]).toMatchObject({ variantId: "40", sku: "riz", salePriceCents: 0 });
});

// Here "20" means the article with that code, not the "Lot de 20" whose name and code merely
// contain it. "40" is only a variant's name, so Enter chooses nothing.
test.each([
  ["sav", "Savon"],
  ["40", undefined],
  ["20", "Savon"],
])("Enter behind %j chooses %s", (text, name) => {
  const numbered = flattenProductChoices([product("Lot de 20", "6120"), product("Savon", "20")]);
  expect(choicesMeant(rankProductChoices([...choices, ...numbered], text), text)[0]?.name).toBe(name);
});

const lineOf = (quantity: string, unitCost: string) =>
  choices.slice(0, 1).map((choice) => ({ choice, quantity, unitCost }));
const order: OrderForm = { ...emptyOrder, supplierId: "port", lines: lineOf("007", "0") };

// Each case changes one part of the valid order. The last one also lacks a reason for its fees,
// which shows that unreadable amounts are reported first.
test.each<[Partial<OrderForm>, string | null]>([
  [{ globalTaxes: "12,5" }, null],
  [{ supplierId: "" }, "purchases.summary.missingDescription"],
  [{ lines: lineOf("2.5", "1") }, "purchases.summary.missingDescription"],
  [{ lines: lineOf("2", "") }, "purchases.summary.missingDescription"],
  [{ relatedFees: "3" }, "purchases.validation.feesReasonRequired"],
  [{ relatedFees: "3 F" }, "purchases.summary.extrasInvalid"],
])("what %j leaves to do", (typed, problem) => {
  expect(orderProblem({ ...order, ...typed })).toBe(problem);
});

test("taxes and fees go into the note as their fields show them", () => {
  const extras = { note: " Lundi ", globalTaxes: "12.5", relatedFees: "3", relatedFeesReason: "Transport" };
  expect(orderPayload(order, t)).toMatchObject({ note: null, items: [{ variantId: null, quantityOrdered: 7 }] });
  expect(orderPayload({ ...order, ...extras }, t).note).toMatch(
    /^Lundi\nInfos facture .*Taxes globales.:.12,5 \| Frais connexes.:.3 \(Transport\)$/,
  );
});
