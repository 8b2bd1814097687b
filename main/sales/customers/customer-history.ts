// Everything that a customer did in the store: the newest sales, payments, returns and ledger rows, with their totals.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { sumOf } from "../../../shared/pricing/amounts.ts";
import { collectedCents } from "../../../shared/sales/payments.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { newestFirst, oldestFirst, sql } from "../../database/layer/index.ts";
import { idSchema } from "../../runtime/schemas.ts";
import {
  type Customer,
  type CustomerAccounts,
  type CustomerVisibility,
  customerVisibility,
  loadCustomerById,
  mapCustomerAccounts,
} from "./customer-record.ts";

/** The newest rows of one kind. */
export interface HistorySection<Item> {
  items: Item[];
  /**
   * Counts the matching rows in the database, not the length of `items`.
   */
  total: number;
  limit: number;
  /**
   * With a limit of 20, a total of 20 gives false and 21 gives true.
   */
  hasMore: boolean;
}

export interface CustomerHistorySummary extends CustomerAccounts {
  /** Cancelled sales are counted here, but left out of the amounts. */
  salesCount: number;
  /**
   * Returns are not subtracted from it; they have their own total below.
   */
  totalSoldCents: number;
  /** What the till took, and what was settled on the account if the caller may see it. */
  totalPaidCents: number;
  /**
   * Adds up the total amount of the returns that are not cancelled, not the refunded amount that
   * marks a sale as returned.
   */
  totalReturnedCents: number;
  /**
   * The newest sale whatever its status, even a cancelled one. This differs from `lastActivityAt`
   * of a CustomerRecord, which looks at the sales that count.
   */
  lastSaleAt: Date | null;
  lastActivityAt: Date | null;
}

/** A ledger that the caller may not see is null, and plays no part in the last activity. */
export interface CustomerHistory {
  customerId: string;
  /**
   * Its totals cover the whole history, however few rows the sections hold.
   */
  summary: CustomerHistorySummary;
  sales: ReturnType<typeof readSales>;
  payments: ReturnType<typeof readPayments>;
  returns: ReturnType<typeof readReturns>;
  creditMovements: ReturnType<typeof readCreditMovements> | null;
  loyaltyMovements: ReturnType<typeof readLoyaltyMovements> | null;
}

/**
 * A limit outside 1 to 50 is refused, not brought into range.
 */
const historySchema = z.object({ customerId: idSchema, limit: z.int().min(1).max(50).default(20) });

export function getCustomerHistory(token: string, request: z.input<typeof historySchema>): CustomerHistory {
  const session = requireAuth(token, "customers.history.view");
  const { customerId, limit } = historySchema.parse(request);
  const visibility = customerVisibility(session);
  // Must come before the readers: the two ledgers are read by customer id alone, so this load is
  // what ties them to the caller's store.
  const customer = loadCustomerById(session.storeId, customerId);
  const sections = {
    sales: readSales(customer, limit),
    payments: readPayments(customer, limit),
    returns: readReturns(customer, limit),
    creditMovements: visibility.canViewCredit ? readCreditMovements(customer, limit) : null,
    loyaltyMovements: visibility.canViewLoyalty ? readLoyaltyMovements(customer, limit) : null,
  };
  // Relies on each reader putting its newest row first, so one date per section is enough. An
  // empty section and a hidden one both give [], which flatMap drops.
  const latestDates = Object.values(sections).flatMap((section) => section?.items[0]?.date ?? []);
  const summary = {
    salesCount: sections.sales.total,
    ...readTotals(customer, visibility),
    ...mapCustomerAccounts(customer, visibility),
    lastSaleAt: sections.sales.items[0]?.date ?? null,
    lastActivityAt: latestDates.sort((one, other) => other.getTime() - one.getTime())[0] ?? null,
  };
  return { customerId, summary, ...sections };
}

