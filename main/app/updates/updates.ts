// Checks for, downloads and installs a new release, each only at the user's request.

import { requireSettingsPermissions } from "../../access/settings/settings.ts";
import { getDesktop } from "../../desktop/desktop.ts";
import { takeInstallerFailure } from "../../desktop/start-installer.ts";
import { now } from "../../runtime/clock.ts";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { AppError } from "../../runtime/errors.ts";
import { isPackagedRun } from "../../runtime/profile.ts";
import { storageTroubleOf } from "../../runtime/storage-trouble.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { quit } from "../quit.ts";
import { assertPublished, downloadInstaller, removeDownloads } from "./installer.ts";
import { findNewerRelease, getFeedAddress, type Release } from "./release.ts";

/**
 * What the screen receives from every operation except install. A null field means that the step
 * it describes has not happened yet.
 */
export interface UpdateStatus {
  currentVersion: string;
  feedUrl: string;
  supported: boolean;
  state: "IDLE" | "UNSUPPORTED" | "CHECKING" | "AVAILABLE" | "NOT_AVAILABLE" | "DOWNLOADING" | "DOWNLOADED" | "ERROR";
  availableVersion: string | null;
  downloadedVersion: string | null;
  progressPercent: number | null;
  lastCheckedAt: Date | null;
  downloadedAt: Date | null;
  error: string | null;
}

const unsupported = "Les mises à jour sont disponibles uniquement dans une version installée.";

/**
 * Holds just the fields set since start-up; currentStatus lays them over the defaults. A field
 * stays until a later change names it: if a check finds 2.0.0 and the next one fails,
 * availableVersion is still "2.0.0" beside the state ERROR.
 */
let changes: Partial<UpdateStatus> = {};
/**
 * The result of the last check that completed. A check that throws leaves it as it was, and one
 * that finds nothing newer sets it to null.
 */
let available: Release | null = null;
/**
 * Keeps the release together with its file, so that a later check, which replaces the available
 * release, does not alter what the file is compared with before the install.
 */
let downloaded: { release: Release; file: string } | null = null;

function currentStatus(): UpdateStatus {
  const supported = isPackagedRun();
  return {
    currentVersion: technicalLogger.metadata.appVersion,
    feedUrl: getFeedAddress(),
    supported,
    state: supported ? "IDLE" : "UNSUPPORTED",
    availableVersion: null,
    downloadedVersion: null,
    progressPercent: null,
    lastCheckedAt: null,
    downloadedAt: null,
    error: supported ? null : unsupported,
    ...changes,
  };
}

function change(changed: Partial<UpdateStatus>): UpdateStatus {
  changes = { ...changes, ...changed };
  return currentStatus();
}

export function getUpdateStatus(token: string): UpdateStatus {
  requireSettingsPermissions(token, "settings.updates.read");
  return currentStatus();
}

export async function checkForUpdates(token: string): Promise<UpdateStatus> {
  requireSettingsPermissions(token, "settings.updates.read", "settings.updates.check");
  assertUpdaterSupported();
  // Set before the first wait, so that a status request made meanwhile shows the check. The time
  // is that of the attempt and stays when it fails.
  change({ state: "CHECKING", error: null, lastCheckedAt: now() });
  try {
    available = await withoutBlockingRestore(() => findNewerRelease(currentStatus().currentVersion));
    const state = available ? "AVAILABLE" : "NOT_AVAILABLE";
    return change({ state, availableVersion: available?.version ?? null, error: null });
  } catch (error) {
    return failed(error, "Vérification de mise à jour impossible.");
  }
}

export async function downloadUpdate(token: string): Promise<UpdateStatus> {
  requireSettingsPermissions(token, "settings.updates.read", "settings.updates.download");
  assertUpdaterSupported();
  change({ state: "DOWNLOADING", progressPercent: 0, error: null });
  try {
    // Without a release from an earlier check, the download looks for one itself.
    const release = available ?? (await withoutBlockingRestore(() => findNewerRelease(currentStatus().currentVersion)));
    // Thrown inside the try block, so it reaches the screen as an ERROR status with this text and
    // does not reject the request.
    if (!release) throw new Error("Aucune nouvelle version à télécharger.");
    const file = await withoutBlockingRestore(() =>
      downloadInstaller(release, (progressPercent) => change({ state: "DOWNLOADING", progressPercent })),
    );
    downloaded = { release, file };
    return change({
      state: "DOWNLOADED",
      downloadedVersion: release.version,
      progressPercent: 100,
      downloadedAt: now(),
      error: null,
    });
  } catch (error) {
    return failed(error, "Téléchargement de mise à jour impossible.");
  }
}

/** Ends the application; the installer starts it again. */
export async function installDownloadedUpdate(token: string): Promise<{ ok: true }> {
  requireSettingsPermissions(token, "settings.updates.read", "settings.updates.install");
  assertUpdaterSupported();
  // Both conditions count. A new check after the download moves the state to AVAILABLE, for
  // example, and the install is then refused until the installer is downloaded again.
  if (currentStatus().state !== "DOWNLOADED" || !downloaded) throw notDownloaded();
  try {
    // The file may have changed on disk since the download. On a mismatch the status turns to
    // ERROR for the screen, and the request itself is rejected.
    await assertPublished(downloaded.file, downloaded.release.installer);
  } catch (error) {
    failed(error, "Téléchargement de mise à jour impossible.");
    throw notDownloaded();
  }
  // The installer must be registered before quit runs, since it is started once the application
  // has stopped.
  getDesktop().installAfterStop(downloaded.file);
  // The delay lets the reply reach the page first.
  setTimeout(() => void quit(), 80);
  return { ok: true };
}

/** At start-up: reports an installer that could not be run, and removes the downloaded files. */
export async function concludeLastUpdate(): Promise<void> {
  const code = takeInstallerFailure();
  if (code) {
    change({ state: "ERROR", error: `L’installateur de la mise à jour n’a pas pu démarrer (${code}).` });
    await technicalLogger.error({
      category: "lifecycle",
      event: "update.installer_failed",
      message: "The installer of an update could not be started.",
      data: { code },
    });
  }
  // If something is left, the next start or download removes it.
  await removeDownloads().catch(() => {});
}

const notDownloaded = () => new AppError("UPDATE_NOT_DOWNLOADED", "Aucune mise à jour téléchargée à installer.");

/**
 * Called after the permission check, so a user without the right gets the refusal for that and
 * learns nothing about the installation.
 */
function assertUpdaterSupported(): void {
  if (!isPackagedRun()) throw new AppError("UPDATES_UNSUPPORTED_IN_DEV", unsupported);
}

/** The failure is returned as a status for the screen, since an unreachable feed is not a defect. */
function failed(error: unknown, otherwise: string): UpdateStatus {
  // A storage problem has its own text and goes first. The || also replaces an empty error message
  // with the fallback, which ?? would let through.
  const message = storageTroubleOf(error) ?? ((error instanceof Error && error.message) || otherwise);
  return change({ state: "ERROR", error: message });
}
