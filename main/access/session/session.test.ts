/*
 * Exercises the life of a session against a test shop with a clock the tests set: refusal, idle
 * lock, expiry, activity, unlocking, sign-out and the two sweeps. Before each test the clock
 * returns to 08:00 UTC and a new user signs in, whose record and token are kept in `user` and
 * `token`. The shop and its database are shared by the whole file, so sessions and store settings
 * outlive the test that made them. Times are given in minutes after the opening.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { addUser, auditLogOf, password, pin } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { requireAuth } from "./session.ts";
import { expireActiveSessionsAfterRestart, reconcileSessionsAfterSystemResume } from "./session-sweeps.ts";
import { authenticateUserSession } from "./sign-in.ts";

let shop: TestShop;
let user: ReturnType<typeof addUser>;
let token: string;
/**
 * Keeps the user names distinct, because the database is not emptied between tests.
 */
let users = 0;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

const opening = new Date("2026-03-02T08:00:00Z");
const at = (minutes: number) => shop.setTime(new Date(opening.getTime() + minutes * 60_000));
/**
 * Opens the session directly, without a password or PIN, and makes the new user the one that
 * `actions` and `session` look at. A second call within a test leaves the earlier user's session
 * open.
 */
const signIn = (fields?: Parameters<typeof addUser>[1]) => {
  user = addUser(`person-${++users}`, fields);
  token = authenticateUserSession(user.id, "LOGIN_SUCCESS").token;
};
const actions = () => auditLogOf(user).map(([action]) => action);
/**
 * Reads the row anew at each call, so an assertion sees what the last request stored.
 */
const session = () => getDatabaseClient().get("Session", { userId: user.id }, { orderBy: { id: "desc" } });

beforeEach(() => {
  at(0);
  signIn();
});

test("a request needs a token, a right and a moment outside a transaction", async () => {
  await expect(shop.request("auth:getCurrentUser", { token: "short" })).rejects.toThrow(/^VALIDATION_ERROR: /);
  expect(() => requireAuth(token, "sales.read")).toThrow("Permission insuffisante.");
  // The guard comes before any lookup, so even a valid token is refused here. Otherwise the
  // rollback would undo a lock or expiry that the check had just stored.
  expect(() => transaction(() => requireAuth(token).userId)).toThrow("before the transaction");
  // The session row itself stays active; it is the user's state that makes the token useless.
  getDatabaseClient().update("User", { id: user.id }, { active: false });
  expect(() => requireAuth(token)).toThrow("Session expirée ou invalide.");
});

describe("a session nobody uses", () => {
  test("locks after the idle minutes and stays locked although the request fails", async () => {
    at(14.9);
    // Being authenticated is not activity: `requireAuth` does not write `lastActivityAt`, so the
    // deadline remains 08:15 after this call.
    requireAuth(token);
    at(15);
    await expect(shop.request("settings:getRuntime", { token })).rejects.toThrow(
      "SESSION_LOCKED: Session verrouillée.",
    );
    // Reporting activity cannot reopen a session that has locked.
    await expect(shop.request("auth:reportActivity", { token })).rejects.toThrow(/^SESSION_LOCKED: /);
    expect(session().lockedAt).toEqual(new Date("2026-03-02T08:15:00Z"));
    // Two requests were refused, but only the first changed the row, so there is one entry. The
    // slice skips the sign-in.
    expect(auditLogOf(user).slice(1)).toEqual([
      ["SESSION_AUTO_LOCKED", expect.objectContaining({ source: "protected_operation" })],
    ]);
    expect((await shop.request("auth:getCurrentUser", { token })).id).toBe(user.id);
  });

  test("ends after its whole length, locked or not, whatever the settings say since", async () => {
    await shop.request("auth:lockSession", { token });
    // The session got its expiry at sign-in, 720 minutes after the opening, so doubling the
    // setting now comes too late for it.
    getDatabaseClient().update("CompanySettings", { storeId: user.storeId }, { sessionAbsoluteTimeoutMinutes: 1440 });
    at(720);
    await expect(shop.request("auth:unlockWithPin", { token, pin })).rejects.toThrow(/^SESSION_EXPIRED: /);
    // The request before this one ended the session. The token no longer finds an active row,
    // hence a different code from SESSION_EXPIRED.
    await expect(shop.request("auth:getCurrentUser", { token })).rejects.toThrow(/^AUTH_REQUIRED: /);
    expect(actions()).toEqual(["LOGIN_SUCCESS", "SESSION_LOCKED", "SESSION_EXPIRED"]);
  });

  test.each([
    [0, 5, 5],
    [-3, null, 15],
    [20, null, 20],
  ])("with %s idle minutes in the store and %s of its own locks after %s", (store, own, minutes) => {
    getDatabaseClient().update("CompanySettings", { storeId: user.storeId }, { sessionIdleTimeoutMinutes: store });
    // A new user is needed, since the one from `beforeEach` has no idle time of its own. The
    // policy is worked out at each request, so the store's changed value applies at once.
    signIn({ sessionIdleTimeoutMinutes: own });
    expect(requireAuth(token).sessionIdleTimeoutMinutes).toBe(minutes);
    at(minutes);
    expect(() => requireAuth(token)).toThrow("Session verrouillée.");
    // The tests that follow count on 15 idle minutes in the same store.
    getDatabaseClient().update("CompanySettings", { storeId: user.storeId }, { sessionIdleTimeoutMinutes: 15 });
  });
});

