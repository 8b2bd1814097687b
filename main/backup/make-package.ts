// Builds a backup package in a temporary folder, validates it, and only then gives it its final name.

import { existsSync, mkdirSync } from "node:fs";
import { rm } from "node:fs/promises";
import path from "node:path";
import { backupTexts } from "../../shared/backups/texts.ts";
import type { SessionContext } from "../access/session/session.ts";
import { withImageFilesKept } from "../catalog/images/image-files.ts";
import { backupFileName } from "../catalog/references.ts";
import { getDatabaseClient } from "../database/client.ts";
import { expectedMigrations } from "../database/migration/released.ts";
import { getPromotionCodeCipherKeyPath } from "../pricing/codes/promotion-code-key.ts";
import { now } from "../runtime/clock.ts";
import { AppError } from "../runtime/errors.ts";
import { writeNewFile } from "../runtime/files.ts";
import { getBackupDirectory, getDatabasePath, getProductImageDirectory } from "../runtime/profile.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { flushWhile } from "./flush.ts";
import {
  type BackupManifest,
  type BackupPackage,
  type BackupSource,
  manifestPath,
  newManifest,
  packagedDatabase,
  packageSuffix,
} from "./manifest.ts";
import { packageFiles, validateBackupPackage } from "./packages.ts";
import { placePackage } from "./placed-packages.ts";

/**
 * Choices of whoever asks for a backup. `makePackage` takes the stricter `Attempt`, in which
 * `source` is no longer optional.
 */
export interface CreateOptions {
  source?: BackupSource;
  /** Absent for automatic backups. */
  context?: SessionContext;
  /** The package that a restore is about to bring back. */
  restored?: BackupManifest;
}
/**
 * The id and target path are settled before any file is written, because the temporary folder's
 * name is built from both and the manifest carries the id.
 */
export interface Attempt extends CreateOptions {
  source: BackupSource;
  backupId: string;
  packagePath: string;
  /**
   * Names the creator only when there is no `context`; the user of a session takes precedence.
   */
  userId: string | null;
  storeId: string;
}

/**
 * Tries the plain name first, then the suffixes `-2` to `-100`: with `x.backup` and `x-2.backup`
 * present, the result is `x-3.backup`. The name is looked up, not reserved.
 */
export function choosePackagePath(): string {
  const stem = path.basename(backupFileName(), ".db");
  for (let number = 1; number <= 100; number++) {
    const name = number === 1 ? stem : `${stem}-${number}`;
    const packagePath = path.join(getBackupDirectory(), `${name}${packageSuffix}`);
    if (!existsSync(packagePath)) return packagePath;
  }
  throw new AppError("BACKUP_FAILED", "Impossible de générer un nom de backup unique.");
}

/** Removes the temporary folder if any step fails. */
export async function makePackage(attempt: Attempt): Promise<BackupPackage> {
  const { backupId, packagePath } = attempt;
  // The name ends in the backup id, not in `.backup`, so `scanPackages` doesn't list a half-made
  // folder. It lies in the backup directory itself, so the final rename stays on one file system.
  const temporary = path.join(getBackupDirectory(), `.tmp-${path.basename(packagePath)}-${backupId}`);
  try {
    mkdirSync(temporary);
    // `content` holds the sizes and digests that `copyData` measured on the copies, not on the
    // live files, so the manifest describes what really lies in the package.
    const content = await withImageFilesKept(() =>
      flushWhile(path.join(temporary, packagedDatabase), packageFiles.copyData(dataFiles(), temporary)),
    );
    const manifest = describePackage(attempt, content, temporary);
    writeNewFile(manifestPath(temporary), `${JSON.stringify(manifest, null, 2)}\n`);
    // Reads the copies back and compares them with the manifest just written, so this has to come
    // after `writeNewFile`. A faulty copy is caught while the folder still has its temporary name.
    await validateBackupPackage(temporary);
    await placePackage(temporary, packagePath);
    return { path: packagePath, manifest };
  } catch (error) {
    // An error while cleaning up is swallowed, so that the caller gets the one that stopped the
    // backup.
    await rm(temporary, { recursive: true, force: true }).catch(() => {});
    throw error;
  }
}

/**
 * A function, so that the paths are looked up at each call and not when the module loads.
 */
export const dataFiles = () => ({
  database: getDatabasePath(),
  images: getProductImageDirectory(),
  key: getPromotionCodeCipherKeyPath(),
});

function describePackage(
  { backupId, source, context, userId, storeId }: Attempt,
  { database, assets }: Awaited<ReturnType<typeof packageFiles.copyData>>,
  folder: string,
): BackupManifest {
  const db = getDatabaseClient();
  const creatorId = context?.userId ?? userId;
  // The oldest active register of the store. Without one, the manifest gets `registerId: null`.
  const [register] = db.many(
    "Register",
    { storeId, active: true, deletedAt: null },
    { orderBy: { createdAt: "asc" }, take: 1 },
  );
  // `integrityCheck` can be a fixed "ok", because `copyData` throws when the live database fails
  // that check.
  return newManifest({
    backupId,
    createdAt: now().toISOString(),
    source,
    appVersion: technicalLogger.metadata.appVersion,
    schemaVersion: expectedMigrations.at(-1)?.[0] ?? "unknown",
    database: { fileName: packagedDatabase, ...database, integrityCheck: "ok" },
    assets,
    createdBy: {
      userId: creatorId,
      userName: (creatorId && db.one("User", { id: creatorId })?.fullName) || null,
      roleName: context?.roleName ?? null,
      sessionId: context?.sessionId ?? null,
    },
    store: { storeId, registerId: register?.id ?? null },
    warning: isOnSameDisk(getDatabasePath(), folder) ? backupTexts.sameDiskWarning : null,
  });
}

/**
 * Compares only the roots, ignoring case: `C:\data` and `c:\backups` count as one disk,
 * `D:\backups` as another.
 */
function isOnSameDisk(...files: [string, string]): boolean {
  const [one, other] = files.map((file) => path.parse(file).root.toLowerCase());
  return one !== "" && one === other;
}
