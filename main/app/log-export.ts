// Exports all log files of the running profile as one file, for support.
import { lstat, mkdir, readdir } from "node:fs/promises";
import { release } from "node:os";
import path from "node:path";
import { writeAuditLog } from "../access/audit/audit.ts";
import { requireAuth } from "../access/session/session.ts";
import { getDesktop } from "../desktop/desktop.ts";
import { textIn } from "../desktop/window-text.ts";
import { now } from "../runtime/clock.ts";
import { withoutBlockingRestore } from "../runtime/dispatcher.ts";
import { AppError } from "../runtime/errors.ts";
import { isAmongShopData } from "../runtime/profile.ts";
import { storageErrorCodes } from "../runtime/storage-trouble.ts";
import { archivePattern, type TechnicalLogger, technicalLogger } from "../runtime/technical-log.ts";
import { inWorker } from "../runtime/worker.ts";

/**
 * After a cancelled dialog, both nullable fields are null and the count is 0. `fileName` is the
 * name without its folder.
 */
export interface LogExport {
  cancelled: boolean;
  fileName: string | null;
  fileCount: number;
  exportedAt: string | null;
}

/**
 * The module reads and writes with synchronous calls, which would hold up this thread for as long
 * as the export takes. The `typeof import` gives the types only and does not load the module here.
 */
const logFiles = inWorker<typeof import("./log-export-file.ts")>(new URL("./log-export-file.ts", import.meta.url));

export async function exportTechnicalLogs(token: string): Promise<LogExport> {
  // Comes before the dialog, so a user without the right is refused without being asked for a
  // place.
  const { storeId, userId } = requireAuth(token, "logs.export");
  const desktop = getDesktop();
  const destination = await withoutBlockingRestore(() =>
    desktop.chooseSaveFile({
      title: textIn(desktop.shopLanguage(), [
        "Exporter les logs support Orvela POS",
        "Export the Orvela POS logs for support",
        "Exportar os registos do Orvela POS para o suporte",
      ]),
      defaultPath: path.join(desktop.documentsFolder(), exportFileName()),
      fileType: { name: "Orvela POS JSON Lines", extension: "jsonl" },
    }),
  );
  // Cancelling is a normal result, not an error, and is neither logged nor audited.
  if (!destination) return { cancelled: true, fileName: null, fileCount: 0, exportedAt: null };
  const exported = await exportOrRefuse(destination);
  const { fileCount, exportedAt } = exported;
  // The file is already in place at this point. A failed audit record therefore becomes a warning
  // in the log, as throwing would tell the user that the export had failed.
  try {
    const metadata = { fileCount, exportedAt, format: "jsonl" };
    writeAuditLog({ storeId, userId, action: "technical.logs.exported", entityType: "TechnicalLog", metadata });
  } catch (error) {
    void technicalLogger.warn({
      category: "support",
      event: "technical_logs.export_audit_failed",
      message: "The support log export succeeded but its business audit failed.",
      error,
    });
  }
  void technicalLogger.info({
    category: "support",
    event: "technical_logs.exported",
    message: "Technical logs were exported for support.",
    data: { fileCount },
  });
  return { cancelled: false, ...exported };
}

const chosenDiskFull = "Le disque choisi est plein. Libérez de la place ou choisissez un autre dossier.";

/**
 * Windows does not allow colons in file names. For example, `2026-01-15T10:20:30.123Z` becomes
 * `2026-01-15T10-20-30-123Z`; the dot before the extension is added afterwards and stays.
 */
const exportFileName = () => `orvela-pos-support-logs-${now().toISOString().replaceAll(/[:.]/g, "-")}.jsonl`;

/**
 * The cause goes to the technical log, while the caller gets one error code with one of two texts.
 * Even a refused destination or a symbolic link is reported as the general failure.
 */
async function exportOrRefuse(destination: string) {
  try {
    return await exportLogs(technicalLogger, destination);
  } catch (error) {
    void technicalLogger.error({
      category: "support",
      event: "technical_logs.export_failed",
      message: "Technical log export failed.",
      error,
    });
    // Errors thrown by this module itself carry no `code` and are tested as an empty string.
    const isFull = storageErrorCodes.full.test((error as NodeJS.ErrnoException).code ?? "");
    // Not `storageTroubleOf`: that speaks of the disk of the computer, and people export to a USB stick.
    throw new AppError("LOG_EXPORT_FAILED", isFull ? chosenDiskFull : "L’export des logs a échoué.");
  }
}

async function exportLogs(logger: TechnicalLogger, chosenPath: string) {
  // Entries that are still waiting to be written must reach the file before it is listed and read.
  await logger.flush();
  const files = await officialLogFiles(logger);
  const exportedAt = now().toISOString();
  // Made absolute first, so that the check against the shop's data and the writing use the same
  // path.
  const destination = path.resolve(chosenPath);
  if (isAmongShopData(destination)) throw new Error("LOG_EXPORT_DESTINATION_IN_DATA_DIRECTORY");
  const { appVersion, isPackaged } = logger.metadata;
  await logFiles.writeLogExport(destination, files, {
    kind: "manifest",
    formatVersion: 1,
    appVersion,
    environment: isPackaged ? "packaged" : "development",
    os: `${process.platform} ${release()}`,
    exportedAt,
    fileCount: files.length,
  });
  // The same time and count as in the manifest, so the reply, the audit record and the file agree.
  return { fileName: path.basename(destination), fileCount: files.length, exportedAt };
}

/** Oldest first. A symbolic link fails the export, because it could send an unrelated file to support. */
async function officialLogFiles(logger: TechnicalLogger): Promise<string[]> {
  const folder = logger.getDirectory();
  // On a missing folder `readdir` would fail; with `recursive`, an existing one is no error.
  await mkdir(folder, { recursive: true });
  const current = path.basename(logger.getCurrentFilePath());
  const found: { file: string; modifiedMs: number }[] = [];
  for (const name of (await readdir(folder)).sort()) {
    // Takes the current log file and those named like an archive. Anything else in the folder is
    // passed over without an error.
    if (name !== current && !archivePattern.test(name)) continue;
    const file = path.join(folder, name);
    // `lstat` describes the link itself. `stat` would follow it, and the check below would find
    // nothing.
    const status = await lstat(file);
    if (status.isSymbolicLink()) throw new Error("LOG_EXPORT_SYMLINK");
    if (status.isFile()) found.push({ file, modifiedMs: status.mtimeMs });
  }
  // The sort is stable, so files with equal times keep the order by name from the loop above.
  return found.sort((a, b) => a.modifiedMs - b.modifiedMs).map(({ file }) => file);
}
