/*
 * Turns a backup into a line of the list in one of two ways. With a package at hand, the details
 * come from its manifest; without one, the database record fills in what it can and the entry
 * cannot be restored.
 */
import path from "node:path";
import type { Row } from "../../schema/tables.ts";
import { backupTexts } from "../../shared/backups/texts.ts";
import { type BackupPackage, type BackupSource, totalSizeBytes } from "./manifest.ts";

type BackupStatus = Row<"BackupRecord">["status"];

/** One line of the backup list. */
export interface BackupEntry {
  id: string;
  fileName: string;
  locationLabel: string;
  sizeBytes: number;
  status: BackupStatus;
  source: BackupSource | "UNKNOWN";
  appVersion: string | null;
  schemaVersion: string | null;
  /**
   * FAILED reflects a record's status, not a check of the database; a manifest whose check is not
   * `ok` gives UNKNOWN.
   */
  integrityStatus: "OK" | "FAILED" | "UNKNOWN";
  canRestore: boolean;
  /** True when the package has no record in the database. */
  detectedOnDisk: boolean;
  message: string | null;
  createdAt: string;
  /** Only in the reply of a restore. */
  restartRequired?: true;
}

interface PackageEntryOptions {
  status?: BackupStatus;
  message?: string | null;
  detectedOnDisk: boolean;
  restartRequired?: true;
}

/**
 * A message passed in wins over the manifest's warning, and null falls through to it. A package
 * found for a FAILED record still gets `canRestore` false.
 */
export function backupDtoFromPackage(
  { path: packagePath, manifest }: BackupPackage,
  { status = "CREATED", message, detectedOnDisk, restartRequired }: PackageEntryOptions,
): BackupEntry {
  return {
    id: manifest.backupId,
    fileName: path.basename(packagePath),
    locationLabel: manifest.warning ? backupTexts.sameDiskLocation : backupTexts.localLocation,
    sizeBytes: totalSizeBytes(manifest),
    status,
    source: manifest.source,
    appVersion: manifest.appVersion,
    schemaVersion: manifest.schemaVersion,
    integrityStatus: manifest.database.integrityCheck === "ok" ? "OK" : "UNKNOWN",
    canRestore: status === "CREATED",
    detectedOnDisk,
    message: message ?? manifest.warning,
    createdAt: manifest.createdAt,
    ...(restartRequired && { restartRequired }),
  };
}

/**
 * `listBackups` uses this when it finds no package for a record. Even a CREATED record cannot be
 * restored then.
 */
export function unavailableBackupDto(record: Row<"BackupRecord">): BackupEntry {
  return {
    id: record.id,
    fileName: record.fileName,
    locationLabel: "Non disponible",
    sizeBytes: record.sizeBytes,
    status: record.status,
    source: "UNKNOWN",
    appVersion: null,
    schemaVersion: null,
    integrityStatus: record.status === "FAILED" ? "FAILED" : "UNKNOWN",
    canRestore: false,
    detectedOnDisk: false,
    message: record.message ?? "Backup absent, ancien format ou manifest invalide.",
    createdAt: record.createdAt.toISOString(),
  };
}
