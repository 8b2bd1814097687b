// A customer's credit and loyalty accounts, as sales and returns move them. Call these inside your own transaction.
// A balance never changes without a ledger row of the same amount: the other tills follow by adding up these rows.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { returnIssues } from "../../../shared/returns/return-issues.ts";
import { loyaltyAmountCentsToPoints } from "../../../shared/sales/loyalty.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { increment } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { availableCreditOf, availableLoyaltyCentsOf, type Customer, loadCustomerById } from "./customer-record.ts";

interface InStore {
  storeId: string;
}

/**
 * Amounts are given without a sign. The function called decides the direction: a sale raises the
 * debt and spends points, a return does the opposite, and a reversal undoes the return.
 */
interface Adjustment {
  customerId: string;
  creditAmountCents: number;
  loyaltyAmountCents: number;
  createdById?: string | null;
}
export interface SaleAdjustment extends Adjustment {
  saleId?: string | null;
  saleReference?: string | null;
  /**
   * Given by the caller, whereas returns and their reversals derive the points from the cents.
   */
  loyaltyPointsSpent: number;
}
export interface ReturnAdjustment extends Adjustment {
  returnId?: string | null;
  returnReference?: string | null;
}

const amountsSchema = z.array(z.int().min(0));
/**
 * Throws on a negative or fractional amount, even when another amount is positive. When all are 0
 * it is false, and the callers stop before they load the customer.
 */
const hasAmount = (...amounts: number[]): boolean => amountsSchema.parse(amounts).some((amount) => amount > 0);

export function ensureCustomerCanUseCredit(customerId: string, amountCents: number, { storeId }: InStore): void {
  if (!hasAmount(amountCents)) return;
  // Spending exactly what is available passes. Nothing is reserved here, so the booking has to
  // follow in the same transaction.
  if (amountCents > availableCreditOf(loadActiveCustomer(storeId, customerId))) {
    throw new AppError("CUSTOMER_CREDIT_LOW", "Crédit insuffisant pour ce client.");
  }
}

export function ensureCustomerCanUseLoyalty(customerId: string, amountCents: number, { storeId }: InStore): void {
  if (!hasAmount(amountCents)) return;
  // The comparison is in cents, not points: the tests let 7 points cover 700 cents and refuse 701.
  if (amountCents > availableLoyaltyCentsOf(loadActiveCustomer(storeId, customerId))) {
    throw new AppError("LOYALTY_POINTS_LOW", "Solde fidélité insuffisant.");
  }
}

/**
 * Used by the two checks alone. The functions that move money load the customer without this test,
 * so a return for a customer deactivated since the sale still goes through.
 */
function loadActiveCustomer(storeId: string, customerId: string): Customer {
  const customer = loadCustomerById(storeId, customerId);
  if (!customer.active) throw new AppError("CUSTOMER_INACTIVE", "Client inactif.");
  return customer;
}

/** The two checks above have passed earlier in the same transaction. */
export function applyCustomerSaleAdjustments(input: SaleAdjustment, { storeId }: InStore): void {
  const { customerId, saleId = null, saleReference = null, creditAmountCents, loyaltyAmountCents } = input;
  const pointsSpent = input.loyaltyPointsSpent;
  if (!hasAmount(creditAmountCents, loyaltyAmountCents, pointsSpent)) return;
  // Comparisons bind tighter than the inequality, so this asks whether just one of the two is
  // positive. Cents without points, or points without cents, would leave a ledger row that
  // contradicts itself.
  if (loyaltyAmountCents > 0 !== pointsSpent > 0) {
    throw new AppError("LOYALTY_POINTS_INVALID", "Le débit fidélité est incohérent.");
  }
  const customer = loadCustomerById(storeId, customerId);
  const cause = {
    row: { saleId, reason: `Vente ${saleReference ?? "POS"}`, createdById: input.createdById ?? null },
    metadata: { customerId, saleId, saleReference },
  };
  // Credit used in a sale is new debt and goes in as a positive amount, while the points leave as
  // a negative delta.
  bookCredit(customer, cause, "SALE_CREDIT", creditAmountCents);
  bookLoyalty(customer, cause, "REDEEMED", { amountCents: loyaltyAmountCents, pointsDelta: -pointsSpent });
}

