/*
 * Puts the list of accounts beside the panel that edits one of them. Both work on the same editor:
 * a click on a row selects an account there, and the panel shows what the editor then holds. When
 * the editor has a pending change for the loaded account, a dialog asks for the username before
 * the change is confirmed.
 */
import { Plus } from "lucide-react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import {
  ActiveBadge,
  Badge,
  Button,
  Card,
  type Column,
  DataTable,
  NameCell,
  NotAllowed,
  TypedConfirmation,
} from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import type { RoleListItem, UserSummary } from "../records.ts";
import { securityActions } from "./security-actions.ts";
import type { UserEditor } from "./use-user-editor.ts";
import { UserPanel } from "./user-panel.tsx";

interface UsersTabProps {
  /** Absent when they could not be loaded. */
  users: readonly UserSummary[] | undefined;
  roles: readonly RoleListItem[];
  /**
   * Shared with the panel, and the owner of the selection, the busy state and the pending change.
   */
  editor: UserEditor;
}

export function UsersTab({ users, roles, editor }: UsersTabProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // `pending` names the change that waits for confirmation: either `changeRole` or a key of
  // `securityActions`.
  const { user, pending } = editor;
  // Without the permission this is false, which React renders as nothing.
  const createButton = can("users.create") && (
    <Button variant="ghost" size="sm" icon={Plus} disabled={editor.isBusy} onClick={editor.startNew}>
      {t("users.user.create")}
    </Button>
  );
  // While the editor is busy the rows have no click handler, so the selection can't change under a
  // running request. A user who may read accounts sees an empty card body if `users` is absent,
  // which differs from an empty list with its own message. The dialog needs both a loaded user and
  // a pending change, since it shows the full name and expects the username.
  return (
    <div className="split work even">
      <Card heading={t("users.user.listTitle")} actions={createButton}>
        {can("users.read") ? (
          users && (
            <DataTable
              dense
              label={t("users.user.listTitle")}
              columns={userColumns(t)}
              rows={users}
              empty={t("tables.empty.noUsers")}
              getRowKey={({ id }) => id}
              selectedRowKey={editor.selectedId}
              isRowDimmed={({ active }) => !active}
              onRowClick={editor.isBusy ? undefined : ({ id }) => editor.select(id)}
            />
          )
        ) : (
          <NotAllowed title={t("users.permissionRequired")}>{t("users.user.permissionDescription")}</NotAllowed>
        )}
      </Card>
      <UserPanel roles={roles} editor={editor} />
      {user && pending && (
        <TypedConfirmation
          open
          message={t(pending === "changeRole" ? "users.user.roleChangeConfirm" : securityActions[pending].question, {
            name: user.fullName,
          })}
          expected={user.username}
          label={t("users.user.username")}
          busy={editor.isSaving}
          danger={pending === "disable"}
          onConfirm={editor.confirm}
          onCancel={editor.cancel}
        />
      )}
    </div>
  );
}

/**
 * A function of `t`, so that the headers and badges follow the language in use.
 */
const userColumns = (t: Translate): Column<UserSummary>[] => [
  {
    key: "user",
    header: t("tables.columns.user"),
    kind: "name",
    render: ({ fullName, username }) => <NameCell name={fullName} detail={username} />,
  },
  {
    key: "role",
    header: t("tables.columns.role"),
    maxWidthPx: 190,
    // An account may have no role, and gets a badge in place of the name.
    render: ({ roleName }) => (roleName ? roleLabel(roleName, t) : <Badge>{t("nav.shell.noRole")}</Badge>),
    below: {
      header: t("tables.columns.lastLogin"),
      // An account without a recorded login reads as "never" instead of a date.
      render: ({ lastLoginAt }) => (lastLoginAt ? dateTime(lastLoginAt) : t("common.status.never")),
    },
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    // The warning is for an active account that can't sign in. A disabled account gets the plain
    // inactive badge, whatever `canSignIn` says, because being disabled already explains it.
    render: ({ active, canSignIn }) =>
      active && !canSignIn ? (
        <Badge tone="warning">{t("users.user.noAccess")}</Badge>
      ) : (
        <ActiveBadge isActive={active} />
      ),
    below: { render: ({ isProtected }) => isProtected && <Badge tone="warning">{t("common.status.protected")}</Badge> },
  },
];
