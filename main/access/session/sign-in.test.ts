/*
 * Signs users in by password and by PIN against a test shop, and checks the answers, the failure
 * counters, the locks and the audit entries. Most attempts go through `shop.request`, whose errors
 * begin with their code. One calls `loginWithPin` directly, because it depends on what happens
 * between two steps of the sign-in. The database is shared by the file, so each test adds users
 * under names of its own.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import { addUser, auditLogOf, password, pin } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { loginWithPin } from "./sign-in.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
// The PIN tests set locks relative to `Date.now()`, so a time fixed by an earlier test must not
// remain.
afterEach(() => shop.setTime(null));
afterAll(() => shop.close());

const byPassword = (username: string, secret = password) =>
  shop.request("auth:loginWithPassword", { username, password: secret });
const byPin = (username: string, secret = pin) => shop.request("auth:loginWithPin", { username, pin: secret });
const user = (username: string) => getDatabaseClient().get("User", { username });

test("signing in answers the user and ends the session before it", async () => {
  const awa = addUser("awa");
  const first = await byPassword(" awa ");
  expect(first.user).toMatchObject({ username: "awa", permissions: [], roleName: null, isProtected: false });
  expect(first.user).not.toHaveProperty("passwordHash");
  const second = await byPin("awa", ` ${pin} `);
  // The second sign-in ended this session, although it used the PIN and the first used the
  // password.
  await expect(shop.request("auth:getCurrentUser", { token: first.token })).rejects.toThrow(/^AUTH_REQUIRED: /);
  await shop.request("auth:getCurrentUser", { token: second.token });
  // The session that was replaced gets no audit entry of its own.
  expect(auditLogOf(awa).map(([action]) => action)).toEqual(["LOGIN_SUCCESS", "PIN_LOGIN_SUCCESS"]);
  // Searching for the plain token among the hashes finds nothing, so it was not stored as it is.
  expect(getDatabaseClient().count("Session", { tokenHash: second.token })).toBe(0);
});

describe("passwords", () => {
  test("five wrong ones lock for 15 minutes; the PIN still works and frees the password", async () => {
    const binta = addUser("binta");
    shop.setTime(new Date("2026-03-02T10:00:00Z"));
    for (let guess = 0; guess < 5; guess++) {
      await expect(byPassword("binta", "wrong")).rejects.toThrow(/^INVALID_LOGIN: /);
    }
    // The right password is refused as well, with a code that differs from that of a wrong guess.
    await expect(byPassword("binta")).rejects.toThrow("LOGIN_LOCKED: Compte temporairement verrouillé.");
    const auditEntries = auditLogOf(binta);
    // Five failures were written down; the refusal under the password lock was not.
    expect(auditEntries).toHaveLength(5);
    expect(auditEntries.at(-1)).toEqual([
      "LOGIN_FAILED",
      { username: "binta", failedLoginAttempts: 5, lockedUntil: "2026-03-02T10:15:00.000Z" },
    ]);

    // The lock ends at exactly 10:15.
    shop.setTime(new Date("2026-03-02T10:15:00Z"));
    // The lock has run out but the counter has not gone back, so a single wrong guess locks the
    // password again.
    await expect(byPassword("binta", "wrong")).rejects.toThrow(/^INVALID_LOGIN: /);
    await expect(byPassword("binta")).rejects.toThrow(/^LOGIN_LOCKED: /);
    // A successful sign-in clears the failures of both secrets, which is what frees the password.
    await byPin("binta");
    await byPassword("binta");
  });

  test("a lock that was set by a wrong clock ends with the correction", async () => {
    const ahead = new Date("2027-03-02T10:00:00Z");
    addUser("chioma", { failedLoginAttempts: 5, lockedUntil: ahead, failedPinAttempts: 5, pinLockedUntil: ahead });
    shop.setTime(new Date("2026-03-02T10:00:00Z"));
    await byPin("chioma");
    // The PIN sign-in has just cleared both locks, so this one is set again for the password to
    // meet it.
    getDatabaseClient().update("User", { username: "chioma" }, { lockedUntil: ahead });
    await byPassword("chioma");
  });

  test("nobody is told whether a name exists; an inactive user is told", async () => {
    addUser("without", { passwordHash: null });
    addUser("gone", { active: false });
    await expect(byPassword("nobody")).rejects.toThrow("INVALID_LOGIN: Identifiants invalides.");
    await expect(byPassword("without")).rejects.toThrow("INVALID_LOGIN: Identifiants invalides.");
    // A user without a password is answered like an unknown name, yet the failure is counted.
    expect(user("without").failedLoginAttempts).toBe(1);
    await expect(byPassword("gone")).rejects.toThrow("USER_INACTIVE: Utilisateur inactif.");
    await expect(shop.requestUnchecked("auth:loginWithPassword", { username: "awa" })).rejects.toThrow(
      /^VALIDATION_ERROR: /,
    );
  });
});

describe("PINs", () => {
  test("of many wrong guesses at once only five are looked at", async () => {
    addUser("carla");
    // All eight can pass the first lock check before any failure is registered. The check after
    // the comparison lets five through to be counted; the fifth sets the lock, and the other three
    // are refused without raising the counter.
    const answers = await Promise.allSettled(Array.from({ length: 8 }, () => byPin("carla", "0000")));
    const codes = answers.map((answer) => answer.status === "rejected" && answer.reason.message.split(":")[0]);
    expect(codes.sort()).toEqual([...Array(5).fill("INVALID_PIN"), ...Array(3).fill("PIN_LOCKED")]);
    expect(user("carla").failedPinAttempts).toBe(5);
  });

  test("the right one opens nothing when the PIN is locked while it is compared", async () => {
    const { id } = addUser("diego");
    // Not awaited: the call runs up to the PIN comparison, past the first lock check, before the
    // next line sets the lock. Only the second check can then refuse it.
    const attempt = loginWithPin({ username: "diego", pin });
    getDatabaseClient().update("User", { id }, { pinLockedUntil: new Date(Date.now() + 60_000) });
    await expect(attempt).rejects.toThrow("PIN temporairement verrouillé.");
  });

  test("a refusal under the lock is written down, one without a PIN isn't counted", async () => {
    const locked = addUser("emma", { pinLockedUntil: new Date(Date.now() + 60_000) });
    await expect(byPin("emma")).rejects.toThrow("PIN_LOCKED: PIN temporairement verrouillé.");
    // Unlike the password lock, a refusal under the PIN lock is audited.
    expect(auditLogOf(locked)).toEqual([["PIN_LOGIN_FAILED", expect.objectContaining({ reason: "PIN_LOCKED" })]]);
    const without = addUser("fatou", { pinHash: null });
    await expect(byPin("fatou")).rejects.toThrow("INVALID_PIN: Identifiants invalides.");
    // There is no PIN to guess, so the attempt is audited but does not bring a lock nearer.
    expect(user("fatou").failedPinAttempts).toBe(0);
    expect(auditLogOf(without)).toHaveLength(1);
  });
});

test("users of another store can't sign in here", async () => {
  const other = getDatabaseClient().insert("Store", { code: "OTHER", name: "Other" });
  // The name and both secrets are right; the store alone decides the refusal.
  addUser("gil", { storeId: other.id });
  await expect(byPassword("gil")).rejects.toThrow(/^USER_STORE_MISMATCH: /);
  await expect(byPin("gil")).rejects.toThrow(/^USER_STORE_MISMATCH: /);
});
