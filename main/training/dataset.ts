// The catalog, the customers and the one past day of the training shop. The missions rely on these ids and amounts.
import { getDatabaseClient } from "../database/client.ts";

/** Marks the rows of the training shop, which never reach the cloud. */
export const trainingLocal = { syncStatus: "TRAINING_LOCAL" } as const;

/**
 * The products refer to these ids, so a category has to be inserted before its products.
 */
const categories = {
  drinks: { id: "training-category-drinks", name: "Boissons école" },
  food: { id: "training-category-food", name: "Repas école" },
  accessories: { id: "training-category-accessories", name: "Accessoires école" },
};

const supplier = {
  id: "training-supplier",
  supplierCode: "FORM-FOURN",
  name: "Fournisseur Démonstration",
  contactName: "Équipe formation",
  phone: "514 555 0100",
  email: "fournisseur@formation.example",
};

/**
 * Prices are in cents, and `criteria.ts` repeats amounts that follow from them: 500 minus 300
 * leaves 200 in change for the coffee, and 250 plus 500 pays for the sandwich at 750. Change a
 * price here and those amounts must change too, or the mission can't be completed.
 */
export const trainingProducts = {
  coffee: {
    id: "training-product-coffee",
    categoryId: categories.drinks.id,
    name: "Café formation",
    sku: "FORM-CAFE",
    barcode: "200000000001",
    purchasePriceCents: 120,
    salePriceCents: 300,
    stockQuantity: 50,
    lowStockThreshold: 8,
  },
  water: {
    id: "training-product-water",
    categoryId: categories.drinks.id,
    name: "Eau formation",
    sku: "FORM-EAU",
    barcode: "200000000002",
    purchasePriceCents: 70,
    salePriceCents: 200,
    stockQuantity: 48,
    lowStockThreshold: 10,
  },
  sandwich: {
    id: "training-product-sandwich",
    categoryId: categories.food.id,
    name: "Sandwich formation",
    sku: "FORM-SANDWICH",
    barcode: "200000000003",
    purchasePriceCents: 360,
    salePriceCents: 750,
    stockQuantity: 30,
    lowStockThreshold: 5,
  },
  bag: {
    id: "training-product-bag",
    categoryId: categories.accessories.id,
    name: "Sac Orvela école",
    sku: "FORM-SAC",
    barcode: "200000000004",
    purchasePriceCents: 1200,
    salePriceCents: 2500,
    stockQuantity: 12,
    lowStockThreshold: 3,
  },
};

/**
 * Shared by the customer below, the past sale and the check of the credit mission, which all have
 * to mean the same person.
 */
export const vipCustomerId = "training-customer-vip";

/**
 * They differ in the credit they have left. The first may owe up to 10 000 cents, the second has
 * used 450 of 500 and so has 50 left, less than the price of a coffee, and the third is inactive
 * with no credit at all.
 */
const customers = [
  {
    id: vipCustomerId,
    customerCode: "FORM-001",
    // The instructions of the missions name her.
    name: "Awa Diallo",
    phone: "514 555 0101",
    email: "awa.diallo@formation.example",
    loyaltyPoints: 1000,
    creditLimitCents: 10_000,
  },
  {
    id: "training-customer-low-credit",
    customerCode: "FORM-002",
    name: "Marc Tremblay",
    phone: "514 555 0102",
    email: "marc.tremblay@formation.example",
    loyaltyPoints: 20,
    creditLimitCents: 500,
    balanceDueCents: 450,
  },
  {
    id: "training-customer-inactive",
    customerCode: "FORM-003",
    name: "Inês Carvalho",
    phone: "514 555 0103",
    email: "ines.carvalho@formation.example",
    creditLimitCents: 0,
    active: false,
  },
];

/**
 * The check of the return mission finds the sale by this reference, not by its id.
 */
export const historicalSaleReference = "FORM-RETURN-001";

/**
 * The ids must belong to rows that exist already, because nothing here creates the store, the
 * register or the users.
 */
interface TrainingShop {
  storeId: string;
  registerId: string;
  cashierId: string;
  trainerId: string;
}

/** Rows that exist already are left as they are. */
export function createTrainingDataset(shop: TrainingShop): void {
  const db = getDatabaseClient();
  const own = { storeId: shop.storeId, ...trainingLocal };
  // Rows are written before those that refer to them: categories and supplier, then products, then
  // customers, and the past day and its sale at the end.
  for (const category of Object.values(categories)) {
    db.insertOrKeep("Category", { ...category, ...own, description: "Produits de formation" });
  }
  db.insertOrKeep("Supplier", { ...supplier, ...own });
  // The stock is only a starting value. A later call keeps the existing product, so it does not
  // refill what trainees have sold.
  for (const product of Object.values(trainingProducts)) {
    db.insertOrKeep("Product", { ...product, ...own, supplierId: supplier.id, taxable: false });
  }
  for (const customer of customers) db.insertOrKeep("Customer", { ...customer, ...own });
  // The inner call runs first and supplies the id of the cash day that the sale belongs to.
  createHistoricalSale(shop, createHistoricalCashDay(shop));
}

