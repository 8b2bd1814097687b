/*
 * Checks a name with a password or a PIN and, on success, opens a session and returns its token
 * with a summary of the user. Both ways follow the same path: find the user, refuse a lock,
 * compare the secret, check the lock again, then either register the failure or go on to
 * `authenticateUserSession`. That function checks no secret, so its callers must have done so.
 * Failure counters and locks live on the user row, which is why it is read again after each
 * comparison.
 */
import { z } from "zod";
import { usernameSchema } from "../../../shared/access/user-rules.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { findUserByUsername, loadUser } from "../identity.ts";
import { assertOperationalUserStore, resolveOperationalStore } from "../operational-store.ts";
import { hashToken, newSessionToken, secretMatches } from "../secrets.ts";
import { rootPasswordsChecked } from "../users/initial-password.ts";
import { toUserSummary, type UserSummary } from "../users/user-summary.ts";
import {
  auditFailure,
  isInForce,
  noPasswordFailures,
  noPinFailures,
  noteSignInState,
  pinLocked,
  registerFailedPasswordAttempt,
  registerFailedPinAttempt,
} from "./lockout.ts";
import { endSessions } from "./session.ts";
import { afterMinutes, sessionPolicyForStore } from "./session-policy.ts";

const loginWithPasswordSchema = z.object({ username: usernameSchema, password: z.string().min(1) });
/**
 * The PIN is trimmed, whereas the password above is taken exactly as typed.
 */
const loginWithPinSchema = z.object({ username: usernameSchema, pin: z.string().trim().min(4).max(32) });

/** The token is returned only here; the database stores its hash. */
export interface SignedIn {
  token: string;
  user: UserSummary;
}

export async function loginWithPassword(payload: z.input<typeof loginWithPasswordSchema>): Promise<SignedIn> {
  const { username, password } = loginWithPasswordSchema.parse(payload);
  await rootPasswordsChecked();
  const invalidLogin = new AppError("INVALID_LOGIN", "Identifiants invalides.");
  const user = findUserByUsername(username);
  if (!user) {
    // With no user there is no counter to raise, so the audit entry is the only trace of the
    // attempt.
    writeGenericAuthAudit("LOGIN_FAILED", { username });
    throw invalidLogin;
  }
  if (!user.active || user.deletedAt) throw new AppError("USER_INACTIVE", "Utilisateur inactif.");
  refuseLockedPassword(user);
  assertOperationalUserStore(user.storeId);

  const matches = await secretMatches(password, user.passwordHash);
  // Read again: other guesses may have locked the account while this one was compared.
  refuseLockedPassword(loadUser(user.id));
  if (!matches) {
    // Comes after the second lock check, so a guess that was overtaken by a lock is not counted.
    registerFailedPasswordAttempt(user.id);
    throw invalidLogin;
  }
  return authenticateUserSession(user.id, "LOGIN_SUCCESS");
}

function refuseLockedPassword(user: { lockedUntil: Date | null }): void {
  if (isInForce(user.lockedUntil)) {
    throw new AppError("LOGIN_LOCKED", "Compte temporairement verrouillé.");
  }
}

export async function loginWithPin(payload: z.input<typeof loginWithPinSchema>): Promise<SignedIn> {
  const { username, pin } = loginWithPinSchema.parse(payload);
  const invalidPin = new AppError("INVALID_PIN", "Identifiants invalides.");
  const reason = "IDENTITY_OR_PIN_INVALID";
  const user = findUserByUsername(username);
  if (!user) {
    writeGenericAuthAudit("PIN_LOGIN_FAILED", { username, reason });
    throw invalidPin;
  }
  assertOperationalUserStore(user.storeId);
  refuseLockedPin(user.id);
  // The caller gets the same error as for an unknown name or a wrong PIN. The attempt is audited
  // but not registered as a failed guess.
  if (!user.active || user.deletedAt || !user.pinHash) {
    auditFailure(user, "PIN_LOGIN_FAILED", { reason });
    throw invalidPin;
  }

  const matches = await secretMatches(pin, user.pinHash);
  // Read again: other guesses may have locked the PIN while this one was compared.
  refuseLockedPin(user.id);
  if (!matches) {
    registerFailedPinAttempt(user.id, "PIN_LOGIN_FAILED");
    throw invalidPin;
  }
  return authenticateUserSession(user.id, "PIN_LOGIN_SUCCESS");
}

/**
 * Takes the id and loads the user itself, so the call after the comparison sees a lock set in the
 * meantime. Each refusal is written to the audit log before the error is thrown.
 */
function refuseLockedPin(userId: string): void {
  const user = loadUser(userId);
  if (!isInForce(user.pinLockedUntil)) return;
  auditFailure(user, "PIN_LOGIN_FAILED", { reason: "PIN_LOCKED", pinLockedUntil: user.pinLockedUntil });
  throw pinLocked();
}

/** Opens a session and ends the user's earlier ones. */
export function authenticateUserSession(userId: string, action: "LOGIN_SUCCESS" | "PIN_LOGIN_SUCCESS"): SignedIn {
  const { storeId, username } = loadUser(userId);
  assertOperationalUserStore(storeId);
  const token = newSessionToken();
  const at = now();
  // The end is fixed here and stored with the session. With 720 minutes, a sign-in at 08:00 ends
  // at 20:00, however active the user is.
  const expiresAt = afterMinutes(at, sessionPolicyForStore(storeId).absoluteTimeoutMinutes);
  // If one of these writes fails, the earlier session stays open and the counters keep their
  // values.
  transaction(() => {
    const db = getDatabaseClient();
    // Must come before the insert: it matches every active session of the user and would end the
    // new one too.
    endSessions({ userId }, at);
    // Either secret clears the failures of both, so a PIN sign-in also lifts a password lock.
    noteSignInState(userId, { lastLoginAt: at, ...noPasswordFailures, ...noPinFailures });
    db.insert("Session", { userId, tokenHash: hashToken(token), startedAt: at, lastActivityAt: at, expiresAt });
    writeAuditLog({ storeId, userId, action, entityType: "User", entityId: userId, metadata: { username } });
  });
  // Loads the user again, so the summary is built from the row as the transaction left it.
  return { token, user: toUserSummary(loadUser(userId)) };
}

/** Audits a failure that has no known user. The entry is filed under this workstation's store. */
export function writeGenericAuthAudit(action: string, metadata: object): void {
  writeAuditLog({ storeId: resolveOperationalStore().id, action, entityType: "User", metadata });
}
