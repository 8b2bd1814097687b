// Sends the newest backup of this workstation, a few chunks at each materialization.
import { open, readdir, stat } from "node:fs/promises";
import path from "node:path";
import type { Row } from "../../../schema/tables.ts";
import { isPackageOf, receivedPackageName } from "../../backup/manifest.ts";
import { recordedPackagePath } from "../../backup/packages.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { envelopeOf } from "../contract/envelope.ts";
import { eventTypes } from "../contract/event-types.ts";
import type { OutgoingModule, Round } from "../outgoing/module.ts";
import { setOwed } from "../outgoing/owed.ts";
import type { Watched } from "../outgoing/record-kind.ts";
import { waitingStatuses } from "../queue/rows.ts";
import { backupChunkBytes, backupEventType, type Transfer, type TransferredFile } from "./backup-transfer.ts";
import { sha256File } from "./file-digests.ts";

/** At most this many chunks are unsent at a time: the next backup would contain them. */
const maxWaitingChunks = 10;

const { aggregateType } = eventTypes[backupEventType];

const roomForChunks = (): number =>
  maxWaitingChunks - getDatabaseClient().count("SyncOutbox", { aggregateType, status: is({ in: waitingStatuses }) });

const watchedBackups: Watched = {
  name: "CloudBackup",
  table: "BackupRecord",
  markings: [{ table: "BackupRecord", id: "ROW.id" }],
};

export const backupModule: OutgoingModule = {
  eventType: backupEventType,
  kinds: [],
  alsoWatched: [watchedBackups],
  canSendOwed: () => roomForChunks() > 0,
  async sendFiles(round) {
    const [marked] = round.idPages(watchedBackups);
    if (!marked) return;
    const backup = newestOwnBackup();
    const isQueuedWhole = !backup || (await queueNextChunks(backup, round).catch(giveUpUnreadable));
    setOwed(watchedBackups, "newest", !isQueuedWhole);
  },
};

/** The cloud already holds a received backup. Sent back under its new name, each chunk would be a conflict. */
function newestOwnBackup(): Row<"BackupRecord"> | null {
  const db = getDatabaseClient();
  // A backup that was made while the clock was ahead must not hold back the later ones until its date comes.
  const [newest] = db.query<{ id: string }>(sql`
    SELECT id FROM BackupRecord WHERE status = 'CREATED' AND fileName NOT GLOB ${receivedPackageName("*")}
    ORDER BY createdAt > ${now()}, createdAt DESC, id DESC LIMIT 1`);
  return newest ? db.get("BackupRecord", { id: newest.id }) : null;
}

/** As a copy that belongs to another user of the computer. The sales don't wait for it, and the next backup is tried again. */
function giveUpUnreadable(error: unknown): true {
  if (!(error instanceof Error && "syscall" in error)) throw error;
  void technicalLogger.warn({
    category: "cloud-sync",
    event: "cloud_sync.backup_unreadable",
    message: "The newest backup could not be read, and is not sent.",
    error,
  });
  return true;
}

/** Returns false if chunks are left for a later materialization. */
async function queueNextChunks(backup: Row<"BackupRecord">, round: Round): Promise<boolean> {
  const db = getDatabaseClient();
  let room = roomForChunks();
  if (room <= 0) return false;
  const { id: backupId, fileName, sizeBytes, createdAt } = backup;
  const folder = recordedPackagePath(backup);
  if (!folder || !isPackageOf(folder, backupId)) return true;
  const files = await describeFiles(folder);
  const transfer: Transfer = { backupId, fileName, sizeBytes, createdAt: createdAt.toISOString(), files };
  for (const { relativePath, sha256, chunks } of files) {
    for (let chunkIndex = 0; chunkIndex < chunks; chunkIndex++) {
      const id = `${backupId}:${relativePath}:${chunkIndex}`;
      const idempotencyKey = `cloud_backup:${round.cloudStoreId}:${id}:${sha256}`;
      if (db.count("SyncOutbox", { idempotencyKey }) > 0) continue;
      if (room-- === 0) return false;
      const content = await readChunk(path.join(folder, relativePath), chunkIndex);
      round.queue({
        eventType: backupEventType,
        aggregateType,
        aggregateId: id,
        operationId: `cloud_backup:${id}`,
        idempotencyKey,
        payload: envelopeOf(backupEventType, round.cloudStoreId, [{ id, transfer, relativePath, chunkIndex, content }]),
      });
    }
  }
  return true;
}

/** Links are left out, since they could lead anywhere. */
async function describeFiles(root: string, folder = ""): Promise<TransferredFile[]> {
  const files: TransferredFile[] = [];
  for (const entry of await readdir(path.join(root, folder), { withFileTypes: true })) {
    const relativePath = path.posix.join(folder, entry.name);
    if (entry.isDirectory()) files.push(...(await describeFiles(root, relativePath)));
    if (!entry.isFile()) continue;
    const file = path.join(root, relativePath);
    const status = await stat(file);
    const chunks = Math.max(1, Math.ceil(status.size / backupChunkBytes));
    files.push({ relativePath, sizeBytes: status.size, sha256: await sha256File(file, status), chunks });
  }
  return files;
}

async function readChunk(file: string, chunkIndex: number): Promise<string> {
  const handle = await open(file);
  try {
    const position = chunkIndex * backupChunkBytes;
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(backupChunkBytes), { position });
    return buffer.toString("base64", 0, bytesRead);
  } finally {
    await handle.close();
  }
}
