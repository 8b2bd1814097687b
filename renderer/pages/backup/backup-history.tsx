/*
 * Lists the backups in a table with a restore button on each row, or shows an empty state when
 * there are none. Rows, permission and the restore handler come from the parent; nothing is loaded
 * or restored here. Two separate badges tell how the backup itself went and whether its file
 * passed the integrity check, though a bad check also colours the first one.
 */
import { HardDrive } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime, formatNumber } from "../../shell/format.ts";
import {
  Badge,
  Button,
  Card,
  type Column,
  DataTable,
  EmptyState,
  Reference,
  type Tone,
} from "../../shell/kit/index.ts";
import { type Backup, backupLocationLabel, localizedRecordMessage } from "./backup-texts.ts";

interface BackupHistoryProps {
  backups: readonly Backup[];
  isLoading: boolean;
  /**
   * Applies to the whole table, on top of each backup's own `canRestore`. The backup page also
   * turns it off while a restart is due.
   */
  mayRestore: boolean;
  onRestore: (backup: Backup) => void;
}

/**
 * Keyed by the status type, so a status added to the reply fails the type check until it is given
 * a tone.
 */
const integrityTones: Record<Backup["integrityStatus"], Tone> = { OK: "success", FAILED: "danger", UNKNOWN: "warning" };

/**
 * Failure is tested first and outranks the rest: RESTORED with a FAILED check is "danger",
 * RESTORED with OK is "warning", and CREATED with OK is "success".
 */
function statusTone({ status, integrityStatus }: Backup): Tone {
  if (status === "FAILED" || integrityStatus === "FAILED") return "danger";
  return status === "RESTORED" || integrityStatus === "UNKNOWN" ? "warning" : "success";
}

export function BackupHistory({ backups, isLoading, mayRestore, onRestore }: BackupHistoryProps) {
  const { t, language } = useI18n();
  // Built on each render, because the cells close over the language, the permission and
  // `onRestore`.
  const columns: Column<Backup>[] = [
    {
      key: "date",
      header: t("tables.columns.date"),
      render: (backup) => dateTime(backup.createdAt),
      below: { header: t("tables.columns.source"), render: (backup) => t(`backup.source.${backup.source}`) },
    },
    {
      key: "file",
      header: t("tables.columns.file"),
      kind: "name",
      render: (backup) => <Reference>{backup.fileName}</Reference>,
      below: {
        header: t("tables.columns.message"),
        render: (backup) => localizedRecordMessage(backup.message, language),
      },
    },
    {
      key: "size",
      header: t("tables.columns.size"),
      kind: "number",
      // Rounded to whole units of 1024 bytes: 1536 bytes give 1.5 and show as 2, while a file
      // under 512 bytes shows as 0.
      render: (backup) => `${formatNumber(Math.round(backup.sizeBytes / 1024))} ${language === "fr" ? "Ko" : "KB"}`,
      below: { header: t("tables.columns.location"), render: (backup) => backupLocationLabel(backup, language) },
    },
    {
      key: "status",
      header: t("tables.columns.status"),
      render: (backup) => <Badge tone={statusTone(backup)}>{t(`backup.status.${backup.status}`)}</Badge>,
    },
    {
      key: "integrity",
      header: t("tables.columns.integrity"),
      render: ({ integrityStatus }) => (
        <Badge tone={integrityTones[integrityStatus]}>{t(`backup.integrity.${integrityStatus}`)}</Badge>
      ),
    },
    {
      key: "restore",
      header: null,
      render: (backup) => (
        <Button
          type="button"
          variant="danger"
          size="sm"
          disabled={!mayRestore || !backup.canRestore}
          onClick={() => onRestore(backup)}
        >
          {t("backup.actions.restore")}
        </Button>
      ),
    },
  ];
  // Used just when there are no rows, so a reload keeps the present rows in view instead of
  // swapping them for the loading text.
  const empty = isLoading ? (
    <EmptyState title={t("common.status.loading")} />
  ) : (
    <EmptyState icon={HardDrive} title={t("tables.empty.noBackups")}>
      {t("backup.history.emptyDescription")}
    </EmptyState>
  );
  return (
    <Card flush heading={t("backup.history.title")}>
      {backups.length === 0 ? (
        empty
      ) : (
        // A restore is listed under the id of the backup that it took.
        <DataTable dense columns={columns} rows={backups} getRowKey={({ id, status }) => `${id} ${status}`} />
      )}
    </Card>
  );
}
