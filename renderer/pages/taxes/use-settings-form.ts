/*
 * Holds the unsaved tax settings and turns them into a request to the service. A record form keeps
 * the typed values, and what callers see is that form with an inactive default category removed.
 * Saving sends the values, passes the stored settings to the caller and then tells the rest of the
 * window to refresh. The hook also guards against leaving with unsaved changes and remembers which
 * mode to return to when taxes are switched on again.
 */
import { useState } from "react";
import type { TaxMode } from "../../../shared/pricing/taxes.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { hasEdits } from "../../shell/form-edits.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../shell/hooks/use-record-form.ts";
import { service } from "../../shell/service.ts";
import { emitWindowEvent, settingsRefreshEvent } from "../../shell/window-events.ts";
import { asTaxSettings, isActive, readTaxSettings, type TaxCategory, type TaxSettings } from "./records.ts";

export interface SettingsForm {
  mode: TaxMode;
  /** Empty for none. */
  defaultTaxCategoryId: string;
  showTaxOnReceipt: boolean;
}

/**
 * The form uses an empty string where the record has no default category, because a select needs a
 * text value; send turns it back into null.
 */
const settingsToForm = ({ mode, defaultTaxCategoryId, showTaxOnReceipt }: TaxSettings): SettingsForm => ({
  mode,
  defaultTaxCategoryId: defaultTaxCategoryId ?? "",
  showTaxOnReceipt,
});

interface SavedTaxes {
  settings: TaxSettings;
  categories: readonly TaxCategory[];
}

interface SettingsFormEvents {
  onSaved: (settings: TaxSettings) => void;
  /** The default category may have been deactivated meanwhile. */
  onRefused: () => void;
}

export function useSettingsForm(
  { settings: stored, categories }: SavedTaxes,
  { onSaved, onRefused }: SettingsFormEvents,
  failure: Failure,
) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const saving = useAction(failure);
  const record = useRecordForm({
    stored,
    toForm: settingsToForm,
    read: () => readTaxSettings(token),
    failure,
    isFresh: true,
  });
  /** A default category that is no longer active is dropped. One that the page doesn't know yet is newer than its list. */
  const withActiveDefault = (form: SettingsForm): SettingsForm =>
    categories.some((category) => category.id === form.defaultTaxCategoryId && !isActive(category))
      ? { ...form, defaultTaxCategoryId: "" }
      : form;
  const form = withActiveDefault(record.form);
  // Both sides go through the same filter, so a stored default that has become inactive doesn't
  // count as an edit by the user.
  const isDirty = record.isEdited && hasEdits(withActiveDefault(record.filled), form);
  // The service forgets the mode when taxes are switched off, so it is remembered only while the page is open.
  const [lastEnabledMode, setLastEnabledMode] = useState<Exclude<TaxMode, "DISABLED">>("ADDED");
  // Sets state while rendering and stops after one more pass, as the two are then equal. DISABLED
  // is never remembered.
  if (form.mode !== "DISABLED" && form.mode !== lastEnabledMode) setLastEnabledMode(form.mode);

  useLeaveGuard(isDirty, unsavedChangesQuestion(t));

  // Merges into the newest form and not the one of this render, so changes made in quick
  // succession don't undo each other.
  const change = (changes: Partial<SettingsForm>) => record.setForm((now) => ({ ...now, ...changes }));

  async function send() {
    const saved = await record.save(async (typed) => {
      // The values come from the record form unfiltered, so an inactive default has to be dropped
      // here again.
      const { mode, showTaxOnReceipt, defaultTaxCategoryId } = withActiveDefault(typed);
      // The form has one mode where the service takes a flag and a mode. Switched off after
      // INCLUDED, this sends enabled as false with the mode INCLUDED.
      const settings = {
        enabled: mode !== "DISABLED",
        mode: mode === "DISABLED" ? lastEnabledMode : mode,
        showTaxOnReceipt,
        defaultTaxCategoryId: defaultTaxCategoryId || null,
      };
      return asTaxSettings(await service.taxes.updateSettings({ token, settings }));
    });
    // Reached only if the save succeeded. The page gets the new settings first, then the event
    // goes out to listeners elsewhere.
    onSaved(saved);
    emitWindowEvent(settingsRefreshEvent);
  }

  return {
    form,
    isDirty,
    isSaving: saving.isBusy,
    canUpdate: can("taxes.update"),
    errorOf: failure.errorOf,
    change,
    // Goes through the mode, which is the only place where the form keeps whether taxes are on.
    setEnabled: (isEnabled: boolean) => change({ mode: isEnabled ? lastEnabledMode : "DISABLED" }),
    reset: () => record.reset(),
    save: () => saving.run(send, { done: t("taxes.toasts.settingsSaved"), onFailure: onRefused }),
  };
}
