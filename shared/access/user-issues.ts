// The field issues of the user form. The service refuses with them and the page shows them beside the fields.
export const userValidationRules = {
  fullNameMaxLength: 120,
  usernameMaxLength: 80,
  emailMaxLength: 160,
  phoneMaxLength: 40,
  passwordMinLength: 8,
  sessionIdleTimeoutMin: 1,
  sessionIdleTimeoutMax: 240,
  pinMinLength: 4,
  pinMaxLength: 12,
} as const;

export const userFormFields = [
  "fullName",
  "username",
  "email",
  "phone",
  "password",
  "pin",
  "roleId",
  "sessionIdleTimeoutMinutes",
  "active",
] as const;
export type UserFormField = (typeof userFormFields)[number];

/** In characters; a longer text is "tooLong". */
export const userFieldMaxLengths: Partial<Record<UserFormField, number>> = {
  fullName: userValidationRules.fullNameMaxLength,
  username: userValidationRules.usernameMaxLength,
  email: userValidationRules.emailMaxLength,
  phone: userValidationRules.phoneMaxLength,
};

export const userIssueReasons = [
  "required",
  "tooLong",
  "passwordTooShort",
  "invalidEmail",
  "invalidPin",
  "invalidTimeout",
  "invalidValue",
] as const;
export type UserIssueReason = (typeof userIssueReasons)[number];

export interface UserIssue {
  field: UserFormField;
  reason: UserIssueReason;
  /** The character limit for "tooLong" and "passwordTooShort". */
  limit?: number;
}
