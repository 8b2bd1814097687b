/*
 * Derives a short health report from the list of backups and sets the rules for restoring beside
 * it. It holds no state and asks for nothing: each figure is worked out from `backups` on every
 * render. The result depends on the order of that list, because the first match is taken as the
 * latest.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime, formatNumber } from "../../shell/format.ts";
import { Card, Fact, Facts } from "../../shell/kit/index.ts";
import { type Backup, localizedRecordMessage } from "./backup-texts.ts";

/** How healthy the backups are, and what to know before restoring one. The newest backup comes first. */
export function BackupOverview({ backups }: { backups: readonly Backup[] }) {
  const { t, language } = useI18n();
  // A backup counts as valid when it was CREATED and its check is OK. A RESTORED record or an
  // UNKNOWN check is passed over, even if it is newer.
  const lastValid = backups.find(({ status, integrityStatus }) => status === "CREATED" && integrityStatus === "OK");
  const lastFailed = backups.find(({ status, integrityStatus }) => status === "FAILED" || integrityStatus === "FAILED");
  // The message is tested before it is localized, because `localizedRecordMessage` turns a missing
  // one into "-". A failed backup without a message is named by its file instead, and with no
  // failed backup this stays undefined, which selects the "no error" text.
  const lastError = lastFailed?.message ? localizedRecordMessage(lastFailed.message, language) : lastFailed?.fileName;
  return (
    <div className="panels">
      <Card heading={t("backup.health.title")}>
        <Facts across={2} wraps>
          <Fact label={t("backup.health.lastValid")}>
            {lastValid ? dateTime(lastValid.createdAt) : t("common.notAvailable")}
          </Fact>
          <Fact label={t("backup.health.detectedOnDisk")}>
            {formatNumber(backups.filter(({ canRestore }) => canRestore).length)}
          </Fact>
          <Fact label={t("backup.health.health")} wide>
            {lastError ? (
              <span className="due">{t("backup.health.recentError", { message: lastError })}</span>
            ) : (
              t("backup.health.noError")
            )}
          </Fact>
        </Facts>
      </Card>
      <Card heading={t("backup.restore.title")}>
        <div className="stack small">
          <p>{t("backup.restore.ruleCashDay")}</p>
          <p>
            {t("backup.restore.ruleConfirm")} <b>{t("backup.restore.confirmationKeyword")}</b>.
          </p>
          <p>{t("backup.restore.rulePreBackup")}</p>
        </div>
      </Card>
    </div>
  );
}
