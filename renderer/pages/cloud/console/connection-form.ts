import { type ModuleFlags, normalizeModules } from "../../../../shared/cloud/modules.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import { readWholeNumber, requireNumber } from "../../../shell/typed-numbers.ts";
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
  autoSyncIntervalMinutes: string;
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
  autoSyncIntervalMinutes: String(settings?.autoSyncIntervalMinutes ?? 5),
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
export function configurationPayload(form: ConnectionForm, may: { connect: boolean; schedule: boolean }, t: Translate) {
  // The address of a restored backup is not shown, since nobody has typed it on this till.
  if (form.activationCode.trim() && !form.apiUrl.trim()) {
    throw new FieldError("apiUrl", t("validation.required", { field: t("apiCloud.config.apiUrl") }));
  }
  const connection = {
    enabled: form.enabled,
    ...typedConnection(form),
    organizationId: form.organizationId || null,
    storeId: form.storeId || null,
    deviceId: form.deviceId || null,
  };
  return { ...(may.connect && connection), ...(may.schedule && readSchedule(form, t)) };
}

const intervalLimits = { min: 1, max: 60 };

function readSchedule({ autoSyncEnabled, autoSyncIntervalMinutes }: ConnectionForm, t: Translate) {
  const invalid = t("validation.wholeNumberBetween", intervalLimits);
  const minutes = readWholeNumber(autoSyncIntervalMinutes, { ...intervalLimits, invalid });
  return { autoSyncEnabled, autoSyncIntervalMinutes: requireNumber("autoSyncIntervalMinutes", minutes) };
}
