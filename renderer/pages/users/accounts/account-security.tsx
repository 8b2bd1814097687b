/*
 * Shows the part of a saved account that is changed by actions of their own instead of the general
 * save. AccountState offers to disable or reactivate the account, SecretReset to set a new
 * password or PIN. Neither calls the service: both hand the name of an action to the editor's ask,
 * which puts it up for confirmation. The typed secrets live in the editor's form, next to the
 * other fields.
 */
import { passwordSchema, pinSchema } from "../../../../shared/access/user-rules.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Badge, Button, Fact, Facts, Notice, Section, submitOnly } from "../../../shell/kit/index.ts";
import type { UserDetail } from "../records.ts";
import styles from "../users.module.css";
import type { UserEditor } from "./use-user-editor.ts";
import { PasswordField, PinField } from "./user-account-fields.tsx";
import type { ResetField } from "./user-form.ts";

/** The last sign-in and the state of a saved account, with the button that changes that state. */
export function AccountState({ user, editor }: { user: UserDetail; editor: UserEditor }) {
  const { t } = useI18n();
  const { can } = useAuth();
  // Shown only for an account that isn't protected, as the protection has a text of its own in the
  // same place.
  const state = user.active ? "users.user.activeAccount" : "users.user.inactiveAccount";
  // One permission, "users.disable", governs both directions of the button. A protected account
  // keeps it disabled whatever the permissions.
  return (
    <Section>
      <div className="row">
        <Facts look="quiet" className="grow">
          <Fact label={t("users.user.lastLogin")}>
            {user.lastLoginAt ? dateTime(user.lastLoginAt) : t("users.user.never")}
            <p className="small soft">{t(user.isProtected ? "users.user.protectedAccount" : state)}</p>
          </Fact>
        </Facts>
        {user.isProtected && <Badge tone="warning">{t("users.user.protected")}</Badge>}
        <Button
          variant={user.active ? "danger" : "success"}
          size="sm"
          disabled={!can("users.disable") || editor.isSaving || user.isProtected}
          onClick={() => editor.ask(user.active ? "disable" : "reactivate")}
        >
          {t(user.active ? "common.actions.deactivate" : "users.user.reactivate")}
        </Button>
      </div>
      {!user.canSignIn && (
        <Notice slim tone="warning">
          {t("users.user.cannotSignIn")}
        </Notice>
      )}
    </Section>
  );
}

/**
 * Each key is at once the form field, the security action and the end of the button's translation
 * key, so the names have to agree in all three places.
 */
const resets = {
  resetPassword: {
    SecretField: PasswordField,
    label: "users.user.newPassword",
    schema: passwordSchema,
    needs: "users.reset_password",
  },
  resetPin: { SecretField: PinField, label: "users.user.newPin", schema: pinSchema, needs: "users.reset_pin" },
} as const;

/** A form of its own, so that Enter resets the secret instead of saving the account. */
export function SecretReset({ name, editor }: { name: ResetField; editor: UserEditor }) {
  const { form, failure, isSaving, ask } = editor;
  const { t } = useI18n();
  const { can } = useAuth();
  const { SecretField, label, schema, needs } = resets[name];
  const isDisabled = isSaving || !can(needs);
  // The schema is applied at each render, so the button becomes available as soon as the typed
  // secret meets the rules.
  const isReady = !isDisabled && schema.safeParse(form.values[name]).success;
  // The handler checks readiness itself and doesn't rely on the disabled button alone.
  return (
    <form className={styles.reset} onSubmit={submitOnly(() => isReady && ask(name))}>
      <SecretField
        name={name}
        label={t(label)}
        value={form.values[name]}
        error={failure.errorOf(name)}
        onValue={(value) => {
          // An error reported for this field goes with the next change, before a new attempt.
          failure.unmark(name);
          // Starting from the current values keeps what was typed in the other fields.
          form.setValues((now) => ({ ...now, [name]: value }));
        }}
        disabled={isDisabled}
      />
      <Button variant="secondary" disabled={!isReady}>
        {t(`users.user.${name}`)}
      </Button>
    </form>
  );
}
