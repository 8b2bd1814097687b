/*
 * Draws the editing side of the roles tab: a card with the role's actions, its fields, the
 * permission tree and a footer for saving. It holds no state of its own beyond a ref; values,
 * flags and handlers come from the editor object, and edits go back through it. Permissions of the
 * signed-in user decide which parts appear at all, while the editor's flags decide which of them
 * are enabled.
 */
import { Save } from "lucide-react";
import { useRef } from "react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { textFields } from "../../../shell/form-fields.ts";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import {
  Badge,
  Button,
  Card,
  Check,
  ErrorLine,
  Field,
  NotAllowed,
  Notice,
  RowActions,
  ScrollArea,
  Section,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import type { PermissionGroup } from "../records.ts";
import styles from "../users.module.css";
import { PermissionTree } from "./permission-tree.tsx";
import { roleLimits } from "./role-draft.ts";
import type { RoleEditor } from "./use-role-editor.ts";

interface EditorProps {
  editor: RoleEditor;
}

/**
 * Without "roles.read" the whole body gives way to a notice, and without "permissions.read" only
 * the tree does. While the groups have not been loaded the tree's place stays empty.
 */
export function RolePanel({ groups, editor }: EditorProps & { groups: readonly PermissionGroup[] | undefined }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { role } = editor;
  // The role is null both for a new one and while a selected one loads, so the loading flag picks
  // between the two headings.
  const heading = role ? roleLabel(role.name, t) : t(editor.isLoading ? "users.role.loading" : "users.role.new");
  return (
    <Card heading={heading} actions={role && <RoleActions editor={editor} />} aria-busy={editor.isLoading}>
      {can("roles.read") ? (
        <>
          <ScrollArea shown={editor.selectedId ?? ""}>
            <Section>
              {role?.isProtected && <Notice slim>{t("users.role.protectedHint")}</Notice>}
              <RoleFields editor={editor} />
            </Section>
            {can("permissions.read") ? (
              groups && <PermissionTree groups={groups} editor={editor} />
            ) : (
              <NotAllowed title={t("users.permissionRequired")}>{t("users.role.permissionsDescription")}</NotAllowed>
            )}
          </ScrollArea>
          <RoleFooter editor={editor} />
        </>
      ) : (
        <NotAllowed title={t("users.limitedAccess")}>{t("users.role.limitedDescription")}</NotAllowed>
      )}
    </Card>
  );
}

/**
 * Duplicating needs only an available role, so a protected one can still be copied, whereas
 * deactivating and deleting also need it to be writable. Those two only raise a question here; the
 * write follows once the typed confirmation accepts it. Duplicating has no such step.
 */
function RoleActions({ editor }: EditorProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  return (
    <RowActions>
      {can("roles.create") && (
        <Button variant="ghost" size="sm" disabled={!editor.isAvailable} onClick={editor.duplicate}>
          {t("users.role.duplicate")}
        </Button>
      )}
      {can("roles.disable") && (
        <Button variant="ghost" size="sm" disabled={!editor.isWritable} onClick={() => editor.setQuestion("disable")}>
          {t("common.actions.deactivate")}
        </Button>
      )}
      {can("roles.delete") && (
        <Button variant="danger" size="sm" disabled={!editor.isWritable} onClick={() => editor.setQuestion("delete")}>
          {t("common.actions.delete")}
        </Button>
      )}
    </RowActions>
  );
}

function RoleFields({ editor: { draft, edit, failure, canEditFields, newForms } }: EditorProps) {
  const { t } = useI18n();
  const identity = useRef<HTMLDivElement>(null);
  // The count of begun new records is passed along, so that a second new form in a row still
  // differs from the first.
  useFormFocus(identity, newForms);
  const field = textFields({ form: draft, setForm: edit, failure });
  // The length limits here apply to the raw text, while the editor measures the trimmed text again
  // on saving. In the description, the value given after the spread replaces the one from the
  // field helper, so its order matters.
  return (
    <div ref={identity} className={styles.identity}>
      <Field
        {...field("name")}
        label={t("users.role.name")}
        hint={t("users.role.nameHint")}
        required
        maxLength={roleLimits.nameLength}
        disabled={!canEditFields}
      />
      <Check
        bare
        label={t("users.role.active")}
        checked={draft.active}
        disabled={!canEditFields}
        onCheck={(active) => edit((now) => ({ ...now, active }))}
      />
      <TextAreaField
        {...field("description")}
        value={storedWords(draft.description)}
        label={t("users.role.description")}
        hint={t("users.role.descriptionHint")}
        rows={3}
        maxLength={roleLimits.descriptionLength}
        disabled={!canEditFields}
      />
    </div>
  );
}

/**
 * The failure text is held back while a confirmation is pending, because the confirmation shows
 * the same text itself. The retry handler is undefined except when a selected role could not be
 * loaded. Cancelling is possible whenever the role is available, but saving also needs a change
 * that the user may write.
 */
function RoleFooter({ editor }: EditorProps) {
  const { t } = useI18n();
  return (
    <footer>
      <ErrorLine slim onRetry={editor.retry}>
        {!editor.pending && editor.failure.text}
      </ErrorLine>
      {editor.isOutdated && (
        <Notice slim tone="warning" role="status">
          {t("users.role.refreshWarning")}
        </Notice>
      )}
      <Badge tone={editor.isDirty ? "warning" : "neutral"}>
        {t(editor.isDirty ? "users.role.unsaved" : "users.role.upToDate")}
      </Badge>
      <Button variant="ghost" className="push" disabled={!editor.isAvailable} onClick={editor.cancelEdits}>
        {t("common.actions.cancel")}
      </Button>
      <Button icon={Save} loading={editor.isSaving} disabled={!editor.canSave} onClick={editor.save}>
        {t(editor.isSaving ? "users.user.saving" : "common.actions.save")}
      </Button>
    </footer>
  );
}