/** Its closing count is the opening float that the trainee's first day expects. */
function createHistoricalCashDay({ storeId, registerId, cashierId, trainerId }: TrainingShop): string {
  const id = "training-historical-cash-session";
  // The same amount is opened with, expected and counted, which is why both differences are 0. The
  // day's sale does not disturb this, since it is paid by card and adds no cash to the drawer.
  const floatCents = 10_000;
  getDatabaseClient().insertOrKeep("CashSession", {
    id,
    reference: "FORM-CAISSE-HIST-001",
    storeId,
    registerId,
    openedById: cashierId,
    closedById: trainerId,
    status: "CLOSED",
    openingAmountCents: floatCents,
    openingExpectedCashCents: floatCents,
    openingCountedCashCents: floatCents,
    expectedCashCents: floatCents,
    countedCashCents: floatCents,
    closingExpectedCashCents: floatCents,
    closingCountedCashCents: floatCents,
    differenceCents: 0,
    closingDifferenceCents: 0,
    openedAt: new Date("2026-01-02T14:00:00.000Z"),
    closedAt: new Date("2026-01-02T22:00:00.000Z"),
    ...trainingLocal,
  });
  // The id is fixed, so it is right even if the row was there already and nothing was inserted.
  return id;
}

/** Two bottles of water paid by card, of which the trainee takes one back. */
function createHistoricalSale({ storeId, registerId, cashierId }: TrainingShop, cashSessionId: string): void {
  const db = getDatabaseClient();
  const { water } = trainingProducts;
  const saleId = "training-historical-sale";
  const saleItemId = "training-historical-sale-item";
  // Has to lie between the opening and the closing of the past cash day, 14:00 and 22:00 UTC.
  const createdAt = new Date("2026-01-02T16:00:00.000Z");
  const quantity = 2;
  // 2 × 200 gives 400 cents. Without tax or promotion, the subtotal, the total, the amount paid
  // and the payment are all this same figure.
  const totalCents = quantity * water.salePriceCents;
  // Comes before the item, the payment and the stock movement, which all carry its id.
  db.insertOrKeep("Sale", {
    id: saleId,
    reference: historicalSaleReference,
    clientRequestId: "00000000-0000-4000-8000-000000000001",
    storeId,
    registerId,
    cashSessionId,
    userId: cashierId,
    customerId: vipCustomerId,
    subtotalCents: totalCents,
    totalCents,
    amountPaidCents: totalCents,
    status: "PAID",
    taxModeSnapshot: "DISABLED",
    promotionSnapshot: "[]",
    createdAt,
    ...trainingLocal,
  });
  // Name, codes, price and cost are copied from the product, so the receipt stays as it was if a
  // trainee edits the water later. The cost of the line is 2 × 70, or 140 cents.
  db.insertOrKeep("SaleItem", {
    id: saleItemId,
    saleId,
    productId: water.id,
    productNameSnapshot: water.name,
    skuSnapshot: water.sku,
    barcodeSnapshot: water.barcode,
    quantity,
    unitPriceCents: water.salePriceCents,
    totalCents,
    unitCostSnapshotCents: water.purchasePriceCents,
    costTotalSnapshotCents: quantity * water.purchasePriceCents,
    costSnapshotSource: "PRODUCT_CURRENT",
    costSnapshotCreatedAt: createdAt,
    promotionSnapshot: "[]",
    createdAt,
  });
  // Covers the whole total in one payment, so the amount received equals the amount due and there
  // is no change.
  db.insertOrKeep("Payment", {
    id: "training-historical-payment",
    saleId,
    customerId: vipCustomerId,
    method: "CARD",
    amountCents: totalCents,
    receivedAmountCents: totalCents,
    changeAmountCents: 0,
    reference: "FORM-CARD-001",
    createdBy: cashierId,
    createdAt,
  });
  // The stock in the catalog is the level after this sale, so the movement is reckoned backwards:
  // 48 + 2 gives 50 before, minus 2 leaves 48. It only records the change, and the product's own
  // quantity is not reduced again.
  db.insertOrKeep("StockMovement", {
    id: "training-historical-stock-movement",
    storeId,
    productId: water.id,
    type: "OUT",
    sourceType: "SALE",
    sourceId: saleId,
    quantity: -quantity,
    previousStock: water.stockQuantity + quantity,
    newStock: water.stockQuantity,
    reason: "Vente historique de formation",
    reference: historicalSaleReference,
    createdById: cashierId,
    saleId,
    saleItemId,
    createdAt,
    ...trainingLocal,
  });
}
