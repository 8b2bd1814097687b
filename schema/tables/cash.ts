// Cash days, cash operations and returns.
import type { PaymentMethod } from "../../shared/settings/payment-methods.ts";
import { boolean, id, insertedAt, int, origin, table, text, time, writtenAt } from "../columns.ts";

/**
 * The opening amounts start at 0, while the counted and closing ones can be null. Keep the two
 * apart when reading: null means that no amount was recorded, 0 that the drawer was counted and
 * found empty. `openedAt` and `createdAt` are both filled at insertion unless the row states them.
 */
export const CashSession = table(
  {
    id: id(),
    reference: text(),
    storeId: text().references("Store"),
    registerId: text().references("Register"),
    openedById: text().references("User"),
    closedById: text().optional().references("User"),
    status: text<"OPEN" | "CLOSED">().default("OPEN"),
    openingAmountCents: int().default(0),
    openingExpectedCashCents: int().default(0),
    openingCountedCashCents: int().default(0),
    openingDifferenceCents: int().default(0),
    expectedCashCents: int().default(0),
    countedCashCents: int().optional(),
    differenceCents: int().optional(),
    closingExpectedCashCents: int().optional(),
    closingCountedCashCents: int().optional(),
    closingDifferenceCents: int().optional(),
    openingNote: text().optional(),
    closingNote: text().optional(),
    openedAt: insertedAt(),
    closedAt: time().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["reference"]], indexes: [["storeId", "status"], ["registerId", "status"], ["openedAt"]] },
);

/**
 * `direction` can be null, and a correction may go either way, so `type` alone doesn't settle the
 * sign of every amount. Cancelling is a status with its own time, user and reason on the same row,
 * so a sum over a session has to leave out CANCELLED rows.
 */
export const CashOperation = table(
  {
    id: id(),
    cashSessionId: text().references("CashSession"),
    type: text<"WITHDRAWAL" | "DEPOSIT" | "EXPENSE" | "CORRECTION">(),
    direction: text<"INCREASE" | "DECREASE">().optional(),
    amountCents: int(),
    reason: text(),
    note: text().optional(),
    status: text<"ACTIVE" | "CANCELLED">().default("ACTIVE"),
    createdByUserId: text().references("User"),
    approvedByUserId: text().optional().references("User"),
    cancelledAt: time().optional(),
    cancelledByUserId: text().optional().references("User"),
    cancellationReason: text().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { indexes: [["cashSessionId"], ["type"], ["status"], ["createdAt"], ["createdByUserId"]] },
);

/**
 * `hardwareStatus` has no default: whoever inserts the row must state how the opening went, FAILED
 * included. There is no time of last write here, unlike in the two tables above.
 */
export const CashDrawerEvent = table(
  {
    id: id(),
    storeId: text().references("Store"),
    cashSessionId: text().references("CashSession"),
    reason: text<"CHANGE_GIVEN_AFTER_SALE" | "MONEY_EXCHANGE" | "CASH_CHECK" | "DRAWER_TEST" | "OTHER">(),
    note: text().optional(),
    openedByUserId: text().references("User"),
    approvedByUserId: text().optional().references("User"),
    hardwareStatus: text<"NOT_CONFIGURED" | "SENT" | "FAILED" | "SIMULATED">(),
    hardwareMessage: text().optional(),
    /** Lets a sale open the drawer only once. */
    triggerKey: text().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
  },
  { unique: [["triggerKey"]], indexes: [["cashSessionId"], ["openedByUserId"], ["createdAt"], ["reason"]] },
);

/**
 * The unique `idempotencyKey` makes a second insert for the same request fail, so a repeated
 * request can't leave two returns. `refundAmountCents` has to be stated, whereas the other amounts
 * become 0 when omitted. MIXED exists only here; the single methods behind it are rows of
 * `RefundPayment`.
 */
export const SaleReturn = table(
  {
    id: id(),
    saleId: text().references("Sale"),
    customerId: text().optional().references("Customer"),
    cashSessionId: text().optional().references("CashSession"),
    reference: text(),
    /** A return is recorded once per request. */
    idempotencyKey: text(),
    refundMethod: text<PaymentMethod | "MIXED">(),
    refundAmountCents: int(),
    subtotalCents: int().default(0),
    discountAmountCents: int().default(0),
    taxAmountCents: int().default(0),
    totalAmountCents: int().default(0),
    status: text<"COMPLETED" | "CANCELLED">().default("COMPLETED"),
    type: text<"TOTAL" | "PARTIAL">().default("PARTIAL"),
    reason: text(),
    note: text().optional(),
    userId: text().references("User"),
    syncStatus: origin(),
    createdAt: insertedAt(),
  },
  {
    unique: [["reference"], ["idempotencyKey"]],
    indexes: [["saleId"], ["customerId"], ["cashSessionId"], ["status"], ["createdAt"]],
  },
);

/**
 * `saleItemId` is indexed but not unique, so one sold line can come back in several parts. What
 * has been returned of it is the sum over its rows: quantities 1 and 2 make 3. An omitted
 * `unitPriceCents` is stored as 0 without an error.
 */
export const ReturnItem = table(
  {
    id: id(),
    returnId: text().references("SaleReturn", "CASCADE"),
    saleItemId: text().references("SaleItem"),
    productId: text().references("Product"),
    variantId: text().optional().references("ProductVariant"),
    quantity: int(),
    unitPriceCents: int().default(0),
    subtotalCents: int().default(0),
    discountCents: int().default(0),
    taxAmountCents: int().default(0),
    refundAmountCents: int(),
    restockable: boolean().default(true),
    reason: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["returnId"], ["saleItemId"], ["productId"], ["variantId"]] },
);

/**
 * Name, code and rate are copied rather than referenced, so a later change to a tax leaves
 * recorded returns as they were. Rates are in basis points: 1800 is 18%, which on 10,000 cents
 * taxable makes 1,800 cents of tax.
 */
export const ReturnTaxLine = table(
  {
    id: id(),
    returnId: text().references("SaleReturn", "CASCADE"),
    taxNameSnapshot: text(),
    taxCodeSnapshot: text(),
    rateBpsSnapshot: int(),
    taxableAmountCents: int(),
    taxAmountCents: int(),
    taxModeSnapshot: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["returnId"]] },
);

/**
 * One row for each part of a refund: 5,000 cents paid back as 3,000 and 2,000 by two methods are
 * two rows. `method` therefore can't be MIXED.
 */
export const RefundPayment = table(
  {
    id: id(),
    returnId: text().references("SaleReturn", "CASCADE"),
    method: text<PaymentMethod>(),
    amountCents: int(),
    reference: text().optional(),
    note: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["returnId"], ["method"], ["createdAt"]] },
);
