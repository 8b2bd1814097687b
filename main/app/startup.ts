// The start-up sequence of the service.
import { existsSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { translateSentence } from "../../shared/translations/index.ts";
import type { Text } from "../../shared/translations/text.ts";
import {
  expireActiveSessionsAfterRestart,
  reconcileSessionsAfterSystemResume,
} from "../access/session/session-sweeps.ts";
import { startRootPasswordCheck } from "../access/users/initial-password.ts";
import { isSetupRequired } from "../access/users/initial-setup.ts";
import { completeInterruptedRestore, undoInterruptedRestore } from "../backup/restore/replacement.ts";
import { auditRemoval, removeForRoom } from "../backup/retention.ts";
import { roomToWriteBytes } from "../backup/room.ts";
import { reconcileCatalogImages } from "../catalog/images/image-files.ts";
import { listReferencedImagePaths } from "../catalog/images/referenced-images.ts";
import { getDatabaseClient, withDatabaseClosed } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { DatabaseMigrationError } from "../database/migration/failure.ts";
import { getDesktop, type Message } from "../desktop/desktop.ts";
import { textIn } from "../desktop/window-text.ts";
import { answerRequest } from "../runtime/dispatcher.ts";
import { beginPlaceList } from "../runtime/named-places.ts";
import { ensureRuntimeDirectories, getDataDirectory, resetTrainingProfileBeforeBootstrap } from "../runtime/profile.ts";
import { finishBeforeQuit, isQuitting } from "../runtime/quitting.ts";
import { clearBackupRecoveryMode } from "../runtime/restore-state.ts";
import { storageTroubleOf } from "../runtime/storage-trouble.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { bootstrapDatabase } from "./bootstrap.ts";
import { registerCatalogImageProtocol } from "./image-scheme.ts";
import {
  closeStartupTransition,
  finishStartupTransition,
  isShownByTransitionHost,
  setStartupTransitionStage,
} from "./profile-switch/startup-transition.ts";
import { quit } from "./quit.ts";
import { createWindow, registerRendererReadyChannel } from "./window/main-window.ts";

/**
 * An import blocks the thread until all its files are loaded, and the opening window waits for this thread at each of
 * its steps. So most of the service's code is imported in portions, with a pause after each.
 */
const portions = [
  () => import("../access/channels.ts"),
  () => import("../catalog/channels.ts"),
  () => import("../pricing/channels.ts"),
  () => import("../sales/channels.ts"),
  () => import("../printing/channels.ts"),
  () => import("../cash/channels.ts"),
  () => import("../sync/outgoing/marks.ts"),
  () => import("../sync/channels.ts"),
  () => import("../cloud/channels.ts"),
];

async function loadServices() {
  for (const load of portions) await load().then(() => wait(1));
  return Promise.all([import("./register-channels.ts"), import("./startup-services.ts")]);
}

/** `transition` resolves when the transition page is open. */
export async function startPrimaryApplication(transition: Promise<void>): Promise<void> {
  await transition;
  await setStartupTransitionStage("DATABASE");
  // A pending log entry would recreate the training profile's folder while it is being deleted.
  await technicalLogger.flush();
  resetTrainingProfileBeforeBootstrap();
  const isNewComputer = !existsSync(getDataDirectory());
  ensureRuntimeDirectories();
  // So no place of a backup that is restored here counts as typed here.
  if (isNewComputer) beginPlaceList([]);
  // The user may close the window at any time.
  if (isQuitting()) return;
  // The services are imported while a worker thread checks the database. A failure surfaces when they are awaited.
  const services = loadServices();
  services.catch(() => {});
  await finishBeforeQuit(prepareDatabase());
  if (isQuitting()) return;
  startRootPasswordCheck();
  await expireSessions();
  // Images beside an empty shop belong to a database that was set aside, and may still be repaired.
  if (!isSetupRequired()) await removeUnusedImages();
  const [{ registerIpcHandlers }, { startRuntimeServices }] = await services;
  registerIpcHandlers();
  getDesktop().answerRequests(answerRequest);
  registerRendererReadyChannel();
  registerCatalogImageProtocol();
  await setStartupTransitionStage("INTERFACE");
  await createWindow({
    onRendererReady: () => void finishStartupTransition(),
    onRendererFailed: () => void setStartupTransitionStage("ERROR"),
  });
  getDesktop().onResume(reconcileSessions);
  await startRuntimeServices();
}

async function prepareDatabase(): Promise<void> {
  await technicalLogger.info({
    category: "database",
    event: "database.bootstrap_started",
    message: "Local database bootstrap started.",
  });
  await undoInterruptedRestore();
  const removedBackups = await makeRoomToStart();
  const { correlationId, classification, migrationCount, appliedBefore } = await bootstrapDatabase();
  auditRemoval(null, removedBackups);
  keepPlacesOfEarlierVersion();
  await completeInterruptedRestore();
  clearBackupRecoveryMode();
  await technicalLogger.info({
    category: "database",
    event: "database.bootstrap_succeeded",
    message: "Local database bootstrap completed.",
    correlationId,
    data: { classification, migrationCount, appliedBefore },
  });
}

/** The database can't be opened on a full disk. So its audit log learns only afterwards which backups have made way. */
const makeRoomToStart = () =>
  withDatabaseClosed(() => removeForRoom(roomToWriteBytes, { isAnyOfUse: true })).catch((error) => {
    void technicalLogger.warn({
      category: "backup",
      event: "backup.retention_failed",
      message: "Older backups could not make room for the start.",
      error,
    });
    return null;
  });

/**
 * Earlier versions had no list of places. What their shop uses was named here. The empty shop that takes the place of a
 * damaged database says nothing: the list then begins with the shop that comes back.
 */
function keepPlacesOfEarlierVersion(): void {
  const rows = getDatabaseClient().query<{ place: string }>(sql`
    SELECT apiUrl AS place FROM CloudConnectionSettings WHERE apiUrl IS NOT NULL
    UNION SELECT logoPath FROM CompanySettings WHERE logoPath IS NOT NULL`);
  const isEmptyShop = rows.length === 0 && getDatabaseClient().one("Sale", {}) === null;
  if (!isEmptyShop) beginPlaceList(rows.map(({ place }) => place));
}

async function expireSessions(): Promise<void> {
  const expiredSessions = expireActiveSessionsAfterRestart();
  await technicalLogger.info({
    category: "auth",
    event: "auth.restart_sessions_expired",
    message: "Renderer session tokens are memory-only; active user sessions from the previous process were expired.",
    data: { expiredSessions },
  });
}

async function removeUnusedImages(): Promise<void> {
  const { scanned, removed, retained } = await reconcileCatalogImages(listReferencedImagePaths());
  await technicalLogger.info({
    category: "catalog-image",
    event: "catalog_image.reconciliation_completed",
    message: "Catalog image reconciliation completed.",
    data: { scanned, removed, retained },
  });
}

function reconcileSessions(): void {
  try {
    void technicalLogger.info({
      category: "auth",
      event: "auth.resume_sessions_reconciled",
      message: "User session policy was reconciled after system resume.",
      data: reconcileSessionsAfterSystemResume(),
    });
  } catch (error) {
    void technicalLogger.error({
      category: "auth",
      event: "auth.resume_sessions_reconcile_failed",
      message: "User sessions could not be reconciled after system resume.",
      error,
    });
  }
}

export async function handleStartupFailure(error: unknown): Promise<void> {
  // Closing the window during start-up makes the remaining steps fail, which is not an error.
  if (isQuitting() && !(error instanceof DatabaseMigrationError)) return quit();
  const correlationId = error instanceof DatabaseMigrationError ? error.correlationId : undefined;
  await setStartupTransitionStage("ERROR").catch(() => {});
  await technicalLogger.fatal({
    category: "lifecycle",
    event: "application.bootstrap_failed",
    message: "Application startup failed.",
    ...(correlationId && { correlationId }),
    error,
  });
  if (!isShownByTransitionHost()) {
    const message = failureMessage(storageTroubleOf(error), correlationId);
    const shown = closeStartupTransition().then(() => getDesktop().showMessage(message));
    // Closing the last window quits the application, so delay that until the user has read the message. If no window
    // can open, the error goes to the terminal.
    await finishBeforeQuit(shown).catch(console.error);
  }
  await quit();
}

function failureMessage(storageTrouble: string | null, correlationId: string | undefined): Message {
  const language = getDesktop().shopLanguage();
  const t = (text: Text) => textIn(language, text);
  const advice = correlationId
    ? t([
        "La base locale n’a pas été modifiée de façon partielle. Contactez l’assistance avec l’identifiant {id}.",
        "The shop’s data was not left half changed. Contact support and give them this reference: {id}.",
        "Os dados da loja não ficaram alterados a meio. Contacte o suporte e indique esta referência: {id}.",
      ]).replace("{id}", correlationId)
    : t([
        "Consultez les logs support ou contactez l’assistance.",
        "Look at the support logs or contact support.",
        "Consulte os registos de suporte ou contacte o suporte.",
      ]);
  return {
    title: "Orvela POS",
    message: t([
      "Le démarrage de Orvela POS a échoué.",
      "Orvela POS could not start.",
      "O Orvela POS não conseguiu arrancar.",
    ]),
    detail: storageTrouble ? (translateSentence(language, storageTrouble) ?? storageTrouble) : advice,
  };
}