test("activity is written once a minute, or more often under a short idle time", async () => {
  // With 900 idle seconds the interval is min(60, 90) = 60 seconds. After 30 nothing is written,
  // and the deadline still counts from the sign-in at 08:00.
  at(0.5);
  expect(await shop.request("auth:reportActivity", { token })).toEqual({
    ok: true,
    activityRecorded: false,
    idleTimeoutSeconds: 900,
    idleExpiresAt: "2026-03-02T08:15:00.000Z",
    absoluteExpiresAt: session().expiresAt?.toISOString(),
  });
  at(1);
  expect(await shop.request("auth:reportActivity", { token })).toMatchObject({
    activityRecorded: true,
    idleExpiresAt: "2026-03-02T08:16:00.000Z",
  });
  // The clock was ahead, and is corrected.
  getDatabaseClient().updateOne("Session", { id: session().id }, { lastActivityAt: new Date("2027-03-02T08:00:00Z") });
  // The stored time lies a year ahead, but the distance counts in both directions, so the report
  // is due and brings the deadline back to 08:16.
  expect(await shop.request("auth:reportActivity", { token })).toMatchObject({
    activityRecorded: true,
    idleExpiresAt: "2026-03-02T08:16:00.000Z",
  });

  // One touch every 15 seconds keeps a session open that locks after a minute.
  getDatabaseClient().updateOne("User", { id: user.id }, { sessionIdleTimeoutMinutes: 1 });
  // With 60 idle seconds the interval shrinks to 6, so each step of 15 seconds is written. At the
  // usual 60 seconds the session would lock between two writes.
  for (let minutes = 1.25; minutes <= 3; minutes += 0.25) {
    at(minutes);
    expect(await shop.request("auth:reportActivity", { token })).toMatchObject({ activityRecorded: true });
  }
});

test("PIN or password unlock; five wrong ones lock both out", async () => {
  await shop.request("auth:lockSession", { token });
  at(5);
  // The spaces are trimmed, and the password is accepted after the comparison with the PIN has
  // failed.
  await shop.request("auth:unlockWithPin", { token, pin: ` ${password} ` });
  // Unlocking counts as activity, so the idle time starts again at 08:05.
  expect(session()).toMatchObject({ lockedAt: null, lastActivityAt: new Date("2026-03-02T08:05:00Z") });
  // The fifth guess is still answered with INVALID_UNLOCK, because the PIN lock is checked before
  // that failure is registered.
  for (let guess = 0; guess < 5; guess++) {
    await expect(shop.request("auth:unlockWithPin", { token, pin: "0" })).rejects.toThrow(
      "INVALID_UNLOCK: NIP ou mot de passe invalide.",
    );
  }
  await expect(shop.request("auth:unlockWithPin", { token, pin: password })).rejects.toThrow(/^PIN_LOCKED: /);
  // The refused sixth attempt leaves no entry. The slice skips the sign-in and the manual lock.
  expect(actions().slice(2)).toEqual(["SESSION_UNLOCKED", ...Array(5).fill("SESSION_UNLOCKED_FAILED")]);
});

test("everybody can leave, once", async () => {
  await shop.request("auth:lockSession", { token });
  // Signing out looks the session up without `requireAuth`, so a lock does not stand in the way.
  expect(await shop.request("auth:logout", { token })).toEqual({ ok: true });
  expect(await shop.request("auth:logout", { token })).toEqual({ ok: true });
  // Ending a session also clears its lock. The second sign-out found no active row and so wrote
  // nothing.
  expect(session()).toMatchObject({ active: false, lockedAt: null, endedAt: opening });
  expect(actions()).toEqual(["LOGIN_SUCCESS", "SESSION_LOCKED", "auth.logout"]);
});

test("waking up locks what idled and ends what is over; a restart ends everything", () => {
  // Ends the sessions that this and earlier tests left open, so that the counts below cover just
  // the two opened next.
  expireActiveSessionsAfterRestart();
  signIn();
  const over = user;
  // Moves the expiry to the opening. At minute 15 this session is both idle and over, and being
  // over takes precedence.
  getDatabaseClient().update("Session", { userId: over.id }, { expiresAt: opening });
  signIn();
  at(15);
  expect(reconcileSessionsAfterSystemResume()).toEqual({ locked: 1, expired: 1 });
  // One session is now locked and the other inactive, so there is nothing left to store.
  expect(reconcileSessionsAfterSystemResume()).toEqual({ locked: 0, expired: 0 });
  expect(auditLogOf(user).at(-1)).toEqual([
    "SESSION_AUTO_LOCKED",
    expect.objectContaining({ source: "system_resume" }),
  ]);
  // A locked session is still active, so the restart ends it too.
  expect(expireActiveSessionsAfterRestart()).toBe(1);
  expect(auditLogOf(user).at(-1)).toEqual([
    "SESSION_EXPIRED",
    { sessionId: session().id, reason: "application_restart" },
  ]);
  expect(expireActiveSessionsAfterRestart()).toBe(0);
});
