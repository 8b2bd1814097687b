// The cash that a session's drawer should hold. No running total is stored: it is added up from the rows that count now.
import type { Row } from "../../../schema/tables.ts";
import { sumCents, sumOf } from "../../../shared/pricing/amounts.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";

type CashOperation = Pick<Row<"CashOperation">, "type" | "direction" | "amountCents">;

/** The totals of a session's cash operations, without the cancelled ones. */
export interface CashOperationsSummary {
  cashSessionId: string | null;
  totalDepositsCents: number;
  totalWithdrawalsCents: number;
  totalExpensesCents: number;
  totalCorrectionsIncreaseCents: number;
  totalCorrectionsDecreaseCents: number;
  netImpactCents: number;
  count: number;
}

export interface CashSummary {
  cashSalesCents: number;
  /** A refund counts in the session of its return, not in that of the sale. */
  cashRefundsCents: number;
  cashWithdrawalsCents: number;
  cashDepositsCents: number;
  cashExpensesCents: number;
  cashCorrectionsIncreaseCents: number;
  cashCorrectionsDecreaseCents: number;
  cashOperationsNetImpactCents: number;
}

/** What an operation adds to the expected cash. */
export function signedImpactCents(
  type: CashOperation["type"],
  amountCents: number,
  direction: CashOperation["direction"],
): number {
  const addsCash = type === "DEPOSIT" || (type === "CORRECTION" && direction === "INCREASE");
  return addsCash ? amountCents : -amountCents;
}

export function getCashOperationsSummary(
  cashSessionId: string,
  operations = getDatabaseClient().many("CashOperation", { cashSessionId }),
): CashOperationsSummary {
  const active = operations.filter(({ status }) => status === "ACTIVE");
  return summarizeOperations(cashSessionId, active);
}

export function summarizeOperations(
  cashSessionId: string | null,
  operations: readonly CashOperation[],
): CashOperationsSummary {
  const total = (counts: (operation: CashOperation) => boolean) => sumOf(operations.filter(counts), "amountCents");
  return {
    cashSessionId,
    totalDepositsCents: total(({ type }) => type === "DEPOSIT"),
    totalWithdrawalsCents: total(({ type }) => type === "WITHDRAWAL"),
    totalExpensesCents: total(({ type }) => type === "EXPENSE"),
    totalCorrectionsIncreaseCents: total(({ type, direction }) => type === "CORRECTION" && direction === "INCREASE"),
    totalCorrectionsDecreaseCents: total(({ type, direction }) => type === "CORRECTION" && direction !== "INCREASE"),
    netImpactCents: sumCents(
      operations.map(({ type, amountCents, direction }) => signedImpactCents(type, amountCents, direction)),
    ),
    count: operations.length,
  };
}

export function calculateCashSummary(
  cashSessionId: string,
  operations = getCashOperationsSummary(cashSessionId),
): CashSummary {
  // Unary + stops SQLite from using the indexes on method and status, which would visit every day's rows.
  return {
    cashSalesCents: sumAmounts(sql`Sale s JOIN Payment p ON p.saleId = s.id
      WHERE s.cashSessionId = ${cashSessionId} AND +s.status <> 'CANCELLED'
      AND +p.method = 'CASH' AND p.status = 'VALIDATED'`),
    cashRefundsCents: sumAmounts(sql`SaleReturn r JOIN RefundPayment p ON p.returnId = r.id
      WHERE r.cashSessionId = ${cashSessionId} AND +r.status = 'COMPLETED' AND +p.method = 'CASH'`),
    cashWithdrawalsCents: operations.totalWithdrawalsCents,
    cashDepositsCents: operations.totalDepositsCents,
    cashExpensesCents: operations.totalExpensesCents,
    cashCorrectionsIncreaseCents: operations.totalCorrectionsIncreaseCents,
    cashCorrectionsDecreaseCents: operations.totalCorrectionsDecreaseCents,
    cashOperationsNetImpactCents: operations.netImpactCents,
  };
}

const sumAmounts = (source: Sql): number =>
  getDatabaseClient().query<{ cents: number | null }>(sql`SELECT sum(p.amountCents) AS cents FROM ${source}`)[0]
    ?.cents ?? 0;

/** Negative when more was taken out than the drawer held. */
export const expectedCashFromSummary = (
  { openingCountedCashCents }: Pick<Row<"CashSession">, "openingCountedCashCents">,
  { cashSalesCents, cashRefundsCents, cashOperationsNetImpactCents }: CashSummary,
): number => openingCountedCashCents + cashSalesCents - cashRefundsCents + cashOperationsNetImpactCents;
