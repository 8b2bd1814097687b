// What happens in the shop. Each of these records is an event of its own.
import { tableKind } from "./table-kind.ts";

export const cashSessionKind = tableKind("CashSession", { children: { cashOperations: {}, cashDrawerEvents: {} } });

/**
 * Tax lines appear twice: under each item, and under the sale itself.
 */
export const saleKind = tableKind("Sale", {
  children: { items: { taxLines: {} }, payments: {}, taxLines: {}, promotionSnapshots: {}, promotionRedemptions: {} },
});

export const returnKind = tableKind("SaleReturn", {
  children: { items: {}, refunds: {}, taxLines: {} },
  // The store is matched through the sale that the return belongs to.
  where: (storeId) => ({ sale: { storeId } }),
});

export const purchaseKind = tableKind("PurchaseOrder", { children: { items: {} } });

/**
 * The filter ignores the store id and looks at the product's kind alone.
 */
export const stockMovementKind = tableKind("StockMovement", { where: () => ({ product: { kind: "PRODUCT" } }) });

/**
 * These movements are tied to a store through their customer.
 */
const ofStoreCustomers = (storeId: string) => ({ customer: { storeId } });

export const ledgerKinds = [
  tableKind("CustomerCreditMovement", { where: ofStoreCustomers, entity: "CREDIT" }),
  tableKind("CustomerLoyaltyMovement", { where: ofStoreCustomers, entity: "LOYALTY" }),
];
