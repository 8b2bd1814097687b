// Takes the next batch from the outbox. Any later run brings its rows back if this one dies before the reply, and once
// their lease is over the scheduler starts one for them.
import { randomUUID } from "node:crypto";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { among, is, type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { isStillTrue } from "../access/capture.ts";
import { assertUsersRbacPublicationSafe, isPublicationReview } from "../access/overlay.ts";
import { accessEventType } from "../access/payload.ts";
import { sha256 } from "../contract/digests.ts";
import { type EventType, requiresAggregateConcurrency } from "../contract/event-types.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { backupEventType } from "../media/backup-transfer.ts";
import { outgoingModules } from "../outgoing/modules.ts";
import { noteTypes, readNote, writeNote } from "../outgoing/notes.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { checkpointVersion } from "../queue/checkpoints.ts";
import { dueEvents, sendableEventTypes } from "../queue/due-rows.ts";
import { parseOutboxPayload, quarantineAccessPublication, requireAggregate, supersede } from "../queue/outbox.ts";
import { type OutboxRow, outboxDiagnosticMetadata } from "../queue/rows.ts";

export const syncPushBatchSize = 50;
const outboxLeaseMs = 5 * 60_000;
/**
 * The size of a push is estimated, in bytes: its frame, and for each event its payload and the members around it. A line of
 * 0.5 Mbit/s carries a full one in the time that it has. A single event may be larger.
 */
const pushBytes = { full: 3 * 1024 * 1024, max: 7 * 1024 * 1024, frame: 1024, perEvent: 2048 };

/** How many events the next push takes. A slow line is still slow after a restart. */
export const pushSize = (): number => Number(readNote(noteTypes.pushSize, "events") ?? syncPushBatchSize);

export function notePushSize(events: number): void {
  const size = Math.min(Math.max(1, Math.floor(events)), syncPushBatchSize);
  if (size !== pushSize()) writeNote(noteTypes.pushSize, "events", String(size));
}

interface Candidate {
  id: string;
  payloadBytes: number;
}

/** Backups come last, and no sale shares a push with their megabytes. */
const lines = [sql`eventType <> ${backupEventType}`, sql`eventType = ${backupEventType}`];

/** What was set aside, and is due again, is the first to stay behind when a push takes fewer events. */
const turns = [sql`nextRetryAt IS NULL`, sql`nextRetryAt IS NOT NULL`];

/** The claimed rows in the order in which they are sent. With `keys`, no other row is taken. */
export function claimDueRows(keys?: readonly string[]): OutboxRow[] {
  let rows: ReturnType<typeof sendableRows> = [];
  for (const line of lines) if (rows.length === 0) rows = sendableRows(line, keys);
  const claimedAt = now();
  const leaseExpiresAt = new Date(claimedAt.getTime() + outboxLeaseMs);
  const claim = { status: "SYNCING", claimedAt, claimToken: randomUUID(), leaseExpiresAt, lastError: null } as const;
  return transaction(() =>
    rows
      .slice(0, pushSize())
      .map(({ id, ...metadata }) => getDatabaseClient().updateOne("SyncOutbox", { id }, { ...metadata, ...claim })),
  );
}

const sendableRows = (line: Sql, keys: readonly string[] | undefined) =>
  boundedPushRows(dueCandidates(line, keys)).flatMap((candidate) => {
    const row = getDatabaseClient().get("SyncOutbox", { id: candidate.id });
    if (row.eventType === accessEventType && (mayHoldMovedUsers(row) || holdIfUnsafe(row) || dropOutdated(row))) {
      return [];
    }
    return { id: row.id, ...quarantiningOnRefusal(row, () => protocolMetadata(row, candidate)) };
  });

/**
 * If this workstation breaks after any push, the others must not wait for ever. So records go before those that refer to
 * them, although a later edit has queued them anew, and the chunks of a collection by their number.
 */
function dueCandidates(line: Sql, keys: readonly string[] | undefined): Candidate[] {
  const isListed = keys ? sql`+idempotencyKey ${among(keys)}` : sql`TRUE`;
  const candidates: Candidate[] = [];
  for (const turn of turns) {
    for (const type of sendableEventTypes()) {
      const order = isCollection(type) ? sql`length(aggregateId), aggregateId` : sql`createdAt, id`;
      const rows = getDatabaseClient().query<Candidate>(sql`
        SELECT id, octet_length(payloadJson) AS payloadBytes
        FROM ${dueEvents()} AND eventType = ${type} AND ${line} AND ${turn} AND ${isListed}
        ORDER BY ${order} LIMIT ${syncPushBatchSize - candidates.length}`);
      candidates.push(...rows);
      if (candidates.length === syncPushBatchSize) return candidates;
    }
  }
  return candidates;
}

const isCollection = (type: EventType): boolean =>
  outgoingModules.some((module) => module.eventType === type && module.isCollection);

/** The leading rows that fit one push. The first is always among them. */
function boundedPushRows(candidates: Candidate[]): Candidate[] {
  let bytes = pushBytes.frame;
  return candidates.filter(({ payloadBytes }, index) => {
    bytes += payloadBytes + pushBytes.perEvent;
    return index === 0 || bytes <= pushBytes.full;
  });
}

/**
 * Users move to another chunk as others are added, so this one may hold an old state of users in a received chunk that
 * is not applied yet. The cloud would take it, and a dismissed user could sign in again.
 */
function mayHoldMovedUsers({ aggregateId }: OutboxRow): boolean {
  const unapplied = { changeType: accessEventType, status: is({ in: ["PENDING", "FAILED"] }) } as const;
  const received = getDatabaseClient().many("SyncInbox", unapplied);
  return received.length > 0 && received.every((version) => version.aggregateId !== aggregateId);
}

/** A received version may have changed users that this chunk holds as well. The next run sends them as they are then. */
function dropOutdated(row: OutboxRow): boolean {
  if (isStillTrue(row)) return false;
  supersede(row.id, "Accès modifiés depuis leur mise en file, envoyés de nouveau.");
  oweCollection(accessEventType);
  return true;
}

/** A review may have begun since the users and roles were queued. The other rows of the batch are still sent. */
function holdIfUnsafe({ id, payloadJson }: OutboxRow): boolean {
  try {
    assertUsersRbacPublicationSafe(payloadJson);
    return false;
  } catch (error) {
    if (!isPublicationReview(error)) throw error;
    quarantineAccessPublication(id, error.message);
    return true;
  }
}

/** Rows of older versions lack the hash or the base version. */
function protocolMetadata(row: OutboxRow, { payloadBytes }: Candidate) {
  if (payloadBytes + pushBytes.perEvent > pushBytes.max) {
    throw new AppError("SYNC_EVENT_TOO_LARGE", "Un événement dépasse la taille maximale autorisée par API Cloud.");
  }
  parseOutboxPayload(row);
  const aggregate = requiresAggregateConcurrency(row.eventType) ? requireAggregate(row) : null;
  return {
    payloadHash: row.payloadHash ?? sha256(row.payloadJson),
    baseAggregateVersion: aggregate && (row.baseAggregateVersion ?? checkpointVersion(aggregate)),
  };
}

/**
 * A row that can never be sent ends this run with its refusal. It leaves the queue, so the next run sends the others.
 */
function quarantiningOnRefusal<T>(row: OutboxRow, check: () => T): T {
  try {
    return check();
  } catch (error) {
    if (!(error instanceof AppError)) throw error;
    const { message } = error;
    const failure = { failureClass: "VALIDATION", lastError: message, firstFailedAt: row.firstFailedAt ?? now() };
    const refused = { status: "QUARANTINED", nextRetryAt: null, ...failure } as const;
    transaction(() => {
      getDatabaseClient().update("SyncOutbox", { id: row.id }, refused);
      createSyncLog("ERROR", message, outboxDiagnosticMetadata({ ...row, ...refused }));
    });
    throw error;
  }
}
