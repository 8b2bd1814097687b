import path from "node:path";
import type { Row } from "../../schema/tables.ts";
import { lstatIfExists } from "../runtime/files.ts";
import { ensureRuntimeDirectories, getBackupDirectory } from "../runtime/profile.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { inWorker } from "../runtime/worker.ts";
import type { BackupPackage } from "./manifest.ts";

/** Each call runs in a thread of its own. */
export const packageFiles = inWorker<typeof import("./package-files.ts")>(
  new URL("./package-files.ts", import.meta.url),
);

/** Lists packages with a valid manifest, newest first. Only `validateBackupPackage` checks their files. */
export function scanBackupPackages(): Promise<BackupPackage[]> {
  ensureRuntimeDirectories();
  return packageFiles.scanPackages(getBackupDirectory());
}

export const validateBackupPackage = (packagePath: string): Promise<BackupPackage> =>
  packageFiles.validatePackage(packagePath);

/**
 * The package of a record, if it is there. The record's path is not used: after a move to another computer it may be
 * wrong, and in a restored database it may name any folder.
 */
export function recordedPackagePath({ fileName }: Pick<Row<"BackupRecord">, "fileName">): string | null {
  if (!/^[^\\/:\0]+\.backup$/.test(fileName)) return null;
  const packagePath = path.join(getBackupDirectory(), fileName);
  return lstatIfExists(packagePath)?.isDirectory() ? packagePath : null;
}

/** An old folder that can't be removed, as one that another user copied here, must not stop a backup or a restore. */
export async function removeIfPossible(folder: string, remove: () => Promise<void>): Promise<boolean> {
  try {
    await remove();
    return true;
  } catch (error) {
    void technicalLogger.warn({
      category: "backup",
      event: "backup.removal_failed",
      message: "An old backup folder could not be removed.",
      error,
      data: { fileName: path.basename(folder) },
    });
    return false;
  }
}
