import path from "node:path";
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
