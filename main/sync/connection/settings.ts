// The one record of this workstation's link to the cloud. Many services write it, each only its own columns.
import type { Row } from "../../../schema/tables.ts";
import { parseStoredModules } from "../../../shared/cloud/modules.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { isNamedHere, nameHere } from "../../runtime/named-places.ts";
import { sanitizeLastError } from "../log/text-redaction.ts";
import { isSameAddress } from "./api-url.ts";

export type CloudSettings = Row<"CloudConnectionSettings">;
type ConnectionStatus = "DISABLED" | "NOT_CONFIGURED" | "ERROR" | "READY";

export const localSettingsId = "local";

/** Creates the record on first use, disabled and with every module off. */
export function ensureLocalSettings(): CloudSettings {
  const db = getDatabaseClient();
  const key = { id: localSettingsId };
  return db.one("CloudConnectionSettings", key) ?? db.insert("CloudConnectionSettings", key);
}

/** A column that is left out or undefined keeps its value. */
export function updateLocalSettings(
  changes: { [Column in keyof CloudSettings]?: CloudSettings[Column] | undefined },
): CloudSettings {
  const { id } = ensureLocalSettings();
  // Only somebody who connects this till gives it an address.
  if (changes.apiUrl) nameHere(changes.apiUrl);
  return getDatabaseClient().updateOne("CloudConnectionSettings", { id }, changes);
}

/** The address of the cloud, unless it came with a restored backup and nobody has typed it on this till. */
export const namedApiUrl = ({ apiUrl }: Pick<CloudSettings, "apiUrl">): string | null =>
  apiUrl && isNamedHere(apiUrl) ? apiUrl : null;

/** An address from a restored backup counts once somebody types the same one here. */
export function nameTypedAddress({ apiUrl }: Pick<CloudSettings, "apiUrl">, typed: string | null): void {
  if (apiUrl && isSameAddress(apiUrl, typed)) nameHere(apiUrl);
}

export function statusFromSettings({ enabled, apiUrl, lastError }: CloudSettings): ConnectionStatus {
  if (!enabled) return "DISABLED";
  if (!apiUrl) return "NOT_CONFIGURED";
  return lastError ? "ERROR" : "READY";
}

/** What the console may see. The device token never leaves the service. */
export const mapSettings = (settings: CloudSettings) => ({
  id: settings.id,
  enabled: settings.enabled,
  apiUrl: namedApiUrl(settings),
  organizationId: settings.organizationId,
  storeId: settings.storeId,
  deviceId: settings.deviceId,
  hasDeviceToken: Boolean(settings.encryptedDeviceToken),
  autoSyncEnabled: settings.autoSyncEnabled,
  autoSyncIntervalMinutes: settings.autoSyncIntervalMinutes,
  modules: parseStoredModules(settings.modulesJson),
  pullCursor: settings.pullCursor,
  appliedRevision: settings.appliedRevision,
  remoteHeadRevision: settings.remoteHeadRevision,
  syncProtocolVersion: settings.syncProtocolVersion,
  serverMinProtocolVersion: settings.serverMinProtocolVersion,
  serverMaxProtocolVersion: settings.serverMaxProtocolVersion,
  lastConnectedAt: settings.lastConnectedAt,
  offlineSince: settings.offlineSince,
  lastSyncAt: settings.lastSyncAt,
  lastSuccessfulSyncAt: settings.lastSuccessfulSyncAt,
  lastError: sanitizeLastError(settings.lastError),
  createdAt: settings.createdAt,
  updatedAt: settings.updatedAt,
});

/** The record of a workstation that the cloud has given an identity. */
export type EnrolledSettings = CloudSettings & Record<"apiUrl" | "organizationId" | "storeId" | "deviceId", string>;

export const hasCloudIdentity = (settings: CloudSettings): settings is EnrolledSettings =>
  Boolean(settings.apiUrl && settings.organizationId && settings.storeId && settings.deviceId);

/** How often an idle workstation asks the cloud for news: at most once a minute. */
export const heartbeatMsOf = ({ autoSyncIntervalMinutes }: CloudSettings): number =>
  Math.max(1, autoSyncIntervalMinutes) * 60_000;