/** A refund to the credit account only cancels debt: the store never ends up owing the customer. */
export function applyCustomerReturnAdjustments(input: ReturnAdjustment, { storeId }: InStore): void {
  const { customerId, creditAmountCents, loyaltyAmountCents } = input;
  if (!hasAmount(creditAmountCents, loyaltyAmountCents)) return;
  const customer = loadCustomerById(storeId, customerId);
  // A balance below 0 counts as no debt, so nothing can be refunded to it. With 500 due, 500
  // passes and 501 is refused.
  if (creditAmountCents > Math.max(0, customer.balanceDueCents)) {
    throw new AppError("CUSTOMER_CREDIT_REFUND_TOO_HIGH", returnIssues.creditTooHigh);
  }
  // Converted before the first booking because the conversion can throw: the tests have 250 cents
  // refused, while 300 cents give 3 points.
  const points = loyaltyAmountCentsToPoints(loyaltyAmountCents);
  const cause = returnCause("Retour", input);
  bookCredit(customer, cause, "RETURN_CREDIT", -creditAmountCents);
  bookLoyalty(customer, cause, "RETURN_RESTORED", { amountCents: loyaltyAmountCents, pointsDelta: points });
}

/** The debt comes back even above the credit limit. */
export function reverseCustomerReturnAdjustments(input: ReturnAdjustment, { storeId }: InStore): void {
  const { customerId, creditAmountCents, loyaltyAmountCents } = input;
  if (!hasAmount(creditAmountCents, loyaltyAmountCents)) return;
  const customer = loadCustomerById(storeId, customerId);
  const points = loyaltyAmountCentsToPoints(loyaltyAmountCents);
  // The customer may have spent the restored points since. Taking back 300 cents needs 3 points,
  // so a balance of 2 refuses the whole reversal before the debt is touched.
  if (points > Math.max(0, customer.loyaltyPoints)) {
    throw new AppError(
      "LOYALTY_RETURN_REVERSAL_INVALID",
      "Le solde fidélité actuel est insuffisant pour annuler ce retour.",
    );
  }
  // Both bookings share this cause, and so the same row id. That works because credit and loyalty
  // rows live in separate tables.
  const cause = returnCause("Annulation retour", input);
  // Two workstations can cancel the same return, but its money moves once.
  if (input.returnId) cause.row.id = `return-cancel:${input.returnId}`;
  bookCredit(customer, cause, "RETURN_CREDIT_REVERSAL", creditAmountCents);
  bookLoyalty(customer, cause, "RETURN_RESTORED_REVERSAL", { amountCents: -loyaltyAmountCents, pointsDelta: -points });
}

/** The sale or return behind a movement, as its ledger row and its audit row name it. */
interface Cause {
  /**
   * The id is set only for the reversal of a known return. Elsewhere it stays undefined, and
   * isBooked then lets the movement through.
   */
  row: { id?: string; saleId: string | null; reason: string; createdById: string | null };
  metadata: object;
}

const returnCause = (
  label: string,
  { customerId, returnId = null, returnReference = null, createdById = null }: ReturnAdjustment,
): Cause => ({
  row: { saleId: null, reason: `${label} ${returnReference ?? "POS"}`, createdById },
  metadata: { customerId, returnId, returnReference },
});

/**
 * The fixed id makes a repeated reversal recognisable: the second call finds the row and leaves
 * balance, ledger and audit alone. Movements without an id are not protected against being booked
 * twice.
 */
const isBooked = (table: "CustomerCreditMovement" | "CustomerLoyaltyMovement", { row: { id } }: Cause): boolean =>
  id !== undefined && getDatabaseClient().byName.count(table, { id }) > 0;

