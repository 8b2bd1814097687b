/*
 * Drives the form of the cloud connection: it keeps unsaved edits beside the stored settings,
 * saves them one part at a time, and runs the test, the sync and the token rotation. Records and
 * the shared error line come from useConsoleRecords, and the edits live in useRecordForm. After
 * each operation the records are read again, so that the status shown matches what the service has
 * just done. The result bundles the form, the rights and the props of the buttons for the
 * components that draw them.
 */
import { useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessage, FieldError } from "../../../shell/errors.ts";
import { changedMembers, hasEdits } from "../../../shell/form-edits.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useIsMounted } from "../../../shell/hooks/use-is-mounted.ts";
import { useRecordForm } from "../../../shell/hooks/use-record-form.ts";
import { service } from "../../../shell/service.ts";
import type { CloudSettings, ConnectionTest } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import {
  type ConnectionForm,
  configurationPayload,
  formFromSettings,
  formParts,
  typedConnection,
} from "./connection-form.ts";
import type { ConsoleRecords } from "./use-console-records.ts";

export type Connection = ReturnType<typeof useConnection>;

/** The form of the connection and its modules, and all that can be done with the connection. */
export function useConnection({ settings, setSettings, failure, reload }: ConsoleRecords) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const isMounted = useIsMounted();
  // Each operation has an action of its own, so each button has its own busy state, while all four
  // report to the same failure.
  const saving = useAction(failure);
  const testing = useAction(failure);
  const syncing = useAction(failure);
  const rotating = useAction(failure);
  const [lastTest, setLastTest] = useState<ConnectionTest | null>(null);
  // Settings are undefined until the first read ends, and null stands for that here. isLoaded and
  // the two flags for changes therefore test settings itself.
  const record = useRecordForm<CloudSettings | null, ConnectionForm>({
    stored: settings ?? null,
    toForm: formFromSettings,
    read: () => service.cloudApi.getSettings({ token }),
    failure,
    isFresh: true,
  });
  const { form, filled, setForm } = record;

  // The three rights are independent of each other. configurationPayload gets them for the typed
  // and the stored form alike, so that the two payloads can be compared.
  const may = {
    connect: can("cloud_api.connection.update"),
    schedule: can("cloud_api.sync.configure"),
    chooseModules: can("cloud_api.modules.update"),
  };
  // Without the right to change the connection, the stored address counts and the typed one is
  // ignored. With no address at all, the test button is disabled.
  const addressToTest = may.connect ? form.apiUrl.trim() : settings?.apiUrl;

  // Yields only what differs from the stored settings, so members left alone are not sent. Both
  // sides are compared as payloads, that is, in the form in which they would be sent.
  function changesOf(scope: keyof typeof formParts, typed: ConnectionForm, stored: ConnectionForm) {
    if (scope === "modules") return { modules: changedMembers(stored.modules, typed.modules) };
    const configuration = configurationPayload(typed, may, t);
    // A code connects this till anew, with all that stands beside it.
    if (typed.activationCode) return configuration;
    return changedMembers(configurationPayload(stored, may, t), configuration);
  }

  // The scope picks both the payload and the fields handed to record.save, so saving the modules
  // does not send edits of the configuration, nor the other way round.
  async function save(scope: keyof typeof formParts) {
    if (!settings) return;
    await saving.run(async () => {
      const saved = await record.save(
        (typed, stored) =>
          service.cloudApi.updateSettings({ token, settings: changesOf(scope, typed, formFromSettings(stored)) }),
        formParts[scope],
      );
      // The user may have left the console while the save ran, and then nothing is left to update.
      if (!isMounted()) return;
      // A copy counts as news: the form shows what the cloud has made of it, without the code.
      setSettings({ ...saved });
      // The last test was made with the former settings and says nothing about the new ones.
      setLastTest(null);
      await reload();
      // The settings are stored by now, but an enabled connection without a device token still
      // needs a code, so the error is put on that field and the success message is skipped. This
      // must follow reload, which clears the error line and would not run after a throw.
      if (scope === "configuration" && may.connect && saved.enabled && !saved.hasDeviceToken) {
        throw new FieldError("activationCode", t("apiCloud.config.codeMissing"));
      }
      notify(t("apiCloud.toasts.saved"), "good");
    });
  }

  const test = () =>
    testing.run(
      async () => {
        // Cleared first, so that an old result does not stand beside a test that is running or has
        // failed.
        setLastTest(null);
        // Spreading false adds nothing, so a user who may not change the connection sends just the
        // token and no typed values.
        const result = await service.cloudApi.testConnection({ token, ...(may.connect && typedConnection(form)) });
        if (!isMounted()) return;
        setLastTest(result);
        await reload();
        // Before the device has a token, a success is worded as no more than an address that
        // answers.
        if (result.success && !settings?.hasDeviceToken) notify(t("apiCloud.config.addressAnswers"));
        else notify(syncMessage(result.message), result.success ? "good" : "bad");
      },
      { failed: errorMessage },
    );

  const syncNow = () =>
    syncing.run(async () => {
      // A run can fail without throwing, in which case success is false and the toast is a bad
      // one. With 3 events pulled the text carries the message and the count; with 0 it is the
      // message alone.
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

  // Until the settings are loaded, the flags for changes stay false, so a form not yet filled is
  // not taken for an edited one.
  return {
    form,
    setForm,
    failure,
    may,
    lastTest,
    isLoaded: settings !== undefined,
    hasDeviceToken: settings?.hasDeviceToken ?? false,
    isChanged: settings !== undefined && record.isEdited,
    areModulesChanged: settings !== undefined && hasEdits(filled.modules, form.modules),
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
