import { useState } from "react";
import type { TaxMode } from "../../../shared/pricing/taxes.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { withEdits } from "../../shell/form-edits.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { service } from "../../shell/service.ts";
import { emitWindowEvent, settingsRefreshEvent } from "../../shell/window-events.ts";
import { isActive, type TaxCategory, type TaxSettings } from "./records.ts";

export interface SettingsForm {
  mode: TaxMode;
  /** Empty for none. */
  defaultTaxCategoryId: string;
  showTaxOnReceipt: boolean;
}

const settingsToForm = ({ mode, defaultTaxCategoryId, showTaxOnReceipt }: TaxSettings): SettingsForm => ({
  mode,
  defaultTaxCategoryId: defaultTaxCategoryId ?? "",
  showTaxOnReceipt,
});

const equalSettingsForm = (one: SettingsForm, other: SettingsForm) =>
  one.mode === other.mode &&
  one.defaultTaxCategoryId === other.defaultTaxCategoryId &&
  one.showTaxOnReceipt === other.showTaxOnReceipt;

interface SavedTaxes {
  settings: TaxSettings;
  categories: readonly TaxCategory[];
}

interface SettingsFormEvents {
  onSaved: (settings: TaxSettings) => void;
  /** The default category may have been deactivated meanwhile. */
  onRefused: () => void;
}

/**
 * The form follows the saved settings, except while it has unsaved edits: those survive every reload. Only a default
 * category that is no longer active is dropped.
 */
export function useSettingsForm(
  { settings: saved, categories }: SavedTaxes,
  { onSaved, onRefused }: SettingsFormEvents,
  failure: Failure,
) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const saving = useAction(failure);
  const [edits, setEdits] = useState<SettingsForm | null>(null);
  const withActiveDefault = (form: SettingsForm): SettingsForm =>
    categories.some((category) => category.id === form.defaultTaxCategoryId && isActive(category))
      ? form
      : { ...form, defaultTaxCategoryId: "" };
  const savedForm = withActiveDefault(settingsToForm(saved));
  const form = edits ? withActiveDefault(edits) : savedForm;
  if (edits && equalSettingsForm(form, savedForm)) setEdits(null);
  // The service forgets the mode when taxes are switched off, so it is remembered only while the page is open.
  const [lastEnabledMode, setLastEnabledMode] = useState<Exclude<TaxMode, "DISABLED">>("ADDED");
  if (form.mode !== "DISABLED" && form.mode !== lastEnabledMode) setLastEnabledMode(form.mode);

  useLeaveGuard(edits !== null, unsavedChangesQuestion(t));

  const change = (changes: Partial<SettingsForm>) => setEdits({ ...form, ...changes });

  async function send() {
    // Another till may have changed what was not edited here.
    const current = settingsToForm(await service.taxes.getSettings({ token }));
    const { mode, showTaxOnReceipt, defaultTaxCategoryId } = withEdits(current, settingsToForm(saved), form);
    const settings = {
      enabled: mode !== "DISABLED",
      mode: mode === "DISABLED" ? lastEnabledMode : mode,
      showTaxOnReceipt,
      defaultTaxCategoryId: defaultTaxCategoryId || null,
    };
    onSaved(await service.taxes.updateSettings({ token, settings }));
    setEdits(null);
    emitWindowEvent(settingsRefreshEvent);
  }

  return {
    form,
    isDirty: edits !== null,
    isSaving: saving.isBusy,
    canUpdate: can("taxes.update"),
    change,
    setEnabled: (isEnabled: boolean) => change({ mode: isEnabled ? lastEnabledMode : "DISABLED" }),
    reset: () => setEdits(null),
    save: () => saving.run(send, { done: t("taxes.toasts.settingsSaved"), onFailure: onRefused }),
  };
}
