import { ensureRuntimeDirectories, getBackupDirectory } from "../runtime/profile.ts";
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
