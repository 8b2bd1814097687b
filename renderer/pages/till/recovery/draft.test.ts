/*
 * Checks the way from the ticket on the screen to a saved draft and back. `buildRecoveryDraft`
 * turns a till state into a draft, and `ticketFromRecovery` rebuilds a ticket from that draft and
 * the products as they stand then. The cases start from one shirt and the state that `stateWith`
 * makes of it, then change a single thing, such as the discount text, a permission or the product.
 */
import { expect, test } from "vitest";
import { cartRecoveryDraftInputSchema } from "../../../../shared/sales/cart-recovery-draft.ts";
import type { RuntimeSettings } from "../../../../shared/settings/settings.ts";
import type { ProductDetail } from "../../catalog/records.ts";
import type { RecoveryCandidate } from "../store/records.ts";
import { initialState, type TillState } from "../store/state.ts";
import type { Discount } from "../ticket/discount.ts";
import { flattenProducts } from "../ticket/sellable.ts";
import { buildRecoveryDraft, ticketFromRecovery } from "./draft.ts";

/**
 * S has neither price nor SKU and takes the shirt's; L has its own. M is inactive, so
 * `flattenProducts` leaves it out and L becomes the second line.
 */
const variants = [
  { id: "s", name: "S", active: true, priceCents: null, sku: null },
  { id: "m", name: "M", active: false, priceCents: 600, sku: null },
  { id: "l", name: "L", active: true, priceCents: 300, sku: "SHIRT-L" },
];
const shirt = { id: "shirt", name: "Chemise", sku: "SHIRT", salePriceCents: 1001, variants } as ProductDetail;

/** One small shirt at 10.01, and a large one whose discount has outgrown it since its quantity dropped. */
function stateWith(discount: Discount, mayDiscount = true): TillState {
  // `can` gives the same answer for every permission.
  const state = initialState({ settings: {} as RuntimeSettings, isLocked: false, can: () => mayDiscount });
  // S gets no discount and L gets 500 against a price of 300. L then counts as 0, not as -200, so
  // the ticket comes to 1001.
  const lines = flattenProducts([shirt]).map((sellable, index) => ({
    sellable,
    quantity: 1,
    discountCents: index * 500,
  }));
  return { ...state, ticket: { ...state.ticket, lines, discount } };
}

// Percentages are taken from 1001 and rounded: 12.5 % is 125.125, hence 125. An amount is saved as
// typed, up to the schema's maximum, but takes no more than the ticket is worth: 2000.00 takes
// 1001.
test.each<[Discount["mode"], string, string, number]>([
  ["PERCENT", "15", "15.00", 150],
  ["PERCENT", "12,5", "12.50", 125],
  ["PERCENT", "5%", "5.00", 50],
  ["AMOUNT", "", "0.00", 0],
  ["AMOUNT", "2,35", "2.35", 235],
  ["AMOUNT", "2 000", "2000.00", 1001],
  ["AMOUNT", "9".repeat(12), "10000000000.00", 1001],
])("a global discount typed in %s as %j is saved as %s, and takes %i cents", (mode, text, value, amountCents) => {
  // `parse` throws on a draft that the schema refuses, so a text such as "5%" must have become a
  // plain decimal by here.
  const draft = cartRecoveryDraftInputSchema.parse(buildRecoveryDraft(stateWith({ mode, text })));
  expect(draft.globalDiscount).toEqual({ mode, value, amountCents });
  expect(draft.observedTotalCents).toBe(1001 - amountCents);
});

test("a global discount counts for nothing without the permission", () => {
  expect(buildRecoveryDraft(stateWith({ mode: "AMOUNT", text: "5" }, false)).globalDiscount.amountCents).toBe(0);
});

test("a saved ticket comes back at today's prices and under a new key, unless a variant is gone", () => {
  const state = stateWith({ mode: "AMOUNT", text: "" });
  const recover = (product: ProductDetail) =>
    ticketFromRecovery({ record: { draft: buildRecoveryDraft(state) }, products: [product] } as RecoveryCandidate);

  // S follows the shirt from 1001 to 1200, while L keeps its own 300.
  const ticket = recover({ ...shirt, salePriceCents: 1200 });
  expect(ticket?.lines).toMatchObject([
    { sellable: { name: "Chemise - S", sku: "SHIRT", priceCents: 1200 }, discountCents: 0 },
    { sellable: { name: "Chemise - L", sku: "SHIRT-L", priceCents: 300 }, discountCents: 500 },
  ]);
  expect(ticket?.clientRequestId).not.toBe(state.ticket.clientRequestId);
  // Without S, the whole ticket is refused instead of coming back one line short.
  expect(recover({ ...shirt, variants: shirt.variants.slice(1) })).toBeNull();
});

test("a payment that an earlier version saved before it had an amount is due again", () => {
  const draft = buildRecoveryDraft(stateWith({ mode: "AMOUNT", text: "" }));
  const cash = { method: "CASH", amountCents: 500 } as const;
  const payments = [cash, { method: "CASH", amountCents: 0 } as const];
  const ticket = ticketFromRecovery({
    record: { draft: { ...draft, payments } },
    products: [shirt],
  } as RecoveryCandidate);
  expect(ticket?.payments).toEqual([cash]);
});

test("a saved article that has been given variants since comes back as it was, to be replaced by one of them", () => {
  const state = stateWith({ mode: "AMOUNT", text: "" });
  const lines = flattenProducts([{ ...shirt, variants: [] }]).map((sellable) => ({
    sellable,
    quantity: 1,
    discountCents: 0,
  }));
  const draft = buildRecoveryDraft({ ...state, ticket: { ...state.ticket, lines } });
  // The draft holds a null `variantId`, which matches neither S nor L. The line is found only
  // because the bare product is offered as well.
  const ticket = ticketFromRecovery({ record: { draft }, products: [shirt] } as RecoveryCandidate);
  expect(ticket?.lines).toMatchObject([{ sellable: { name: "Chemise", variant: null, priceCents: 1001 } }]);
});
