/*
 * Checks the user schemas together with userIssues, which turns a failed parse and its payload
 * into field issues for the form. The tests cover one fault at a time, sound and shapeless
 * payloads, and the order of the issues.
 */
import { expect, test } from "vitest";
import { createUserSchema, updateUserSchema, userIssues } from "./user-rules.ts";

const sound = { username: "awa", fullName: "Awa Diallo" };

// Numbers lie just past the limits, such as 121 characters for 120 or 241 minutes for 240. A
// missing username is "required", but null is "invalidValue".
test.each([
  [{ username: "  " }, { field: "username", reason: "required" }],
  [{ username: undefined }, { field: "username", reason: "required" }],
  [{ username: null }, { field: "username", reason: "invalidValue" }],
  [{ fullName: "x".repeat(121) }, { field: "fullName", reason: "tooLong", limit: 120 }],
  [{ phone: "1".repeat(41) }, { field: "phone", reason: "tooLong", limit: 40 }],
  [{ password: "1234567" }, { field: "password", reason: "passwordTooShort", limit: 8 }],
  [{ password: null }, { field: "password", reason: "invalidValue" }],
  [{ pin: "12a4" }, { field: "pin", reason: "invalidPin" }],
  [{ pin: "123" }, { field: "pin", reason: "invalidPin" }],
  [{ pin: "1".repeat(13) }, { field: "pin", reason: "invalidPin" }],
  [{ email: "awa.example.org" }, { field: "email", reason: "invalidEmail" }],
  [{ email: `${"x".repeat(160)}@example.org` }, { field: "email", reason: "tooLong", limit: 160 }],
  [{ roleId: " " }, { field: "roleId", reason: "required" }],
  [{ sessionIdleTimeoutMinutes: 241 }, { field: "sessionIdleTimeoutMinutes", reason: "invalidTimeout" }],
  [{ sessionIdleTimeoutMinutes: 2.5 }, { field: "sessionIdleTimeoutMinutes", reason: "invalidTimeout" }],
  [{ active: "yes" }, { field: "active", reason: "invalidValue" }],
])("blames the right field for %j", (fault, issue) => {
  // The fault is spread last, so it replaces the sound value.
  const payload = { ...sound, ...fault };
  const { error } = createUserSchema.safeParse(payload);
  // Demands exactly one issue; if parsing succeeds, error is undefined and the test fails.
  expect(error && userIssues(error, payload)).toEqual([issue]);
});

test("a sound form passes, trimmed; a payload that is no form blames no field", () => {
  expect(createUserSchema.parse({ ...sound, pin: " 1234 ", email: " awa@example.org ", phone: "" })).toEqual({
    ...sound,
    pin: "1234",
    email: "awa@example.org",
    phone: "",
  });
  // A null email is kept in an update.
  expect(updateUserSchema.parse({ email: null, username: undefined })).toEqual({ email: null });
  const { error } = createUserSchema.safeParse("text");
  expect(error && userIssues(error, "text")).toEqual([]);
});

test("issues come in the order of the record's fields", () => {
  const fields = [
    "username",
    "fullName",
    "email",
    "phone",
    "password",
    "pin",
    "roleId",
    "sessionIdleTimeoutMinutes",
    "active",
  ];
  // Reversed, so the payload's own order cannot produce the expected one.
  const payload = Object.fromEntries(fields.toReversed().map((field) => [field, []]));
  const { error } = createUserSchema.safeParse(payload);
  // The set drops repeated issues of a field but keeps the order of first appearance.
  expect([...new Set(error && userIssues(error, payload).map(({ field }) => field))]).toEqual(fields);
});
