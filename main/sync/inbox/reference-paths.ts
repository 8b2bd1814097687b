// What a received event can wait for, and so what wakes it.
import { isRecord } from "../../../shared/untrusted.ts";
import type { EventType } from "../contract/event-types.ts";

const saleReferences = {
  Register: ["registerId"],
  CashSession: ["cashSessionId"],
  Customer: ["customerId", "payments.customerId", "promotionRedemptions.customerId"],
  User: ["userId", "payments.createdBy", "promotionRedemptions.cashierUserId"],
  Product: ["items.productId"],
  ProductVariant: ["items.variantId"],
  SaleItem: ["promotionSnapshots.saleItemId"],
  Promotion: ["promotionRedemptions.promotionId"],
  PromotionCode: ["promotionRedemptions.promotionCodeId"],
  PromotionCodeBatch: ["promotionRedemptions.batchId"],
};

/**
 * The records that an event waits for, and where its rows name them. A dot leads into a member, or into each element of a
 * list. An event of any type also waits for the previous version of its aggregate.
 */
const awaitedRecords: Record<EventType, Record<string, string[]>> = {
  STORE_SETTINGS_SNAPSHOT_V1: {},
  USERS_RBAC_SNAPSHOT_V1: {},
  REGISTERS_DEVICES_SNAPSHOT_V1: {},
  SUPPLIERS_SNAPSHOT_V1: {},
  CUSTOMERS_SNAPSHOT_V1: {},
  CATALOG_SNAPSHOT_V1: { Category: ["parentId"], Product: ["productId"] },
  // Held back, not failed, until their proof is applied.
  REFERENCE_ALIASES_V1: {},
  TAXES_SNAPSHOT_V1: { TaxCategory: ["id"], TaxRate: ["rateLinks.taxRateId"] },
  PROMOTIONS_SNAPSHOT_V1: { Promotion: ["promotionId"], PromotionCodeBatch: ["batchId"] },
  CASH_SESSION_AGGREGATE_V1: {
    Register: ["registerId"],
    User: [
      "openedById",
      "closedById",
      "cashOperations.createdByUserId",
      "cashOperations.approvedByUserId",
      "cashOperations.cancelledByUserId",
      "cashDrawerEvents.openedByUserId",
      "cashDrawerEvents.approvedByUserId",
    ],
  },
  SALE_AGGREGATE_V1: saleReferences,
  SALE_CREATED: saleReferences,
  RETURN_AGGREGATE_V1: {
    Sale: ["saleId"],
    Customer: ["customerId"],
    CashSession: ["cashSessionId"],
    User: ["userId"],
    SaleItem: ["items.saleItemId"],
    Product: ["items.productId"],
    ProductVariant: ["items.variantId"],
  },
  PURCHASE_AGGREGATE_V1: {
    Supplier: ["supplierId"],
    Product: ["items.productId"],
    ProductVariant: ["items.variantId"],
  },
  STOCK_MOVEMENT_APPENDED_V1: {
    Product: ["productId"],
    ProductVariant: ["variantId"],
    User: ["createdById"],
    Sale: ["saleId"],
    SaleItem: ["saleItemId"],
    PurchaseOrder: ["purchaseId"],
    SaleReturn: ["returnId"],
    ReturnItem: ["returnItemId"],
  },
  CUSTOMER_LEDGER_ENTRY_V1: { Customer: ["customerId"], Sale: ["saleId"], User: ["createdById"] },
  PRODUCT_IMAGE_ASSET_V1: { Product: ["entityId"], ProductVariant: ["entityId"] },
  STORE_LOGO_ASSET_V1: {},
  CLOUD_BACKUP_CHUNK_V1: {},
  AUDIT_LOG_APPENDED_V1: {},
};

/** `rows` can also be one row. */
export function refersTo(
  type: EventType,
  rows: unknown,
  { entityType, cloudId }: { entityType: string; cloudId: string },
): boolean {
  const paths = Object.entries(awaitedRecords[type]).find(([awaited]) => awaited === entityType)?.[1];
  return paths?.some((path) => hasDependencyReference(rows, path.split("."), cloudId)) ?? false;
}

function hasDependencyReference(value: unknown, path: readonly string[], cloudId: string): boolean {
  if (Array.isArray(value)) return value.some((element) => hasDependencyReference(element, path, cloudId));
  const [key, ...rest] = path;
  if (key === undefined) return value === cloudId;
  return isRecord(value) && hasDependencyReference(value[key], rest, cloudId);
}
