/*
 * Draws the inputs of an account, bound one by one to the form state that the caller passes in as
 * `field`. Length limits and hints come from the shared validation rules, so what the inputs
 * announce matches what validation uses. The password and PIN inputs appear for a new account
 * alone. They are separate exported components that bring their own hint and take the rest from
 * their props.
 */
import { userValidationRules as rules } from "../../../../shared/access/user-issues.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Field, type FieldProps, QuantityField, SelectField } from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import type { RoleListItem, UserDetail } from "../records.ts";
import { missingPermissionsText } from "../roles/permission-labels.ts";
import type { UserEditor } from "./use-user-editor.ts";

interface UserAccountFieldsProps {
  /** Null for a new account. */
  user: UserDetail | null;
  /**
   * The roles on offer. A role that the account has but this list lacks gets an option of its own.
   */
  roles: readonly RoleListItem[];
  field: UserEditor["form"]["field"];
  /**
   * Locks all the inputs at once. The role select has further conditions of its own.
   */
  disabled: boolean;
}

export function UserAccountFields({ user, roles, field, disabled }: UserAccountFieldsProps) {
  const { t, language } = useI18n();
  const { user: signedIn, can } = useAuth();
  // Keeps the keys that the signed-in user lacks, in this order, so that the hint under the role
  // select can name them. With both granted the list is empty and the usual hint shows.
  const missingKeys = (["users.assign_role", "roles.read"] as const).filter((key) => !can(key));
  // The name is also part of three lookups: `phone` reads the rule `phoneMaxLength`, the hint
  // `users.validation.hints.phone` and the label `users.user.phone`. A name added to this union
  // needs all three.
  const textField = (name: "fullName" | "username" | "email" | "phone") => {
    const max = rules[`${name}MaxLength`];
    const hint = t(`users.validation.hints.${name}`, { max });
    return { ...field(name), label: t(`users.user.${name}`), hint, maxLength: max, disabled };
  };
  // Somebody who may not read the roles still sees which one the account has.
  const isRoleUnlisted = !roles.some(({ id }) => id === user?.roleId);
  // The unlisted role is offered only if the account has one, because `isRoleUnlisted` is also
  // true for a new account, whose missing id matches no role. Without that option the select would
  // hold a value that none of its options has. The select stays locked on the signed-in user's own
  // account, whatever their permissions.
  return (
    <div className="form-grid two">
      <Field {...textField("fullName")} required autoComplete="name" />
      <Field {...textField("username")} required autoComplete="username" data-codes="replace" />
      <Field {...textField("email")} keyboard="email" autoComplete="email" />
      <Field {...textField("phone")} type="tel" autoComplete="tel" />
      <QuantityField
        {...field("sessionIdleTimeoutMinutes")}
        label={t("users.user.sessionIdleTimeout")}
        placeholder={t("users.user.storeSessionPolicy")}
        hint={t("users.validation.hints.sessionIdleTimeout", {
          min: rules.sessionIdleTimeoutMin,
          max: rules.sessionIdleTimeoutMax,
        })}
        disabled={disabled}
      />
      <SelectField
        {...field("roleId")}
        label={t("users.user.role")}
        hint={missingKeys.length > 0 ? missingPermissionsText(missingKeys, language) : t("users.validation.hints.role")}
        disabled={disabled || !can("users.assign_role") || user?.id === signedIn?.id}
      >
        <option value="">{t("users.user.noRole")}</option>
        {user?.roleId && isRoleUnlisted && <option value={user.roleId}>{roleLabel(user.roleName, t)}</option>}
        {roles.map(({ id, name }) => (
          <option key={id} value={id}>
            {roleLabel(name, t)}
          </option>
        ))}
      </SelectField>
      {!user && (
        <>
          <PasswordField {...field("password")} label={t("users.user.initialPassword")} disabled={disabled} />
          <PinField {...field("pin")} label={t("users.user.initialPin")} disabled={disabled} />
        </>
      )}
    </div>
  );
}

/**
 * The props are spread last, so a caller can replace the hint or the autocomplete value given
 * here.
 */
export function PasswordField(props: FieldProps) {
  const { t } = useI18n();
  const hint = t("users.validation.hints.password", { min: rules.passwordMinLength });
  return <Field type="password" autoComplete="new-password" hint={hint} {...props} />;
}

/**
 * Unlike the password, the PIN is also cut off at its maximum length while typing. As above, the
 * caller's props win.
 */
export function PinField(props: FieldProps) {
  const { t } = useI18n();
  const hint = t("users.validation.hints.pin", { min: rules.pinMinLength, max: rules.pinMaxLength });
  return <Field type="password" keyboard="integer" maxLength={rules.pinMaxLength} hint={hint} {...props} />;
}
