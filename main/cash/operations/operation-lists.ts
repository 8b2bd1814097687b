// The cash operations of the open cash day, for the till, and of any period, for the cash control page.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { cashOperationTypes } from "../../../shared/cash/cash-operations.ts";
import { sumOf } from "../../../shared/pricing/amounts.ts";
import type { SearchedWord } from "../../../shared/searchable.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { allOf, containing, everyWord, type Sql, sql } from "../../database/layer/index.ts";
import { shopLanguage, shownWordsContaining } from "../../database/shown-words.ts";
import { choiceFilter } from "../../runtime/schemas.ts";
import { controlFilters, findPageIds, sessionsMatching, usersMatching } from "../control-filters.ts";
import {
  type CashOperationsSummary,
  calculateCashSummary,
  expectedCashFromSummary,
  getCashOperationsSummary,
  summarizeOperations,
} from "../sessions/cash-summary.ts";
import { currentOpenCashSession, describeOpenSession } from "../sessions/open-session.ts";
import { loadCashOperations, loadSessionOperations, mapCashOperation } from "./operation-record.ts";

/**
 * The answer when no cash day is open: zero totals and a null cash session id, in the same shape
 * as a real summary.
 */
const emptySummary = summarizeOperations(null, []);

/**
 * Loads the operations once and hands them on: the summary is made from them, and the expected
 * cash from that summary. List, totals and balance thus rest on the same rows.
 */
export function listCurrentSessionCashOperations(token: string) {
  const open = currentOpenCashSession(requireAuth(token, "cash_operations.read").storeId);
  if (!open) return { cashSession: null, operations: [], summary: emptySummary };
  const operations = loadSessionOperations(open.id);
  const summary = getCashOperationsSummary(open.id, operations);
  const expectedCashCents = expectedCashFromSummary(open, calculateCashSummary(open.id, summary));
  return {
    cashSession: { ...describeOpenSession(open), expectedCashCents },
    operations: operations.map(mapCashOperation),
    summary,
  };
}

export function summaryCurrentSessionCashOperations(token: string): CashOperationsSummary {
  const open = currentOpenCashSession(requireAuth(token, "cash_operations.read").storeId);
  return open ? getCashOperationsSummary(open.id) : emptySummary;
}

/**
 * A choice left out counts as "ALL". The amount bounds apply to the unsigned amount, so a minimum
 * of 20 also finds an expense of 20.
 */
const listCashOperationsSchema = z.object({
  ...controlFilters,
  type: choiceFilter(cashOperationTypes),
  status: choiceFilter(["ACTIVE", "CANCELLED"]),
  impact: choiceFilter(["POSITIVE", "NEGATIVE"]),
  minAmountCents: z.int().min(0).optional(),
  maxAmountCents: z.int().min(0).optional(),
});
type Filters = z.output<typeof listCashOperationsSchema>;

/** The summary covers every matching operation, not only those of the page. */
export function listCashOperations(token: string, input: z.input<typeof listCashOperationsSchema>) {
  const { storeId } = requireAuth(token, "cash_control.read");
  const filters = listCashOperationsSchema.parse(input);
  // One condition feeds both the page and the summary, so a new filter belongs in
  // matchingOperations, where it reaches both.
  const matching = matchingOperations(storeId, filters);
  // The ids settle which rows are on the page; loadCashOperations then sorts those rows itself,
  // newest first.
  const items = loadCashOperations(findPageIds(sql`o`, matching, filters)).map(mapCashOperation);
  const summary = summarizeControlOperations(matching);
  return { items, total: summary.count, page: filters.page, pageSize: filters.pageSize, summary };
}

/**
 * Only a correction looks at its direction, as the other types have none. Status plays no part
 * here: a cancelled decrease still matches NEGATIVE unless the status filter leaves it out.
 */
