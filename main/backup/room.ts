// How much of the disk backups may take: never what the till needs in order to sell.
import { statSync } from "node:fs";
import { statfs } from "node:fs/promises";
import { getBackupDirectory, getDatabasePath } from "../runtime/profile.ts";
import { dataFiles } from "./make-package.ts";
import { type BackupManifest, totalSizeBytes } from "./manifest.ts";
import { packageFiles } from "./packages.ts";

/** More than a small shop writes until the next backup, with its logs and what the browser keeps. */
const roomToSellBytes = 100 * 1024 * 1024;

/** The till starts with it, and sells until somebody has made more. */
const roomToStartBytes = 20 * 1024 * 1024;

const shopBytes = () => packageFiles.sizeOfData(dataFiles());

/** What must be free before the next backup is made. The next update copies the database twice. */
export const roomForBackup = async (): Promise<number> =>
  (await shopBytes()) + roomToSellBytes + 2 * statSync(getDatabasePath()).size;

/** For the pre-restore backup and the restored data. A shop that has lost its database sells nothing before. */
export const roomForRestore = async (restored: BackupManifest): Promise<number> =>
  totalSizeBytes(restored) + (await shopBytes()) + roomToStartBytes;

/** A disk that doesn't tell its room counts as one that has enough. */
export async function isFree(bytes: number): Promise<boolean> {
  const disk = await statfs(getBackupDirectory()).catch(() => null);
  return disk === null || disk.bavail * disk.bsize >= bytes;
}
