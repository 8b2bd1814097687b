// The metadata of the sync log keeps only the keys listed here, each with the kind of value that is expected of it.
import { editableCloudCapabilities, legacyCloudCapability } from "../../../shared/cloud/capabilities.ts";
import { moduleKeys } from "../../../shared/cloud/modules.ts";
import { isRecord, type JsonObject, readJson } from "../../../shared/untrusted.ts";
import { parseHttpUrl } from "../connection/api-url.ts";
import { sanitizeCloudDiagnosticIdentifier, sanitizeCloudDiagnosticText } from "./text-redaction.ts";

/**
 * Without the trim, a list that starts on a new line would get an empty string as a key.
 */
const words = (list: string): ReadonlySet<unknown> => new Set(list.trim().split(/\s+/));

const freeTextKeys = words("message error reason lastError previousError pullError ackError pushError connectionError");
/**
 * Strings, dates and null pass under these keys, but numbers do not: an `aggregateVersion` of 3 is
 * dropped, while "3" stays.
 */
const identifierKeys = words(`
  phase inboxId outboxId conflictId eventType changeType entityType cloudId aggregateType aggregateId aggregateVersion
  baseAggregateVersion currentAggregateVersion remoteId remoteEventId lastEventId sourceStoreId sourceDeviceId
  cloudStoreId storeId deviceId organizationId actorUserId requestedByUserId status previousStatus resolution
  failureClass previousFailureClass errorCode errorName firstFailedAt failedAt nextRetryAt blockedAt appliedAt syncedAt
  createdAt updatedAt detectedAt resolvedAt previousFirstFailedAt previousNextRetryAt previousBlockedAt lastSyncAt
  lastSuccessfulSyncAt lastConnectedAt offlineSince exportedAt rotatedAt nextCursor pullCursor appliedRevision
  remoteHeadRevision storeRevision lastStoreRevision headRevision baselineRevision checkpointBaselineRevision version
  materializedVersion bootstrapState bootstrapSnapshotId bootstrapStartedAt bootstrapCompletedAt source dateFrom dateTo
  dateFromInclusive dateToExclusive timezone dateFilterSemantics format clientVersion remoteVersion serverVersion
  appVersion baseRevision remoteStatus imageStorage activatedDeviceRole apiUrl healthUrl pushUrl requiredCapability`);
/**
 * Booleans, finite numbers and null pass here; a `latencyMs` of "slow" is dropped.
 */
const scalarKeys = words(`
  schemaVersion protocolVersion syncProtocolVersion serverMinProtocolVersion serverMaxProtocolVersion retryCount
  previousRetryCount latencyMs statusCode httpStatus durationMs enabled autoSyncEnabled autoSyncIntervalMinutes
  issuesOnly success simulated supported mediaReconciliationSupported timezoneOffsetMinutes maximumRows r2Configured
  pullSkipped hasMore hasDeviceToken apiUrlConfigured activationCodeProvided referenceAliasesVersion`);
/**
 * Unlike under the scalar keys, null is dropped: { pending: 2, failed: null } leaves only
 * `pending`.
 */
const countKeys = words(`
  pending syncing synced failed conflicts quarantined inboxPending inboxFailed inboxBlocked LOG INBOX OUTBOX CONFLICT`);
/**
 * An object under these keys is filtered by the same lists. `error` is also a free-text key, so a
 * string there is redacted and kept.
 */
const objectKeys = words("queueCounts dependency filters sectionTotals context error diagnostic");
const arrayKeys = words("changedFields eventTypes supersededOutboxIds replacementOutboxIds");
const knownCapabilities = new Set<unknown>(["*", "sync:write", legacyCloudCapability, ...editableCloudCapabilities]);

/**
 * The outermost object has depth 0, so an object at depth 6 still passes and one at depth 7 is
 * dropped.
 */
const maxDepth = 6;

/** Takes an object or its JSON text. Anything else gives null. */
export function sanitizeCloudDiagnosticMetadata(metadata: object | string | null | undefined): JsonObject | null {
  return visit(typeof metadata === "string" ? readJson(metadata) : metadata, 0, new Set()) ?? null;
}

/** The same as a JSON text. */
export function sanitizedMetadataJson(metadata: object | string | null | undefined): string | null {
  const clean = sanitizeCloudDiagnosticMetadata(metadata);
  // Null stays null, but an object that has lost all its members is still stored, as "{}".
  return clean && JSON.stringify(clean);
}

function visit(value: unknown, depth: number, seen: Set<object>): JsonObject | undefined {
  // `seen` holds every object entered during this call, not only the parents. That ends a cycle,
  // and it also drops the second of two members that share one object.
  if (!isRecord(value) || depth > maxDepth || seen.has(value)) return undefined;
  seen.add(value);
  const clean: JsonObject = {};
  for (const [key, member] of Object.entries(value)) {
    const kept = objectKeys.has(key) && isRecord(member) ? visit(member, depth + 1, seen) : keep(key, member);
    // Undefined leaves the key out, while null is a value that stays.
    if (kept !== undefined) clean[key] = kept;
  }
  return clean;
}

/** What may be stored of a member, or undefined. */
function keep(key: string, value: unknown): unknown {
  // This key is in none of the lists, so it is settled first. User name, password, path and query
  // are cut off, and a value that gives no origin becomes null.
  if (key === "apiOrigin") return typeof value === "string" ? (parseHttpUrl(value)?.origin ?? null) : null;
  // A date is judged again as its ISO text, so a scalar or count key does not keep it. An invalid
  // date is judged as null.
  if (value instanceof Date) return keep(key, value.toJSON());
  if (Array.isArray(value)) return keepList(key, value);
  if (isRecord(value)) return key === "modules" ? keepFlags(value) : undefined;
  if (value === null) return freeTextKeys.has(key) || identifierKeys.has(key) || scalarKeys.has(key) ? null : undefined;
  if (typeof value === "string") {
    if (freeTextKeys.has(key)) return sanitizeCloudDiagnosticText(value);
    return identifierKeys.has(key) ? sanitizeCloudDiagnosticIdentifier(value) : undefined;
  }
  // A name of plain letters that ends in "Count", such as `pulledCount`, needs no listing. NaN and
  // infinite numbers are dropped, since JSON would write them as null.
  const takesScalar = scalarKeys.has(key) || countKeys.has(key) || /^[A-Za-z]+Count$/.test(key);
  return takesScalar && (typeof value === "boolean" || Number.isFinite(value)) ? value : undefined;
}

function keepList(key: string, items: readonly unknown[]): unknown[] | undefined {
  if (key === "capabilities") return items.filter((item) => knownCapabilities.has(item));
  if (!arrayKeys.has(key)) return undefined;
  // Items that are not strings, contain a space or exceed 300 characters are dropped one by one,
  // and the rest of the list stays. An item of the right shape can still hold a secret, so it is
  // redacted too.
  return items
    .filter((item): item is string => typeof item === "string" && /^\w[\w.:-]{0,299}$/.test(item))
    .map(sanitizeCloudDiagnosticIdentifier);
}

/**
 * Going through the known modules, not the given keys, keeps unknown names out.
 */
const keepFlags = (flags: JsonObject): JsonObject =>
  Object.fromEntries(moduleKeys.filter((key) => typeof flags[key] === "boolean").map((key) => [key, flags[key]]));
