// One pass over the inbox: the due events are applied in journal order, each whole or not at all.
import { parseStoredModules } from "../../../shared/cloud/modules.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, type Sql, sql } from "../../database/layer/index.ts";
import { settleContestedCodes } from "../appliers/item-codes.ts";
import { fillInLateLinks } from "../appliers/late-links.ts";
import { repairRefusedCatalogVersions } from "../catalog-repair/refused-versions.ts";
import { convergeEqualConflicts } from "../conflicts/convergence.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import { carriesFiles } from "../media/event-files.ts";
import { adoptOlderNotes } from "../outgoing/merged-collections.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { dueConditions } from "../queue/due-rows.ts";
import type { InboxRow } from "../queue/rows.ts";
import { type ApplyContext, applyEvent, applyEventWithFiles, type Outcome } from "./event-transaction.ts";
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
  await adoptOlderNotes();
  if (!bootstrap) await clearProvenBlocks(settings);
  requeueNowApplicableInboxEvents(settings);
  const pass = new Pass(readyInboxRows(settings, bootstrap));
  const context = { settings, bootstrap };
  // Files are written outside a transaction, so an event that brings some interrupts the slices.
  for (;;) {
    const row = await inSlices(applyUpToFiles(pass, context));
    if (!row) break;
    pass.record(row, await applyEventWithFiles(row, context).catch((error) => failed(row, error)));
  }
  await fillInLateLinks();
  settleContestedCodes();
  return pass.result;
}

/** Applies the rows of the pass until one brings files, and returns that one. */
function* applyUpToFiles(pass: Pass, context: ApplyContext): Steps<InboxRow | null> {
  for (let row = pass.nextRow(); row; row = pass.nextRow()) {
    if (carriesFiles(row.changeType)) return row;
    try {
      pass.record(row, applyEvent(row, context));
    } catch (error) {
      pass.record(row, failed(row, error));
    }
    yield;
  }
  return null;
}

function failed(row: InboxRow, error: unknown): "FAILED" {
  recordInboxFailure(row, error);
  return "FAILED";
}

/** Hands out the due rows, except those behind an event of their aggregate that was not applied. */
class Pass {
  readonly result: ApplyResult = { appliedCount: 0, failedCount: 0, attemptedCount: 0 };
  readonly #dueRows: Iterator<DueRow>;
  readonly #blockedAggregates = new Set<string>();
  #handledCount = 0;

  constructor(dueRows: Iterator<DueRow>) {
    this.#dueRows = dueRows;
  }

  nextRow(): InboxRow | null {
    while (this.#handledCount < inboxPassSize) {
      const { done, value: due } = this.#dueRows.next();
      if (done) break;
      this.result.attemptedCount++;
      if (!this.#blockedAggregates.has(aggregateName(due))) return getDatabaseClient().get("SyncInbox", { id: due.id });
    }
    return null;
  }

  record(row: InboxRow, outcome: Outcome | "FAILED"): void {
    if (outcome === "APPLIED") this.result.appliedCount++;
    else this.#blockedAggregates.add(aggregateName(row));
    if (outcome === "FAILED") this.result.failedCount++;
    // Rows that wait for their own aggregate don't count, or one open conflict could hold up every later event. Nor does a
    // backup without room.
    if (outcome !== "HELD_BY_OUTBOX" && outcome !== "SET_ASIDE") this.#handledCount++;
  }
}

/** An event without an aggregate stands alone. */
const aggregateName = ({ id, aggregateType, aggregateId }: DueRow): string =>
  aggregateType && aggregateId ? `${aggregateType}\0${aggregateId}` : id;

/** Some conflicts and refused versions need no person. Ending them first lets the events behind them through. */
async function clearProvenBlocks({ storeId, modulesJson }: CloudSettings): Promise<void> {
  await convergeEqualConflicts(storeId);
  if (storeId && parseStoredModules(modulesJson).receiveProductsCatalog) repairRefusedCatalogVersions(storeId);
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