type CreditMovement = Row<"CustomerCreditMovement">;

/** The only way in which the balance due changes. A positive amount raises the debt. */
export function moveCredit(movement: Omit<CreditMovement, "id" | "createdAt"> & { id?: string }): CreditMovement {
  const db = getDatabaseClient();
  // The change is added to the stored balance instead of overwriting it with a sum made from a
  // customer loaded earlier. Balance and ledger row are two writes, hence the need for a
  // transaction around them.
  db.updateOne("Customer", { id: movement.customerId }, { balanceDueCents: increment(movement.amountCents) });
  return db.insert("CustomerCreditMovement", movement);
}

/**
 * The keys also limit what bookCredit accepts. A settlement's PAYMENT is not among them: it calls
 * moveCredit directly and writes its own audit row.
 */
const creditActions = {
  SALE_CREDIT: "customers.credit.sale_recorded",
  RETURN_CREDIT: "customers.credit.return_recorded",
  RETURN_CREDIT_REVERSAL: "customers.credit.return_cancelled",
} as const;

function bookCredit(customer: Customer, cause: Cause, type: keyof typeof creditActions, amountCents: number): void {
  if (amountCents === 0 || isBooked("CustomerCreditMovement", cause)) return;
  const movement = moveCredit({ ...cause.row, customerId: customer.id, type, amountCents });
  // Before and after are computed from the customer as loaded, not read back, so that row must be
  // fresh when the booking starts. A refund of 200 on a debt of 250 is logged as 250 to 50, with
  // 200 unsigned in the metadata.
  writeAuditLog({
    storeId: customer.storeId,
    userId: movement.createdById,
    action: creditActions[type],
    entityType: "CustomerCreditMovement",
    entityId: movement.id,
    before: { balanceDueCents: customer.balanceDueCents },
    after: { balanceDueCents: customer.balanceDueCents + amountCents },
    metadata: { ...cause.metadata, amountCents: Math.abs(amountCents) },
  });
}

/**
 * The metadata field is named after the direction, because the number of points is logged there
 * without its sign.
 */
const loyaltyAudits = {
  REDEEMED: { action: "customers.loyalty.redeemed", pointsField: "pointsSpent" },
  RETURN_RESTORED: { action: "customers.loyalty.return_recorded", pointsField: "pointsRestored" },
  RETURN_RESTORED_REVERSAL: { action: "customers.loyalty.return_cancelled", pointsField: "pointsRemoved" },
} as const;

function bookLoyalty(
  customer: Customer,
  cause: Cause,
  type: keyof typeof loyaltyAudits,
  { amountCents, pointsDelta }: { amountCents: number; pointsDelta: number },
): void {
  // The points decide, not the cents: without a change in points no loyalty row is written.
  if (pointsDelta === 0 || isBooked("CustomerLoyaltyMovement", cause)) return;
  const db = getDatabaseClient();
  const customerId = customer.id;
  db.updateOne("Customer", { id: customerId }, { loyaltyPoints: increment(pointsDelta) });
  // The signs of the two amounts need not match. A redemption stores 500 cents with -5 points, a
  // return 300 with 3, and its reversal -300 with -3.
  const movement = db.insert("CustomerLoyaltyMovement", { ...cause.row, customerId, type, amountCents, pointsDelta });
  const { action, pointsField } = loyaltyAudits[type];
  writeAuditLog({
    storeId: customer.storeId,
    userId: movement.createdById,
    action,
    entityType: "CustomerLoyaltyMovement",
    entityId: movement.id,
    before: { loyaltyPoints: customer.loyaltyPoints },
    after: { loyaltyPoints: customer.loyaltyPoints + pointsDelta },
    metadata: { ...cause.metadata, amountCents: Math.abs(amountCents), [pointsField]: Math.abs(pointsDelta) },
  });
}
