// A new workstation joins its store with an activation code, before anybody can sign in on it. An attempt that fails
// or is killed leaves a state in which no sync run starts, and the next attempt begins again at the top.
// Until the identity is stored, the workstation may still found a shop of its own instead.
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { normalizeModules, storeBootstrapModules } from "../../../shared/cloud/modules.ts";
import { rootPasswordsChecked } from "../../access/users/initial-password.ts";
import { isSetupRequired, keepFirstLanguage } from "../../access/users/initial-setup.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { normalizeApiUrl } from "../../sync/connection/api-url.ts";
import { encryptCloudDeviceToken } from "../../sync/connection/device-token.ts";
import { ensureLocalSettings, updateLocalSettings } from "../../sync/connection/settings.ts";
import { resolveLocalCloudStore } from "../../sync/identity/local-store.ts";
import { applyBootstrapInboxEvents } from "../../sync/inbox/bootstrap.ts";
import { createSyncLog } from "../../sync/log/sync-log.ts";
import { reconcileCloudMediaProjections } from "../../sync/media/reconciliation.ts";
import { noteAllRecords } from "../../sync/outgoing/materialize.ts";
import { syncFailureMessage } from "../../sync/queue/failures.ts";
import { completeSnapshotCheckpoints } from "../../sync/run/baseline.ts";
import { catchUpCloudJournal, type JournalCatchUpResult } from "../../sync/run/catch-up.ts";
import { holdingSingleFlight } from "../../sync/run/single-flight.ts";
import { restartCloudSyncScheduler } from "../../sync/scheduler.ts";
import { refuseNoReply } from "../requests.ts";
import { downloadCloudBootstrap } from "../snapshot/download.ts";
import { type DeviceIdentity, exchangeCloudActivationCode, proposeDeviceToken } from "./device-activation.ts";

const initialActivationSchema = z.strictObject({
  apiUrl: z.string().trim().min(8).max(500),
  activationCode: z.string().trim().min(8).max(1024),
  deviceName: z.string().trim().min(2).max(120),
});
type InitialActivation = z.input<typeof initialActivationSchema>;

export async function activateInitialDevice(payload: InitialActivation) {
  await rootPasswordsChecked();
  assertSetupRequired();
  const input = initialActivationSchema.parse(payload);
  return holdingSingleFlight(() => enrol(input)).catch(refuseNoReply("CLOUD_ACTIVATION_FAILED"));
}

async function enrol(input: InitialActivation) {
  const { bootstrapSnapshotId, ...identity } = await obtainIdentity(input);
  // Checked again: a shop may have been founded here while the cloud answered.
  assertSetupRequired();
  try {
    transaction(() => storeIdentity(identity, bootstrapSnapshotId));
    const counts = await receiveStore(bootstrapSnapshotId);
    const verified = `${counts.itemCount} élément(s) vérifié(s), ${counts.appliedCount} appliqué(s)`;
    complete(`Première synchronisation terminée: ${verified}.`, { bootstrapSnapshotId, ...counts });
    await restartCloudSyncScheduler();
    return { ok: true as const, ...identity, message: `Poste activé: ${verified}, ${counts.receivedCount} reçu(s).` };
  } catch (error) {
    recordFailure(error, bootstrapSnapshotId);
    throw error;
  }
}

function assertSetupRequired(): void {
  if (!isSetupRequired()) throw new AppError("INITIAL_ACTIVATION_CLOSED", "Ce poste est déjà configuré.");
}

