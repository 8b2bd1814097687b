import { type ModuleFlags, normalizeModules } from "../../../../shared/cloud/modules.ts";
import type { CloudSettings } from "../records.ts";
import { cloudModulesEqual } from "./module-groups.ts";

interface ConnectionForm {
  enabled: boolean;
  apiUrl: string;
  organizationId: string;
  storeId: string;
  deviceId: string;
  /** Never filled in from the settings: the page is not told the token. */
  activationCode: string;
  autoSyncEnabled: boolean;
  autoSyncIntervalMinutes: number;
  modules: ModuleFlags;
}

export const formFromSettings = (settings?: CloudSettings): ConnectionForm => ({
  enabled: settings?.enabled ?? false,
  apiUrl: settings?.apiUrl ?? "",
  organizationId: settings?.organizationId ?? "",
  storeId: settings?.storeId ?? "",
  deviceId: settings?.deviceId ?? "",
  activationCode: "",
  autoSyncEnabled: settings?.autoSyncEnabled ?? false,
  autoSyncIntervalMinutes: settings?.autoSyncIntervalMinutes ?? 5,
  modules: settings?.modules ?? normalizeModules(),
});

export function isFormChanged(form: ConnectionForm, settings: CloudSettings): boolean {
  const { modules, ...saved } = formFromSettings(settings);
  const differs = Object.entries(saved).some(([name, value]) => form[name as keyof typeof saved] !== value);
  return differs || !cloudModulesEqual(form.modules, modules);
}

/** What a connection test tries, saved or not. */
export const typedConnection = (form: ConnectionForm) => ({
  apiUrl: form.apiUrl || null,
  activationCode: form.activationCode || null,
});

/** Only the groups of fields that the user may change. */
export function configurationPayload(form: ConnectionForm, may: { connect: boolean; schedule: boolean }) {
  const connection = {
    enabled: form.enabled,
    ...typedConnection(form),
    organizationId: form.organizationId || null,
    storeId: form.storeId || null,
    deviceId: form.deviceId || null,
  };
  const schedule = { autoSyncEnabled: form.autoSyncEnabled, autoSyncIntervalMinutes: form.autoSyncIntervalMinutes };
  return { ...(may.connect && connection), ...(may.schedule && schedule) };
}

/** A text that does not begin with a number leaves the interval as it was. */
export function readIntervalMinutes(text: string, previous: number): number {
  const minutes = Number.parseInt(text, 10);
  return Number.isNaN(minutes) ? previous : Math.min(60, Math.max(1, minutes));
}
