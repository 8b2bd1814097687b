// The diagnostics file: a row about the workstation, then log, inbox, outbox and conflicts in the order of time.
// It is built in a worker thread. Payloads, keys and tokens are never read, and every text is redacted.
import { csvCell } from "../../../shared/csv.ts";
import { readJson, stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";
import { appVersion } from "../../runtime/build-settings.ts";
import { AppError } from "../../runtime/errors.ts";
import { localSettingsId } from "../../sync/connection/settings.ts";
import { sanitizeCloudDiagnosticMetadata, sanitizedMetadataJson } from "../../sync/log/metadata-redaction.ts";
import { sanitizeCloudDiagnosticIdentifier, sanitizeCloudDiagnosticText } from "../../sync/log/text-redaction.ts";
import { queueCounts } from "../../sync/queue/rows.ts";
import { isWithin, type Period } from "./day-range.ts";

/**
 * The limit covers the rows of the chosen sources together. The row about the workstation is not
 * counted, so a full export reports 50,001 rows.
 */
const maximumRows = 50_000;

/**
 * The order here is the order of the columns in the file. Lines are read by these names, so a
 * selected column whose name or alias is not listed is silently left out.
 */
const header = `source recordId createdAt updatedAt eventType aggregateType aggregateId status level sourceStoreId
  sourceDeviceId remoteId actorUserId schemaVersion storeRevision aggregateVersion baseAggregateVersion
  currentAggregateVersion retryCount failureClass errorCode errorName firstFailedAt nextRetryAt blockedAt appliedAt
  syncedAt detectedAt resolvedAt resolution outboxId message lastError metadata`.split(/\s+/);

const queueColumns = sql`createdAt, aggregateType, aggregateId, status, schemaVersion, actorUserId, retryCount,
  failureClass, firstFailedAt, nextRetryAt, lastError`;

/**
 * `time` is the column that the period filters, and `isIssue` is the condition for `issuesOnly`.
 * The aliases bring different names under one header: `changeType` becomes `eventType`, and
 * `remoteEventId` becomes `remoteId`.
 */
const sources = {
  LOG: {
    table: sql`SyncLog`,
    time: sql`createdAt`,
    isIssue: sql`level IN ('WARNING', 'ERROR')`,
    columns: sql`createdAt, level, message, metadataJson`,
  },
  INBOX: {
    table: sql`SyncInbox`,
    time: sql`createdAt`,
    isIssue: sql`status IN ('FAILED', 'QUARANTINED', 'BLOCKED_PROTOCOL')
      OR (status = 'APPLIED' AND failureClass = 'REVIEW')`,
    columns: sql`${queueColumns}, changeType AS eventType, sourceStoreId, sourceDeviceId, storeRevision,
      aggregateVersion, remoteId, blockedAt, appliedAt`,
  },
  OUTBOX: {
    table: sql`SyncOutbox`,
    time: sql`createdAt`,
    isIssue: sql`status IN ('FAILED', 'CONFLICT', 'QUARANTINED')`,
    columns: sql`${queueColumns}, eventType, baseAggregateVersion, updatedAt, syncedAt`,
  },
  CONFLICT: {
    table: sql`SyncConflict`,
    time: sql`detectedAt`,
    isIssue: sql`status = 'OPEN'`,
    columns: sql`outboxId, eventType, aggregateType, aggregateId, status, baseAggregateVersion, currentAggregateVersion,
      remoteEventId AS remoteId, resolution, detectedAt, resolvedAt`,
  },
};
type Source = keyof typeof sources;
const sourceNames = Object.keys(sources) as Source[];

export interface DiagnosticsFilters extends Period {
  source: Source | "ALL";
  issuesOnly: boolean;
}

type Cell = string | number | null;
type Line = Record<string, Cell | undefined>;
type StoredRow = Record<string, Cell | Date> & { metadataJson?: string | null };

/**
 * Rows are counted before they are read, so an export over the limit is refused without loading
 * its rows.
 */
export function buildDiagnosticsCsv(
  filters: DiagnosticsFilters,
  exportedAt: Date,
): { content: string; rowCount: number } {
  const db = getDatabaseClient();
  const totals = sourceNames.map((source) => [source, db.countFrom(matching(source, filters))] as const);
  if (totals.reduce((sum, [, total]) => sum + total, 0) > maximumRows) {
    throw new AppError(
      "CLOUD_AUDIT_EXPORT_TOO_LARGE",
      `L’export dépasse ${maximumRows} lignes. Réduisez la période ou choisissez une source; aucun export partiel n’a été produit.`,
    );
  }
  // The workstation's settings come from the database as stored, with the address and the last
  // error. This call is what redacts them, so new fields belong inside it.
  const metadata = sanitizedMetadataJson({
    ...describeWorkstation(exportedAt),
    filters,
    sectionTotals: Object.fromEntries(totals),
  });
  // The row about the workstation is put in front after the sort, so it stays first whatever the
  // dates of the others.
  const lines: Line[] = [
    { source: "CONTEXT", createdAt: exportedAt.toISOString(), metadata },
    ...inOrderOfTime(sourceNames.flatMap((source) => readLines(source, filters))),
  ];
  const table = [header, ...lines.map((line) => header.map((column) => line[column]))];
  // The byte-order mark tells spreadsheets that the file is UTF-8.
  const content = `\uFEFF${table.map((cells) => `${cells.map(csvCell).join(",")}\r\n`).join("")}`;
  // The workstation row counts and the header does not: four events give a `rowCount` of 5.
  return { content, rowCount: lines.length };
}

/**
 * Both the count and the read use this, so they apply the same conditions. A source that was not
 * chosen matches nothing, and still appears in `sectionTotals` with 0.
 */
function matching(source: Source, filters: DiagnosticsFilters): Sql {
  const { table, time, isIssue } = sources[source];
  if (filters.source !== "ALL" && filters.source !== source) return sql`${table} WHERE FALSE`;
  // The brackets are needed because the inbox condition contains an OR. Without them, applied rows
  // marked REVIEW would come through from outside the period.
  return sql`${table} WHERE ${isWithin(time, filters)} AND (${filters.issuesOnly ? isIssue : sql`TRUE`})`;
}

function readLines(source: Source, filters: DiagnosticsFilters): Line[] {
  const select = sql`SELECT id AS recordId, ${sources[source].columns} FROM ${matching(source, filters)}`;
  return getDatabaseClient()
    .query<StoredRow>(select)
    .map(({ metadataJson, ...row }) => {
      // Only the log selects `metadataJson`; for the other sources it is undefined here. The error
      // code and name are taken from the sanitized copy, not from the stored text.
      const metadata = sanitizeCloudDiagnosticMetadata(metadataJson);
      return {
        source,
        ...Object.fromEntries(Object.entries(row).map(([column, value]) => [column, redact(column, value)])),
        errorCode: stringValue(metadata?.errorCode),
        errorName: stringValue(metadata?.errorName),
        metadata: metadata && JSON.stringify(metadata),
      };
    });
}

/**
 * Dates become ISO text, which the sort by time relies on. Numbers and null pass unchanged. The
 * two free-text columns get the redaction for sentences, and other strings the one for
 * identifiers.
 */
function redact(column: string, value: Cell | Date): Cell {
  if (value instanceof Date) return value.toISOString();
  if (typeof value !== "string") return value;
  const isSentence = column === "message" || column === "lastError";
  return isSentence ? sanitizeCloudDiagnosticText(value) : sanitizeCloudDiagnosticIdentifier(value);
}

/**
 * ISO times sort correctly as plain text. Conflicts have no `createdAt`, so `detectedAt` takes its
 * place. At the same instant the source name decides, INBOX before LOG before OUTBOX, and then the
 * record id, compared as text.
 */
const inOrderOfTime = (lines: Line[]): Line[] =>
  lines
    .map((line) => ({ line, key: `${line.createdAt ?? line.detectedAt} ${line.source} ${line.recordId}` }))
    .sort((one, other) => Number(one.key > other.key) - Number(one.key < other.key))
    .map(({ line }) => line);

function describeWorkstation(exportedAt: Date) {
  const db = getDatabaseClient();
  const clock = db.one("SyncChangeState", { id: localSettingsId });
  // Without a settings row `connection` is undefined, and the result below falls back to four
  // empty dates.
  const [connection] = db.query<{ modulesJson: string }>(sql`
    SELECT storeId, deviceId, organizationId, enabled, autoSyncEnabled, autoSyncIntervalMinutes, pullCursor,
      appliedRevision, remoteHeadRevision, checkpointBaselineRevision, syncProtocolVersion, serverMinProtocolVersion,
      serverMaxProtocolVersion, lastConnectedAt, offlineSince, lastSyncAt, lastSuccessfulSyncAt, lastError,
      bootstrapState, apiUrl AS apiOrigin, modulesJson
    FROM CloudConnectionSettings WHERE id = ${localSettingsId}`);
  // `timezoneOffsetMinutes` is UTC minus local time, so a shop two hours ahead of UTC gets -120.
  // It is the offset at the moment of export. `queueCounts` takes no filters, so it can show
  // failures that the chosen rows leave out.
  return {
    ...(connection ?? { lastConnectedAt: null, offlineSince: null, lastSyncAt: null, lastSuccessfulSyncAt: null }),
    modules: readJson(connection?.modulesJson),
    version: clock?.version.toString() ?? null,
    materializedVersion: clock?.materializedVersion.toString() ?? null,
    appVersion,
    exportedAt,
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    timezoneOffsetMinutes: exportedAt.getTimezoneOffset(),
    format: "cloud-audit-csv-v1",
    maximumRows,
    dateFilterSemantics:
      "Local calendar days; createdAt for logs/inbox/outbox, detectedAt for conflicts; inclusive start, exclusive next-day end.",
    queueCounts: queueCounts(),
  };
}
