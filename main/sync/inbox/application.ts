// One pass over the inbox: the due events are applied in journal order, each in a transaction of its own.

import { setImmediate as yieldToOthers } from "node:timers/promises";
import { parseStoredModules } from "../../../shared/cloud/modules.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, type Sql, sql } from "../../database/layer/index.ts";
import { fillInLateLinks } from "../appliers/late-links.ts";
import { repairRefusedCatalogVersions } from "../catalog-repair/refused-versions.ts";
import { convergeEqualConflicts } from "../conflicts/convergence.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import { dueConditions } from "../queue/due-rows.ts";
import type { InboxRow } from "../queue/rows.ts";
import { applyReceivedEvent, type Outcome } from "./event-transaction.ts";
import { recordInboxFailure } from "./failure.ts";
import { requeueNowApplicableInboxEvents } from "./requeue.ts";

export const inboxPassSize = 50;

export interface ApplyResult {
  appliedCount: number;
  failedCount: number;
  /** Also counts the rows that were left as they are. */
  attemptedCount: number;
}

/**
 * The failure of an event is recorded on its row, never thrown. With `bootstrap`, the events of a snapshot are applied
 * in the order of their arrival, whatever their versions and the local changes.
 */
export async function applyPendingInboxEvents(
  settings: CloudSettings,
  { bootstrap = false } = {},
): Promise<ApplyResult> {
  if (!bootstrap) await clearProvenBlocks(settings);
  requeueNowApplicableInboxEvents(settings);
  const result = { appliedCount: 0, failedCount: 0, attemptedCount: 0 };
  const blockedAggregates = new Set<string | null>();
  let handledCount = 0;
  for (const { id, aggregateType, aggregateId } of readyInboxRows(settings, bootstrap)) {
    await yieldToOthers();
    result.attemptedCount++;
    const aggregate = aggregateType && aggregateId ? `${aggregateType}\0${aggregateId}` : null;
    if (aggregate && blockedAggregates.has(aggregate)) continue;
    const outcome = await attempt(id, settings, bootstrap);
    if (outcome === "APPLIED") result.appliedCount++;
    else blockedAggregates.add(aggregate);
    if (outcome === "FAILED") result.failedCount++;
    // Rows that wait for their own aggregate don't count, or one open conflict could hold up every later event.
    if (outcome !== "HELD_BY_OUTBOX" && ++handledCount === inboxPassSize) break;
  }
  await fillInLateLinks();
  return result;
}

/** Some conflicts and refused versions need no person. Ending them first lets the events behind them through. */
async function clearProvenBlocks({ storeId, modulesJson }: CloudSettings): Promise<void> {
  await convergeEqualConflicts(storeId);
  if (storeId && parseStoredModules(modulesJson).receiveProductsCatalog) repairRefusedCatalogVersions(storeId);
}

async function attempt(id: string, settings: CloudSettings, bootstrap: boolean): Promise<Outcome | "FAILED"> {
  const row = getDatabaseClient().get("SyncInbox", { id });
  try {
    return await applyReceivedEvent(row, settings, bootstrap);
  } catch (error) {
    recordInboxFailure(row, error);
    return "FAILED";
  }
}

type DueRow = Pick<InboxRow, "id" | "aggregateType" | "aggregateId" | "storeRevisionNumber" | "createdAt">;

/** Reads page by page, and without payloads: an event can hold an image. */
function* readyInboxRows({ modulesJson }: CloudSettings, isArrivalOrder: boolean): Generator<DueRow> {
  // Unary + stops SQLite from using the index of types, which holds the whole history.
  const isEnabled = sql`+changeType ${among(enabledIncomingEventTypes(modulesJson))}`;
  const byArrival = (row: DueRow) => sql`(createdAt, id) > (${row.createdAt}, ${row.id})`;
  if (isArrivalOrder) return yield* dueRowsInOrder(isEnabled, sql`createdAt, id`, byArrival);
  yield* dueRowsInOrder(
    sql`${isEnabled} AND storeRevisionNumber IS NOT NULL`,
    sql`storeRevisionNumber, createdAt, id`,
    (row) => sql`(storeRevisionNumber, createdAt, id) > (${row.storeRevisionNumber}, ${row.createdAt}, ${row.id})`,
  );
  yield* dueRowsInOrder(sql`${isEnabled} AND storeRevisionNumber IS NULL`, sql`createdAt, id`, byArrival);
}

function* dueRowsInOrder(condition: Sql, order: Sql, follows: (row: DueRow) => Sql): Generator<DueRow> {
  const firstPage = sql`ORDER BY ${order} LIMIT ${inboxPassSize}`;
  let last: DueRow | undefined;
  do {
    const isUnread = last ? follows(last) : sql`TRUE`;
    const [pending, failed] = dueConditions().map(
      (isDue) => sql`SELECT * FROM (
        SELECT id, aggregateType, aggregateId, storeRevisionNumber, createdAt FROM SyncInbox
        WHERE ${isDue} AND ${condition} AND ${isUnread} ${firstPage})`,
    );
    const page = getDatabaseClient().query<DueRow>(sql`${pending} UNION ALL ${failed} ${firstPage}`);
    yield* page;
    last = page[inboxPassSize - 1];
  } while (last);
}
