// Reading and changing the connection from the console.
import { forbidden } from "../../access/identity.ts";
import { can, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { maskApiUrl } from "../../sync/connection/api-url.ts";
import { hasOwnDeviceToken } from "../../sync/connection/device-token.ts";
import { assertCloudPermission, requireCloudAccess } from "../../sync/connection/permissions.ts";
import {
  type CloudSettings,
  ensureLocalSettings,
  mapSettings,
  nameTypedAddress,
  updateLocalSettings,
} from "../../sync/connection/settings.ts";
import { resolveLocalCloudStore } from "../../sync/identity/local-store.ts";
import { auditConnection } from "../../sync/log/cloud-audit.ts";
import { createSyncLog } from "../../sync/log/sync-log.ts";
import { isSyncInProgress } from "../../sync/run/single-flight.ts";
import { syncNowFromScheduler } from "../../sync/run/sync-run.ts";
import { restartCloudSyncScheduler } from "../../sync/scheduler.ts";
import { assertCloudIdentityChangeSafe } from "./identity-guard.ts";
import { type Activation, activateWithCode } from "./settings-activation.ts";
import {
  compareSettings,
  permissionOfChange,
  type SettingsChange,
  type SettingsInput,
  settingsInputSchema,
} from "./settings-input.ts";

export function getCloudSettings(token: string) {
  requireCloudAccess(token);
  return showSettings(ensureLocalSettings());
}

/** To a console, a token that came with the backup of another computer is none. */
export const showSettings = async (settings: CloudSettings) => ({
  ...mapSettings(settings),
  hasDeviceToken: await hasOwnDeviceToken(settings),
});

export async function updateCloudSettings(token: string, settings: SettingsInput) {
  const session = requireCloudAccess(token);
  const input = settingsInputSchema.parse(settings);
  assertNoRun();
  const before = ensureLocalSettings();
  const change = compareSettings(before, input);
  const { connection, modules, schedule } = change;
  assertMayChange(session, change);
  if (!connection && !modules && !schedule) return showSettings(before);

  const typed = connection ?? {};
  assertCloudIdentityChangeSafe(before, typed);
  nameTypedAddress(before, connection?.apiUrl ?? null);
  const activation = input.activationCode ? await activateWithCode(before, typed, input.activationCode) : null;
  const saved = transaction(() => saveSettings(session, before, change, activation));

  if (schedule || connection?.enabled !== undefined || connection?.apiUrl !== undefined) {
    await restartCloudSyncScheduler();
  }
  if (activation && saved.enabled) await syncNowFromScheduler();
  return showSettings(saved);
}

function assertNoRun(): void {
  if (!isSyncInProgress()) return;
  throw new AppError(
    "CLOUD_SYNC_IN_PROGRESS",
    "Attendez la fin de la synchronisation avant de modifier sa configuration.",
  );
}

/** Each kind of change has its own permission. Saving an unchanged form takes any of them. */
function assertMayChange(session: SessionContext, change: SettingsChange): void {
  const kinds = ["connection", "modules", "schedule"] as const;
  if (!kinds.some((kind) => can(session, permissionOfChange[kind]))) throw forbidden();
  for (const kind of kinds) if (change[kind]) assertCloudPermission(session, permissionOfChange[kind]);
}

function saveSettings(
  session: SessionContext,
  before: CloudSettings,
  { connection, modules, schedule }: SettingsChange,
  activation: Activation | null,
): CloudSettings {
  const identity = { ...connection, ...activation };
  // Checked again: a run may have begun, or even ended, while the cloud answered.
  assertNoRun();
  assertCloudIdentityChangeSafe(before, identity);
  assertCloudIdentityChangeSafe(ensureLocalSettings(), identity);
  if (identity.storeId) resolveLocalCloudStore(identity.storeId, session.storeId);
  else if (identity.storeId === null) {
    getDatabaseClient().update("Store", { id: session.storeId }, { cloudExternalId: null });
  }
  const saved = updateLocalSettings({ ...identity, ...modules, ...schedule });

  const after = { ...describe(saved), activationCodeProvided: activation !== null };
  auditConnection(session, "cloud_api.settings_updated", { before: describe(before), after });
  if (saved.enabled !== before.enabled) {
    const action = saved.enabled ? "cloud_api.enabled" : "cloud_api.disabled";
    auditConnection(session, action, { metadata: { apiUrl: after.apiUrl } });
  }
  const { enabled, apiUrl, hasDeviceToken, autoSyncEnabled, autoSyncIntervalMinutes, activationCodeProvided } = after;
  createSyncLog(
    "INFO",
    enabled ? "Configuration API Cloud enregistrée." : "API Cloud désactivée dans la configuration locale.",
    { enabled, apiUrl, hasDeviceToken, autoSyncEnabled, autoSyncIntervalMinutes, activationCodeProvided },
  );
  return saved;
}

function describe(settings: CloudSettings) {
  const { enabled, apiUrl, organizationId, storeId, deviceId, ...view } = mapSettings(settings);
  const { hasDeviceToken, autoSyncEnabled, autoSyncIntervalMinutes, modules } = view;
  return {
    enabled,
    apiUrl: maskApiUrl(apiUrl),
    organizationId,
    storeId,
    deviceId,
    hasDeviceToken,
    autoSyncEnabled,
    autoSyncIntervalMinutes,
    modules,
  };
}
