// An operator chooses between the two versions that the page showed. If either is no longer the latest, the choice is
// refused.
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { parseRevision } from "../contract/revisions.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import { checkpointVersion } from "../queue/checkpoints.ts";
import type { InboxRow, OutboxRow } from "../queue/rows.ts";
import { waitingStatuses } from "../queue/rows.ts";
import { inboxRowsOfEvent } from "../queue/stored-events.ts";
import { type Conflict, conflictReasonOf } from "./version-conflict.ts";

/**
 * Checks an operator's choice against the stored state and gathers what carrying it out needs. The
 * conflict leads to the refused outbox row, then newer local edits and newer cloud versions are
 * ruled out, and only then is the cloud's event or the version to build on picked. The checks
 * throw and write nothing. For events with files the caller checks once before the download and
 * again inside its transaction, because the state can change in between.
 */
export const conflictResolutions = ["KEEP_LOCAL", "USE_REMOTE"] as const;
export type Resolution = (typeof conflictResolutions)[number];

/**
 * Only KEEP_LOCAL can do without the cloud's event, but it needs the version that the local event
 * will be based on when it is sent again. Testing resolution tells the compiler which fields are
 * present.
 */
export type Choice = { conflict: Conflict; local: OutboxRow } & (
  | { resolution: "KEEP_LOCAL"; remote: InboxRow | null; cloudVersion: string }
  | { resolution: "USE_REMOTE"; remote: InboxRow }
);

const stateChanged = (message: string) => new AppError("SYNC_CONFLICT_STATE_CHANGED", message);

export const loadConflict = (id: string): Conflict =>
  assertFound(getDatabaseClient().one("SyncConflict", { id }), "Conflit de synchronisation introuvable.");

/** Reads both sides of an open conflict, and throws unless the resolution can be carried out now. */
export function checkedChoice(conflictId: string, resolution: Resolution): Choice {
  const conflict = loadConflict(conflictId);
  const local = refusedEventOf(conflict);
  if (otherWaitingRows(conflict, local, "later").length > 0) {
    throw stateChanged(
      "Une modification locale plus récente existe. Synchronisez puis résolvez le conflit le plus récent.",
    );
  }
  // Passes when the conflict names no version. If an event is read below, cloudEventOf repeats the
  // test with that event's own version.
  assertNoNewerVersion(conflict, conflict.currentAggregateVersion);
  assertNothingPending();
  if (resolution === "USE_REMOTE") return { resolution, conflict, local, remote: cloudEventOf(conflict, local) };
  const cloudVersion = versionToBuildOn(conflict);
  // Null only if the conflict names no event. A named event that is not in the inbox still throws,
  // even though the local version is to be kept.
  const remote = conflict.remoteEventId ? cloudEventOf(conflict, local) : null;
  return { resolution, conflict, local, remote, cloudVersion };
}

/**
 * A row conflict is stored without an outbox row, so there is no refused event to look up here.
 */
export function assertOpenRowConflict({ status }: Conflict): void {
  if (status !== "OPEN") throw moved();
  assertNothingPending();
}

function assertNothingPending(): void {
  if (!hasPendingLocalChanges()) return;
  throw new AppError(
    "SYNC_CONFLICT_LOCAL_CHANGES_PENDING",
    "Des modifications locales récentes doivent être sauvegardées dans la file. Synchronisez avant de résoudre ce conflit.",
  );
}

const moved = () => stateChanged("Ce conflit a déjà changé d’état. Actualisez la page.");

function refusedEventOf({ status, outboxId }: Conflict): OutboxRow {
  if (status !== "OPEN") throw moved();
  if (!outboxId) {
    throw new AppError("SYNC_CONFLICT_OUTBOX_MISSING", "L’événement local lié au conflit est introuvable.");
  }
  const row = getDatabaseClient().one("SyncOutbox", { id: outboxId });
  const local = assertFound(row, "Événement local lié au conflit introuvable.");
  // The outbox row has a status of its own, so an open conflict alone does not prove that the row
  // is still refused.
  if (local.status !== "CONFLICT") throw moved();
  return local;
}

