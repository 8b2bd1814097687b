// The credit granted and settled in a period, and what customers owe now. The filters of the report don't apply.
import type { Row } from "../../schema/tables.ts";
import { sumOf } from "../../shared/pricing/amounts.ts";
import type { CreditSummary } from "../../shared/reports/report-record.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { isInPeriod, type ReportScope } from "./report-scope.ts";

type MovementType = Row<"CustomerCreditMovement">["type"];

/**
 * A movement type without movements in the period gives 0, and `movementCount` covers the
 * movements of all types, not just the two that are shown.
 */
export function readCreditSummary({ storeId, period }: ReportScope): CreditSummary {
  const db = getDatabaseClient();
  // Shared by both queries, so a deleted customer drops out of the movements as well as out of the
  // debt.
  const isCustomerOfStore = sql`c.storeId = ${storeId} AND c.deletedAt IS NULL`;
  // `CROSS JOIN` makes SQLite read the movements first, and the `+` keeps an index on the type
  // from being used for the grouping.
  const movements = db.query<{ type: MovementType; amountCents: number; count: number }>(sql`
    SELECT m.type, sum(m.amountCents) AS amountCents, count(*) AS count
    FROM CustomerCreditMovement m CROSS JOIN Customer c ON c.id = m.customerId
    WHERE ${isInPeriod(sql`m.createdAt`, period)} AND ${isCustomerOfStore} GROUP BY +m.type`);
  // A sum without GROUP BY gives one row even when no customer matches, with null for the sum,
  // which becomes 0 below. Inactive customers are left out here, though their movements still
  // count.
  const [debt] = db.query<{ cents: number | null }>(
    sql`SELECT sum(c.balanceDueCents) AS cents FROM Customer c WHERE ${isCustomerOfStore} AND c.active`,
  );
  const amountOf = (wanted: MovementType) => movements.find(({ type }) => type === wanted)?.amountCents ?? 0;
  // A negative sum of credit sales shows as 0, while settlements lose their sign: -500 is reported
  // as 500.
  return {
    periodCreditSalesCents: Math.max(0, amountOf("SALE_CREDIT")),
    periodCreditSettlementsCents: Math.abs(amountOf("PAYMENT")),
    currentUnpaidCreditBalanceCents: debt?.cents ?? 0,
    movementCount: sumOf(movements, "count"),
  };
}
