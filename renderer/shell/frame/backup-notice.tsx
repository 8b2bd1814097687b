/*
 * Fetches the last failed backup and, if there is one, draws a warning with a link to the backup
 * page. Two conditions, not closed and allowed to make backups, fold into one flag that decides
 * whether the service is asked at all. The text adds the advice to try again except for storage
 * trouble.
 */
import { X } from "lucide-react";
import { useState } from "react";
import { isStorageTrouble } from "../../../shared/runtime/storage-trouble.ts";
import { canEditSettingsPermission } from "../../../shared/settings/settings-permissions.ts";
import { useAuth, useToken } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { serviceSentence } from "../errors.ts";
import { useLatest } from "../hooks/use-latest.ts";
import { Button, Notice, PageLink } from "../kit/index.ts";
import { service } from "../service.ts";
import styles from "./frame.module.css";

/** Tells whoever may make backups that the last one has failed. Closed, it comes back with the next sign-in. */
export function BackupNotice() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const [isClosed, setClosed] = useState(false);
  // While this is false, useLatest gets null in place of a request. Closing works through the same
  // flag, because the rendering below looks at the failure alone and not at isClosed.
  const isAsked = !isClosed && canEditSettingsPermission(can, "backup.create");
  const { data: failure } = useLatest(
    isAsked ? () => service.backup.latestFailure({ token }) : null,
    [token, isAsked],
    // Another backup may have succeeded or failed since.
    { followsWrites: true },
  );
  // Covers an answer still on its way as well as a backup without failure.
  if (!failure) return null;
  return (
    <Notice
      tone="warning"
      className={styles.backupNotice}
      action={
        <div className="row push">
          <PageLink to="/backup" className="button ghost sm">
            {t("settings.sections.backup.label")}
          </PageLink>
          <Button type="button" variant="ghost" size="sm" icon={X} onClick={() => setClosed(true)}>
            {t("common.actions.close")}
          </Button>
        </div>
      }
    >
      <b>{t("backup.messages.lastFailed")}</b> {serviceSentence(failure, "")}{" "}
      {!isStorageTrouble(failure) && t("backup.messages.tryAgain")}
    </Notice>
  );
}
