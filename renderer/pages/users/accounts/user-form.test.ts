/*
 * Checks which issues a typed form gets and what a new account sends, by laying a few changed
 * fields over a form that is valid.
 */
import { expect, test } from "vitest";
import { createUserInputFromForm, emptyUserForm, type UserForm, validateUserAccountForm } from "./user-form.ts";

/**
 * The least that passes: a full name and a username, with the other fields empty and `id` null, so
 * the rules for a new account apply.
 */
const filled: UserForm = { ...emptyUserForm, fullName: "Awa Kossou", username: "awa" };

test.each<[Partial<UserForm>, Record<string, string>]>([
  [{ email: "  ", sessionIdleTimeoutMinutes: " ", pin: " 1234 ", password: " ".repeat(8) }, {}],
  [
    { fullName: "  ", username: "" },
    { fullName: "required", username: "required" },
  ],
  [{ email: "abc" }, { email: "invalidEmail" }],
  [{ sessionIdleTimeoutMinutes: "0" }, { sessionIdleTimeoutMinutes: "invalidTimeout" }],
  [{ sessionIdleTimeoutMinutes: "0x10" }, { sessionIdleTimeoutMinutes: "invalidTimeout" }],
  [
    { password: "1234567", pin: "12a4" },
    { password: "passwordTooShort", pin: "invalidPin" },
  ],
  [{ id: "saved", password: "1234567" }, {}],
])("the form with %j has the issues %j", (typed, reasons) => {
  // Reduces each issue to its field and reason, so that a row of the table needs to state nothing
  // else.
  const issues = Object.values(validateUserAccountForm({ ...filled, ...typed }));
  expect(Object.fromEntries(issues.map(({ field, reason }) => [field, reason]))).toEqual(reasons);
});

// `toEqual` ignores keys whose value is undefined, so the role, password and PIN may be present as
// undefined.
test("a new account sends no role, password or PIN that was left empty", () => {
  expect(createUserInputFromForm({ ...filled, phone: " ", pin: " " })).toEqual({
    fullName: "Awa Kossou",
    username: "awa",
    email: null,
    phone: null,
    sessionIdleTimeoutMinutes: null,
    active: true,
  });
});
