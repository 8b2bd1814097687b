/*
 * Checks which steps a kept ticket offers for its state and conflicts, and where suspension times
 * begin and end. The functions are pure, so the candidates are partial objects, cast to the type,
 * with just the fields that are read.
 */
import { expect, test } from "vitest";
import type { RecoveryCandidate } from "../store/records.ts";
import { isSuspensionExpired, recoveryDialogCapabilities, suspensionExpiry } from "./candidate.ts";

test.each([
  ["DRAFT", "STOCK_INSUFFICIENT", ["resume"]],
  ["SUSPENDED", "CASH_SESSION_CLOSED", []],
  ["SUBMITTING", null, ["retry", "copyForEdit"]],
  ["SUBMITTING", "CASH_SESSION_CLOSED", ["copyForEdit"]],
  ["SUBMITTING", "PRODUCT_DELETED", []],
])("a %s ticket blocked by %s offers %j", (state, code, offered) => {
  // Retry looks at the status and the other two at the conflicts, so both are derived from the
  // same code.
  const conflicts = code ? [{ code, severity: "BLOCKING" }] : [];
  const candidate = { record: { state }, conflicts, status: code ? "BLOCKED" : "RETRYABLE" } as RecoveryCandidate;
  const capabilities = Object.entries(recoveryDialogCapabilities(candidate));
  expect(capabilities.filter(([, isOffered]) => isOffered).map(([name]) => name)).toEqual(offered);
});

test("a suspension lasts a whole number of hours up to 720, and is over at its last instant", () => {
  expect([suspensionExpiry("endOfDay", "3"), suspensionExpiry("48h", ""), suspensionExpiry("custom", " 720 ")]).toEqual(
    [{ untilEndOfDay: true }, { durationMinutes: 2880 }, { durationMinutes: 43_200 }],
  );
  // filter keeps whatever is not null, so the empty list proves that all of these inputs are
  // refused.
  expect(["721", "0", "1.5", "-1", "", "3h"].filter((hours) => suspensionExpiry("custom", hours))).toEqual([]);
  const candidate = { record: { expiresAt: new Date(5000).toISOString() } } as RecoveryCandidate;
  expect([4999, 5000].map((now) => isSuspensionExpired(candidate, now))).toEqual([false, true]);
});