async function obtainIdentity({ activationCode, deviceName, ...typed }: InitialActivation) {
  const apiUrl = normalizeApiUrl(typed.apiUrl);
  if (!apiUrl) throw new AppError("CLOUD_API_URL_INVALID", "URL API Cloud invalide.");
  const stored = ensureLocalSettings();
  const installationId = stored.deviceId ?? randomUUID();
  const deviceToken = await proposeDeviceToken(stored, apiUrl);
  const encryptedDeviceToken = await encryptCloudDeviceToken(deviceToken);
  // Checked again: this request may have waited for another enrolment.
  assertSetupRequired();
  // Stored before the cloud learns it, so that a retry after a lost reply proposes the same token.
  updateLocalSettings({
    apiUrl,
    deviceId: installationId,
    encryptedDeviceToken,
    bootstrapState: "ACTIVATING",
    bootstrapStartedAt: stored.bootstrapStartedAt ?? now(),
    bootstrapCompletedAt: null,
    lastError: null,
  });
  try {
    return await exchangeCloudActivationCode(apiUrl, activationCode, { installationId, deviceName, deviceToken });
  } catch (error) {
    if (isSetupRequired()) recordFailure(error, null);
    throw error;
  }
}

function storeIdentity(identity: DeviceIdentity, bootstrapSnapshotId: string): void {
  const storeId = resolveLocalCloudStore(identity.storeId).id;
  renameUnclaimedRoot(storeId);
  keepFirstLanguage(storeId);
  updateLocalSettings({
    ...identity,
    enabled: true,
    autoSyncEnabled: true,
    autoSyncIntervalMinutes: 5,
    modulesJson: JSON.stringify(storeBootstrapModules(normalizeModules())),
    pullCursor: null,
    appliedRevision: null,
    remoteHeadRevision: null,
    bootstrapState: "APPLYING",
    bootstrapSnapshotId,
    lastError: null,
  });
}

/** Nobody can sign in as the root of a new installation, and its name would keep out the store's own "admin". */
function renameUnclaimedRoot(storeId: string): void {
  const db = getDatabaseClient();
  for (const { id } of db.many("User", { storeId, isRootSuperAdmin: true, passwordHash: null, pinHash: null })) {
    db.update("User", { id }, { username: `admin-${id.slice(-8)}` });
  }
}

/** The snapshot first, then what the journal has gained since it was published. */
async function receiveStore(bootstrapSnapshotId: string) {
  const { itemCount, insertedCount, baseRevision } = await downloadCloudBootstrap(
    ensureLocalSettings(),
    bootstrapSnapshotId,
  );
  const snapshot = await applyBootstrapInboxEvents(ensureLocalSettings());
  await noteAllRecords();
  await completeSnapshotCheckpoints(baseRevision);
  updateLocalSettings({ appliedRevision: baseRevision, checkpointBaselineRevision: baseRevision });
  const journal = await catchUpWholeJournal();
  const media = await reconcileCloudMediaProjections(ensureLocalSettings());
  return {
    baseRevision,
    itemCount,
    receivedCount: insertedCount + journal.insertedCount,
    appliedCount: snapshot.appliedCount + journal.appliedCount + media.repairedCount,
    repairedMediaCount: media.repairedCount,
    mediaReconciliationSupported: media.supported,
  };
}

/** A code can be months old, and the journal since then too long for one catch-up. The next one goes on where it stopped. */
async function catchUpWholeJournal(): Promise<JournalCatchUpResult> {
  for (;;) {
    try {
      return await catchUpCloudJournal();
    } catch (error) {
      if (!(error instanceof AppError) || error.code !== "CLOUD_SYNC_CATCHUP_LIMIT") throw error;
    }
  }
}

function complete(message: string, metadata: object): void {
  const at = now();
  transaction(() => {
    const synced = { lastSyncAt: at, lastSuccessfulSyncAt: at, lastError: null };
    updateLocalSettings({ ...synced, bootstrapState: "COMPLETE", bootstrapCompletedAt: at });
    createSyncLog("INFO", message, metadata);
  });
}

/** Without a snapshot's id the code was not exchanged, and no synchronisation had begun. */
function recordFailure(error: unknown, bootstrapSnapshotId: string | null): void {
  const reason = syncFailureMessage(error);
  try {
    updateLocalSettings({ bootstrapState: "FAILED", lastError: reason });
    if (!bootstrapSnapshotId) return;
    updateLocalSettings({ lastSyncAt: now() });
    createSyncLog("ERROR", "Première synchronisation du poste interrompue.", { bootstrapSnapshotId, reason });
  } catch {
    // The enrolment's own failure says more than this one, and its state already counts as unfinished.
  }
}