/** The rows of the same aggregate that were queued before or after the refused one, and that still wait. */
export function otherWaitingRows(conflict: Conflict, { id, createdAt }: OutboxRow, side: "earlier" | "later") {
  const { aggregateType, aggregateId } = conflict;
  // The id breaks ties between rows queued at the same moment: with equal createdAt, row b is
  // later than row a. The refused row itself falls on neither side.
  const order =
    side === "later"
      ? [{ createdAt: is({ gt: createdAt }) }, { createdAt, id: is({ gt: id }) }]
      : [{ createdAt: is({ lt: createdAt }) }, { createdAt, id: is({ lt: id }) }];
  const status = is({ in: waitingStatuses });
  return getDatabaseClient().many("SyncOutbox", { aggregateType, aggregateId, status, or: order });
}

function assertNoNewerVersion(conflict: Conflict, chosenVersion: string | null): void {
  const chosen = parseRevision(chosenVersion);
  // A missing checkpoint counts as 0. Chosen version 7 passes while the checkpoint is at 7 and
  // throws once it is at 8, since the choice was made without knowing version 8.
  if (chosen === null || (parseRevision(checkpointVersion(conflict)) ?? 0n) <= chosen) return;
  throw stateChanged("Une version Cloud plus récente est connue. Synchronisez et actualisez ce conflit.");
}

function versionToBuildOn(conflict: Conflict): string {
  // Comes before the version is looked at, so a reused key is refused even if the version is
  // known. USE_REMOTE does not pass through here and stays possible.
  if (conflictReasonOf(conflict) === "IDEMPOTENCY_KEY_REUSED") {
    throw new AppError(
      "SYNC_IDEMPOTENCY_CONFLICT_REQUIRES_REMOTE",
      "Cette clé d’idempotence désigne déjà une autre opération Cloud. La modification locale ne peut pas être renvoyée sous une nouvelle identité; appliquez d’abord la version Cloud et choisissez-la explicitement.",
    );
  }
  if (conflict.currentAggregateVersion) return conflict.currentAggregateVersion;
  throw new AppError("SYNC_CONFLICT_VERSION_MISSING", "La version Cloud actuelle est absente.");
}

function cloudEventOf(conflict: Conflict, local: OutboxRow): InboxRow {
  if (!conflict.remoteEventId) {
    throw new AppError(
      "SYNC_CONFLICT_REMOTE_NOT_AVAILABLE",
      "La version Cloud gagnante n’est pas encore disponible localement. Synchronisez de nouveau avant de la choisir.",
    );
  }
  const [remote] = inboxRowsOfEvent(conflict.remoteEventId);
  if (!remote) {
    throw new AppError(
      "SYNC_CONFLICT_REMOTE_NOT_APPLIED",
      "La version Cloud gagnante doit être téléchargée et appliquée avant de remplacer la modification locale.",
    );
  }
  // If the conflict names no version, the last term compares the event's version with itself and
  // passes, which leaves the checkpoint test below to decide whether it is the latest.
  const isNamedVersion =
    remote.schemaVersion === payloadSchemaVersion &&
    remote.changeType === local.eventType &&
    remote.aggregateType === conflict.aggregateType &&
    remote.aggregateId === conflict.aggregateId &&
    remote.sourceStoreId === ensureLocalSettings().storeId &&
    remote.aggregateVersion === (conflict.currentAggregateVersion ?? remote.aggregateVersion);
  if (!isNamedVersion) {
    throw stateChanged(
      "La version Cloud disponible ne correspond plus au conflit sélectionné. Synchronisez et actualisez la page.",
    );
  }
  assertNoNewerVersion(conflict, remote.aggregateVersion);
  return remote;
}
