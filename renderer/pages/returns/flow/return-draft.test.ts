/*
 * Checks the pure functions behind the return draft: quantities and choices of lines, the lookup
 * of a scanned code, and how refunds follow the proposals of the service until the cashier decides
 * otherwise. Previews are imitated by calling withProposedRefunds by hand. Several checks use
 * toBe, because getting the very same draft back is what keeps a new preview from being requested.
 */
import { expect, test } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import type { SaleForReturn } from "../records.ts";
import {
  creationRequest,
  newDraft,
  type ReturnDraft,
  refundFault,
  type SaleLine,
  scannedLine,
  withExactAmount,
  withItem,
  withMore,
  withNewRefund,
  withoutRefund,
  withProposedRefunds,
  withRefund,
} from "./return-draft.ts";

/**
 * Real French texts, since the faults of a refund are compared as whole sentences.
 */
const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);
/**
 * The cast allows a line with just the fields that these functions need.
 */
const rice = { saleItemId: "rice", kind: "PRODUCT", sku: "Riz-5", barcode: null, quantityReturnable: 2 } as SaleLine;
const delivery = { ...rice, saleItemId: "delivery", kind: "SERVICE", sku: null } as SaleLine;
/**
 * Shares its code with rice, as variants may.
 */
const otherRice = { ...rice, saleItemId: "other-rice" };
const [coarseSalt, salt] = [
  { ...rice, saleItemId: "coarse-salt", sku: "SEL" },
  { ...rice, saleItemId: "salt", sku: "sel" },
];
/**
 * The order counts: rice stands before otherRice, so it is filled first.
 */
const sale = { items: [delivery, rice, otherRice, coarseSalt, salt] } as SaleForReturn;

test("a line stays within what can be returned, and forgets its choices when it is taken off", () => {
  // The 9 is clamped to the 2 that can be returned.
  const chosen = withItem(newDraft(), rice, { quantity: 9, restock: false, reason: "Sac percé" });
  expect(chosen.items).toEqual({ rice: { quantity: 2, restock: false, reason: "Sac percé" } });
  expect(withMore(withMore(chosen, rice, -2), rice, 1).items).toEqual({
    rice: { quantity: 1, restock: true, reason: "" },
  });
  // The first digit of a code that is scanned into the quantity, or a quantity that is typed anew.
  const typedOver = withItem(chosen, rice, { quantity: 0 });
  // At 0 the line keeps its entry, but the request leaves it out. Typing 2 again therefore brings
  // back the old choices, unlike the steps down and up above.
  expect(creationRequest("sale", typedOver).items).toEqual([]);
  expect(withItem(typedOver, rice, { quantity: 2 }).items).toEqual(chosen.items);
  expect(withMore(newDraft(), delivery, 1).items.delivery?.restock).toBe(false);
});

// A null quantity counts as full, so the scan moves on to otherRice. "sel" matches one of two
// codes exactly, while "Sel" matches both only without regard to case and stays ambiguous.
test.each([
  [" riz-5 ", 1, rice],
  ["RIZ-5", 2, otherRice],
  ["RIZ-5", null, otherRice],
  ["RIZ", 0, "returns.messages.productNotOnInvoice"],
  ["sel", 0, salt],
  ["Sel", 0, "errors.PRODUCT_SCAN_AMBIGUOUS"],
])("scanning %j with %i chosen of the first line", (code, quantity, outcome) => {
  expect(scannedLine(withItem(newDraft(), rice, { quantity }), sale, code)).toBe(outcome);
});

test.each([
  [2, "returns.messages.maxQuantity"],
  [null, "returns.messages.unclearQuantity"],
])("scanning a code with %i chosen of its last line, and all of the others", (quantity, outcome) => {
  // With rice full at 2, the outcome hangs on otherRice alone: 2 is the maximum, null is unclear.
  const draft = withItem(newDraft(), rice, { quantity: 2 });
  expect(scannedLine(withItem(draft, otherRice, { quantity }), sale, "RIZ-5")).toBe(outcome);
});

const inCash = (amountCents: number) => [{ method: "CASH" as const, amountCents }];
const onCredit = (amountCents: number) => [{ method: "CUSTOMER_CREDIT" as const, amountCents }];

