// Which openings of the drawer match the filters of the cash control page. This may run in a worker thread.
import { z } from "zod";
import { cashDrawerHardwareStatuses, cashDrawerOccasions } from "../../../shared/cash/cash-drawer.ts";
import type { SearchedWord } from "../../../shared/searchable.ts";
import type { Language } from "../../../shared/translations/index.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { allOf, among, containing, everyWord, type Sql, sql } from "../../database/layer/index.ts";
import { codesLabelled, shopLanguage, shownWordsContaining } from "../../database/shown-words.ts";
import { choiceFilter } from "../../runtime/schemas.ts";
import { controlFilters, findPageIds, sessionsMatching, usersMatching } from "../control-filters.ts";

export interface CashDrawerEventSummary {
  count: number;
  notConfiguredCount: number;
  sentCount: number;
  failedCount: number;
  simulatedCount: number;
  otherReasonCount: number;
}

export const listCashDrawerEventsSchema = z.object({
  ...controlFilters,
  reason: choiceFilter(cashDrawerOccasions),
  hardwareStatus: choiceFilter(cashDrawerHardwareStatuses),
});
export type Filters = z.output<typeof listCashDrawerEventsSchema>;

/** The summary covers every matching opening, not only those of the page. */
export function findDrawerEventIds(storeId: string, filters: Filters) {
  const matching = matchingEvents(storeId, filters);
  return { ids: findPageIds(sql`CashDrawerEvent`, matching, filters), summary: summarizeDrawerEvents(matching) };
}

function matchingEvents(storeId: string, filters: Filters): Sql {
  const { cashSessionId, userId, from, to, reason, hardwareStatus, search } = filters;
  const conditions = allOf(
    sql`storeId = ${storeId}`,
    cashSessionId && sql`cashSessionId = ${cashSessionId}`,
    userId && sql`openedByUserId = ${userId}`,
    from && sql`createdAt >= ${from}`,
    to && sql`createdAt <= ${to}`,
    reason !== "ALL" && isOccasion(reason),
    hardwareStatus !== "ALL" && sql`hardwareStatus = ${hardwareStatus}`,
    search && everyWord(search, mentionsIn(shopLanguage(storeId))),
  );
  return sql`CashDrawerEvent WHERE ${conditions}`;
}

/** An opening after a sale is stored with a reason that is also given by hand; only its trigger tells them apart. */
function isOccasion(reason: (typeof cashDrawerOccasions)[number]): Sql {
  if (reason === "AUTOMATIC") return sql`triggerKey IS NOT NULL`;
  // Unary + stops SQLite from using the index on the reason, which is the same for nearly every row.
  return sql`(+reason = ${reason} AND triggerKey IS NULL)`;
}

const mentionsIn = (language: Language) => (word: SearchedWord) => {
  const occasions = codesLabelled("cashControl.drawerReason", cashDrawerOccasions, word, language);
  const statuses = codesLabelled("cashControl.hardwareStatus", cashDrawerHardwareStatuses, word, language);
  return sql`${containing(word, sql`reason`)} OR ${shownWordsContaining(sql`note`, word, language)}
    OR ${occasions.reduce((any, occasion) => sql`${any} OR ${isOccasion(occasion)}`, sql`FALSE`)}
    OR ${containing(word, sql`hardwareMessage`)} OR hardwareStatus ${among(statuses)}
    OR openedByUserId IN ${usersMatching(word)} OR cashSessionId IN ${sessionsMatching(word)}`;
};

function summarizeDrawerEvents(matching: Sql): CashDrawerEventSummary {
  const [summary] = getDatabaseClient().query<CashDrawerEventSummary>(sql`
    SELECT count(*) AS count,
      count(*) FILTER (WHERE hardwareStatus = 'NOT_CONFIGURED') AS notConfiguredCount,
      count(*) FILTER (WHERE hardwareStatus = 'SENT') AS sentCount,
      count(*) FILTER (WHERE hardwareStatus = 'FAILED') AS failedCount,
      count(*) FILTER (WHERE hardwareStatus = 'SIMULATED') AS simulatedCount,
      count(*) FILTER (WHERE reason = 'OTHER') AS otherReasonCount
    FROM ${matching}`);
  // An aggregate always gives one row.
  return summary as CashDrawerEventSummary;
}
