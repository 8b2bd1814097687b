// The sync runs of a publication. Asking for a run may only join one that began earlier, so progress is read from the
// database and not from the result of the run.
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { ensureLocalSettings } from "../../sync/connection/settings.ts";
import { requiresAggregateConcurrency } from "../../sync/contract/event-types.ts";
import { parseRevision } from "../../sync/contract/revisions.ts";
import { backupEventType } from "../../sync/media/backup-transfer.ts";
import { dueEvents, sendableEventTypes } from "../../sync/queue/due-rows.ts";
import type { OutboxRow } from "../../sync/queue/rows.ts";
import { syncPushBatchSize } from "../../sync/run/claim.ts";
import { syncNowFromScheduler } from "../../sync/run/sync-run.ts";

/** More only while the cloud takes something: what was received can wait for events that are still in the outbox. */
const maxCatchUpRuns = 3;

/** Whether a push takes a state that something received can wait for. Nothing waits for facts, nor for a backup. */
function hasStatesToSend(): boolean {
  const types = sendableEventTypes().filter((type) => requiresAggregateConcurrency(type) && type !== backupEventType);
  return getDatabaseClient().countFrom(sql`${dueEvents()} AND eventType ${among(types)}`) > 0;
}

const uploadFailed = (message: string) => new AppError("CLOUD_BOOTSTRAP_UPLOAD_FAILED", message);

export const uploadIncomplete = (count: number) =>
  new AppError(
    "CLOUD_BOOTSTRAP_UPLOAD_INCOMPLETE",
    `${count} élément(s) du snapshot n’ont pas été confirmés par le Cloud.`,
  );

/** The new workstation never reads the journal up to this revision, so the snapshot must hold all of it. */
export async function catchUpWithRevision(revision: bigint): Promise<void> {
  for (let run = 1; ; run++) {
    const hadStatesToSend = hasStatesToSend();
    const { success, message, sentCount } = await syncNowFromScheduler();
    if ((parseRevision(ensureLocalSettings().appliedRevision) ?? 0n) >= revision) return;
    if (run < maxCatchUpRuns || (hadStatesToSend && sentCount > 0)) continue;
    throw uploadFailed(success ? "Des événements reçus du Cloud ne sont pas encore appliqués sur ce poste." : message);
  }
}

/**
 * Resolves when the cloud has confirmed every one of these events, except for those that were replaced meanwhile, because
 * they were merged with a change of another workstation.
 */
export async function uploadEvents(keys: readonly string[]): Promise<{ replacedCount: number }> {
  let open = unconfirmedRows(keys);
  for (let pass = 0; pass < keys.length + 5; pass++) {
    const batch = keysOf(open.filter(mayBeClaimed).slice(0, syncPushBatchSize));
    if (batch.length === 0) break;
    getDatabaseClient().run(
      sql`UPDATE SyncOutbox SET nextRetryAt = NULL WHERE status = 'FAILED' AND +idempotencyKey ${among(batch)}`,
    );
    const run = await syncNowFromScheduler({ materializeSnapshots: false, outboxIdempotencyKeys: batch });
    open = unconfirmedRows(keysOf(open));
    if (!run.success && run.sentCount === 0) throw uploadFailed(firstError(open) ?? run.message);
  }
  if (open.every(({ status }) => status === "SUPERSEDED")) return { replacedCount: open.length };
  throw uploadIncomplete(open.length);
}

/** The status is missing when the key has no row. */
interface OpenRow {
  idempotencyKey: string;
  status: OutboxRow["status"] | undefined;
}

const keysOf = (rows: readonly OpenRow[]) => rows.map(({ idempotencyKey }) => idempotencyKey);
const mayBeClaimed = ({ status }: OpenRow) => status === "PENDING" || status === "FAILED" || status === "SYNCING";

/** In the order of the keys. Payloads are not read, since this runs after every batch. */
function unconfirmedRows(keys: readonly string[]): OpenRow[] {
  const rows = getDatabaseClient().query<OpenRow>(
    sql`SELECT idempotencyKey, status FROM SyncOutbox WHERE idempotencyKey ${among(keys)}`,
  );
  const statuses = new Map(rows.map(({ idempotencyKey, status }) => [idempotencyKey, status]));
  return keys
    .map((idempotencyKey) => ({ idempotencyKey, status: statuses.get(idempotencyKey) }))
    .filter(({ status }) => status !== "SYNCED");
}

function firstError(open: readonly OpenRow[]): string | null {
  const failed = open.find(({ status }) => status === "FAILED");
  return failed ? getDatabaseClient().get("SyncOutbox", { idempotencyKey: failed.idempotencyKey }).lastError : null;
}
