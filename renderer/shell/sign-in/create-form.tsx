import { useRef } from "react";
import { userValidationRules as rules } from "../../../shared/access/user-issues.ts";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { Button, ErrorLine, Field, submitOnly } from "../kit/index.ts";
import styles from "./sign-in.module.css";
import type { Sending } from "./use-sending.ts";

export interface Administrator {
  fullName: string;
  username: string;
  password: string;
  confirmPassword: string;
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
  onCreated: (username: string) => void;
  onBack: () => void;
}

/** The first person of a new shop, who may do everything. */
export function CreateForm({ administrator, onAdministrator, sending, onCreated, onBack }: CreateFormProps) {
  const { t } = useI18n();
  const { completeInitialSetup } = useAuth();
  const form = useRef<HTMLFormElement>(null);

  async function create() {
    const pin = administrator.pin.trim() || null;
    const isCreated = await sending.send(() => completeInitialSetup({ ...administrator, pin }));
    // The service's refusal names no field, so the first one that breaks its own constraints gets the focus.
    if (!isCreated) return form.current?.querySelector<HTMLInputElement>("input:invalid")?.focus();
    onAdministrator({ ...administrator, password: "", confirmPassword: "", pin: "" });
    onCreated(administrator.username);
  }

  const field = (name: keyof Administrator) => ({
    size: "lg" as const,
    value: administrator[name],
    onValue: (text: string) => onAdministrator({ ...administrator, [name]: text }),
  });
  return (
    <form ref={form} noValidate onSubmit={submitOnly(create)}>
      <div className={styles.fields}>
        <Field label={t("auth.fullName")} required {...field("fullName")} autoComplete="off" autoFocus />
        <Field label={t("auth.username")} required {...field("username")} autoComplete="off" />
        <Field
          label={t("auth.password")}
          hint={t("users.validation.passwordTooShort", { min: rules.passwordMinLength })}
          type="password"
          required
          pattern={`.{${rules.passwordMinLength},}`}
          {...field("password")}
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
          hint={t("users.validation.hints.pin", { min: rules.pinMinLength, max: rules.pinMaxLength })}
          type="password"
          keyboard="numeric"
          inputMode="numeric"
          pattern={`[0-9]{${rules.pinMinLength},${rules.pinMaxLength}}`}
          {...field("pin")}
          autoComplete="off"
        />
        <p className={styles.lasting}>{t("auth.lastingSecrets")}</p>
      </div>
      <ErrorLine>{sending.error}</ErrorLine>
      <Button size="xl" fullWidth loading={sending.isBusy}>
        {t("auth.createSuperAdmin")}
      </Button>
      <Button type="button" variant="ghost" fullWidth disabled={sending.isBusy} onClick={onBack}>
        {t("common.actions.back")}
      </Button>
    </form>
  );
}
