// Customers and sales. Names and prices are kept as they were when the sale was made.
import type { PaymentMethod } from "../../shared/settings/payment-methods.ts";
import { boolean, id, insertedAt, int, name, origin, table, text, time, writtenAt } from "../columns.ts";

/**
 * customerCode is unique across all stores, unlike a supplier's code. loyaltyPoints and
 * balanceDueCents are running totals of the two movement tables below; write the total and its
 * movement in one transaction, or a failure between them leaves the two apart. The index that ends
 * in updatedAt can also give a store's active customers in order of their last change.
 */
export const Customer = table(
  {
    id: id(),
    storeId: text().references("Store"),
    customerCode: text(),
    name: name(),
    salutation: text<"NONE" | "MR" | "MRS" | "MS" | "COMPANY">().default("NONE"),
    customerType: text<"INDIVIDUAL" | "BUSINESS">().default("INDIVIDUAL"),
    companyName: text().optional(),
    phone: text(),
    email: text().optional(),
    address: text().optional(),
    city: text().optional(),
    district: text().optional(),
    country: text().optional(),
    landmark: text().optional(),
    /** Changes only together with a loyalty movement. */
    loyaltyPoints: int().default(0),
    creditLimitCents: int().optional(),
    /** Changes only together with a credit movement. */
    balanceDueCents: int().default(0),
    notes: text().optional(),
    active: boolean().default(true),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  {
    unique: [["customerCode"]],
    indexes: [
      ["storeId", "active"],
      ["storeId", "active", "updatedAt"],
      ["name"],
      // Begins with the name as lists sort and show it.
      ["name", "id", "storeId", "deletedAt", "active"],
      ["customerType"],
      ["companyName"],
      ["phone"],
      ["email"],
    ],
  },
);

/**
 * Added up, the amounts give the customer's balanceDueCents: a credit sale of 5000 followed by a
 * payment of -2000 leaves 3000. saleId may be null, as a payment need not belong to one sale.
 * Undoing a return credit has its own type, so it is a further row and the first one stays.
 */
export const CustomerCreditMovement = table(
  {
    id: id(),
    customerId: text().references("Customer"),
    saleId: text().optional().references("Sale"),
    /** Signed: a positive amount raises the debt. */
    amountCents: int(),
    type: text<"SALE_CREDIT" | "PAYMENT" | "RETURN_CREDIT" | "RETURN_CREDIT_REVERSAL">(),
    reason: text().optional(),
    createdAt: insertedAt(),
    createdById: text().optional().references("User"),
  },
  { indexes: [["customerId"], ["saleId"], ["type"], ["createdAt"]] },
);

/**
 * Records the points and their worth in money side by side, because the rate between them is not
 * stored in the row and could not be worked out later. A balance of 120 with a pointsDelta of -50
 * becomes 70.
 */
export const CustomerLoyaltyMovement = table(
  {
    id: id(),
    customerId: text().references("Customer"),
    saleId: text().optional().references("Sale"),
    amountCents: int(),
    pointsDelta: int(),
    type: text<"REDEEMED" | "RETURN_RESTORED" | "RETURN_RESTORED_REVERSAL">(),
    reason: text().optional(),
    createdAt: insertedAt(),
    createdById: text().optional().references("User"),
  },
  { indexes: [["customerId"], ["saleId"], ["type"], ["createdAt"]] },
);

/**
 * One counter for each store code, register code and day, starting from 0, so the first number
 * drawn is 1. Raise and read lastSequence in one transaction, or two sales could draw the same
 * number. The codes are copied texts, not references: giving a register another code starts
 * another counter. Dates in this form sort correctly as text.
 */
export const SaleReferenceSequence = table(
  {
    id: id(),
    storeCode: text(),
    registerCode: text(),
    /** yyyyMMdd. */
    businessDate: text(),
    lastSequence: int().default(0),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["storeCode", "registerCode", "businessDate"]], indexes: [["businessDate"]] },
);

/**
 * A retry must send the same clientRequestId: the unique key then refuses a second row, where a
 * new id would record the sale twice. With a total of 10000 and 6000 paid, 4000 remains and the
 * status is "PARTIAL"; these figures are stored, so a payment has to update them together.
 * Deleting a sale also deletes its items, payments, tax lines, promotion snapshots and code
 * redemptions. Cancelling is a status, and there is no deletedAt.
 */
