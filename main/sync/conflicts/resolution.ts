// Carries out an operator's choice. The loser's version is overwritten, but records that only the loser holds are kept:
// the cloud's versions are applied before the local one, and the collection is sent again afterwards.
import { decidedMessages } from "../../../shared/cloud/messages.ts";
import { parseStoredModules } from "../../../shared/cloud/modules.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { recalculateSaleRefundStatus } from "../../cash/returns/returnable-sale.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { accessCollection } from "../access/collection.ts";
import { accessEventType } from "../access/payload.ts";
import { applyInboxPayload } from "../appliers/dispatch.ts";
import type { ReceivedEvent } from "../appliers/received-event.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { requiresAggregateConcurrency } from "../contract/event-types.ts";
import { parseRevision } from "../contract/revisions.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { markApplied } from "../inbox/event-transaction.ts";
import { applyUnlessOvertaken } from "../inbox/overtaken-chunks.ts";
import { writeCloudAuditLog } from "../log/cloud-audit.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { hydrateStoredEvent } from "../media/asset-download.ts";
import { carriesFiles, withEventFiles } from "../media/event-files.ts";
import { collectionEvents } from "../outgoing/collections.ts";
import { enqueueEnabledModuleSnapshots } from "../outgoing/materialize.ts";
import { forgetRowEdit, isMergedByRow } from "../outgoing/merged-collections.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { queueBuiltEvent } from "../outgoing/queuing.ts";
import { checkpointVersion } from "../queue/checkpoints.ts";
import { syncFailureMessage } from "../queue/failures.ts";
import { supersede } from "../queue/outbox.ts";
import { type InboxRow, noFailure, type OutboxRow } from "../queue/rows.ts";
import { isDoubleReturn } from "./double-returns.ts";
import {
  assertOpenRowConflict,
  type Choice,
  checkedChoice,
  loadConflict,
  otherWaitingRows,
  type Resolution,
} from "./resolvable.ts";
import { cloudPayloadOf } from "./row-conflicts.ts";
import { queueSettings, settingsByAnswer } from "./shared-settings.ts";
import type { Conflict } from "./version-conflict.ts";

type Operator = Pick<SessionContext, "storeId" | "userId">;

/** The caller holds the single flight. */
export async function resolveConflict(conflictId: string, resolution: Resolution, operator: Operator): Promise<void> {
  const conflict = loadConflict(conflictId);
  // Both returns stay. Cancelling one of them ends the question by itself.
  if (isDoubleReturn(conflict)) return transaction(() => recordResolution(conflict, resolution, operator));
  const cloudRow = cloudPayloadOf(conflict);
  if (cloudRow) return resolveRowConflict(conflictId, cloudRow, resolution, operator);
  const resolve = (applyWinner: (choice: Choice) => void) =>
    transaction(() => {
      const choice = checkedChoice(conflictId, resolution);
      const supersededOutboxIds = supersedeEarlierStates(choice);
      if (!takeSettings(choice)) {
        settleLocalEvent(choice);
        applyWinner(choice);
      }
      if (choice.conflict.eventType === "SALE_AGGREGATE_V1") settleRefundStatus(choice.conflict, operator);
      oweCollection(choice.conflict.eventType);
      recordResolution(choice.conflict, resolution, operator, supersededOutboxIds);
      return choice;
    });
  const choice = carriesFiles(loadConflict(conflictId).eventType)
    ? await resolveWithFiles(checkedChoice(conflictId, resolution), resolve)
    : resolve(applyAllVersions);
  await queueWhatIsOwed(choice, operator);
}

async function resolveRowConflict(
  conflictId: string,
  payloadJson: string,
  resolution: Resolution,
  operator: Operator,
): Promise<void> {
  transaction(() => {
    const conflict = loadConflict(conflictId);
    const { eventType } = conflict;
    assertOpenRowConflict(conflict);
    if (resolution === "USE_REMOTE") {
      applyInboxPayload(asReceived({ eventType, payloadJson }));
      forgetRowEdit(conflict);
    }
    oweCollection(eventType);
    recordResolution(conflict, resolution, operator);
  });
  await materialize(conflictId, operator);
}

function settleLocalEvent(choice: Choice): void {
  const { id } = choice.local;
  if (choice.resolution === "USE_REMOTE") {
    supersede(id, decidedMessages.dropped);
    return;
  }
  const rebased = { status: "PENDING", baseAggregateVersion: choice.cloudVersion, ...noFailure } as const;
  getDatabaseClient().update("SyncOutbox", { id }, rebased);
}

/** Each till counted only the returns that it knew, so neither version need have the status that all of them give. */
function settleRefundStatus({ aggregateId }: Conflict, { storeId }: Operator): void {
  const { syncReturnsRefunds } = parseStoredModules(ensureLocalSettings().modulesJson);
  if (syncReturnsRefunds) recalculateSaleRefundStatus(storeId, mappedLocalId("Sale", aggregateId) ?? aggregateId);
}

/**
 * An image replaces the one before it whole, so only the winner is written. A kept local image is written again only if
 * the cloud's has replaced it.
 */
async function resolveWithFiles(choice: Choice, resolve: (applyWinner: () => void) => Choice): Promise<Choice> {
  const remote = choice.resolution === "USE_REMOTE" ? choice.remote : null;
  if (!remote && choice.remote?.status !== "APPLIED") return resolve(() => {});
  const winner = await hydrateStoredEvent(ensureLocalSettings(), remote ?? asReceived(choice.local));
  return withEventFiles(winner, (files) =>
    resolve(() => {
      applyInboxPayload(winner, files);
      if (remote) markApplied(remote);
    }),
  );
}

