import { useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessage, FieldError } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useIsMounted } from "../../../shell/hooks/use-is-mounted.ts";
import { service } from "../../../shell/service.ts";
import type { ConnectionTest } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import { configurationPayload, formFromSettings, isFormChanged, typedConnection } from "./connection-form.ts";
import { cloudModulesEqual } from "./module-groups.ts";
import type { ConsoleRecords } from "./use-console-records.ts";

export type Connection = ReturnType<typeof useConnection>;

/** The form of the connection and its modules, and all that can be done with the connection. */
export function useConnection({ settings, setSettings, failure, reload }: ConsoleRecords) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const isMounted = useIsMounted();
  const saving = useAction(failure);
  const testing = useAction(failure);
  const syncing = useAction(failure);
  const rotating = useAction(failure);
  const [form, setForm] = useState(formFromSettings);
  const [isFilled, setFilled] = useState(false);
  const [lastTest, setLastTest] = useState<ConnectionTest | null>(null);
  // Only the first answer fills the form, so that unsaved changes outlast a refresh.
  if (settings && !isFilled) {
    setFilled(true);
    setForm(formFromSettings(settings));
  }

  const may = {
    connect: can("cloud_api.connection.update"),
    schedule: can("cloud_api.sync.configure"),
    chooseModules: can("cloud_api.modules.update"),
  };
  const addressToTest = may.connect ? form.apiUrl.trim() : settings?.apiUrl;

  /** Each scope leaves the unsaved changes of the other in the form. */
  async function save(scope: "configuration" | "modules") {
    if (!settings) return;
    await saving.run(async () => {
      const changes = scope === "modules" ? { modules: form.modules } : configurationPayload(form, may, t);
      const saved = await service.cloudApi.updateSettings({ token, settings: changes });
      if (!isMounted()) return;
      setSettings(saved);
      setForm((now) =>
        scope === "modules" ? { ...now, modules: saved.modules } : { ...formFromSettings(saved), modules: now.modules },
      );
      setLastTest(null);
      await reload();
      if (scope === "configuration" && may.connect && saved.enabled && !saved.hasDeviceToken) {
        throw new FieldError("activationCode", t("apiCloud.config.codeMissing"));
      }
      notify(t("apiCloud.toasts.saved"), "good");
    });
  }

  const test = () =>
    testing.run(
      async () => {
        setLastTest(null);
        const result = await service.cloudApi.testConnection({ token, ...(may.connect && typedConnection(form)) });
        if (!isMounted()) return;
        setLastTest(result);
        await reload();
        if (result.success && !settings?.hasDeviceToken) notify(t("apiCloud.config.addressAnswers"));
        else notify(syncMessage(result.message), result.success ? "good" : "bad");
      },
      { failed: errorMessage },
    );

  const syncNow = () =>
    syncing.run(async () => {
      const { success, pulledCount: count, ...run } = await service.cloudApi.syncNow({ token });
      await reload();
      const message = syncMessage(run.message);
      notify(count > 0 ? t("apiCloud.toasts.inboxCount", { message, count }) : message, success ? "good" : "bad");
    });

  const rotateToken = () =>
    rotating.run(
      async () => {
        const { message } = await service.cloudApi.rotateDeviceToken({ token });
        await reload();
        notify(syncMessage(message), "good");
      },
      { failed: errorMessage },
    );

  return {
    form,
    setForm,
    failure,
    may,
    lastTest,
    isLoaded: settings !== undefined,
    hasDeviceToken: settings?.hasDeviceToken ?? false,
    isChanged: settings !== undefined && isFormChanged(form, settings),
    areModulesChanged: settings !== undefined && !cloudModulesEqual(form.modules, settings.modules),
    save,
    isSaving: saving.isBusy,
    test: { onClick: test, loading: testing.isBusy, disabled: !can("cloud_api.connection.test") || !addressToTest },
    sync: { onClick: syncNow, loading: syncing.isBusy, disabled: !can("cloud_api.sync.run") },
    rotation: {
      onClick: rotateToken,
      loading: rotating.isBusy,
      disabled: !can("cloud_api.token.rotate") || !settings?.hasDeviceToken,
    },
  };
}
