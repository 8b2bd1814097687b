// The pages of the outbox, the inbox and the log, newest first. Read in a worker thread, and without the payloads.
import type { Row } from "../../../schema/tables.ts";
import type { InboxStatus, OutboxStatus, SyncLogLevel } from "../../../shared/cloud/queue-statuses.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { containingCode, everyWord, noteContaining, type Sql, sql } from "../../database/layer/index.ts";
import { pageCount, pageWindow } from "../../runtime/schemas.ts";
import { refusedEventTypes } from "../../sync/kept-changes.ts";
import { sanitizedMetadataJson } from "../../sync/log/metadata-redaction.ts";
import { sanitizeCloudDiagnosticText } from "../../sync/log/text-redaction.ts";
import { mapInbox, mapOutbox, type OutboxRow } from "../../sync/queue/rows.ts";
import { isWithin, type Period } from "./day-range.ts";

interface Paging {
  page: number;
  pageSize: number;
}

export interface SyncQueuePage<Item> extends Paging {
  items: Item[];
  total: number;
  totalPages: number;
  hasMore: boolean;
}

const queueColumns = sql`id, schemaVersion, aggregateType, aggregateId, status, failureClass, retryCount, firstFailedAt,
  nextRetryAt, lastError, createdAt`;

export function readOutboxPage(status: OutboxStatus | "ALL", paging: Paging) {
  const columns = sql`${queueColumns}, eventType, baseAggregateVersion, updatedAt, syncedAt`;
  const refused: readonly string[] = refusedEventTypes();
  const describe = (row: OutboxRow) => ({
    ...mapOutbox(row),
    /** It waits until this workstation may send it. */
    awaitsRight: row.status === "PENDING" && refused.includes(row.eventType),
  });
  return readPage(columns, sql`SyncOutbox WHERE ${matches(sql`status`, status)}`, paging, describe);
}

export function readInboxPage(status: InboxStatus | "ALL", paging: Paging) {
  const columns = sql`${queueColumns}, changeType, remoteId, aggregateVersion, sourceStoreId, sourceDeviceId,
    storeRevision, idempotencyKey, blockedAt, appliedAt`;
  return readPage(columns, sql`SyncInbox WHERE ${matches(sql`status`, status)}`, paging, mapInbox);
}

export function readLogPage(level: SyncLogLevel | "ALL", search: string, period: Period, paging: Paging) {
  const found = everyWord(
    search,
    (word) => sql`${noteContaining(sql`message`, word)} OR metadataJson ${containingCode(word)}`,
  );
  const source = sql`SyncLog WHERE ${matches(sql`level`, level)} AND ${isWithin(sql`createdAt`, period)} AND ${found}`;
  return readPage(sql`*`, source, paging, mapLog);
}

/** Entries that are logged once are stored as given, so every entry is redacted here again. */
const mapLog = (entry: Row<"SyncLog">) => ({
  ...entry,
  message: sanitizeCloudDiagnosticText(entry.message),
  metadataJson: sanitizedMetadataJson(entry.metadataJson),
});

const matches = (column: Sql, value: string): Sql => (value === "ALL" ? sql`TRUE` : sql`${column} = ${value}`);

function readPage<Stored, Item>(
  columns: Sql,
  source: Sql,
  paging: Paging,
  map: (row: Stored) => Item,
): SyncQueuePage<Item> {
  const db = getDatabaseClient();
  const { take, skip } = pageWindow(paging);
  const rows = db.query<Stored>(
    sql`SELECT ${columns} FROM ${source} ORDER BY createdAt DESC, id DESC LIMIT ${take} OFFSET ${skip}`,
  );
  const total = db.countFrom(source);
  return { items: rows.map(map), total, ...paging, totalPages: pageCount(total, take), hasMore: skip + take < total };
}
