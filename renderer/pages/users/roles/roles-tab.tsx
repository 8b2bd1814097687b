/*
 * Lays out the roles tab: the list of roles on one side, the panel for the selected one beside it,
 * and a confirmation that appears when a write waits for a typed name. All three work on the same
 * editor object, so selecting a row changes the panel, and a question raised in the panel opens
 * the confirmation.
 */
import { Plus } from "lucide-react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  ActiveBadge,
  Badge,
  Button,
  Card,
  NotAllowed,
  RecordRow,
  Records,
  ScrollArea,
  TypedConfirmation,
} from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import type { PermissionGroup, RoleListItem } from "../records.ts";
import { RolePanel } from "./role-panel.tsx";
import type { RoleEditor } from "./use-role-editor.ts";

interface RolesTabProps {
  roles: readonly RoleListItem[];
  /**
   * Undefined until the permission groups have been loaded.
   */
  groups: readonly PermissionGroup[] | undefined;
  editor: RoleEditor;
}

export function RolesTab({ roles, groups, editor }: RolesTabProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // False without the permission, in which case React renders nothing in its place.
  const newButton = can("roles.create") && (
    <Button variant="ghost" size="sm" icon={Plus} disabled={editor.isBusy} onClick={editor.startNew}>
      {t("users.role.new")}
    </Button>
  );
  return (
    <div className="split work">
      <Card heading={t("users.role.listTitle")} actions={newButton}>
        {can("roles.read") ? (
          <ScrollArea>
            <Records>
              {roles.map((role) => (
                <RoleCard key={role.id} role={role} editor={editor} />
              ))}
            </Records>
          </ScrollArea>
        ) : (
          <NotAllowed title={t("users.permissionRequired")}>{t("users.role.permissionDescription")}</NotAllowed>
        )}
      </Card>
      <RolePanel groups={groups} editor={editor} />
      <RoleConfirmation editor={editor} />
    </div>
  );
}

/**
 * The row is disabled while a write runs or a question is open, so the selection cannot move away
 * from the role that the question is about.
 */
function RoleCard({ role, editor }: { role: RoleListItem; editor: RoleEditor }) {
  const { t } = useI18n();
  return (
    <RecordRow current={role.id === editor.selectedId} disabled={editor.isBusy} onPress={() => editor.select(role.id)}>
      <span className="row">
        <b className="cut grow">{roleLabel(role.name, t)}</b>
        {role.isProtected && <Badge tone="warning">{t("users.user.protected")}</Badge>}
        <ActiveBadge isActive={role.active} inactiveTone="warning" />
      </span>
      <span className="soft">{storedWords(role.description ?? t("users.role.noDescription"))}</span>
      <small className="wrap">
        <span>{t("users.role.permissionCount", { count: role.permissionCount })}</span>
        <span>{t("users.role.sensitiveCount", { count: role.sensitivePermissionCount })}</span>
        <span>{t("users.role.userCount", { count: role.userCount })}</span>
      </small>
    </RecordRow>
  );
}

/**
 * Mounted only while an action is pending, so whatever it holds starts afresh with each question.
 */
function RoleConfirmation({ editor }: { editor: RoleEditor }) {
  const { t } = useI18n();
  const { pending, role, draft } = editor;
  if (!pending) return null;
  // A save is confirmed with the name that the role is about to get.
  const name = role && pending !== "save" ? role.name : draft.name.trim();
  // Only the message of the pending action is shown, and only the one for disabling mentions the
  // name.
  const messages = {
    save: t("users.role.sensitiveConfirm"),
    disable: t("users.role.disableConfirm", { name }),
    delete: t("users.role.deleteConfirm"),
  };
  // Confirming calls the write directly, since a save has passed its checks before its question is
  // raised. The draft cannot be edited meanwhile through the panel's fields, because a pending
  // question makes the role unwritable. For a draft named " Caissier " the expected text is
  // "Caissier". A failed write leaves the question open with its error, unless the role turns out
  // to have been changed elsewhere.
  return (
    <TypedConfirmation
      open
      message={messages[pending]}
      expected={name}
      label={t("users.role.name")}
      busy={editor.isSaving}
      error={editor.failure.text}
      danger={pending !== "save"}
      onConfirm={() => editor.write(pending)}
      onCancel={() => editor.setQuestion(null)}
    />
  );
}
