// The pages of the outbox, the inbox and the log, newest first. Read in a worker thread, and without the payloads.
import type { Row } from "../../../schema/tables.ts";
import type { InboxStatus, OutboxStatus, SyncLogLevel } from "../../../shared/cloud/queue-statuses.ts";
import { type SearchedWord, searchFor } from "../../../shared/searchable.ts";
import { type Language, translateMessage } from "../../../shared/translations/index.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, containing, everyWord, type Sql, sql } from "../../database/layer/index.ts";
import { shopLanguage } from "../../database/shown-words.ts";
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

/**
 * The columns are named one by one so that the payload stays out of the page. Both queues share
 * this list.
 */
const queueColumns = sql`id, schemaVersion, aggregateType, aggregateId, status, failureClass, retryCount, firstFailedAt,
  nextRetryAt, lastError, createdAt`;

/**
 * The refused event types are read once for the page, not for each row.
 */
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

interface LogFilter {
  level: SyncLogLevel | "ALL";
  search: string;
  period: Period;
}

/**
 * An empty search becomes TRUE and skips the reading of the stored messages. The log is selected
 * with all its columns, and `mapLog` redacts the message and the metadata.
 */
export function readLogPage(storeId: string, { level, search, period }: LogFilter, paging: Paging) {
  const found = search ? everyWord(search, logMentions(shopLanguage(storeId))) : sql`TRUE`;
  const source = sql`SyncLog WHERE ${matches(sql`level`, level)} AND ${isWithin(sql`createdAt`, period)} AND ${found}`;
  return readPage(sql`*`, source, paging, mapLog);
}

/** The messages are stored in French and shown translated. There are few different ones, so all of these are read. */
function logMentions(language: Language): (word: SearchedWord) => Sql {
  // In French the stored message is already the shown one, so the direct search on the column is
  // enough.
  const stored =
    language === "fr" ? [] : getDatabaseClient().query<{ message: string }>(sql`SELECT DISTINCT message FROM SyncLog`);
  const messages = stored.map(({ message }) => ({ message, shown: translateMessage(language, message) }));
  // A word can match in three ways: in the stored French text, in the translated text or in the
  // metadata. For the second, the translations are searched in memory, and the French originals of
  // those that match are handed to the query.
  return ({ text: word }) => {
    const isFound = searchFor(word);
    const found = messages.flatMap(({ message, shown }) => (isFound(shown) ? message : []));
    return sql`${containing(word, sql`message`)} OR message ${among(found)} OR ${containing(word, sql`metadataJson`)}`;
  };
}

/** Entries that are logged once are stored as given, so every entry is redacted here again. */
const mapLog = (entry: Row<"SyncLog">) => ({
  ...entry,
  message: sanitizeCloudDiagnosticText(entry.message),
  metadataJson: sanitizedMetadataJson(entry.metadataJson),
});

/**
 * "ALL" is a choice of the filter and not a stored status or level, so it must never reach the
 * comparison.
 */
const matches = (column: Sql, value: string): Sql => (value === "ALL" ? sql`TRUE` : sql`${column} = ${value}`);

/**
 * `source` holds the table and its WHERE clause. The rows and the total both use it, so the total
 * counts the same selection without the page limit.
 */
function readPage<Stored, Item>(
  columns: Sql,
  source: Sql,
  paging: Paging,
  map: (row: Stored) => Item,
): SyncQueuePage<Item> {
  const db = getDatabaseClient();
  const { take, skip } = pageWindow(paging);
  // The id settles the order of rows created at the same instant. Without it, such a row could
  // show up on two pages or on none.
  const rows = db.query<Stored>(
    sql`SELECT ${columns} FROM ${source} ORDER BY createdAt DESC, id DESC LIMIT ${take} OFFSET ${skip}`,
  );
  const total = db.countFrom(source);
  // With 3 rows, `take` 2 and `skip` 0, 2 is less than 3, so there is more. With `skip` 2, 4 is
  // not less than 3, and the page is the last one.
  return { items: rows.map(map), total, ...paging, totalPages: pageCount(total, take), hasMore: skip + take < total };
}
