import { expect, test } from "vitest";
import { type Translate, translate } from "../../../shared/translations/index.ts";
import { filterPurchases, noFilters, type Purchase, type PurchaseFilters } from "./purchase-rules.ts";
import { clampedEntry, readReceipt } from "./receipt.ts";
import { parseCostCents } from "./typed-values.ts";

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

const order = {
  id: "order",
  reference: "P-1",
  supplierId: "port",
  status: "PARTIALLY_RECEIVED",
  subtotalCents: 1250,
  createdAt: new Date("2026-03-01T23:59:59.500").toISOString(),
  items: [
    { id: "rice", productName: "Riz", sku: "RIZ-5K", quantityOrdered: 10, quantityReceived: 10 },
    { id: "oil", productName: "Huile", sku: null, quantityOrdered: 5, quantityReceived: 2 },
  ],
} as Purchase;

test("a cost has digits before its point and at most two after it", () => {
  expect(["12,5", " 0.99 ", "0"].map(parseCostCents)).toEqual([1250, 99, 0]);
  for (const text of [".5", "5.", "1.234", "1 000", "-3", ""]) expect(parseCostCents(text)).toBeNull();
});

test.each<[Partial<PurchaseFilters>, boolean]>([
  [{ search: "riz-5" }, true],
  [{ search: "null" }, false],
  [{ dateFrom: "2026-03-01", dateTo: "2026-03-02" }, true],
  [{ dateTo: "2026-03-01" }, false],
  [{ amountMin: "12,5", amountMax: "1.234" }, true],
  [{ amountMax: "0" }, false],
  [{ supplierId: "other" }, false],
  [{ status: "DRAFT" }, false],
])("the filters %j keep the order: %s", (filters, isKept) => {
  expect(filterPurchases([order], { ...noFilters, ...filters }).length === 1).toBe(isKept);
});

test("where 3 remain, a typed quantity stays between 0 and 3", () => {
  const typed = ["9", "-1", "", "02", "2.", "2.5", "2,5"];
  expect(typed.map((text) => clampedEntry(text, 3))).toEqual(["3", "0", "0", "2", "2.", "2.5", "2,5"]);
});

test("a receipt holds only lines that receive whole units, and no more than remain", () => {
  expect(readReceipt(order, { rice: "4", oil: "3" }, t).items).toEqual([
    { purchaseItemId: "oil", quantityReceived: 3 },
  ]);
  expect(() => readReceipt(order, { oil: "2.5" }, t)).toThrow("Saisissez au moins une quantité");
  expect(() => readReceipt(order, { oil: "4" }, t)).toThrow("dépasse le restant");
});
