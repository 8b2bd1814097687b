/*
 * Collects the details of the first administrator and hands them to the auth context's initial
 * setup. Pressing the button runs the local checks first and the request after them, both inside
 * one sending.send call, so a failed check and a refusal by the service reach the fields by the
 * same path. The typed values belong to the parent. After a success the secrets are wiped there,
 * and then the username is passed on through onCreated.
 */
import { userValidationRules as rules, type UserIssue } from "../../../shared/access/user-issues.ts";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { FieldError, refusalsAt } from "../errors.ts";
import { Button, ErrorLine, Field, submitOnly } from "../kit/index.ts";
import { userValidationIssueMessage } from "../user-issues.ts";
import styles from "./sign-in.module.css";
import type { Sending } from "./use-sending.ts";

export interface Administrator {
  fullName: string;
  username: string;
  password: string;
  confirmPassword: string;
  /**
   * Empty means that no PIN is wanted; it is sent as null.
   */
  pin: string;
}

export const emptyAdministrator: Administrator = {
  fullName: "",
  username: "",
  password: "",
  confirmPassword: "",
  pin: "",
};

interface CreateFormProps {
  administrator: Administrator;
  onAdministrator: (administrator: Administrator) => void;
  sending: Sending;
  /**
   * Called after the setup succeeded and the secrets were emptied, with the username as it was
   * typed.
   */
  onCreated: (username: string) => void;
  onBack: () => void;
}

/** The first person of a new shop, who may do everything. */
export function CreateForm({ administrator, onAdministrator, sending, onCreated, onBack }: CreateFormProps) {
  const { t } = useI18n();
  const { completeInitialSetup } = useAuth();

  async function create() {
    const isCreated = await sending.send(async () => {
      // The checks sit inside the callback because a throw here makes send answer false, with the
      // failure tied to its field. One problem is reported at a time.
      const issue = issueOf(administrator);
      if (issue) throw new FieldError(issue.field, userValidationIssueMessage(issue));
      // This only asks that something was typed. Whether both passwords agree is not compared
      // here: the confirmation travels with the rest, and SETUP_PASSWORD_MISMATCH is led back to
      // its field.
      if (!administrator.confirmPassword) throw new FieldError("confirmPassword", t("users.validation.required"));
      // The pin after the spread overrides the typed one: "  " becomes null, and " 4821 " becomes
      // "4821". The other texts go out untrimmed.
      await completeInitialSetup({ ...administrator, pin: administrator.pin.trim() || null }).catch(
        refusalsAt({ SETUP_PASSWORD_MISMATCH: "confirmPassword", USERNAME_CONFLICT: "username" }),
      );
    });
    if (!isCreated) return;
    // The parent's state outlives this form, so the three secrets must be emptied there. The two
    // names stay.
    onAdministrator({ ...administrator, password: "", confirmPassword: "", pin: "" });
    onCreated(administrator.username);
  }

  // The name links a field to its value and its error, so it must be a key of Administrator. A
  // hint gives way while the field has an error.
  const field = (name: keyof Administrator, hint?: string) => ({
    name,
    size: "lg" as const,
    value: administrator[name],
    error: sending.errorOf(name),
    hint: !sending.errorOf(name) && hint,
    onValue(text: string) {
      // A mark speaks of the old text, so typing in a field removes that field's mark and leaves
      // the others.
      sending.unmark(name);
      onAdministrator({ ...administrator, [name]: text });
    },
  });
  // With noValidate the browser submits even when required fields are empty, which lets issueOf
  // choose the message.
  return (
    <form noValidate onSubmit={submitOnly(create)}>
      <div className={styles.fields}>
        <Field
          label={t("auth.fullName")}
          required
          maxLength={rules.fullNameMaxLength}
          {...field("fullName")}
          autoComplete="off"
          autoFocus
        />
        <Field
          label={t("auth.username")}
          required
          maxLength={rules.usernameMaxLength}
          {...field("username")}
          autoComplete="off"
          data-codes="replace"
        />
        <Field
          label={t("auth.password")}
          type="password"
          required
          {...field("password", t("users.validation.passwordTooShort", { min: rules.passwordMinLength }))}
          autoComplete="new-password"
        />
        <Field
          label={t("auth.passwordConfirmation")}
          type="password"
          required
          {...field("confirmPassword")}
          autoComplete="new-password"
        />
        <Field
          label={t("auth.optionalPin")}
          type="password"
          keyboard="numeric"
          inputMode="numeric"
          {...field("pin", t("users.validation.hints.pin", { min: rules.pinMinLength, max: rules.pinMaxLength }))}
          autoComplete="off"
        />
        <p className={styles.lasting}>{t("auth.lastingSecrets")}</p>
      </div>
      <Button size="xl" fullWidth loading={sending.isBusy}>
        {t("auth.createSuperAdmin")}
      </Button>
      <ErrorLine>{sending.error}</ErrorLine>
      <Button type="button" variant="ghost" fullWidth disabled={sending.isBusy} onClick={onBack}>
        {t("common.actions.back")}
      </Button>
    </form>
  );
}

/**
 * The service refuses such a form as a whole, without a word about the field. Its schemas would do for this too, but the
 * sign-in page starts without their library.
 */
function issueOf({ fullName, username, password, pin }: Administrator): UserIssue | null {
  // The first problem found ends the search, in the order name, username, password, PIN. Null
  // means that nothing is wrong.
  if (!fullName.trim()) return { field: "fullName", reason: "required" };
  if (!username.trim()) return { field: "username", reason: "required" };
  // The password is measured untrimmed, so spaces count towards its length.
  if (password.length < rules.passwordMinLength) return { field: "password", reason: "passwordTooShort" };
  const digits = pin.trim();
  // Both limits are inclusive, and only the digits 0 to 9 pass: "12a4" fails whatever its length.
  const isPin = /^\d+$/.test(digits) && digits.length >= rules.pinMinLength && digits.length <= rules.pinMaxLength;
  // An empty PIN is fine because it is optional.
  return digits === "" || isPin ? null : { field: "pin", reason: "invalidPin" };
}
