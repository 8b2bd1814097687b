import { expect, test } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import type { SaleForReturn } from "../records.ts";
import {
  creationRequest,
  newDraft,
  refundFault,
  type SaleLine,
  scannedLine,
  withFollowedTotal,
  withItem,
  withMore,
  withNewRefund,
  withRefund,
} from "./return-draft.ts";

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);
const rice = { saleItemId: "rice", kind: "PRODUCT", sku: "Riz-5", barcode: null, quantityReturnable: 2 } as SaleLine;
const delivery = { ...rice, saleItemId: "delivery", kind: "SERVICE", sku: null } as SaleLine;
const sale = { items: [delivery, rice] } as SaleForReturn;

test("a line stays within what can be returned, and forgets its choices at 0", () => {
  const chosen = withItem(newDraft(), rice, { quantity: 9, restock: false, reason: "Sac percé" });
  expect(chosen.items).toEqual({ rice: { quantity: 2, restock: false, reason: "Sac percé" } });
  expect(withMore(withMore(chosen, rice, -2), rice, 1).items).toEqual({
    rice: { quantity: 1, restock: true, reason: "" },
  });
  expect(withMore(newDraft(), delivery, 1).items.delivery?.restock).toBe(false);
});

test.each([
  [" riz-5 ", 1, rice],
  ["RIZ-5", 2, "maxQuantity"],
  ["RIZ-5", null, "unclearQuantity"],
  ["RIZ", 0, "productNotOnInvoice"],
])("scanning %j with %i chosen", (code, quantity, outcome) => {
  expect(scannedLine(withItem(newDraft(), rice, { quantity }), sale, code)).toBe(outcome);
});

test.each([
  [{ reference: "MM-1" }, "20.00"],
  [{ method: "CARD" }, "12.50"],
  [{ amount: "3" }, "3"],
] as const)("after %j, a total of 20 leaves the refund at %s", (change, amount) => {
  const draft = withFollowedTotal(newDraft(), 1250);
  expect(withFollowedTotal(draft, 1250)).toBe(draft);
  const changed = withRefund(draft, draft.refunds[0]?.id ?? "", change);
  expect(withFollowedTotal(changed, 2000).refunds[0]?.amount).toBe(amount);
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
  const { refunds } = creationRequest("sale", withNewRefund(withFollowedTotal(newDraft(), 1250)));
  expect(refunds).toEqual([{ method: "CASH", amountCents: 1250, reference: null, note: null }]);
});
