// Counts wrong passwords and PINs per user. Five failures lock that credential for a while.
import type { Row } from "../../../schema/tables.ts";
import { passwordLockMinutes, pinLockMinutes } from "../../../shared/access/lockout.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { loadUser } from "../identity.ts";
import { afterMinutes } from "./session-policy.ts";

const failuresThatLock = 5;

export const noPasswordFailures = { failedLoginAttempts: 0, lockedUntil: null } as const;
export const noPinFailures = { failedPinAttempts: 0, pinLockedUntil: null } as const;

/** Signing in and mistyping change nothing that an administrator has entered, so the account's own time stays. */
export function noteSignInState(userId: string, state: Partial<Row<"User">>): void {
  const { updatedAt } = loadUser(userId);
  getDatabaseClient().update("User", { id: userId }, { ...state, updatedAt });
}

/** A lock that ends later than any lock can was set while the clock was wrong. It would keep its user out as long. */
export const isInForce = (lock: Date | null): boolean =>
  lock !== null && lock > now() && lock <= afterMinutes(now(), passwordLockMinutes);

// The count is not reset when the lock expires, so the next failure locks again at once.
const lockAfter = (failures: number, minutes: number) =>
  failures >= failuresThatLock ? afterMinutes(now(), minutes) : null;

export function registerFailedPasswordAttempt(userId: string): void {
  transaction(() => {
    const user = loadUser(userId);
    const failedLoginAttempts = user.failedLoginAttempts + 1;
    const lockedUntil = lockAfter(failedLoginAttempts, passwordLockMinutes);
    noteSignInState(userId, { failedLoginAttempts, lockedUntil });
    auditFailure(user, "LOGIN_FAILED", { failedLoginAttempts, lockedUntil });
  });
}

type PinFailure = "PIN_LOGIN_FAILED" | "SESSION_UNLOCKED_FAILED" | "cash_drawer.pin_refused";

export function registerFailedPinAttempt(userId: string, action: PinFailure): void {
  transaction(() => auditFailure(loadUser(userId), action, countFailedPin(userId)));
}

/** Sign-in, unlock, drawer and approval share this count. Call it in the transaction that audits the failure. */
export function countFailedPin(userId: string) {
  const failedPinAttempts = loadUser(userId).failedPinAttempts + 1;
  const counted = { failedPinAttempts, pinLockedUntil: lockAfter(failedPinAttempts, pinLockMinutes) };
  noteSignInState(userId, counted);
  return counted;
}

export function auditFailure(
  user: { id: string; storeId: string; username: string },
  action: PinFailure | "LOGIN_FAILED",
  metadata: object,
): void {
  writeAuditLog({
    storeId: user.storeId,
    userId: user.id,
    action,
    entityType: "User",
    entityId: user.id,
    metadata: { username: user.username, ...metadata },
  });
}

export const pinLocked = () => new AppError("PIN_LOCKED", "PIN temporairement verrouillé.");