/**
 * Shared by the five readers. getCustomerHistory takes the first item as the latest, so another
 * order here would falsify both dates of the summary.
 */
const newest = (limit: number) => ({ orderBy: newestFirst, take: limit }) as const;

const historySection = <Item>(items: Item[], total: number, limit: number): HistorySection<Item> => ({
  items,
  total,
  limit,
  hasMore: total > limit,
});

function readTotals({ id, storeId }: Customer, { canViewCredit }: CustomerVisibility) {
  const db = getDatabaseClient();
  // What was paid by CUSTOMER_CREDIT is taken off, because that debt counts when it is settled: a
  // sale with 1000 paid, 400 of it on credit, adds 600. Without the inner coalesce a sale with no
  // such payment would give NULL, and the outer sum would skip it. The unary + keeps SQLite from
  // using an index on that column.
  const [sales] = db.query<{ soldCents: number | null; paidCents: number | null }>(
    sql`SELECT sum(totalCents) AS soldCents, sum(amountPaidCents - (
        SELECT coalesce(sum(amountCents), 0) FROM Payment WHERE saleId = Sale.id AND +method = 'CUSTOMER_CREDIT'
      )) AS paidCents
      FROM Sale WHERE customerId = ${id} AND storeId = ${storeId} AND status <> 'CANCELLED'`,
  );
  // Settlements lower the debt and are summed with the sign turned: a movement of -400 adds 400 to
  // what was paid.
  const [settlements] = db.query<{ settledCents: number | null }>(
    sql`SELECT -sum(amountCents) AS settledCents FROM CustomerCreditMovement
      WHERE customerId = ${id} AND +type = 'PAYMENT'`,
  );
  const [returns] = db.query<{ returnedCents: number | null }>(
    sql`SELECT sum(r.totalAmountCents) AS returnedCents FROM SaleReturn r JOIN Sale s ON s.id = r.saleId
      WHERE r.customerId = ${id} AND +s.storeId = ${storeId} AND r.status <> 'CANCELLED'`,
  );
  // A sum over no rows is null in SQL, hence the fallbacks to 0 for a customer without sales,
  // settlements or returns.
  return {
    totalSoldCents: sales?.soldCents ?? 0,
    totalPaidCents: (sales?.paidCents ?? 0) + (canViewCredit ? (settlements?.settledCents ?? 0) : 0),
    totalReturnedCents: returns?.returnedCents ?? 0,
  };
}

function readSales({ id, storeId }: Customer, limit: number) {
  const db = getDatabaseClient();
  // The same filter serves the rows and the count, so that `total` and `hasMore` describe this
  // very list. It has no status, so cancelled sales are listed too.
  const where = { customerId: id, storeId };
  // Payments come oldest first because `paymentMethods` keeps the order of first use: cash, card
  // and cash again give cash, card.
  const sales = db.many("Sale", where, {
    ...newest(limit),
    with: { user: true, returns: true, payments: { orderBy: oldestFirst } },
  });
  const items = sales.map((sale) => ({
    id: sale.id,
    saleId: sale.id,
    reference: sale.reference,
    date: sale.createdAt,
    createdAt: sale.createdAt,
    totalCents: sale.totalCents,
    amountPaidCents: collectedCents(sale),
    amountRemainingCents: sale.amountRemainingCents,
    status: sale.status,
    paymentMethods: [...new Set(sale.payments.map(({ method }) => method))],
    cashierName: sale.user.fullName,
    ...returnedPart(sale.totalCents, sale.returns),
    detailPath: `/sales/history/${sale.id}`,
  }));
  return historySection(items, db.count("Sale", where), limit);
}

