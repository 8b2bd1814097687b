/*
 * Checks the two pure helpers behind the audit screen: how typed filters become request filters,
 * and how a stored value is turned into readable text.
 */
import { expect, test } from "vitest";
import { prettyJson } from "./audit-entry.ts";
import { emptyFilters, toAuditFilters } from "./audit-filters.ts";

test("filters are trimmed, empty ones are left out, and days are local", () => {
  // The search of two spaces must vanish as a key, since `toStrictEqual` also rejects a key that
  // is present but undefined.
  const typed = { ...emptyFilters, from: "2026-03-01", to: "2026-03-15", action: " stock ", search: "  " };
  expect(toAuditFilters(typed)).toStrictEqual({
    from: new Date(2026, 2, 1).toISOString(),
    to: new Date(2026, 2, 15, 23, 59, 59).toISOString(),
    action: "stock",
  });
  expect(toAuditFilters(emptyFilters)).toStrictEqual({});
});

test("a stored value hides secrets at any depth, and a text that is not JSON stays", () => {
  // One secret sits in an object within an array, and the other is an object that must be replaced
  // whole.
  const stored = { lines: [{ pinCode: "1234", count: 2 }], ApiToken: { value: "x" }, note: null };
  expect(JSON.parse(prettyJson(JSON.stringify(stored)))).toEqual({
    lines: [{ pinCode: "[REDACTED]", count: 2 }],
    ApiToken: "[REDACTED]",
    note: null,
  });
  expect(prettyJson("{cut off")).toBe("{cut off");
});
