/*
 * Checks which property names get their values hidden, and that whole JSON texts are treated the
 * same way.
 */
import { expect, test } from "vitest";
import { redactAuditValue, redactJsonText } from "./audit-redaction.ts";

const hidden = "[REDACTED]";

// Several cases pair a secret with a near miss. "failedPinAttempts" contains "pin" but doesn't end
// with it, so it stays readable. "batchCode" is hidden only below a property whose name contains
// "promo", just as `path` needs "backup" above it.
test.each([
  [
    { password: null, token: { a: 1 } },
    { password: hidden, token: hidden },
  ],
  [{ users: [{ manager_Pin: 1, pinHash: "x" }] }, { users: [{ manager_Pin: hidden, pinHash: hidden }] }],
  [
    { pinLockedUntil: new Date(0), failedPinAttempts: 2 },
    { pinLockedUntil: "1970-01-01T00:00:00.000Z", failedPinAttempts: 2 },
  ],
  [
    { sale: { code: "A" }, batchCode: "B", promotionCodeId: "C" },
    { sale: { code: hidden }, batchCode: "B", promotionCodeId: "C" },
  ],
  [{ promotion: { batchCode: "B" } }, { promotion: { batchCode: hidden } }],
  [
    { backup: { path: "/b" }, logs: { path: "/l" }, absolutePath: "/" },
    { backup: { path: hidden }, logs: { path: "/l" }, absolutePath: hidden },
  ],
  [
    { smtpServer: { email: "a@b.c" }, email: "d@e.f" },
    { smtpServer: { email: hidden }, email: "d@e.f" },
  ],
  [{ passwordHash: undefined, name: undefined }, {}],
])("%j is written as %j", (value, written) => {
  expect(redactAuditValue(value)).toEqual(written);
});

test("a text is searched for secrets when it holds JSON", () => {
  // The text is parsed and written anew, so the space after the colon disappears.
  expect(redactJsonText('{"pin": 1234}')).toBe('{"pin":"[REDACTED]"}');
  expect(redactJsonText("pin: 1234")).toBe("pin: 1234");
});