function returnedPart(totalCents: number, returns: readonly Row<"SaleReturn">[]) {
  const standing = returns.filter(({ status }) => status !== "CANCELLED");
  // For a sale of 1000, standing refunds of 400 and 600 give TOTAL, and 400 alone gives PARTIAL.
  // If the 600 is cancelled, it drops out and the sale is PARTIAL again.
  const returnedAmountCents = sumOf(standing, "refundAmountCents");
  // Must come before the comparison with the total: a sale of 0 without refunds would otherwise
  // count as TOTAL, since 0 >= 0. A return that refunds nothing also gives NONE.
  if (returnedAmountCents <= 0) return { returnedAmountCents, returnStatus: "NONE" } as const;
  return { returnedAmountCents, returnStatus: returnedAmountCents >= totalCents ? "TOTAL" : "PARTIAL" } as const;
}

/** The payments of sales. A settlement of credit is a row of the credit ledger instead. */
function readPayments({ id, storeId }: Customer, limit: number) {
  const db = getDatabaseClient();
  // The store is tested through the sale to which the payment belongs.
  const where = { customerId: id, sale: { storeId } };
  const items = db.many("Payment", where, { ...newest(limit), with: { sale: true } }).map((payment) => ({
    id: payment.id,
    date: payment.createdAt,
    saleId: payment.saleId,
    saleReference: payment.sale.reference,
    method: payment.method,
    amountCents: payment.amountCents,
    status: payment.status,
    note: payment.note,
  }));
  return historySection(items, db.count("Payment", where), limit);
}

/**
 * Cancelled returns are listed with their status, although readTotals leaves them out, so the
 * listed amounts can add up to more than `totalReturnedCents`.
 */
function readReturns({ id, storeId }: Customer, limit: number) {
  const db = getDatabaseClient();
  const where = { customerId: id, sale: { storeId } };
  const items = db.many("SaleReturn", where, { ...newest(limit), with: { sale: true } }).map((saleReturn) => ({
    id: saleReturn.id,
    reference: saleReturn.reference,
    date: saleReturn.createdAt,
    saleId: saleReturn.saleId,
    saleReference: saleReturn.sale.reference,
    totalReturnedCents: saleReturn.totalAmountCents,
    refundAmountCents: saleReturn.refundAmountCents,
    type: saleReturn.type,
    status: saleReturn.status,
    reason: saleReturn.reason || saleReturn.note || null,
  }));
  return historySection(items, db.count("SaleReturn", where), limit);
}

const movementInclude = { sale: true, createdBy: true } as const;

/**
 * Has no store filter of its own; it depends on being given a customer that was loaded for the
 * store.
 */
function readCreditMovements({ id: customerId }: Customer, limit: number) {
  const db = getDatabaseClient();
  const movements = db.many("CustomerCreditMovement", { customerId }, { ...newest(limit), with: movementInclude });
  const items = movements.map((movement) => ({ ...mapMovement(movement), type: movement.type }));
  return historySection(items, db.count("CustomerCreditMovement", { customerId }), limit);
}

function readLoyaltyMovements({ id: customerId }: Customer, limit: number) {
  const db = getDatabaseClient();
  const movements = db.many("CustomerLoyaltyMovement", { customerId }, { ...newest(limit), with: movementInclude });
  // `type` and `pointsDelta` are taken out first because mapMovement handles just what both
  // ledgers share.
  const items = movements.map(({ type, pointsDelta, ...movement }) => ({
    ...mapMovement(movement),
    type,
    pointsDelta,
  }));
  return historySection(items, db.count("CustomerLoyaltyMovement", { customerId }), limit);
}

/**
 * Leaves out `type` so that rows of both ledgers fit; each reader puts its own back. Sale and user
 * can be null, and their texts are then null as well.
 */
interface Movement extends Omit<Row<"CustomerCreditMovement">, "type"> {
  sale: Row<"Sale"> | null;
  createdBy: Row<"User"> | null;
}

const mapMovement = ({ id, createdAt, amountCents, saleId, sale, reason, createdBy }: Movement) => ({
  id,
  date: createdAt,
  amountCents,
  saleId,
  saleReference: sale?.reference ?? null,
  reason,
  userName: createdBy?.fullName ?? null,
});
