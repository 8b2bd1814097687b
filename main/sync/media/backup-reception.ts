// The chunks of a received backup are staged as files, in any order. The last one rebuilds the package and records it.
import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, open, readdir, readFile, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { z } from "zod";
import { backupTexts } from "../../../shared/backups/texts.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { storageTroubles } from "../../../shared/runtime/storage-trouble.ts";
import { wholeNumber } from "../../../shared/untrusted.ts";
import { resolveOperationalStore } from "../../access/operational-store.ts";
import { isPackageOf, receivedPackageName, stagingName } from "../../backup/manifest.ts";
import { isBackupOperationActive, withBackupOperation } from "../../backup/operation.ts";
import { placePackage } from "../../backup/placed-packages.ts";
import { makeRoom } from "../../backup/retention.ts";
import { freeBytes, roomForShop } from "../../backup/room.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { isInside, privateDirectory } from "../../runtime/files.ts";
import { getBackupDirectory } from "../../runtime/profile.ts";
import { type Applier, type EventFiles, parsedEnvelope, type ReceivedEvent } from "../appliers/received-event.ts";
import { rowExists } from "../appliers/row-writing.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { eventTypes } from "../contract/event-types.ts";
import { refetchPayload } from "../transport/refetch.ts";
import {
  backupChunkBytes,
  backupEventType,
  type Transfer,
  type TransferredFile,
  transferSchema,
} from "./backup-transfer.ts";

const stagingRoot = () => path.join(getBackupDirectory(), stagingName);
const stagingFolder = (backupId: string) => path.join(stagingRoot(), backupId);
const stagedChunk = (backupId: string, { relativePath }: TransferredFile, chunkIndex: number) =>
  path.join(stagingFolder(backupId), `${relativePath}.part-${chunkIndex}`);

const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true });

const chunkRowSchema = z.looseObject({ transfer: z.looseObject({ backupId: z.unknown() }) });
type ChunkRow = z.output<typeof chunkRowSchema>;

const chunkRowsOf = (event: ReceivedEvent): ChunkRow[] =>
  parsedEnvelope(event, backupEventType).rows.map((row) => chunkRowSchema.parse(row));

/** Thrown for a chunk whose backup would take the room that this till needs. */
export const noRoomForBackup = new AppError("SYNC_BACKUP_NO_ROOM", storageTroubles.tight);

/** How long a refused chunk waits. Meanwhile nobody looks for room: a backup can have a thousand chunks. */
export const roomRetryMs = 30 * 60_000;
let refusedMs = Number.NEGATIVE_INFINITY;

async function requireRoom(transfer: Pick<Transfer, "backupId" | "sizeBytes">): Promise<void> {
  const lookedMs = now().getTime();
  if (Math.abs(lookedMs - refusedMs) < roomRetryMs) throw noRoomForBackup;
  refusedMs = (await findRoom(transfer)) ? Number.NEGATIVE_INFINITY : lookedMs;
  if (refusedMs === lookedMs) throw noRoomForBackup;
}

/** Older automatic backups make way for it. */
async function findRoom({ backupId, sizeBytes }: Pick<Transfer, "backupId" | "sizeBytes">): Promise<boolean> {
  const hasBegun = existsSync(stagingFolder(backupId));
  if (!hasBegun) await removeCutOff(backupId);
  // The package is built beside its staged chunks.
  const neededBytes = (hasBegun ? 1 : 2) * sizeBytes + roomForShop();
  if ((await freeBytes()) >= neededBytes) return true;
  const removeOlder = () => makeRoom(resolveOperationalStore().id, neededBytes);
  return !isBackupOperationActive() && withBackupOperation("backup", removeOlder);
}

/** What found no room, or came while its module was off, has left its content in the cloud's journal. */
export async function refetchChunk<E extends ReceivedEvent>(settings: CloudSettings, event: E): Promise<E> {
  if (event.changeType !== backupEventType || event.payloadJson.includes('"content":"')) return event;
  const [row] = chunkRowsOf(event);
  const backupId = safeBackupId(row?.transfer.backupId);
  if (rowExists("BackupRecord", backupId)) return event;
  await requireRoom({ backupId, sizeBytes: Number(row?.transfer.sizeBytes) || 0 });
  const nothing = { ...parsedEnvelope(event, backupEventType), rows: [] };
  return { ...event, payloadJson: canonicalJson((await refetchPayload(settings, event)) ?? nothing) };
}

/** `apply` gets the package's folder if this event has completed it. */
export async function withReceivedChunk<T>(event: ReceivedEvent, apply: (files: EventFiles) => T): Promise<T> {
  for (const row of chunkRowsOf(event)) {
    if (rowExists("BackupRecord", safeBackupId(row.transfer.backupId))) break;
    const transfer = transferOf(row);
    await requireRoom(transfer);
    await stageChunk(transfer, row);
    if (!isStagedWhole(transfer)) break;
    const result = apply([await rebuildPackage(transfer)]);
    await removeStaged(transfer.backupId);
    return result;
  }
  return apply([]);
}

/** Leftover chunks are no reason to fail an event. */
const removeStaged = (backupId: string) => removeFolder(stagingFolder(backupId)).catch(() => {});

/** A till sends only its newest backup, so those that began to arrive from it before this one will never be whole. */
async function removeCutOff(backupId: string): Promise<void> {
  const own = firstChunkOf(backupId);
  for (const name of await readdir(stagingRoot()).catch(() => [])) {
    const other = firstChunkOf(name);
    if (own && own.deviceId === other?.deviceId && own.revision > other.revision) await removeStaged(name);
  }
}

