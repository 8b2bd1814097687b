// Products, stock and purchase orders.
import { boolean, id, insertedAt, int, name, origin, table, text, time, writtenAt } from "../columns.ts";

/**
 * Category and Product share this type and both default to "PRODUCT", so a service has to be
 * marked as one when its row is inserted. As a type argument it is erased at run time:
 * text<ItemKind>() cannot itself turn away another string.
 */
export type ItemKind = "PRODUCT" | "SERVICE";

/**
 * A tree: parentId points back to this table, and null marks a root. Since kind is part of the
 * unique key, "Repair" may stand once as a PRODUCT and once as a SERVICE under the same parent.
 * The key does not include deletedAt, so setting that column does not by itself free the name.
 */
export const Category = table(
  {
    id: id(),
    storeId: text().references("Store"),
    kind: text<ItemKind>().default("PRODUCT"),
    parentId: text().optional().references("Category"),
    name: name(),
    description: text().optional(),
    active: boolean().default(true),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  { unique: [["storeId", "kind", "name", "parentId"]], indexes: [["storeId", "active"]] },
);

/**
 * Two fields differ from their columns: notes is stored as "note" and isActive as "active". Raw
 * SQL needs the column names, while the index lists here use the field names. Supplier codes are
 * unique within a store, so two stores may both use "S1".
 */
export const Supplier = table(
  {
    id: id(),
    storeId: text().references("Store"),
    supplierCode: text(),
    name: name(),
    contactName: text().optional(),
    phone: text().optional(),
    email: text().optional(),
    address: text().optional(),
    notes: text().optional().column("note"),
    isActive: boolean().default(true).column("active"),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  {
    unique: [["storeId", "supplierCode"]],
    indexes: [["storeId", "isActive"], ["name"], ["phone"], ["email"], ["supplierCode"]],
  },
);

/**
 * The unique pair of id and storeId looks needless beside id, but ProductVariant's two-column
 * foreign key points at it, and such a key needs a unique target. When hasVariants is true, a
 * movement must change two stocks: variants of 3 and 4 give 7 here, and selling one of the first
 * leaves 2, 4 and 6. salePriceCents has no default, so each insert must give it.
 */
export const Product = table(
  {
    id: id(),
    storeId: text().references("Store"),
    kind: text<ItemKind>().default("PRODUCT"),
    categoryId: text().optional().references("Category"),
    taxCategoryId: text().optional().references("TaxCategory"),
    supplierId: text().optional().references("Supplier"),
    name: name(),
    description: text().optional(),
    imagePath: text().optional(),
    sku: text().optional(),
    barcode: text().optional(),
    purchasePriceCents: int().default(0),
    salePriceCents: int(),
    /** Changes only together with a stock movement; with variants, it is their sum. */
    stockQuantity: int().default(0),
    lowStockThreshold: int().default(0),
    active: boolean().default(true),
    taxable: boolean().default(true),
    hasVariants: boolean().default(false),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  {
    unique: [
      ["id", "storeId"],
      ["storeId", "sku"],
      ["storeId", "barcode"],
    ],
    indexes: [
      ["storeId", "active"],
      ["storeId", "categoryId"],
      ["storeId", "kind", "active"],
      ["taxCategoryId"],
      ["imagePath"],
      // biome-ignore format: one index a line
      ["categoryId", "storeId", "kind", "deletedAt", "active", "hasVariants", "stockQuantity", "lowStockThreshold", "purchasePriceCents"],
      // Begins with the name as lists sort it, and has all that they search and filter by.
      ["name", "id", "storeId", "kind", "deletedAt", "active", "categoryId", "name", "sku", "barcode"],
      // Only of the products whose stock is low.
      ["storeId", "stockQuantity", "lowStockThreshold", "name", "id", "sku", "barcode", "imagePath"],
    ],
  },
);

/**
 * productId and storeId form one foreign key, so a variant cannot belong to another store than its
 * product. Deleting the product's row deletes its variants; merely setting its deletedAt does not.
 * A priceCents of 0 is a price and not the null fallback, so test for null rather than falsiness.
 * The unique keys compare variants with each other, not with the sku or barcode of a Product.
 */
export const ProductVariant = table(
  {
    id: id(),
    productId: text(),
    storeId: text(),
    name: name(),
    sku: text().optional(),
    barcode: text().optional(),
    size: text().optional(),
    color: text().optional(),
    format: text().optional(),
    shoeSize: text().optional(),
    model: text().optional(),
    attributes: text().optional(),
    imagePath: text().optional(),
    /** Null: the product's price. */
    priceCents: int().optional(),
    stockQuantity: int().default(0),
    lowStockThreshold: int().default(0),
    active: boolean().default(true),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  {
    unique: [
      ["storeId", "sku"],
      ["storeId", "barcode"],
    ],
    indexes: [["productId", "active"]],
    references: [{ fields: ["productId", "storeId"], table: "Product", to: ["id", "storeId"], onDelete: "CASCADE" }],
  },
);

/**
 * The history behind the stock figures of Product and ProductVariant. With previousStock 10 and
 * quantity -3, newStock is 7. Rows have no updatedAt, so an edit would leave no time of its own; a
 * correction is better added as another movement. sourceType is stored as "source" and createdById
 * as "userId", and RESTRICT keeps a user who is named here from being deleted.
 */
export const StockMovement = table(
  {
    id: id(),
    storeId: text(),
    productId: text().references("Product"),
    variantId: text().optional().references("ProductVariant"),
    type: text<"IN" | "OUT" | "ADJUSTMENT" | "RETURN" | "SYNC_BASELINE">(),
    sourceType: text<"MANUAL" | "PURCHASE" | "SALE" | "RETURN" | "SYNC_BASELINE">().column("source"),
    sourceId: text().optional(),
    /** Signed: what came in is positive. */
    quantity: int(),
    previousStock: int().optional(),
    newStock: int().optional(),
    reason: text(),
    reference: text().optional(),
    createdById: text().optional().references("User", "RESTRICT").column("userId"),
    saleId: text().optional().references("Sale"),
    saleItemId: text().optional().references("SaleItem"),
    purchaseId: text().optional().references("PurchaseOrder"),
    returnId: text().optional().references("SaleReturn"),
    returnItemId: text().optional().references("ReturnItem"),
    syncStatus: origin(),
    createdAt: insertedAt(),
  },
  {
    indexes: [
      ["storeId", "createdAt"],
      ["productId", "variantId"],
      ["variantId"],
      ["type"],
      ["createdAt"],
      ["createdById"],
      ["saleId"],
      ["returnId"],
      ["returnItemId"],
    ],
  },
);

/**
 * The reference is unique across all stores, not within one. Nothing in the table ties receivedAt
 * and cancelledAt to status, so the code that changes the status sets them too. subtotalCents is
 * likewise a stored figure that has to be written again when the items change.
 */
export const PurchaseOrder = table(
  {
    id: id(),
    reference: text(),
    storeId: text().references("Store"),
    supplierId: text().optional().references("Supplier"),
    status: text<"DRAFT" | "ORDERED" | "PARTIALLY_RECEIVED" | "RECEIVED" | "CANCELLED">().default("DRAFT"),
    invoiceReference: text().optional(),
    note: text().optional(),
    subtotalCents: int().default(0),
    receivedAt: time().optional(),
    cancelledAt: time().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["reference"]], indexes: [["storeId", "createdAt"], ["status"]] },
);

/**
 * Ordered and received quantities stand side by side: 10 ordered and 4 received leave 6 to come.
 * unitCostCents belongs to the line, so a later change of the product's purchase price leaves it
 * alone. The same product may be on several lines of an order, so look lines up by id.
 */
export const PurchaseItem = table(
  {
    id: id(),
    purchaseId: text().references("PurchaseOrder", "CASCADE"),
    productId: text().references("Product"),
    variantId: text().optional().references("ProductVariant"),
    quantityOrdered: int(),
    quantityReceived: int().default(0),
    unitCostCents: int(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { indexes: [["purchaseId"]] },
);
