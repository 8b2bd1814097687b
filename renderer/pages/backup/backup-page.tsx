/*
 * Loads the backup status and list, and lets a permitted user create a backup or restore one.
 * `loadBackups` feeds the overview and the history; creating a backup runs it again and stores the
 * result, and so does a finished restore. Choosing a row opens the restore dialog, which makes the
 * restore request itself and reports back through `showRestored`. From then on a restart notice is
 * shown and further restores are disabled.
 */
import { HardDrive } from "lucide-react";
import { useState } from "react";
import { canEditSettingsPermission } from "../../../shared/settings/settings-permissions.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { Button, ErrorLine, Notice, PageHead } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { BackupHistory } from "./backup-history.tsx";
import { BackupOverview } from "./backup-overview.tsx";
import type { Backup } from "./backup-texts.ts";
import { RestoreDialog } from "./restore-dialog.tsx";

export function BackupPage() {
  return (
    <main className="page">
      <BackupModuleContent />
    </main>
  );
}

/** The backups of this workstation. `embedded` leaves the heading to the settings page around it. */
export function BackupModuleContent({ embedded = false }: { embedded?: boolean }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const mayCreate = canEditSettingsPermission(can, "backup.create");
  const mayRestore = canEditSettingsPermission(can, "backup.restore");
  // Either permission is enough to read the list. Without both, the null token makes `loadBackups`
  // fetch the status alone.
  const load = () => loadBackups(mayCreate || mayRestore ? token : null);
  const loaded = useLatest(load, [token, mayCreate, mayRestore], { followsWrites: true });
  // Receives the loading error and is also handed to `useAction`, so loading and creating share
  // one error line.
  const failure = useFailure(loaded.error);
  const creating = useAction(failure);
  const [restoreTarget, setRestoreTarget] = useState<Backup | null>(null);
  const [hasRestored, setRestored] = useState(false);

  const { status, backups = [] } = loaded.data ?? {};
  // The local flag covers the time until the new status arrives, and also the case where reading
  // it fails after the restore.
  const needsRestart = hasRestored || status?.restartRequiredAfterRestore === true;

  // The list is read again inside the action, so the button stays busy until the new backup can be
  // shown. If either request fails, the action fails and the old list stays.
  async function create() {
    await service.backup.create({ token });
    loaded.setData(await load());
  }

  // The dialog closes and the flag is set before the reload, which nothing waits for. If that
  // reload fails, the earlier data stays on screen and no error is reported.
  function showRestored() {
    setRestoreTarget(null);
    setRestored(true);
    // The restore has succeeded, even if the restored database no longer knows this session.
    load().then(loaded.setData, () => {});
  }

  // Clears an earlier error, so that it doesn't stay on the page behind a new attempt.
  function openRestore(backup: Backup) {
    failure.report(null);
    setRestoreTarget(backup);
  }

  const createButton = mayCreate && (
    <Button
      type="button"
      variant={embedded ? "secondary" : "primary"}
      icon={HardDrive}
      loading={creating.isBusy}
      onClick={() => creating.run(create, { done: t("backup.toasts.created") })}
    >
      {t("backup.actions.create")}
    </Button>
  );
  // The reason is wrapped in an Error because `errorMessage` is what turns a service text into one
  // for the reader. Without a reason, a general text about the local database stands in.
  const recoveryReason = status?.recoveryReason
    ? errorMessage(new Error(status.recoveryReason))
    : t("backup.messages.localDatabaseUnavailable");

  return (
    <>
      {embedded ? (
        createButton && <div>{createButton}</div>
      ) : (
        <PageHead
          eyebrow={t("backup.page.eyebrow")}
          title={t("backup.page.title")}
          description={t("backup.page.description")}
        >
          {createButton}
        </PageHead>
      )}
      {needsRestart && (
        <Notice tone="warning" role="alert">
          {t("backup.messages.restartRequired")}
        </Notice>
      )}
      <ErrorLine>{status?.recoveryMode && `${t("backup.messages.recoveryMode")} ${recoveryReason}`}</ErrorLine>
      <ErrorLine>{failure.text}</ErrorLine>
      {!loaded.isMissing && (
        <>
          <BackupOverview backups={backups} />
          <BackupHistory
            backups={backups}
            isLoading={loaded.isLoading}
            mayRestore={mayRestore && !needsRestart}
            onRestore={openRestore}
          />
        </>
      )}
      {restoreTarget && (
        <RestoreDialog backup={restoreTarget} onRestored={showRestored} onClose={() => setRestoreTarget(null)} />
      )}
    </>
  );
}

/** The status needs no session. The list needs one with a backup permission, and a database that can be read. */
async function loadBackups(token: string | null) {
  // The status has to come first, since its `recoveryMode` decides whether the list may be asked
  // for. An empty list therefore also stands for "not permitted" and "in recovery".
  const status = await service.backup.status();
  const backups = token === null || status.recoveryMode ? [] : await service.backup.list({ token });
  return { status, backups };
}