export const Sale = table(
  {
    id: id(),
    reference: text(),
    /** A sale is recorded once per request. */
    clientRequestId: text(),
    storeId: text().references("Store"),
    registerId: text().references("Register"),
    cashSessionId: text().optional().references("CashSession"),
    userId: text().references("User"),
    customerId: text().optional().references("Customer"),
    subtotalCents: int(),
    discountTotalCents: int().default(0),
    promotionTotalCents: int().default(0),
    taxTotalCents: int().default(0),
    totalCents: int(),
    amountPaidCents: int().default(0),
    amountRemainingCents: int().default(0),
    status: text<"PAID" | "PARTIAL" | "UNPAID" | "CANCELLED" | "PARTIALLY_REFUNDED" | "REFUNDED">(),
    taxModeSnapshot: text().optional(),
    promotionSnapshot: text().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  {
    unique: [["reference"], ["clientRequestId"]],
    indexes: [["storeId", "createdAt"], ["customerId", "storeId", "createdAt"], ["cashSessionId"], ["status"]],
  },
);

/**
 * The snapshots let an old sale be shown unchanged after its product is renamed or repriced, so
 * read them rather than joining Product for such values. Costs work the same way: 3 pieces at a
 * unit cost of 400 store a total of 1200. costSnapshotSource tells a cost that really is zero from
 * one that was missing, which the amount alone may not show.
 */
export const SaleItem = table(
  {
    id: id(),
    saleId: text().references("Sale", "CASCADE"),
    productId: text().references("Product"),
    variantId: text().optional().references("ProductVariant"),
    productNameSnapshot: text(),
    skuSnapshot: text().optional(),
    barcodeSnapshot: text().optional(),
    quantity: int(),
    unitPriceCents: int(),
    discountCents: int().default(0),
    promotionTotalCents: int().default(0),
    taxAmountCents: int().default(0),
    totalCents: int(),
    unitCostSnapshotCents: int().optional(),
    costTotalSnapshotCents: int().optional(),
    costSnapshotSource: text<
      "PRODUCT_PURCHASE_PRICE" | "PRODUCT_CURRENT" | "ZERO_COST" | "MISSING_COST" | "LEGACY"
    >().optional(),
    costSnapshotCreatedAt: time().optional(),
    promotionSnapshot: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["saleId"]] },
);

/**
 * A sale may have several payments, for instance part in cash and part by card. For 1750 due and
 * 2000 handed over, amountCents is 1750, receivedAmountCents 2000 and changeAmountCents 250, so
 * add up amountCents: the received amounts would count the change as income.
 */
export const Payment = table(
  {
    id: id(),
    saleId: text().references("Sale", "CASCADE"),
    customerId: text().optional().references("Customer"),
    method: text<PaymentMethod>(),
    amountCents: int(),
    receivedAmountCents: int().optional(),
    changeAmountCents: int().optional(),
    status: text<"VALIDATED">().default("VALIDATED"),
    reference: text().optional(),
    mobileMoneyProviderId: text().optional(),
    customerPhone: text().optional(),
    note: text().optional(),
    createdBy: text().references("User"),
    createdAt: insertedAt(),
  },
  { indexes: [["saleId"], ["customerId"], ["method"], ["reference"], ["createdAt"]] },
);

/**
 * Copies the name, code and rate rather than pointing to TaxRate, so later changes to a rate leave
 * past sales alone. A base of 10000 at 1850 basis points gives 1850 of tax. The code is required
 * here though a TaxRate may have none, so the writer needs a text for that case.
 */
export const SaleTaxLine = table(
  {
    id: id(),
    saleId: text().references("Sale", "CASCADE"),
    taxNameSnapshot: text(),
    taxCodeSnapshot: text(),
    rateBpsSnapshot: int(),
    baseAmountCents: int(),
    taxAmountCents: int(),
    createdAt: insertedAt(),
  },
  { indexes: [["saleId"]] },
);

/**
 * The same for a single item, reached from the sale through SaleItem, whose deletion removes it.
 * The tax mode decides how the figures relate: at 1000 basis points, a price of 1100 with tax
 * included splits into 1000 and 100, while tax added to 1100 is 110.
 */
export const SaleItemTaxLine = table(
  {
    id: id(),
    saleItemId: text().references("SaleItem", "CASCADE"),
    taxNameSnapshot: text(),
    taxCodeSnapshot: text(),
    rateBpsSnapshot: int(),
    taxableAmountCents: int(),
    taxAmountCents: int(),
    taxModeSnapshot: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["saleItemId"]] },
);

/**
 * The promotion ids are not foreign keys, so this record outlives the promotion, and promotionName
 * keeps it readable. discountValue is the rule and discountAmountCents its result: 1000 basis
 * points on 5000 cents take off 500. saleItemId is null when the discount is not tied to one item.
 */
export const SalePromotionSnapshot = table(
  {
    id: id(),
    saleId: text().references("Sale", "CASCADE"),
    saleItemId: text().optional().references("SaleItem", "CASCADE"),
    promotionId: text().optional(),
    promotionCodeId: text().optional(),
    promotionCodeBatchId: text().optional(),
    promotionCodeMasked: text().optional(),
    promotionName: text(),
    promotionCodeLabel: text().optional(),
    scope: text(),
    discountType: text(),
    discountValue: int(),
    discountAmountCents: int(),
    metadata: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["saleId"], ["saleItemId"], ["promotionId"], ["promotionCodeId"], ["promotionCodeBatchId"]] },
);

/**
 * One row for each use, with no unique key on the code, since a code may allow several uses.
 * PromotionCode.redeemedCount is stored apart, so add the row and raise the count in one
 * transaction. promotionId and batchId are copied from the code to allow counting without a join,
 * and redeemedAt is simply the time of insertion.
 */
export const PromotionCodeRedemption = table(
  {
    id: id(),
    promotionCodeId: text().references("PromotionCode", "CASCADE"),
    promotionId: text(),
    batchId: text(),
    saleId: text().references("Sale", "CASCADE"),
    customerId: text().optional(),
    cashierUserId: text(),
    discountAmountCents: int(),
    redeemedAt: insertedAt(),
  },
  { indexes: [["promotionCodeId"], ["promotionId"], ["batchId"], ["saleId"], ["customerId"], ["cashierUserId"]] },
);
