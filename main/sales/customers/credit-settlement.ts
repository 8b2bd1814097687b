// A customer pays back credit. Cash goes into the open cash day as a deposit; other methods touch only the account.
import { z } from "zod";
import { settlementDepositReason, settlementReason } from "../../../shared/sales/settlement-reason.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { findCurrentCashSession } from "../../cash/sessions/open-session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { clearedText, idSchema } from "../../runtime/schemas.ts";
import { moveCredit } from "./account-movements.ts";
import { auditCustomer } from "./customer-changes.ts";
import { type Customer, findCustomer } from "./customer-record.ts";

/**
 * The amount has no lower bound here because recordCustomerCreditPayment refuses 0 and less with a
 * code of its own. Customer credit is not among the methods, so a debt cannot be paid with more
 * debt.
 */
const settlementSchema = z.object({
  customerId: idSchema,
  amountCents: z.int(),
  method: z.enum(["CASH", "CARD", "MOBILE_MONEY", "BANK_TRANSFER"]),
  reference: clearedText(120),
  note: clearedText(500),
});
export type CreditPaymentInput = z.input<typeof settlementSchema>;
/**
 * The shape after parsing. settleCredit takes this one and does not parse again, so its callers
 * must pass checked values.
 */
type Settlement = z.output<typeof settlementSchema>;

export interface CreditPaymentResult {
  customerId: string;
  movementId: string;
  /** Null unless it was paid in cash. */
  cashOperationId: string | null;
  /**
   * Positive, although the ledger row holds the same amount as a negative.
   */
  amountCents: number;
  method: Settlement["method"];
  previousBalanceCents: number;
  newBalanceCents: number;
  createdAt: Date;
}

/**
 * Session, permission, shape and amount are checked in that order, before the transaction is
 * opened.
 */
export function recordCustomerCreditPayment(token: string, payment: CreditPaymentInput): CreditPaymentResult {
  const session = requireAuth(token);
  if (!can(session, "customers.credit.update")) {
    throw new AppError("CUSTOMER_CREDIT_PAYMENT_FORBIDDEN", "Permission insuffisante pour régler le crédit client.");
  }
  const settlement = settlementSchema.parse(payment);
  if (settlement.amountCents <= 0) {
    throw new AppError("CUSTOMER_CREDIT_PAYMENT_INVALID_AMOUNT", "Le montant du règlement crédit doit être positif.");
  }
  // Deposit, balance, ledger and audit rows stand or fall together: if one of them throws, the
  // cash drawer and the debt stay as they were.
  return transaction(() => settleCredit(session, settlement));
}

/** Call it inside a transaction. */
export function settleCredit(session: SessionContext, settlement: Settlement): CreditPaymentResult {
  const { customerId, amountCents, method } = settlement;
  // This one read serves both the check against the debt and the balances reported afterwards, so
  // it belongs in the same transaction as the writes.
  const customer = loadDebtor(session.storeId, settlement);
  // Comes before the movement, so a missing cash session stops the payment before the debt is
  // changed.
  const cashOperationId = method === "CASH" ? depositCash(session, customer, settlement) : null;
  // The minus lowers the debt: paying 300 on 500 due adds -300 and leaves 200.
  const movement = moveCredit({
    customerId,
    saleId: null,
    type: "PAYMENT",
    amountCents: -amountCents,
    reason: settlementReason(settlement),
    createdById: session.userId,
  });
  const result = {
    customerId,
    movementId: movement.id,
    cashOperationId,
    amountCents,
    method,
    previousBalanceCents: customer.balanceDueCents,
    newBalanceCents: customer.balanceDueCents - amountCents,
  };
  auditSettlement(session, customer, settlement, result);
  // The time is taken from the ledger row and added only now, so it is not part of the audit
  // metadata.
  return { ...result, createdAt: movement.createdAt };
}

/** An inactive customer may still pay. */
function loadDebtor(storeId: string, { customerId, amountCents }: Settlement): Customer {
  const customer = findCustomer(storeId, customerId);
  if (!customer) throw new AppError("CUSTOMER_NOT_FOUND", "Client introuvable.");
  // A balance of 0 or below has nothing to settle. Past this test, a payment may equal the debt
  // but not exceed it, so a settlement cannot push the balance under 0.
  if (customer.balanceDueCents <= 0) {
    throw new AppError("CUSTOMER_CREDIT_NO_BALANCE", "Ce client n’a pas de solde crédit ouvert.");
  }
  if (amountCents > customer.balanceDueCents) {
    throw new AppError("CUSTOMER_CREDIT_PAYMENT_EXCEEDS_BALANCE", "Le règlement dépasse le solde crédit ouvert.");
  }
  return customer;
}

/** Returns the id of the cash operation. */
function depositCash({ storeId, userId }: SessionContext, customer: Customer, settlement: Settlement): string {
  // Looked up by store alone: the deposit goes to the store's current session, whoever takes the
  // payment.
  const cashSession = findCurrentCashSession(storeId);
  if (!cashSession) {
    throw new AppError("CASH_SESSION_REQUIRED", "Aucune session de caisse ouverte pour enregistrer ce règlement cash.");
  }
  // The amount is stored as a positive deposit, while the same payment is negative in the
  // customer's ledger.
  return getDatabaseClient().insert("CashOperation", {
    cashSessionId: cashSession.id,
    type: "DEPOSIT",
    amountCents: settlement.amountCents,
    reason: settlementDepositReason(customer.customerCode),
    note: settlement.note,
    createdByUserId: userId,
  }).id;
}

function auditSettlement(
  session: SessionContext,
  customer: Customer,
  { reference, note }: Settlement,
  result: Omit<CreditPaymentResult, "createdAt">,
): void {
  const { customerId, movementId, cashOperationId, amountCents } = result;
  // The result is spread into the metadata, so this row names both the movement and, for cash, the
  // deposit.
  auditCustomer(session, customer, "CUSTOMER_CREDIT_PAYMENT_RECORDED", {
    before: { balanceDueCents: result.previousBalanceCents },
    after: { balanceDueCents: result.newBalanceCents },
    metadata: { ...result, customerCode: customer.customerCode, reference, note },
  });
  // Other methods leave no cash operation, so there is nothing more to log for them.
  if (!cashOperationId) return;
  writeAuditLog({
    storeId: session.storeId,
    userId: session.userId,
    action: "cash_operation.created",
    entityType: "CashOperation",
    entityId: cashOperationId,
    metadata: { source: "CUSTOMER_CREDIT_PAYMENT", customerId, movementId, amountCents },
  });
}
