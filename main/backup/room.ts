// How much of the disk backups may take: never what the till needs in order to sell.
import { statSync } from "node:fs";
import { statfs } from "node:fs/promises";
import { getBackupDirectory, getDatabasePath } from "../runtime/profile.ts";
import { dataFiles } from "./make-package.ts";
import { type BackupManifest, totalSizeBytes } from "./manifest.ts";
import { packageFiles } from "./packages.ts";

/** More than a small shop writes until the next backup, with its logs and what the browser keeps. */
const roomToSellBytes = 100 * 1024 * 1024;

/** The next update copies the database twice. */
const staysFree = (databaseBytes: number) => roomToSellBytes + 2 * databaseBytes;
const databaseBytes = () => statSync(getDatabasePath()).size;
const shopBytes = () => packageFiles.sizeOfData(dataFiles());

/** What must be free before the next backup is made. */
export const roomForBackup = async (): Promise<number> => (await shopBytes()) + staysFree(databaseBytes());

/** The restored data take the place of the shop's, which are first packed into the pre-restore backup. */
export async function roomForRestore(restored: BackupManifest): Promise<number> {
  const freeAfterwards = staysFree(Math.max(restored.database.sizeBytes, databaseBytes()));
  return totalSizeBytes(restored) + Math.max(await shopBytes(), freeAfterwards);
}

/** A disk that doesn't tell its room counts as one that has enough. */
export async function isFree(bytes: number): Promise<boolean> {
  const disk = await statfs(getBackupDirectory()).catch(() => null);
  return disk === null || disk.bavail * disk.bsize >= bytes;
}
