// The user form as typed, what it sends, and what is wrong with it.
import type { UserFormField, UserIssue } from "../../../../shared/access/user-issues.ts";
import { createUserSchema, updateUserSchema, userIssues } from "../../../../shared/access/user-rules.ts";
import { readWholeNumber } from "../../../shell/typed-numbers.ts";
import type { UserDetail } from "../records.ts";

/** In the order of the screen. */
export const accountFields = [
  "fullName",
  "username",
  "email",
  "phone",
  "sessionIdleTimeoutMinutes",
  "roleId",
  "password",
  "pin",
] as const;
export type AccountField = (typeof accountFields)[number];
/** The new secrets of a saved account. Each is sent by its own button. */
export const resetFields = ["resetPassword", "resetPin"] as const;
export type ResetField = (typeof resetFields)[number];

/** `id` is null for a new account. */
export type UserForm = { id: string | null } & Record<AccountField | ResetField, string>;
export type FieldIssues = Partial<Record<UserFormField, UserIssue>>;

export const populateUserForm = (user: UserDetail | null): UserForm => ({
  id: user?.id ?? null,
  fullName: user?.fullName ?? "",
  username: user?.username ?? "",
  email: user?.email ?? "",
  phone: user?.phone ?? "",
  sessionIdleTimeoutMinutes: String(user?.sessionIdleTimeoutMinutes ?? ""),
  roleId: user?.roleId ?? "",
  password: "",
  pin: "",
  resetPassword: "",
  resetPin: "",
});

export const emptyUserForm = populateUserForm(null);

/** Never holds the role or the active flag: each has a request of its own. */
export function updateUserInputFromForm(form: UserForm) {
  const timeout = form.sessionIdleTimeoutMinutes;
  return {
    fullName: form.fullName,
    username: form.username,
    email: form.email.trim() || null,
    phone: form.phone.trim() || null,
    // The rules refuse NaN at its field.
    sessionIdleTimeoutMinutes: timeout.trim() === "" ? null : (readWholeNumber(timeout).value ?? Number.NaN),
  };
}

export const createUserInputFromForm = (form: UserForm) => ({
  ...updateUserInputFromForm(form),
  password: form.password || undefined,
  pin: form.pin.trim() || undefined,
  roleId: form.roleId || undefined,
  active: true,
});

/** Applies the rules that the service applies. */
export function validateUserAccountForm(form: UserForm): FieldIssues {
  const [schema, input] =
    form.id === null
      ? [createUserSchema, createUserInputFromForm(form)]
      : [updateUserSchema, updateUserInputFromForm(form)];
  const { error } = schema.safeParse(input);
  return error ? userFormIssuesByField(userIssues(error, input)) : {};
}

/** Keeps the first issue of each field. */
export const userFormIssuesByField = (issues: readonly UserIssue[]): FieldIssues =>
  Object.fromEntries(issues.toReversed().map((issue) => [issue.field, issue]));
