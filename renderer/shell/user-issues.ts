/*
 * Turns the message of a refused user form into issues, and those into one line of translated
 * text. The message is a prefix followed by JSON, which is checked strictly before any of it is
 * used: a single bad issue discards the whole report. The caller then gets a general summary
 * instead.
 */
import {
  userValidationRules as rules,
  type UserFormField,
  type UserIssue,
  userFieldMaxLengths,
  userFormFields,
  userIssueReasons,
} from "../../shared/access/user-issues.ts";
import { type LabelKey, type Language, translate } from "../../shared/translations/index.ts";
import { isRecord, readJson } from "../../shared/untrusted.ts";
import { withColon } from "./format.ts";
import { activeLanguage } from "./language.ts";

const userValidationFieldLabels: Readonly<Record<UserFormField, LabelKey>> = {
  fullName: "users.user.fullName",
  username: "users.user.username",
  email: "users.user.email",
  phone: "users.user.phone",
  password: "users.validation.fields.password",
  pin: "users.validation.fields.pin",
  roleId: "users.user.role",
  sessionIdleTimeoutMinutes: "users.user.sessionIdleTimeout",
  active: "users.validation.fields.active",
};

const prefix = "USER_VALIDATION_ERROR:";

export function parseUserValidationError(message: string | null | undefined): UserIssue[] | null {
  if (!message?.startsWith(prefix) || message.length > 8192) return null;
  const document = readJson(message.slice(prefix.length));
  // Exactly two keys, one of them `version`; the array check below makes the other `issues`.
  if (!isRecord(document) || Object.keys(document).length !== 2 || document.version !== 1) return null;
  const { issues } = document;
  if (!Array.isArray(issues) || issues.length < 1 || issues.length > 32 || !issues.every(isSafeIssue)) return null;
  const sameAs = (issue: UserIssue) => (other: UserIssue) =>
    other.field === issue.field && other.reason === issue.reason;
  // Keeps the first of equal issues: with the same field and reason at 0 and 1, the search gives 0
  // for both, so the second goes. `limit` needn't be compared, since the field and reason already
  // fix it.
  return issues.filter((issue, index) => issues.findIndex(sameAs(issue)) === index);
}

/**
 * A reason counts only for the fields listed here: `required` for `phone` is refused. A new reason
 * needs an entry, or its issues are rejected.
 */
const fieldsOfReason: Readonly<Record<string, readonly string[]>> = {
  tooLong: Object.keys(userFieldMaxLengths),
  passwordTooShort: ["password"],
  required: ["fullName", "username", "roleId"],
  invalidEmail: ["email"],
  invalidPin: ["pin"],
  invalidTimeout: ["sessionIdleTimeoutMinutes"],
  invalidValue: userFormFields,
};

function isSafeIssue(value: unknown): value is UserIssue {
  // Any further key disqualifies the issue.
  if (!isRecord(value) || Object.keys(value).some((key) => !["field", "reason", "limit"].includes(key))) return false;
  const field = userFormFields.find((known) => known === value.field);
  const reason = userIssueReasons.find((known) => known === value.reason);
  if (!field || !reason || !fieldsOfReason[reason]?.includes(field)) return false;
  // The limit has to equal the one this program knows, so that the number shown to the user is
  // never one that merely arrived in the message.
  if (reason === "tooLong") return value.limit === userFieldMaxLengths[field];
  if (reason === "passwordTooShort") return value.limit === rules.passwordMinLength;
  // Even a `limit` of undefined is refused here, because `in` looks for the key and not its value.
  return !("limit" in value);
}

export function userValidationIssueMessage(issue: UserIssue, languageOverride?: string): string {
  const language = activeLanguage(languageOverride);
  switch (issue.reason) {
    case "required":
    case "invalidEmail":
    case "invalidValue":
      // The reason is itself the end of the translation key, so renaming one means renaming the
      // other.
      return translate(language, `users.validation.${issue.reason}`);
    case "tooLong":
      // `limit` is optional in the type; after parsing, a `tooLong` issue has it.
      return translate(language, "users.validation.tooLong", { max: issue.limit ?? 0 });
    case "passwordTooShort":
      return translate(language, "users.validation.passwordTooShort", { min: rules.passwordMinLength });
    case "invalidPin":
      return translate(language, "users.validation.invalidPin", { min: rules.pinMinLength, max: rules.pinMaxLength });
    case "invalidTimeout":
      return translate(language, "users.validation.invalidTimeout", {
        min: rules.sessionIdleTimeoutMin,
        max: rules.sessionIdleTimeoutMax,
      });
  }
}

/** All issues of a refused user form in one line. */
export function userIssuesText(message: string, language: Language): string {
  const issues = parseUserValidationError(message);
  if (!issues) return translate(language, "users.validation.summary");
  return issues
    .map((issue) => {
      const label = translate(language, userValidationFieldLabels[issue.field]);
      // The same language goes to the label, the colon and the message, so that one line doesn't
      // mix two.
      return `${withColon(label, language)} ${userValidationIssueMessage(issue, language)}`;
    })
    .join(" · ");
}
