// A queued row is due while it is pending, or has failed and its retry time has come.
import { getDatabaseClient } from "../../database/client.ts";
import { among, type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { appendOnlySyncEventTypes } from "../contract/event-types.ts";
import type { AggregateKey } from "./checkpoints.ts";
import type { OutboxRow } from "./rows.ts";

/**
 * One condition for each status, to be asked one at a time: each then reads its rows in order from an index and stops
 * at its limit. Together they would sort the whole backlog.
 */
export const dueConditions = (): Sql[] => [
  sql`status = 'PENDING'`,
  sql`status = 'FAILED' AND (nextRetryAt IS NULL OR nextRetryAt <= ${now()})`,
];

/** The outbox rows of a push that never recorded its result. */
export const expiredClaims = (): Sql =>
  sql`status = 'SYNCING' AND (leaseExpiresAt IS NULL OR leaseExpiresAt <= ${now()})`;

/** The states of an aggregate that the cloud has not confirmed and that nothing has replaced. */
export const waitingStates = ({ aggregateType, aggregateId }: AggregateKey) =>
  getDatabaseClient().query<Pick<OutboxRow, "id" | "status">>(sql`
    SELECT id, status FROM SyncOutbox
    WHERE aggregateType = ${aggregateType} AND aggregateId = ${aggregateId}
      AND status NOT IN ('SYNCED', 'SUPERSEDED') AND NOT eventType ${among(appendOnlySyncEventTypes)}`);
