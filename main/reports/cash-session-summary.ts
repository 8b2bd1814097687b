// The drawer, seen through the cash sessions that were open in a period, or through the one that is named.
import type { Row } from "../../schema/tables.ts";
import { sumOf } from "../../shared/pricing/amounts.ts";
import type { CashSessionSummary, PaymentsSummary } from "../../shared/reports/report-record.ts";
import { CASH_SESSION_CALENDAR_WARNING } from "../../shared/reports/report-warnings.ts";
import { paidCents } from "../../shared/sales/payments.ts";
import { calculateCashSummary, expectedCashFromSummary, summarizeOperations } from "../cash/sessions/cash-summary.ts";
import { getDatabaseClient } from "../database/client.ts";
import { type Sql, sql } from "../database/layer/index.ts";
import { isInPeriod, type ReportScope } from "./report-scope.ts";

interface SessionCash extends Pick<Row<"CashSession">, "id" | "status" | "openingCountedCashCents"> {
  closingExpectedCents: number;
  countedCents: number;
  openingVarianceCents: number;
  closingVarianceCents: number;
}

/** Cash sales and refunds follow the report's sales, not its sessions: a refund belongs to the session of its sale. */
export function readCashSessionSummary(scope: ReportScope, payments: PaymentsSummary): CashSessionSummary {
  const sessions = readSessions(scope);
  const last = sessions.at(-1);
  const operations = summarizeOperations(null, readOperations(scope));
  const closedSessionsCount = sessions.filter(({ status }) => status === "CLOSED").length;
  const areAllClosed = closedSessionsCount === sessions.length;
  const openingVarianceCents = sumOf(sessions, "openingVarianceCents");
  const cashInCents = operations.totalDepositsCents + operations.totalCorrectionsIncreaseCents;
  const cashOutCents =
    operations.totalWithdrawalsCents + operations.totalExpensesCents + operations.totalCorrectionsDecreaseCents;
  return {
    sessionsCount: sessions.length,
    openedSessionsCount: sessions.filter(({ status }) => status === "OPEN").length,
    closedSessionsCount,
    expectedCashCents: last ? expectedCents(last) : 0,
    countedCashCents: areAllClosed ? (last?.countedCents ?? 0) : null,
    varianceCents: areAllClosed ? openingVarianceCents + sumOf(sessions, "closingVarianceCents") : null,
    openingVarianceCents,
    cashSalesCents: paidCents(payments.byMethod, "CASH"),
    cashRefundsCents: paidCents(payments.refundPaymentsByMethod, "CASH"),
    cashInCents,
    cashOutCents,
    cashOperationsNetCents: cashInCents - cashOutCents,
    warning: scope.period.mode === "calendar" ? CASH_SESSION_CALENDAR_WARNING : null,
  };
}

function isChosenSession({ storeId, period }: ReportScope): Sql {
  if (period.cashSessionId) return sql`c.storeId = ${storeId} AND c.id = ${period.cashSessionId}`;
  const { fromInclusive, toExclusive } = period;
  return sql`c.storeId = ${storeId} AND c.openedAt < ${new Date(toExclusive)}
    AND (coalesce(c.closedAt, c.openedAt) >= ${new Date(fromInclusive)} OR c.status = 'OPEN')`;
}

/**
 * In the order of their openings, an open one last. The cash that is missing at an opening was lost since the closing
 * before, so both counts make the variance. A wrong closing count is then made up for by the next opening.
 */
const readSessions = (scope: ReportScope) =>
  getDatabaseClient().query<SessionCash>(sql`
    SELECT c.id, c.status, c.openingCountedCashCents,
      coalesce(c.closingExpectedCashCents, c.expectedCashCents) AS closingExpectedCents,
      coalesce(c.closingCountedCashCents, c.countedCashCents, 0) AS countedCents,
      iif(${hasCountedOpening(scope)}, c.openingDifferenceCents, 0) AS openingVarianceCents,
      coalesce(c.closingDifferenceCents, c.differenceCents, 0) AS closingVarianceCents
    FROM CashSession c WHERE ${isChosenSession(scope)} ORDER BY c.status = 'OPEN', c.openedAt, c.id`);

/** Not one before the period. Older versions also took all the cash of a register's first opening for a difference. */
const hasCountedOpening = ({ period: { cashSessionId, fromInclusive } }: ReportScope): Sql => sql`(
  ${cashSessionId ? sql`TRUE` : sql`c.openedAt >= ${new Date(fromInclusive)}`} AND (c.openingExpectedCashCents <> 0
    OR EXISTS (SELECT 1 FROM CashSession WHERE registerId = c.registerId AND openedAt < c.openedAt)))`;

/** What an open session stores as expected is only its opening count. */
const expectedCents = (session: SessionCash): number =>
  session.status === "OPEN"
    ? expectedCashFromSummary(session, calculateCashSummary(session.id))
    : session.closingExpectedCents;

/** The report of one session has its operations of every date. */
function readOperations(scope: ReportScope) {
  const isOnTime = scope.period.mode === "calendar" ? isInPeriod(sql`+o.createdAt`, scope.period) : sql`TRUE`;
  return getDatabaseClient().query<Pick<Row<"CashOperation">, "type" | "direction" | "amountCents">>(sql`
    SELECT o.type, o.direction, sum(o.amountCents) AS amountCents
    FROM CashSession c CROSS JOIN CashOperation o ON o.cashSessionId = c.id
    WHERE ${isChosenSession(scope)} AND +o.status = 'ACTIVE' AND ${isOnTime} GROUP BY o.type, o.direction`);
}
