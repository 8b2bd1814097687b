// Activity, locking, unlocking and sign-out of a session.
import { z } from "zod";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { authSchema, tokenSchema } from "../../runtime/schemas.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { loadUser } from "../identity.ts";
import { hashToken, secretMatches } from "../secrets.ts";
import { toUserSummary, type UserSummary } from "../users/user-summary.ts";
import { isInForce, noPinFailures, noteSignInState, pinLocked, registerFailedPinAttempt } from "./lockout.ts";
import { endSessions, findActiveSession, requireAuth, type SessionContext } from "./session.ts";
import { afterMinutes } from "./session-policy.ts";

type TokenPayload = z.input<typeof authSchema>;

/** The field takes the PIN or the password. */
const unlockWithPinSchema = z.object({ token: tokenSchema, pin: z.string().trim().min(1).max(32) });

/** At most once a minute, and often enough that somebody who works under a short idle time is not locked out. */
const secondsBetweenActivityWrites = (idleTimeoutSeconds: number) => Math.min(60, idleTimeoutSeconds / 10);

/** The page reports user activity. The reply holds the session's new deadlines. */
export function reportSessionActivity(payload: TokenPayload) {
  const session = requireAuth(authSchema.parse(payload).token);
  const at = now();
  const db = getDatabaseClient();
  const idleTimeoutSeconds = session.sessionIdleTimeoutMinutes * 60;
  const { lastActivityAt } = db.get("Session", { id: session.sessionId });
  // The distance counts in both directions, or the session would not lock again after the clock is set back.
  const isDue =
    !lastActivityAt ||
    Math.abs(at.getTime() - lastActivityAt.getTime()) >= secondsBetweenActivityWrites(idleTimeoutSeconds) * 1000;
  if (isDue) db.update("Session", { id: session.sessionId }, { lastActivityAt: at });
  const countedFrom = isDue ? at : lastActivityAt;
  return {
    ok: true as const,
    activityRecorded: isDue,
    idleTimeoutSeconds,
    idleExpiresAt: afterMinutes(countedFrom, session.sessionIdleTimeoutMinutes),
    absoluteExpiresAt: session.sessionAbsoluteExpiresAt,
  };
}

export function lockSession(payload: TokenPayload) {
  const session = requireAuth(authSchema.parse(payload).token);
  const { sessionId } = session;
  transaction(() => {
    getDatabaseClient().update("Session", { id: sessionId }, { lockedAt: now() });
    auditSession(session, "SESSION_LOCKED", { sessionId, reason: "manual" });
  });
  return { ok: true as const };
}

export async function unlockWithPin(payload: z.input<typeof unlockWithPinSchema>) {
  const { token, pin } = unlockWithPinSchema.parse(payload);
  const { user } = findUnlockable(token);
  const matches = (await secretMatches(pin, user.pinHash)) || (await secretMatches(pin, user.passwordHash));

  // Check again: during the comparison, other attempts may have locked the PIN, or the session may have ended.
  const { session } = findUnlockable(token);
  if (!matches) {
    registerFailedPinAttempt(user.id, "SESSION_UNLOCKED_FAILED");
    throw new AppError("INVALID_UNLOCK", "NIP ou mot de passe invalide.");
  }
  transaction(() => {
    const db = getDatabaseClient();
    noteSignInState(user.id, noPinFailures);
    db.update("Session", { id: session.sessionId }, { lockedAt: null, lastActivityAt: now() });
    auditSession(session, "SESSION_UNLOCKED", { username: user.username });
  });
  return { ok: true as const };
}

function findUnlockable(token: string) {
  const session = requireAuth(token, undefined, { allowLocked: true });
  const user = loadUser(session.userId);
  if (!user.active || user.deletedAt) throw new AppError("USER_INACTIVE", "Utilisateur inactif.");
  if (isInForce(user.pinLockedUntil)) throw pinLocked();
  return { session, user };
}

export function getCurrentUser(payload: TokenPayload): UserSummary {
  const { userId } = requireAuth(authSchema.parse(payload).token, undefined, { allowLocked: true });
  return toUserSummary(loadUser(userId));
}

/** Always succeeds, whatever the state of the session. */
export function logout(payload: TokenPayload) {
  const session = findActiveSession(hashToken(authSchema.parse(payload).token));
  if (session) {
    const { user, userId, id: sessionId } = session;
    transaction(() => {
      auditSession({ userId, storeId: user.storeId }, "auth.logout", {
        userId,
        userName: user.fullName,
        role: user.role?.name ?? null,
        sessionId,
        reason: "manual_logout",
      });
      endSessions({ id: sessionId }, now());
    });
  }
  return { ok: true as const };
}

function auditSession(
  { storeId, userId }: Pick<SessionContext, "storeId" | "userId">,
  action: string,
  metadata: object,
) {
  writeAuditLog({ storeId, userId, action, entityType: "User", entityId: userId, metadata });
}
