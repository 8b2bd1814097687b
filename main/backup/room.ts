// How much of the disk backups may take: never what the till needs in order to sell.
import { statSync } from "node:fs";
import { statfs } from "node:fs/promises";
import { getBackupDirectory, getDatabasePath } from "../runtime/profile.ts";
import { dataFiles } from "./make-package.ts";
import { type BackupManifest, totalSizeBytes } from "./manifest.ts";
import { packageFiles } from "./packages.ts";

/** More than a small shop writes until the next backup, with its logs and what the browser keeps. */
const roomToSellBytes = 100 * 1024 * 1024;

/** Enough to start and sell for an hour. The till then looks again, and has it even where no new backup finds room. */
export const roomToWriteBytes = 8 * 1024 * 1024;

/** Looks at every picture. */
const shopBytes = () => packageFiles.sizeOfData(dataFiles());

/** What backups leave free. The next update copies the database twice. */
export const roomForShop = (): number => roomToSellBytes + 2 * statSync(getDatabasePath()).size;

/** What must be free before the next backup is made. */
export const roomForBackup = async (): Promise<number> => (await shopBytes()) + roomForShop();

/** For the pre-restore backup and the restored data. The database of an earlier version is copied twice as well. */
export const roomForRestore = async (restored: BackupManifest): Promise<number> =>
  (await shopBytes()) + totalSizeBytes(restored) + 2 * restored.database.sizeBytes;

/** A disk that doesn't tell its room counts as one that has enough. */
export async function freeBytes(): Promise<number> {
  const disk = await statfs(getBackupDirectory()).catch(() => null);
  return disk ? disk.bavail * disk.bsize : Number.POSITIVE_INFINITY;
}
