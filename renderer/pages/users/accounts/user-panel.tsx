/*
 * Shows the account that the editor holds, or an empty form for a new one, in a card. `UserPanel`
 * picks between a refusal, a loading message and the form; `UserEditorForm` lays out the form, the
 * security sections and the footer. The state lives in the editor, which the caller owns, so these
 * components read from it and call its methods. The only effect here moves the focus to a field
 * that the form asks for.
 */
import { Save } from "lucide-react";
import { useEffect, useId, useRef } from "react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import {
  Button,
  Card,
  EmptyState,
  ErrorLine,
  focusField,
  NotAllowed,
  Notice,
  ScrollArea,
  Section,
  submitOnly,
} from "../../../shell/kit/index.ts";
import type { RoleListItem } from "../records.ts";
import styles from "../users.module.css";
import { AccountState, SecretReset } from "./account-security.tsx";
import type { UserEditor } from "./use-user-editor.ts";
import { UserAccountFields } from "./user-account-fields.tsx";

interface UserPanelProps {
  roles: readonly RoleListItem[];
  editor: UserEditor;
}

export function UserPanel({ roles, editor }: UserPanelProps) {
  const { t } = useI18n();
  const { can } = useAuth();

  // The order matters: permissions are checked first, so a user who may neither read nor create
  // accounts doesn't see a loading message. Either permission is enough to get the form.
  function content() {
    if (!can("users.read") && !can("users.create")) {
      return <NotAllowed title={t("users.limitedAccess")}>{t("users.user.limitedDescription")}</NotAllowed>;
    }
    // With a user already at hand the form stays up during a load, dimmed and inert, instead of
    // giving way to this message.
    if (editor.isLoading && !editor.user) return <EmptyState title={t("users.page.loadingTitle")} />;
    return <UserEditorForm roles={roles} editor={editor} />;
  }

  return (
    <Card
      heading={t(editor.selectedId ? "users.user.detailTitle" : "users.user.newAccount")}
      aria-busy={editor.isLoading}
    >
      {content()}
    </Card>
  );
}

function UserEditorForm({ roles, editor }: UserPanelProps) {
  const { t } = useI18n();
  // The save button sits in the footer, outside the form element, and is tied to it by this id.
  const formId = useId();
  const formElement = useRef<HTMLFormElement>(null);
  useFormFocus(formElement, editor.newForms);
  const { user, form, isSaving } = editor;
  const { fieldToFocus, setFieldToFocus } = form;

  // The fields are disabled during a save, and can take the focus only after it.
  useEffect(() => {
    // A request made during a save is kept, not dropped: `isSaving` is a dependency, so the effect
    // runs again when the save ends.
    if (!fieldToFocus || isSaving) return;
    // Finds the control by its name, so the names given to the inputs must match the field names.
    // The result can also be null or a list of controls, hence the check that follows.
    const control = formElement.current?.elements.namedItem(fieldToFocus);
    if (control instanceof HTMLElement) focusField(control);
    // Cleared even when no control was found. The effect then stops at its first line, and a later
    // request for the same field counts as a change again.
    setFieldToFocus(null);
  }, [fieldToFocus, isSaving, setFieldToFocus]);

  // True for a new account with neither password nor PIN. That is allowed, so the footer shows a
  // notice, and saving stays possible.
  const opensNothing = !user && !form.values.password && !form.values.pin;
  const saveLabel = user ? "common.actions.save" : "common.actions.create";
  // The key builds the scroll area anew when another account is shown, so neither its scroll
  // position nor the state inside it carries over. The secret resets stand outside the form
  // element, apart from the fields that the save button submits.
  return (
    <>
      <ScrollArea key={user?.id} className={editor.isLoading ? styles.outdated : undefined} inert={editor.isLoading}>
        {user && <AccountState user={user} editor={editor} />}
        <Section>
          <form ref={formElement} id={formId} noValidate onSubmit={submitOnly(editor.save)}>
            <UserAccountFields user={user} roles={roles} field={form.field} disabled={isSaving || !editor.canSave} />
          </form>
        </Section>
        {user && (
          <Section>
            <SecretReset name="resetPassword" editor={editor} />
            <SecretReset name="resetPin" editor={editor} />
          </Section>
        )}
      </ScrollArea>
      <footer>
        <ErrorLine slim>{form.hasIssues && t("users.validation.summary")}</ErrorLine>
        {!form.hasIssues && opensNothing && <Notice slim>{t("users.user.cannotSignIn")}</Notice>}
        {user && (
          <Button variant="ghost" disabled={isSaving} onClick={editor.startNew}>
            {t("users.user.newAction")}
          </Button>
        )}
        <Button form={formId} className="push" icon={Save} loading={isSaving} disabled={!editor.canSave}>
          {t(isSaving ? "users.user.saving" : saveLabel)}
        </Button>
      </footer>
    </>
  );
}
