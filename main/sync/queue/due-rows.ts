// A queued row is due while it is pending, or has failed and its retry time has come.
import { getDatabaseClient } from "../../database/client.ts";
import { among, type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { appendOnlySyncEventTypes, bootstrapEventTypeOrder, type EventType } from "../contract/event-types.ts";
import { refusedEventTypes } from "../kept-changes.ts";
import type { AggregateKey } from "./checkpoints.ts";
import type { OutboxRow } from "./rows.ts";

/** No retry delay and no lease is this long. A later end was stored while the clock was ahead. */
const longestWaitMs = 60 * 60_000;

export const isOver = (end: Sql): Sql =>
  sql`(${end} IS NULL OR ${end} <= ${now()} OR ${end} > ${new Date(now().getTime() + longestWaitMs)})`;

/**
 * For the inbox, one condition for each status, to be asked one at a time: each then reads its rows in order from an
 * index and stops at its limit. Together they would sort the whole backlog.
 */
export const dueConditions = (): [pending: Sql, failed: Sql] => [
  sql`status = 'PENDING'`,
  sql`status = 'FAILED' AND ${isOver(sql`nextRetryAt`)}`,
];

/**
 * The outbox rows that the cloud is still to get. Hundreds of thousands can wait, and those of one type are found in order
 * among them.
 */
export const unsentEvents = sql`SyncOutbox INDEXED BY SyncOutbox_eventType_createdAt_id_idx
  WHERE status IN ('PENDING', 'FAILED')`;

export const dueEvents = (): Sql => sql`${unsentEvents} AND ${isOver(sql`nextRetryAt`)}`;

/** What this workstation may send, records before those that refer to them. */
export function sendableEventTypes(): EventType[] {
  const refused = refusedEventTypes();
  return bootstrapEventTypeOrder.filter((type) => !refused.includes(type));
}

/** The outbox rows of a push that never recorded its result. */
export const expiredClaims = (): Sql => sql`status = 'SYNCING' AND ${isOver(sql`leaseExpiresAt`)}`;

/** The states of an aggregate that the cloud has not confirmed and that nothing has replaced. */
export const waitingStates = ({ aggregateType, aggregateId }: AggregateKey) =>
  getDatabaseClient().query<Pick<OutboxRow, "id" | "status">>(sql`
    SELECT id, status FROM SyncOutbox
    WHERE aggregateType = ${aggregateType} AND aggregateId = ${aggregateId}
      AND status NOT IN ('SYNCED', 'SUPERSEDED') AND NOT eventType ${among(appendOnlySyncEventTypes)}`);
