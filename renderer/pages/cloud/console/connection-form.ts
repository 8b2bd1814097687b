import { type ModuleFlags, normalizeModules } from "../../../../shared/cloud/modules.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import type { Part } from "../../../shell/hooks/use-record-form.ts";
import { readWholeNumber, requireNumber } from "../../../shell/typed-numbers.ts";
import type { CloudSettings } from "../records.ts";

export interface ConnectionForm {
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

export const formFromSettings = (settings: CloudSettings | null): ConnectionForm => ({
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

/** Each tab saves its own part, and leaves the unsaved changes of the other in the form. */
export const formParts = {
  configuration: (target, source) => ({ ...source, modules: target.modules }),
  modules: (target, source) => ({ ...target, modules: source.modules }),
} as const satisfies Record<string, Part<ConnectionForm>>;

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
