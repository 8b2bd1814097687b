// Customers are created, edited and deactivated, never deleted. Their balances are not written here.
import { z } from "zod";
import { type AuditEntry, writeAuditLog } from "../../access/audit/audit.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { formatCustomerCode, parseCustomerCodeSequence } from "../../catalog/customer-code.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { idSchema } from "../../runtime/schemas.ts";
import { assertCustomerContactIsNotDuplicate, customerWriteData, profileSchema } from "./customer-profile.ts";
import {
  type Customer,
  type CustomerRecord,
  creditLimitOf,
  customerVisibility,
  loadCustomerById,
  mapCustomer,
} from "./customer-record.ts";

/**
 * There is no `active` key here, and a zod object drops keys it does not know, so a customer can't
 * be created inactive through this schema.
 */
const createSchema = profileSchema.extend({
  /** Set when the till creates the customer. */
  quickCreate: z.boolean().default(false),
});
export type NewCustomerInput = z.input<typeof createSchema>;

/**
 * `active` has no default on purpose: updateCustomer must tell an absent value, which keeps the
 * stored one, from an explicit false.
 */
const updateSchema = profileSchema.extend({ active: z.boolean().optional() });
export type CustomerUpdateInput = z.input<typeof updateSchema>;

export function createCustomer(token: string, input: NewCustomerInput): CustomerRecord {
  const session = requireAuth(token, "customers.create");
  const { storeId } = session;
  const { quickCreate, creditLimitCents = 0, ...profile } = createSchema.parse(input);
  // An absent limit has become 0 by now, so a caller without the credit permission can create a
  // customer as long as the limit is absent or 0.
  if (creditLimitCents > 0) assertMaySetCreditLimit(session);
  const data = { ...customerWriteData(profile), creditLimitCents };
  // The duplicate check, the choice of code and the insert belong in one transaction: both reads
  // lose their worth if another customer is written before the insert.
  return transaction(() => {
    assertCustomerContactIsNotDuplicate(storeId, data);
    const customerCode = generateNextCustomerCode(storeId);
    const customer = getDatabaseClient().insert("Customer", { ...data, storeId, customerCode });
    auditCustomer(session, customer, "CUSTOMER_CREATED", {
      after: customerAuditSnapshot(customer),
      metadata: { source: quickCreate ? "POS_QUICK_CREATE" : "CUSTOMERS_MODULE" },
    });
    // A creation at the till leaves two audit rows, the general one first and this one after it.
    if (quickCreate) {
      const metadata = { customerCode, fullName: customer.name };
      auditCustomer(session, customer, "CUSTOMER_QUICK_CREATED_FROM_POS", { metadata });
    }
    // The answer is masked for the caller: whoever may create customers but not view credit gets
    // null for the limit, not the 0 just stored.
    return mapCustomer(customer, customerVisibility(session));
  });
}

/** Writes the whole profile: a text that is left out is cleared. Only the limit and `active` stay when absent. */
export function updateCustomer(token: string, customerId: string, input: CustomerUpdateInput): CustomerRecord {
  const session = requireAuth(token, "customers.update");
  const id = idSchema.parse(customerId);
  const { active, creditLimitCents: requestedLimitCents, ...profile } = updateSchema.parse(input);
  return transaction(() => {
    const before = loadCustomerById(session.storeId, id);
    // `??` and not `||`, because 0 is a real request: with 900 stored, 0 gives 0 and an absent
    // limit gives 900.
    const creditLimitCents = requestedLimitCents ?? creditLimitOf(before);
    // Compares amounts, not the presence of the field, so a form that sends the stored 900 back
    // needs no credit permission.
    const changesLimit = creditLimitCents !== creditLimitOf(before);
    if (changesLimit) assertMaySetCreditLimit(session);
    const data = { ...customerWriteData(profile), creditLimitCents, active: active ?? before.active };
    assertCustomerContactIsNotDuplicate(session.storeId, data, before);
    // Guards only the step from active to inactive, with the same permission and the same debt
    // check as deactivateCustomer. Reactivating needs nothing beyond `customers.update`.
    if (before.active && !data.active) {
      if (!can(session, "customers.disable")) throw forbidden();
      assertNothingIsOwed(before);
    }
    // The id alone is enough as a filter, since loadCustomerById has already refused a customer of
    // another store.
    const after = getDatabaseClient().updateOne("Customer", { id }, data);
    auditCustomer(session, after, "CUSTOMER_UPDATED", snapshots(before, after));
    if (changesLimit) {
      auditCustomer(session, after, "CUSTOMER_CREDIT_LIMIT_CHANGED", {
        before: { creditLimitCents: creditLimitOf(before) },
        after: { creditLimitCents },
      });
    }
    return mapCustomer(after, customerVisibility(session));
  });
}