const asReceived = ({ eventType, payloadJson }: Pick<OutboxRow, "eventType" | "payloadJson">): ReceivedEvent => ({
  changeType: eventType,
  payloadJson,
  sourceStoreId: ensureLocalSettings().storeId,
});

function applyAllVersions(choice: Choice): void {
  if (choice.resolution === "USE_REMOTE") takeRemote(choice, choice.remote);
  else keepLocal(choice, choice.cloudVersion);
}

function takeRemote({ conflict }: Choice, remote: InboxRow): void {
  const passedOver = unappliedVersions(conflict, remote.aggregateVersion).filter(({ id }) => id !== remote.id);
  for (const version of [...passedOver, remote]) applyAndMark(version);
}

/**
 * The answer decides only what both sides have changed. The checkpoint moves to the version that it was about, so a later
 * one does not ask again. False if the conflict is about something else than settings.
 */
function takeSettings(choice: Choice): boolean {
  const { conflict, local, remote, resolution } = choice;
  const settings = remote && settingsByAnswer(conflict, remote.payloadJson);
  if (!settings) return false;
  takeRemote(choice, remote);
  applyInboxPayload(asReceived({ ...local, payloadJson: settings[resolution] }));
  supersede(local.id, decidedMessages.merged);
  queueSettings(conflict.aggregateId);
  return true;
}

/** The inbox rows and the checkpoint stay as they are: the cloud has not accepted the local version yet. */
function keepLocal({ conflict, local }: Choice, cloudVersion: string): void {
  const passedOver = unappliedVersions(conflict, cloudVersion);
  const { storeId: cloudStoreId } = ensureLocalSettings();
  if (local.eventType === accessEventType && cloudStoreId) {
    mergeAccess(passedOver, cloudStoreId);
    return;
  }
  for (const version of passedOver) applyUnlessOvertaken(version);
  if (!isMergedByRow(local.eventType)) applyInboxPayload(asReceived(local));
}

/**
 * The merge of users and roles keeps the local changes by itself. Its result can only be published on the proof of an
 * applied version, so here the checkpoint does move.
 */
function mergeAccess(versions: readonly InboxRow[], cloudStoreId: string): void {
  for (const version of versions) applyAndMark(version);
  for (const event of collectionEvents(accessCollection, cloudStoreId)) queueBuiltEvent(event, {});
}

function applyAndMark(version: InboxRow): void {
  applyUnlessOvertaken(version);
  markApplied(version);
}

/** The received versions after the checkpoint and up to the given one, in order. Those in quarantine are left out. */
function unappliedVersions(conflict: Conflict, upTo: string | null): InboxRow[] {
  const { aggregateType, aggregateId, eventType: changeType } = conflict;
  const versionOf = (row: InboxRow) => parseRevision(row.aggregateVersion) ?? 0n;
  const [confirmed, last] = [parseRevision(checkpointVersion(conflict)) ?? 0n, parseRevision(upTo) ?? 0n];
  return getDatabaseClient()
    .many("SyncInbox", { aggregateType, aggregateId, changeType, status: is({ in: ["PENDING", "FAILED"] }) })
    .filter((row) => versionOf(row) > confirmed && versionOf(row) <= last)
    .sort((one, other) => Number(versionOf(one) - versionOf(other)));
}

function supersedeEarlierStates({ conflict, local }: Choice): string[] {
  const ids = otherWaitingRows(conflict, local, "earlier")
    .filter(({ status, eventType }) => status !== "SYNCING" && requiresAggregateConcurrency(eventType))
    .map(({ id }) => id);
  const reason = "Projection antérieure remplacée par la résolution explicite du conflit le plus récent.";
  for (const id of ids) supersede(id, reason);
  return ids;
}

function recordResolution(
  { id: conflictId, aggregateType, aggregateId }: Conflict,
  resolution: Resolution,
  { storeId, userId }: Operator,
  supersededOutboxIds: string[] = [],
): void {
  getDatabaseClient().update(
    "SyncConflict",
    { or: [{ id: conflictId }, { outboxId: is({ in: supersededOutboxIds }) }], status: "OPEN" },
    { status: "RESOLVED", resolution, resolvedAt: now(), resolvedByUserId: userId },
  );
  const metadata = { conflictId, resolution, supersededOutboxIds };
  createSyncLog("INFO", "Conflit de synchronisation résolu par un opérateur.", {
    ...metadata,
    aggregateType,
    aggregateId,
  });
  const action = "cloud_api.sync_conflict_resolved";
  writeCloudAuditLog({ storeId, userId, action, entityType: aggregateType, entityId: aggregateId, metadata });
}

/** The resolution is stored by now. If this fails, what is owed stays so for the next run. */
const materialize = (conflictId: string, { storeId, userId }: Operator): Promise<unknown> =>
  enqueueEnabledModuleSnapshots({ actorUserId: userId, preferredLocalStoreId: storeId }).catch((error) =>
    createSyncLog("WARNING", syncFailureMessage(error), { conflictId }),
  );

async function queueWhatIsOwed(choice: Choice, operator: Operator): Promise<void> {
  await materialize(choice.conflict.id, operator);
  if (choice.resolution !== "KEEP_LOCAL") return;
  // A fuller state may have replaced the kept one. It holds the cloud's version too, so it must not conflict with it.
  const { aggregateType, aggregateId, eventType } = choice.conflict;
  const replacements = { aggregateType, aggregateId, eventType, status: "PENDING" } as const;
  getDatabaseClient().update("SyncOutbox", replacements, { baseAggregateVersion: choice.cloudVersion });
}
