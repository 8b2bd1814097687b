// Where a row of a payload can refer to another record.
import { isRecord } from "../../../shared/settings/fields.ts";

/** By module and by the type of the record. A dot leads into a member, or into each element of a list. */
const dependencyReferencePaths: Record<string, Record<string, string[]>> = {
  CASH_SESSION: {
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
  SALE: {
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
  },
  RETURN: {
    Sale: ["saleId"],
    Customer: ["customerId"],
    CashSession: ["cashSessionId"],
    User: ["userId"],
    SaleItem: ["items.saleItemId"],
    Product: ["items.productId"],
    ProductVariant: ["items.variantId"],
  },
  PURCHASE: { Supplier: ["supplierId"], Product: ["items.productId"], ProductVariant: ["items.variantId"] },
  STOCK_MOVEMENT: {
    Product: ["productId"],
    ProductVariant: ["variantId"],
    User: ["createdById"],
    Sale: ["saleId"],
    SaleItem: ["saleItemId"],
    PurchaseOrder: ["purchaseId"],
    SaleReturn: ["returnId"],
    ReturnItem: ["returnItemId"],
  },
  CUSTOMER_LEDGER: { Customer: ["customerId"], Sale: ["saleId"], User: ["createdById"] },
};

export const hasReferences = (module: string): boolean => Object.hasOwn(dependencyReferencePaths, module);

export function refersTo(
  module: string,
  row: unknown,
  { entityType, cloudId }: { entityType: string; cloudId: string },
) {
  const paths = Object.entries(dependencyReferencePaths[module] ?? {}).find(([type]) => type === entityType)?.[1];
  return paths?.some((path) => hasDependencyReference(row, path.split("."), cloudId)) ?? false;
}

function hasDependencyReference(value: unknown, path: readonly string[], cloudId: string): boolean {
  if (Array.isArray(value)) return value.some((element) => hasDependencyReference(element, path, cloudId));
  const [key, ...rest] = path;
  if (key === undefined) return value === cloudId;
  return isRecord(value) && hasDependencyReference(value[key], rest, cloudId);
}