export function deactivateCustomer(token: string, customerId: string): CustomerRecord {
  const session = requireAuth(token, "customers.disable");
  const id = idSchema.parse(customerId);
  const customer = transaction(() => {
    const before = loadCustomerById(session.storeId, id);
    // A repeated call succeeds without a write, an audit row or the debt check.
    if (!before.active) return before;
    assertNothingIsOwed(before);
    const after = getDatabaseClient().updateOne("Customer", { id }, { active: false });
    auditCustomer(session, after, "CUSTOMER_DEACTIVATED", snapshots(before, after));
    return after;
  });
  return mapCustomer(customer, customerVisibility(session));
}

function assertMaySetCreditLimit(session: SessionContext): void {
  if (can(session, "customers.credit.update")) return;
  throw new AppError(
    "CUSTOMER_CREDIT_LIMIT_FORBIDDEN",
    "Permission insuffisante pour modifier la limite crédit client.",
  );
}

/**
 * Used by both ways of deactivating. The balance comes first, so a customer with both a debt and
 * an unpaid sale gets CUSTOMER_CREDIT_OPEN. A balance of 0 is not enough, because a sale can still
 * be open without one.
 */
function assertNothingIsOwed({ id, storeId, balanceDueCents }: Customer): void {
  if (balanceDueCents > 0) {
    throw new AppError(
      "CUSTOMER_CREDIT_OPEN",
      "Impossible de désactiver ce client : il possède encore un solde crédit ouvert.",
    );
  }
  if (getDatabaseClient().one("Sale", { customerId: id, storeId, status: is({ in: ["UNPAID", "PARTIAL"] }) })) {
    throw new AppError("CUSTOMER_ACTIVE_OPERATION", "Impossible de désactiver ce client pendant une opération active.");
  }
}

/** A number is never given twice: inactive and deleted customers keep theirs. */
function generateNextCustomerCode(storeId: string): string {
  const db = getDatabaseClient();
  // The numbers are parsed and compared as numbers, since a maximum over the texts would put
  // IMPORTED-999999 above CUST-000041. A code without a readable number counts as 0. With those
  // two codes the highest is 41 and the next customer gets 42; a store without customers starts at
  // 1.
  const highest = db
    .query<{ customerCode: string }>(sql`SELECT customerCode FROM Customer WHERE storeId = ${storeId}`)
    .reduce((most, { customerCode }) => Math.max(most, parseCustomerCodeSequence(customerCode) ?? 0), 0);
  const customerCode = formatCustomerCode(highest + 1, {
    companyName: db.one("CompanySettings", { storeId })?.companyName,
    storeCode: db.one("Store", { id: storeId })?.code,
    storeId,
  });
  // Only a customer of another store can hold it, so a second attempt would arrive at the same code.
  if (db.one("Customer", { customerCode })) {
    throw new AppError("CUSTOMER_CODE_GENERATION_FAILED", "Impossible de générer un code client unique.");
  }
  return customerCode;
}

/**
 * The store and the user come from the session and not from the customer row. Call it inside the
 * transaction of the change, so that the change and its trace stand or fall together.
 */
export function auditCustomer(
  { storeId, userId }: SessionContext,
  { id }: Customer,
  action: string,
  content: Pick<AuditEntry, "before" | "after" | "metadata">,
): void {
  writeAuditLog({ storeId, userId, action, entityType: "CUSTOMER", entityId: id, ...content });
}

const snapshots = (before: Customer, after: Customer) => ({
  before: customerAuditSnapshot(before),
  after: customerAuditSnapshot(after),
});

/**
 * An empty phone is recorded as null, as mapCustomer shows it. Address, city, country and notes
 * are not part of the snapshot, so an edit of those alone gives an equal before and after.
 */
const customerAuditSnapshot = (customer: Customer) => ({
  customerCode: customer.customerCode,
  fullName: customer.name,
  salutation: customer.salutation,
  customerType: customer.customerType,
  companyName: customer.companyName,
  phone: customer.phone || null,
  email: customer.email,
  district: customer.district,
  landmark: customer.landmark,
  active: customer.active,
  creditLimitCents: creditLimitOf(customer),
  creditBalanceCents: customer.balanceDueCents,
  loyaltyPoints: customer.loyaltyPoints,
});