// A reference leaves the amount to the proposal. A chosen method or a typed amount ends that.
test.each([
  [{ reference: "MM-1" }, "20.00"],
  [{ method: "CARD" }, "12.50"],
  [{ amount: "3" }, "3"],
] as const)("after %j, a proposal of 20 leaves the refund at %s", (change, amount) => {
  const draft = withProposedRefunds(newDraft(), inCash(1250));
  expect(withProposedRefunds(draft, inCash(1250))).toBe(draft);
  const changed = withRefund(draft, draft.refunds[0]?.id ?? "", change);
  expect(withProposedRefunds(changed, inCash(2000)).refunds[0]?.amount).toBe(amount);
});

test("a code that is scanned into the amount of a refund and taken out again changes nothing", () => {
  // The unchanged proposal returns early, before the amounts are compared, so "6180" does not yet
  // count as a decision. Once "12.50" is back, the proposal of 20 is taken.
  const draft = withProposedRefunds(newDraft(), inCash(1250));
  const type = (now: ReturnDraft, amount: string) =>
    withProposedRefunds(withRefund(now, draft.refunds[0]?.id ?? "", { amount }), inCash(1250));
  expect(withProposedRefunds(type(type(draft, "6180"), "12.50"), inCash(2000)).refunds[0]?.amount).toBe("20.00");
});

test.each(["MOBILE_MONEY", "CASH"] as const)("%s that is chosen before the articles stays", (method) => {
  const draft = newDraft();
  // Choosing CASH, which the row already has, counts as a decision too.
  const chosen = withRefund(draft, draft.refunds[0]?.id ?? "", { method });
  expect(withProposedRefunds(withProposedRefunds(chosen, []), onCredit(1250))).toBe(chosen);
});

test("a refund that was set to cash only stays so when it becomes what is proposed", () => {
  const both = [...inCash(1000), { method: "CARD" as const, amountCents: 500 }];
  const draft = withProposedRefunds(newDraft(), both);
  // The card row came from the proposal, so deleting it sets the proposal to null. A later match
  // with inCash(1000) does not revive it.
  const inCashOnly = withExactAmount(withoutRefund(draft, draft.refunds[1]?.id ?? ""), 1000);
  expect(withProposedRefunds(withProposedRefunds(inCashOnly, inCash(1000)), both)).toBe(inCashOnly);
});

test("a means of payment that was added by mistake and deleted again changes nothing", () => {
  const added = withNewRefund(newDraft());
  const id = added.refunds[1]?.id ?? "";
  // Deleted before the proposal arrives, and after it.
  const deletions = [
    withProposedRefunds(withoutRefund(withRefund(added, id, { method: "CARD" }), id), onCredit(1250)),
    withoutRefund(withProposedRefunds(added, onCredit(1250)), id),
  ];
  for (const { refunds } of deletions) expect(refunds).toMatchObject([{ method: "CUSTOMER_CREDIT", amount: "12.50" }]);
});

test("the refunds follow a proposal of several kinds, and the exact amount completes them", () => {
  const draft = withProposedRefunds(newDraft(), [...onCredit(8500), ...inCash(500)]);
  expect(draft.refunds).toMatchObject([
    { method: "CUSTOMER_CREDIT", amount: "85.00" },
    { method: "CASH", amount: "5.00" },
  ]);
  expect(withProposedRefunds(draft, []).refunds).toMatchObject([{ amount: "0.00" }]);
  const changed = withRefund(draft, draft.refunds[1]?.id ?? "", { amount: "20" });
  // 9000 less the 2000 of the second row leaves 7000 for the first.
  expect(withExactAmount(changed, 9000).refunds).toMatchObject([{ amount: "70.00" }, { amount: "20" }]);
});

test.each([
  ["12.50", undefined],
  ["", undefined],
  ["-200", "Montant ne peut pas être négatif."],
  ["2.0.0", "Montant doit être un montant valide."],
])("a refund typed as %j has the fault %j", (amount, fault) => {
  const [refund] = newDraft().refunds;
  expect(refund && refundFault({ ...refund, amount }, t)).toBe(fault);
});

test("refunds of nothing are left out of the creation", () => {
  // The added row is still at 0.00 and drops out.
  const { refunds } = creationRequest("sale", withNewRefund(withProposedRefunds(newDraft(), inCash(1250))));
  expect(refunds).toEqual([{ method: "CASH", amountCents: 1250, reference: null, note: null }]);
});
