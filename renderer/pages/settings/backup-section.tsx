/*
 * Combines the switch for automatic backups, which changes the settings draft, with the backup
 * module, which receives no editor and so works apart from that draft.
 */
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, Check, Notice } from "../../shell/kit/index.ts";
import { BackupModuleContent } from "../backup/backup-page.tsx";
import type { SettingsEditor } from "./use-settings-editor.ts";

export function BackupSection({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  const { can } = useAuth();
  // One of the two permissions is enough to show the module. The switch has its own lock, so a
  // user may see it disabled above a usable module, or the reverse.
  return (
    <>
      <Card heading={t("settings.backup.automaticTitle")} description={t("settings.backup.automaticDescription")}>
        <Check
          label={t("settings.backup.dailyTitle")}
          hint={t("settings.backup.dailyDescription")}
          checked={editor.draft.backupEnabled}
          disabled={editor.isLocked("settings.backup.automatic.update")}
          onCheck={(backupEnabled) => editor.change({ backupEnabled })}
        />
      </Card>
      <Notice title={t("settings.backup.separateActions")}>{t("settings.backup.separateActionsDescription")}</Notice>
      {(can("backup.create") || can("backup.restore")) && <BackupModuleContent embedded />}
    </>
  );
}
