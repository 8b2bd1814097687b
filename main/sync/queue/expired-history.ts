// Which rows of the sync history are no longer needed. Finding them reads whole tables, so it runs in a worker thread.

import { dayMs } from "../../../shared/days.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { backupEventType } from "../media/backup-transfer.ts";

const historyRetentionDays = 90;
const resolvedConflictRetentionDays = 180;
const skippedBackupRetentionDays = 2;
/** More than a large shop exchanges in an hour. */
const batchSize = 10_000;

const daysAgo = (days: number) => new Date(now().getTime() - days * dayMs);

interface ExpiredRows {
  table: Sql;
  /** What becomes of the rows, if they are not deleted. */
  emptied?: Sql;
  /** The conditions call the table's row `old`. */
  where: Sql;
  age: Sql;
}

/** Rows under review, rows of an open conflict and rows that prove a checkpoint or a merge of users are kept. */
export const expiredRows = (): ExpiredRows[] => [
  {
    table: sql`SyncOutbox`,
    age: sql`updatedAt`,
    where: sql`status IN ('SYNCED', 'SUPERSEDED') AND updatedAt < ${daysAgo(historyRetentionDays)}
      AND failureClass IS NOT 'REVIEW'
      AND NOT EXISTS (SELECT 1 FROM SyncConflict c
        WHERE c.outboxId = old.id AND (c.status = 'OPEN' OR c.resolution = 'USERS_RBAC_RECONCILED'))
      AND NOT (status = 'SYNCED' AND EXISTS (SELECT 1 FROM SyncAggregateCheckpoint c
        WHERE c.aggregateType = old.aggregateType AND c.aggregateId = old.aggregateId
          AND c.payloadHash = old.payloadHash))`,
  },
  {
    table: sql`SyncInbox`,
    age: sql`createdAt`,
    where: sql`status = 'APPLIED' AND createdAt < ${daysAgo(historyRetentionDays)} AND failureClass IS NOT 'REVIEW'
      AND NOT EXISTS (SELECT 1 FROM SyncConflict c WHERE c.status = 'OPEN' AND c.remoteEventId = old.remoteId)
      AND NOT EXISTS (SELECT 1 FROM SyncAggregateCheckpoint c
        WHERE c.aggregateType = old.aggregateType AND c.aggregateId = old.aggregateId
          AND c.lastEventId = old.remoteId)
      AND NOT EXISTS (SELECT 1 FROM CloudRbacMergeState m WHERE m.lastStoreRevision = old.storeRevision)`,
  },
  // What is skipped is fetched again from the cloud.
  {
    table: sql`SyncInbox`,
    emptied: sql`payloadJson = json_remove(payloadJson, '$.rows[0].content')`,
    age: sql`createdAt`,
    where: sql`status = 'SKIPPED' AND changeType = ${backupEventType} AND payloadJson ->> '$.rows[0].content' IS NOT NULL`,
  },
  // Once there is room, or their module is on, the latest backup of each workstation arrives.
  {
    table: sql`SyncInbox`,
    emptied: sql`status = 'APPLIED', payloadJson = '{}'`,
    age: sql`createdAt`,
    where: sql`status = 'SKIPPED' AND changeType = ${backupEventType}
      AND EXISTS (SELECT 1 FROM SyncInbox later WHERE later.changeType = old.changeType
        AND later.sourceDeviceId IS old.sourceDeviceId
        AND later.createdAt > old.createdAt + ${skippedBackupRetentionDays * dayMs})`,
  },
  { table: sql`SyncLog`, age: sql`createdAt`, where: sql`createdAt < ${daysAgo(historyRetentionDays)}` },
  {
    table: sql`SyncConflict`,
    age: sql`resolvedAt`,
    where: sql`status = 'RESOLVED' AND resolvedAt < ${daysAgo(resolvedConflictRetentionDays)}
      AND resolution IS NOT 'USERS_RBAC_RECONCILED'`,
  },
];

/** The ids of the oldest expired rows, one list for each entry of `expiredRows`. */
export const findExpiredIds = (): string[][] =>
  expiredRows().map(({ table, where, age }) =>
    getDatabaseClient()
      .query<{ id: string }>(sql`SELECT id FROM ${table} AS old WHERE ${where} ORDER BY ${age} LIMIT ${batchSize}`)
      .map(({ id }) => id),
  );
