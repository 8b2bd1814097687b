/*
 * Lists activation codes with their preview, user, status and expiry, and offers a button to
 * revoke one. The table keeps no state: the parent supplies the rows and the loading flag, and
 * does the revoking when `onRevoke` hands it the record. Without rows, a message takes the place
 * of the table.
 */
import { KeyRound } from "lucide-react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime, formatDate } from "../../../shell/format.ts";
import { Button, type Column, DataTable, EmptyState, NameCell, StatusBadge } from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import type { ActivationCode } from "../records.ts";
import styles from "./codes.module.css";

interface CodeTableProps {
  codes: readonly ActivationCode[];
  isLoading: boolean;
  onRevoke: (code: ActivationCode) => void;
}

export function CodeTable({ codes, isLoading, onRevoke }: CodeTableProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  if (codes.length === 0) {
    // The loading flag matters only while there are no rows, so a reload leaves the rows already
    // shown on the screen.
    return isLoading ? (
      <EmptyState title={t("stores.list.loading")} />
    ) : (
      <EmptyState icon={KeyRound} title={t("stores.empty.noActivationCodeTitle")}>
        {t("stores.empty.noActivationCodeDescription")}
      </EmptyState>
    );
  }
  const columns: Column<ActivationCode>[] = [
    {
      key: "code",
      header: t("tables.columns.code"),
      render: ({ codePreview }) => <b>{codePreview}</b>,
      below: { render: ({ createdAt }) => dateTime(createdAt) },
    },
    {
      key: "user",
      header: t("tables.columns.user"),
      kind: "name",
      render: ({ userName, roleName }) => <NameCell name={userName ?? "-"} detail={roleLabel(roleName, t)} />,
    },
    {
      key: "status",
      header: t("tables.columns.status"),
      render: ({ status }) => <StatusBadge of="activationCode" status={status} />,
    },
    {
      key: "expiry",
      header: t("tables.columns.expiration"),
      render: ({ expiresAt }) => <DateTimeCell instant={expiresAt} />,
    },
    {
      key: "actions",
      header: null,
      // Both the status and the right must allow it; otherwise the result is `false`, which React
      // draws as nothing.
      render: (code) =>
        code.status === "ACTIVE" &&
        can("activation_codes.manage") && (
          <Button variant="danger" size="sm" onClick={() => onRevoke(code)}>
            {t("common.actions.revoke")}
          </Button>
        ),
    },
  ];
  return <DataTable columns={columns} rows={codes} getRowKey={({ id }) => id} />;
}

/** The day, and under it the time. */
function DateTimeCell({ instant }: { instant: string | null }) {
  // `new Date(null)` is the start of 1970 and not an invalid date, so null must not be passed on
  // as it is. An instant that can't be parsed has NaN as its time and is shown as a dash, before
  // it can reach the formatters.
  const date = new Date(instant ?? "");
  if (Number.isNaN(date.getTime())) return "-";
  return (
    <span title={dateTime(date)}>
      {formatDate(date, { day: "2-digit", month: "short", year: "numeric" })}{" "}
      <span className={styles.time}>{formatDate(date, { hour: "2-digit", minute: "2-digit" })}</span>
    </span>
  );
}