function firstChunkOf(backupId: string) {
  const [first] = getDatabaseClient().query<{ deviceId: string; revision: bigint }>(sql`
    SELECT sourceDeviceId AS deviceId, storeRevisionNumber AS revision FROM SyncInbox
    WHERE aggregateType = ${eventTypes[backupEventType].aggregateType}
      AND aggregateId > ${`${backupId}:`} AND aggregateId < ${`${backupId};`} AND storeRevisionNumber IS NOT NULL
    ORDER BY storeRevisionNumber LIMIT 1`);
  return first;
}

export const applyBackupChunk: Applier = (event, [packagePath]) => {
  const [row] = packagePath ? chunkRowsOf(event) : [];
  if (!packagePath || !row) return;
  const { backupId, sizeBytes, createdAt } = transferOf(row);
  getDatabaseClient().insert("BackupRecord", {
    id: backupId,
    fileName: path.basename(packagePath),
    path: packagePath,
    sizeBytes,
    status: "CREATED",
    message: backupTexts.received,
    createdAt: new Date(createdAt),
  });
};

/** With an id and paths that are safe to use as file names. */
function transferOf(row: ChunkRow): Transfer {
  const transfer = transferSchema.parse(row.transfer);
  const files = transfer.files.map((file) => ({ ...file, relativePath: safeBackupRelativePath(file.relativePath) }));
  return { ...transfer, backupId: safeBackupId(transfer.backupId), files };
}

function safeBackupId(value: unknown): string {
  const id = typeof value === "string" ? value.trim() : "";
  if (/^[\w-]{1,120}$/.test(id)) return id;
  throw new AppError("SYNC_BACKUP_ID_INVALID", "Identifiant de backup Cloud invalide.");
}

/** On Windows a colon names a drive or a hidden stream of a file. */
function safeBackupRelativePath(value: unknown): string {
  const relativePath = typeof value === "string" ? value.replaceAll("\\", "/") : "";
  const isPlain = (segment: string) =>
    !["", ".."].includes(segment) && !segment.includes(":") && !segment.includes("\0");
  const folder = getBackupDirectory();
  if (relativePath.split("/").every(isPlain) && isInside(path.join(folder, relativePath), folder)) return relativePath;
  throw new AppError("SYNC_BACKUP_PATH_INVALID", "Chemin de fichier backup Cloud invalide.");
}

async function stageChunk({ backupId, files }: Transfer, row: ChunkRow): Promise<void> {
  const relativePath = safeBackupRelativePath(row.relativePath);
  const file = files.find((one) => one.relativePath === relativePath);
  const chunkIndex = wholeNumber(row.chunkIndex) ?? -1;
  if (!file || chunkIndex < 0 || chunkIndex >= file.chunks) {
    throw new AppError("SYNC_BACKUP_CHUNK_INVALID", "Index de morceau backup Cloud invalide.");
  }
  const bytes = Buffer.from(z.string().parse(row.content), "base64");
  if (bytes.length > backupChunkBytes) {
    throw new AppError("SYNC_BACKUP_CHUNK_INVALID", "Morceau backup Cloud trop volumineux.");
  }
  const staged = stagedChunk(backupId, file, chunkIndex);
  await mkdir(path.dirname(staged), privateDirectory);
  // Once the event is applied, this file is the only copy here.
  await writeFile(staged, bytes, { flush: true });
}

/** Chunks mostly arrive in order, so a search from the end stops at once. */
function isStagedWhole({ backupId, files }: Transfer): boolean {
  return files.toReversed().every((file) => {
    let chunkIndex = file.chunks - 1;
    while (chunkIndex >= 0 && existsSync(stagedChunk(backupId, file, chunkIndex))) chunkIndex--;
    return chunkIndex < 0;
  });
}

/** The package is built aside and renamed, so that half of one is never offered for a restore. */
async function rebuildPackage({ backupId, files }: Transfer): Promise<string> {
  const draft = `${stagingFolder(backupId)}.package`;
  const packagePath = path.join(getBackupDirectory(), receivedPackageName(backupId));
  await removeFolder(draft);
  try {
    for (const file of files) await joinChunks(backupId, file, path.join(draft, file.relativePath));
    if (!isPackageOf(draft, backupId)) {
      const message = "Le backup reçu du Cloud ne possède pas un manifeste Orvela POS valide.";
      throw new AppError("SYNC_BACKUP_INVALID", message);
    }
    await removeFolder(packagePath);
    await placePackage(draft, packagePath);
    return packagePath;
  } finally {
    await removeFolder(draft);
  }
}

async function joinChunks(backupId: string, file: TransferredFile, destination: string): Promise<void> {
  await mkdir(path.dirname(destination), privateDirectory);
  const hash = createHash("sha256");
  // One of the files is the key of the promotion codes, and a restore keeps its mode.
  const handle = await open(destination, "w", 0o600);
  try {
    for (let chunkIndex = 0; chunkIndex < file.chunks; chunkIndex++) {
      const bytes = await readFile(stagedChunk(backupId, file, chunkIndex));
      hash.update(bytes);
      await handle.appendFile(bytes);
    }
    if ((await handle.stat()).size !== file.sizeBytes || hash.digest("hex") !== file.sha256) {
      throw new AppError("SYNC_BACKUP_CHECKSUM_FAILED", `Checksum Cloud invalide: ${file.relativePath}.`);
    }
    await handle.sync();
  } finally {
    await handle.close();
  }
}
