/*
 * Checks the input for creating and changing a user, and turns failures into field issues that a
 * form can show. Both object schemas share their field rules, with limits from user-issues.ts. A
 * failed parse goes with its payload to userIssues, which keeps the failures of known top-level
 * fields and has userIssue choose a reason for each. It must be the payload that was parsed, since
 * the raw value helps tell a missing field from a wrong one.
 */
import { z } from "zod";
import {
  type UserFormField,
  type UserIssue,
  userFieldMaxLengths,
  userFormFields,
  userValidationRules,
} from "./user-issues.ts";

const rules = userValidationRules;

export const usernameSchema = z.string().trim().min(1).max(rules.usernameMaxLength);
export const fullNameSchema = z.string().trim().min(1).max(rules.fullNameMaxLength);
/**
 * Not trimmed, unlike the other texts here: spaces at either end count towards the length.
 */
export const passwordSchema = z.string().min(rules.passwordMinLength);
export const pinSchema = z
  .string()
  .trim()
  .regex(new RegExp(`^[0-9]{${rules.pinMinLength},${rules.pinMaxLength}}$`));

/**
 * The format is checked after the trim and the length. An empty email therefore fails as
 * invalidEmail, while null and undefined pass.
 */
const contactFields = {
  email: z.string().trim().max(rules.emailMaxLength).pipe(z.email()).nullish(),
  phone: z.string().trim().max(rules.phoneMaxLength).nullish(),
};
const accessFields = {
  sessionIdleTimeoutMinutes: z.int().min(rules.sessionIdleTimeoutMin).max(rules.sessionIdleTimeoutMax).nullish(),
  active: z.boolean().optional(),
};

// Issues are reported in the order of these fields.
export const createUserSchema = z.object({
  username: usernameSchema,
  fullName: fullNameSchema,
  ...contactFields,
  password: passwordSchema.optional(),
  pin: pinSchema.optional(),
  roleId: z.string().trim().min(1).nullish(),
  ...accessFields,
});
export type NewUser = z.input<typeof createUserSchema>;

/**
 * A password, pin or roleId sent here is dropped by z.object without an issue.
 */
export const updateUserSchema = z.object({
  username: usernameSchema.optional(),
  fullName: fullNameSchema.optional(),
  ...contactFields,
  ...accessFields,
});
export type UserChanges = z.input<typeof updateUserSchema>;

/** Maps a schema error to field issues. The list is empty if the error concerns no single field. */
export function userIssues(error: z.ZodError, payload: unknown): UserIssue[] {
  const issues = new Map<string, UserIssue>();
  for (const failure of error.issues) {
    // A payload that is no object fails with an empty path, and is skipped before anything indexes
    // it.
    const [field, ...deeper] = failure.path;
    if (!isUserFormField(field) || deeper.length > 0) continue;
    const issue = userIssue(field, failure, (payload as Record<string, unknown>)[field]);
    if (!issues.has(`${field} ${issue.reason}`)) issues.set(`${field} ${issue.reason}`, issue);
  }
  return [...issues.values()];
}

const isUserFormField = (key: unknown): key is UserFormField => userFormFields.some((field) => field === key);

function userIssue(field: UserFormField, failure: z.core.$ZodIssue, value: unknown): UserIssue {
  if (field === "sessionIdleTimeoutMinutes") return { field, reason: "invalidTimeout" };
  if (field === "pin") return { field, reason: "invalidPin" };
  const maxLength = userFieldMaxLengths[field];
  if (failure.code === "too_big" && maxLength) return { field, reason: "tooLong", limit: maxLength };
  if (failure.code === "too_small" && field === "password") {
    return { field, reason: "passwordTooShort", limit: rules.passwordMinLength };
  }
  if (failure.code === "invalid_format" && field === "email") return { field, reason: "invalidEmail" };
  // "  " is trimmed to "", fails min(1) and so counts as missing. A null username does not, and
  // ends as invalidValue.
  const isMissing = value === undefined || failure.code === "too_small";
  if (isMissing && (field === "fullName" || field === "username" || field === "roleId")) {
    return { field, reason: "required" };
  }
  return { field, reason: "invalidValue" };
}