const impactConditions = {
  POSITIVE: sql`(o.type = 'DEPOSIT' OR (o.type = 'CORRECTION' AND o.direction = 'INCREASE'))`,
  NEGATIVE: sql`(o.type IN ('WITHDRAWAL', 'EXPENSE') OR (o.type = 'CORRECTION' AND o.direction = 'DECREASE'))`,
};

/**
 * Builds the part of a query from the table name to the end of its conditions. The alias `o` must
 * stay, since findPageIds and the summary query refer to it.
 */
function matchingOperations(storeId: string, filters: Filters): Sql {
  const { cashSessionId, userId, from, to, minAmountCents, maxAmountCents, type, status, impact, search } = filters;
  // Filters that are not set yield no condition. The amounts are compared with undefined because 0
  // is a valid bound and would be lost in a plain truth test. Bounds of dates and amounts are
  // inclusive.
  const conditions = allOf(
    sql`s.storeId = ${storeId}`,
    cashSessionId && sql`o.cashSessionId = ${cashSessionId}`,
    userId && sql`o.createdByUserId = ${userId}`,
    from && sql`o.createdAt >= ${from}`,
    to && sql`o.createdAt <= ${to}`,
    minAmountCents !== undefined && sql`o.amountCents >= ${minAmountCents}`,
    maxAmountCents !== undefined && sql`o.amountCents <= ${maxAmountCents}`,
    type !== "ALL" && sql`o.type = ${type}`,
    status !== "ALL" && sql`o.status = ${status}`,
    impact !== "ALL" && impactConditions[impact],
    search && isFound(search, storeId),
  );
  // The store is known through the cash session, hence the join.
  return sql`CashOperation o CROSS JOIN CashSession s ON s.id = o.cashSessionId WHERE ${conditions}`;
}

/** By its own texts, together with the name of who made or approved it. */
function isFound(search: string, storeId: string): Sql {
  const language = shopLanguage(storeId);
  const mentions = (word: SearchedWord) => sql`${shownWordsContaining(sql`o.reason`, word, language)}
    OR ${containing(word, sql`o.note`)} OR o.cashSessionId IN ${sessionsMatching(word)}`;
  // Each word must be found, but different words may match different fields. The creator and the
  // approver are tried in separate passes, so one word from the creator's name and one from the
  // approver's don't match together unless the reason, note or session holds one of them.
  return sql`(${everyWord(search, (word) => sql`${mentions(word)} OR o.createdByUserId IN ${usersMatching(word)}`)}
    OR ${everyWord(search, (word) => sql`${mentions(word)} OR o.approvedByUserId IN ${usersMatching(word)}`)})`;
}

type OperationGroup = Pick<Row<"CashOperation">, "type" | "direction" | "status" | "amountCents"> & { count: number };

/**
 * Lets the database add up the matches by type, direction and status, however many there are. Each
 * group then goes through summarizeOperations like a single operation with the summed amount,
 * which works because its members share one type and direction and so one sign.
 */
function summarizeControlOperations(matching: Sql) {
  const groups = getDatabaseClient().query<OperationGroup>(sql`
    SELECT o.type, o.direction, o.status, sum(o.amountCents) AS amountCents, count(*) AS count
    FROM ${matching} GROUP BY o.type, o.direction, o.status`);
  const countOf = (counted: readonly OperationGroup[]) => sumOf(counted, "count");
  const active = groups.filter(({ status }) => status === "ACTIVE");
  // Amounts come from active groups alone. The count made here is dropped because it would leave
  // out the cancelled operations, which the list does show.
  const { cashSessionId: _, count: __, ...totals } = summarizeOperations(null, active);
  // A cancelled correction is sensitive on both grounds but counts once, since each group is
  // tested a single time.
  return {
    count: countOf(groups),
    activeCount: countOf(active),
    cancelledCount: countOf(groups) - countOf(active),
    sensitiveCount: countOf(groups.filter(({ type, status }) => type === "CORRECTION" || status === "CANCELLED")),
    ...totals,
  };
}
