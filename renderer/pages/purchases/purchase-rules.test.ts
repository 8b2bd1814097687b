/*
 * Checks which filters keep an order and what a receipt accepts, all against one partly received
 * order.
 */
import { expect, test } from "vitest";
import { type Translate, translate } from "../../../shared/translations/index.ts";
import { filterPurchases, noFilters, type Purchase, type PurchaseFilters } from "./purchase-rules.ts";
import { type ReceiptEntries, readReceipt } from "./receipt.ts";

/**
 * Fixed to French, because the refusals are recognised by their French wording.
 */
const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

/**
 * Rice is complete and 3 of the oil remain. The date has no zone, so it means local time, just
 * before midnight.
 */
const order = {
  id: "order",
  reference: "P-1",
  supplierId: "port",
  supplierName: "Ets Mensah",
  status: "PARTIALLY_RECEIVED",
  subtotalCents: 1250,
  createdAt: new Date("2026-03-01T23:59:59.500").toISOString(),
  items: [
    { id: "rice", productName: "Riz", sku: "RIZ-5K", quantityOrdered: 10, quantityReceived: 10 },
    { id: "oil", productName: "Huile", sku: null, quantityOrdered: 5, quantityReceived: 2 },
  ],
} as Purchase;

// Search words may match the supplier and one line together, but not two different lines. The end
// date itself is excluded.
test.each<[Partial<PurchaseFilters>, boolean]>([
  [{ search: "riz-5" }, true],
  [{ search: "mensah huile" }, true],
  [{ search: "riz huile" }, false],
  [{ search: "null" }, false],
  [{ dateFrom: "2026-03-01", dateTo: "2026-03-02" }, true],
  [{ dateTo: "2026-03-01" }, false],
  [{ amountMin: "12,5", amountMax: "1.2345" }, true],
  [{ amountMax: "0" }, false],
  [{ supplierId: "other" }, false],
  [{ status: "DRAFT" }, false],
])("the filters %j keep the order: %s", (filters, isKept) => {
  expect(filterPurchases([order], { ...noFilters, ...filters }).length === 1).toBe(isKept);
});

// Rice has nothing left, so its typed 4 is ignored. Oil left out of the entries counts as the 3
// still expected.
test.each<ReceiptEntries>([{ rice: "4", oil: "3" }, {}])(
  "a receipt of %j holds what was typed or is still expected, without the lines that receive nothing",
  (entries) => {
    expect(readReceipt(order, entries, t).items).toEqual([{ purchaseItemId: "oil", quantityReceived: 3 }]);
  },
);

// An empty entry means nothing arrives, unlike a missing one.
test.each([
  ["", "au moins une quantité"],
  ["2,5", "nombre entier"],
  ["4", "dépasse le restant"],
])("a receipt of %j where 3 remain is refused", (oil, text) => {
  expect(() => readReceipt(order, { oil }, t)).toThrow(text);
});

test("a receipt whose goods another till has received says so", () => {
  // Keeps just the rice, which is fully received.
  const complete = { ...order, items: order.items.slice(0, 1) };
  expect(() => readReceipt(complete, {}, t)).toThrow("déjà entièrement réceptionnée");
});
