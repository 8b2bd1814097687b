import { useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { applicationErrorCode, userValidationIssues } from "../../../shell/errors.ts";
import type { FormFieldProps, FormProps } from "../../../shell/form-fields.ts";
import { userValidationIssueMessage } from "../../../shell/user-issues.ts";
import {
  type AccountField,
  accountFields,
  type FieldIssues,
  type UserForm,
  userFormIssuesByField,
  validateUserAccountForm,
} from "./user-form.ts";

/** The marked fields of the typed account. Unlike other forms, this one marks every wrong field at once. */
export function useUserForm({ form: values, setForm: setValues, failure }: FormProps<UserForm>) {
  const { t, language } = useI18n();
  const [issues, setIssues] = useState<FieldIssues>({});
  const [isUsernameTaken, setUsernameTaken] = useState(false);
  /** The first wrong field of a refused save, until it has got the focus. */
  const [fieldToFocus, setFieldToFocus] = useState<AccountField | null>(null);

  function mark(found: FieldIssues) {
    setIssues(found);
    setUsernameTaken(false);
    setFieldToFocus(accountFields.find((name) => found[name]) ?? null);
  }

  /** True when the form can be sent. */
  function check(): boolean {
    const found = validateUserAccountForm(values);
    mark(found);
    return Object.keys(found).length === 0;
  }

  /** Shows a refusal of the service at its fields, and throws any other failure again. */
  function markRefusal(error: unknown) {
    const found = userValidationIssues(error);
    if (found) return mark(userFormIssuesByField(found));
    if (applicationErrorCode(error) !== "USERNAME_CONFLICT") throw error;
    setUsernameTaken(true);
    setFieldToFocus("username");
  }

  function field(name: AccountField): FormFieldProps & { onBlur: () => void } {
    const issue = issues[name];
    const checkField = (form: UserForm) =>
      setIssues((now) => ({ ...now, [name]: validateUserAccountForm(form)[name] }));
    const conflict = name === "username" && isUsernameTaken ? t("errors.USERNAME_CONFLICT") : undefined;
    return {
      name,
      value: values[name],
      error: conflict ?? (issue ? userValidationIssueMessage(issue, language) : failure.errorOf(name)),
      onValue(value) {
        setValues((now) => ({ ...now, [name]: value }));
        if (name === "username") setUsernameTaken(false);
        if (issue) checkField({ ...values, [name]: value });
      },
      onBlur: () => checkField(values),
    };
  }

  const hasIssues = isUsernameTaken || Object.values(issues).some(Boolean);
  return { values, setValues, hasIssues, fieldToFocus, setFieldToFocus, field, mark, check, markRefusal };
}
