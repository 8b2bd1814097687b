// What the console's form may send, and which of it differs from the stored connection.
import { z } from "zod";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { moduleKeys, normalizeModules, parseStoredModules } from "../../../shared/cloud/modules.ts";
import { normalizeApiUrl } from "../../sync/connection/api-url.ts";
import { type CloudSettings, namedApiUrl } from "../../sync/connection/settings.ts";

/** Absent leaves the stored value; null or blank clears it. */
const clearable = (maxLength: number) =>
  z
    .string()
    .trim()
    .max(maxLength)
    .nullable()
    .transform((text) => text || null)
    .optional();

export const settingsInputSchema = z.strictObject({
  enabled: z.boolean().optional(),
  apiUrl: clearable(500),
  organizationId: clearable(120),
  storeId: clearable(120),
  deviceId: clearable(120),
  activationCode: clearable(1024),
  autoSyncEnabled: z.boolean().optional(),
  autoSyncIntervalMinutes: z.int().min(1).max(60).optional(),
  modules: z.partialRecord(z.enum(moduleKeys), z.boolean()).optional(),
});
export type SettingsInput = z.input<typeof settingsInputSchema>;

export const permissionOfChange = {
  connection: "cloud_api.connection.update",
  modules: "cloud_api.modules.update",
  schedule: "cloud_api.sync.configure",
} as const satisfies Record<string, PermissionKey>;

export type SettingsChange = ReturnType<typeof compareSettings>;

/** The columns to write for each kind of change, or null where the form changes nothing of that kind. */
export function compareSettings(stored: CloudSettings, input: z.output<typeof settingsInputSchema>) {
  const { enabled, organizationId, storeId, deviceId, autoSyncEnabled, autoSyncIntervalMinutes } = input;
  // The form does not show an address that nobody has typed here, so its empty field asks for no change.
  const isLeftEmpty = input.apiUrl === null && namedApiUrl(stored) === null;
  const apiUrl = isLeftEmpty ? undefined : input.apiUrl && normalizeApiUrl(input.apiUrl);
  const connection = { enabled, apiUrl, organizationId, storeId, deviceId };
  const schedule = { autoSyncEnabled, autoSyncIntervalMinutes };
  // An address that the form does not show is new when it is typed, even if it is the stored one.
  const shown = { ...stored, apiUrl: namedApiUrl(stored) };
  const differs = (columns: object) =>
    Object.entries(columns).some(
      ([column, value]) => value !== undefined && value !== shown[column as keyof CloudSettings],
    );
  const storedModules = parseStoredModules(stored.modulesJson);
  const modulesJson = JSON.stringify(normalizeModules({ ...storedModules, ...input.modules }));
  return {
    connection: input.activationCode || differs(connection) ? connection : null,
    modules: modulesJson === JSON.stringify(storedModules) ? null : { modulesJson },
    schedule: differs(schedule) ? schedule : null,
  };
}
