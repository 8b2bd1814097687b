// An event that waited too long for another record or for its previous version is quarantined. It comes back once the
// stored error, the payload and the local data together prove that the cause is gone.
import { parseMissingDependency, parseVersionGap } from "../../../shared/cloud/messages.ts";
import { isRecord, type JsonObject, safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { sha256 } from "../contract/digests.ts";
import { isChunkOf, payloadSchemaVersion } from "../contract/envelope.ts";
import { type EventType, enabledIncomingEventTypes, eventTypes } from "../contract/event-types.ts";
import { parseRevision } from "../contract/revisions.ts";
import {
  type AwaitedDependency,
  canResolveDomainSyncDependency,
  resolveSyncDependencyId,
  unlessRefused,
} from "../identity/dependencies.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { hasAppliedReferenceAlias } from "../identity/received-aliases.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { confirmCloudAggregateCheckpoint, findCheckpoint } from "../queue/checkpoints.ts";
import { createQuarantineScan } from "../queue/quarantine-scan.ts";
import { type InboxRow, previousQuarantine } from "../queue/rows.ts";
import { groupsWithArrivals } from "./arrivals.ts";
import { maxInboxRetryCount } from "./failure.ts";
import { refersTo } from "./reference-paths.ts";

/**
 * The scan below justifies the narrowing: it selects by the enabled types, and a null `lastError`
 * matches neither of its two conditions on the error.
 */
type Candidate = InboxRow & { changeType: EventType; lastError: string };

const pageSize = 50;
/**
 * Pages by id, so rows that stay in quarantine don't hide those behind them. The GLOB lets in
 * whatever merely begins like a version error; `previousVersionProof` then parses it strictly. The
 * retry limit leaves out rows that were quarantined before they had used up their attempts.
 */
const nextCandidates = createQuarantineScan(pageSize, (afterId, cloudStoreId, types: EventType[], errors: string[]) =>
  getDatabaseClient().query<Candidate>(sql`
    SELECT * FROM SyncInbox
    WHERE status = 'QUARANTINED' AND failureClass = 'DEPENDENCY' AND retryCount >= ${maxInboxRetryCount}
      AND sourceStoreId = ${cloudStoreId} AND schemaVersion = ${payloadSchemaVersion} AND +changeType ${among(types)}
      AND (lastError ${among(errors)} OR lastError GLOB 'Version *') AND +id > ${afterId ?? ""}
    ORDER BY +id LIMIT ${pageSize}`),
);

/** A resumed row keeps its count of failures, so one more quarantines it again. Each error is resumed only once. */
export function resumeResolvedInboxDependencies({ storeId: cloudStoreId, modulesJson }: CloudSettings): void {
  if (!cloudStoreId) return;
  // A cheap first selection: the record of each distinct error is looked up once, and rows whose
  // record is still absent are not read with their payloads. It proves nothing about a single row,
  // since the scan matches the error text alone, whichever device sent the event. `proofFor`
  // therefore checks again.
  const errors = groupsWithArrivals(cloudStoreId, "QUARANTINED").map(({ lastError }) => lastError);
  for (const row of nextCandidates(cloudStoreId, enabledIncomingEventTypes(modulesJson), errors)) {
    const proof = proofFor(row, cloudStoreId);
    if (!proof) continue;
    const { id, changeType, aggregateType, aggregateId } = row;
    const { phase, message, ...evidence } = proof;
    const subject = { phase, inboxId: id, changeType, aggregateType, aggregateId, cloudStoreId };
    // The error is part of the key, so a row that comes back to quarantine with another error can
    // be resumed again, but not with the same one. The update depends on this log entry, which
    // makes the log the memory of what was already tried.
    const logId = `inbox-dependency-recovery:${sha256(`${id}\0${row.lastError}`)}`;
    if (createSyncLogOnce(logId, "INFO", message, { ...subject, ...evidence, ...previousQuarantine(row) })) {
      getDatabaseClient().update("SyncInbox", { id }, { status: "PENDING", nextRetryAt: null });
    }
  }
}

/**
 * Returns what the log needs to record, or null to leave the row in quarantine. An error about a
 * missing record is checked against the payload and the local data, and one about a version
 * against the checkpoint.
 */
function proofFor(row: Candidate, cloudStoreId: string) {
  if (row.aggregateType !== eventTypes[row.changeType].aggregateType) return null;
  const dependency = parseMissingDependency(row.lastError);
  if (!dependency) return previousVersionProof(row);
  const payload = safeJsonObject(row.payloadJson);
  // An announced sale is a single object with its own fields, whereas the other types carry a list
  // of rows, so each shape has its own check.
  const isAnnouncement = row.changeType === "SALE_CREATED";
  const records = payload && (isAnnouncement ? announcedSale(row, payload) : ownRecords(row, payload, cloudStoreId));
  const awaited = { ...dependency, cloudStoreId, sourceDeviceId: row.sourceDeviceId };
  // The error text alone is not enough: the payload must refer to that very record, and the record
  // must resolve here. The local lookup comes last, after the checks that can rule a row out
  // without it.
  const hasArrived =
    dependency.cloudId.length <= 300 &&
    refersTo(row.changeType, records, dependency) &&
    (!isAnnouncement || isSendersRecord(awaited)) &&
    canResolveDomainSyncDependency(awaited);
  if (!hasArrived) return null;
  const message = "Événement reçu remis en attente après vérification de sa dépendance locale.";
  return { phase: "INBOX_DEPENDENCY_RECOVERY", message, dependency };
}

function announcedSale(row: Candidate, payload: JsonObject): JsonObject | null {
  // The payload must describe the sale that the row names, and have the shape in which references
  // are then searched. An announcement has no aggregate version, so a row with one is turned down.
  const isSound =
    row.sourceDeviceId &&
    row.aggregateVersion === null &&
    payload.saleId === row.aggregateId &&
    [payload.storeId, payload.registerId, payload.userId].every((id) => typeof id === "string") &&
    [payload.items, payload.payments].every(Array.isArray) &&
    isRecord(payload.totals);
  return isSound ? payload : null;
}

/** The rows of a chunk, or the one record that the event is about. */
function ownRecords({ changeType, aggregateId }: Candidate, payload: JsonObject, cloudStoreId: string) {
  const { schemaVersion, module, rows } = payload;
  const isSound =
    schemaVersion === payloadSchemaVersion &&
    module === eventTypes[changeType].module &&
    payload.cloudStoreId === cloudStoreId &&
    Array.isArray(rows);
  if (!isSound) return null;
  // A chunk may hold many rows with ids of their own. Otherwise there must be exactly one row, and
  // it must be the aggregate: for the aggregate "sale", a single row "sale" passes, and the same
  // row under "another-sale" does not.
  const isOwn = isChunkOf(cloudStoreId, aggregateId) || (rows.length === 1 && rows[0]?.id === aggregateId);
  return isOwn ? rows : null;
}

/**
 * An announcement holds the sender's own ids. A mapping that came from another workstation proves nothing about them.
 */
function isSendersRecord(dependency: AwaitedDependency & { sourceDeviceId: string | null }): boolean {
  const { cloudStoreId, entityType, cloudId, sourceDeviceId } = dependency;
  const storeId = boundStoreId(cloudStoreId);
  if (!storeId) return false;
  const localId = unlessRefused(() => resolveSyncDependencyId(entityType, cloudId, { storeId, sourceDeviceId }, false));
  // Either the record has the same id here as at the sender, or an applied alias vouches for the
  // translation. A local id that merely differs is not accepted.
  return localId === cloudId || hasAppliedReferenceAlias(dependency);
}

/**
 * For "Version 4 attendue avant Sale/sale, reçue 5.", the row itself must be version 5 of
 * Sale/sale, and the checkpoint must stand at exactly 4.
 */
function previousVersionProof({ lastError, aggregateVersion, storeRevisionNumber, ...row }: Candidate) {
  const gap = parseVersionGap(lastError);
  if (!gap || gap.aggregateType !== row.aggregateType || gap.aggregateId !== row.aggregateId) return null;
  // The stored error must still describe this row, and must tell of a real gap: with 4 expected
  // and 4 received there is nothing to wait for.
  if (String(gap.received) !== aggregateVersion || gap.expected >= gap.received) return null;
  const { aggregateType, aggregateId } = gap;
  // The version just before the received one counts, not the expected one. If 1 was expected and 3
  // came, the checkpoint has to reach 2.
  const previous = { aggregateType, aggregateId, aggregateVersion: String(gap.received - 1n) };
  // The journal is downloaded without gaps. So a version that it lacks is older than the snapshot with which this
  // workstation joined, and will never arrive.
  if (storeRevisionNumber !== null && getDatabaseClient().count("SyncInbox", previous) === 0) {
    confirmCloudAggregateCheckpoint({ ...previous, payloadHash: null, cloudEventId: null });
  }
  // Read after the possible confirmation above, so the proof rests on the stored checkpoint and
  // not on the assumption that it was moved.
  const currentAggregateVersion = findCheckpoint(previous)?.cloudVersion;
  if (parseRevision(currentAggregateVersion) !== gap.received - 1n) return null;
  const message = "Événement reçu remis en attente après application de sa version précédente.";
  return { phase: "INBOX_VERSION_DEPENDENCY_RECOVERY", message, aggregateVersion, currentAggregateVersion };
}
