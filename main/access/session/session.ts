import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { hasResolvedPermission } from "../../../shared/access/permissions.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { authSchema } from "../../runtime/schemas.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { forbidden, resolveUserPermissionKeys } from "../identity.ts";
import { assertOperationalUserStore } from "../operational-store.ts";
import { hashToken } from "../secrets.ts";
import { evaluateSessionPolicy, type SessionEvaluation, sessionPolicyForUser } from "./session-policy.ts";

export { requirePermission } from "../identity.ts";

/** The signed-in caller. An operation reads and writes only the data of `storeId`. */
export interface SessionContext {
  token: string;
  sessionId: string;
  userId: string;
  storeId: string;
  roleId: string | null;
  roleName: string | null;
  /** In catalog order; every permission for the root. */
  permissions: PermissionKey[];
  isRootSuperAdmin: boolean;
  isSessionLocked: boolean;
  sessionIdleTimeoutMinutes: number;
  sessionAbsoluteExpiresAt: Date;
}

/** Whether the caller has this permission. */
export function can(session: Pick<SessionContext, "permissions" | "isRootSuperAdmin">, key: PermissionKey): boolean {
  return hasResolvedPermission(session.permissions, key, session.isRootSuperAdmin);
}

/**
 * Authenticates the caller and checks the permission. Every operation calls it first. Only unlocking and the lock
 * screen accept a locked session.
 */
export function requireAuth(
  token: string,
  permission?: PermissionKey,
  { allowLocked = false }: { allowLocked?: boolean } = {},
): SessionContext {
  // A lock or expiry written here must survive the refusal, which would roll back an enclosing transaction.
  if (getDatabaseClient().inTransaction) throw new Error("requireAuth must run before the transaction.");
  authSchema.parse({ token });
  const session = findActiveSession(hashToken(token));
  if (!session?.user.active || session.user.deletedAt) {
    throw new AppError("AUTH_REQUIRED", "Session expirée ou invalide.");
  }
  const { user } = session;
  assertOperationalUserStore(user.storeId);

  const at = now();
  const policy = sessionPolicyForUser(user.storeId, user.sessionIdleTimeoutMinutes);
  const evaluation = evaluateSessionPolicy(session, policy, at);
  persistSessionPolicyTransition(session, evaluation, at, "protected_operation");
  if (evaluation.state === "ABSOLUTE_EXPIRED") {
    throw new AppError("SESSION_EXPIRED", "La durée maximale de la session est dépassée. Reconnectez-vous.");
  }
  const isSessionLocked = evaluation.state !== "ACTIVE";
  if (isSessionLocked && !allowLocked) throw new AppError("SESSION_LOCKED", "Session verrouillée.");

  const context: SessionContext = {
    token,
    sessionId: session.id,
    userId: user.id,
    storeId: user.storeId,
    roleId: user.roleId,
    roleName: user.role?.name ?? null,
    permissions: resolveUserPermissionKeys(user),
    isRootSuperAdmin: user.isRootSuperAdmin,
    isSessionLocked,
    sessionIdleTimeoutMinutes: policy.idleTimeoutMinutes,
    sessionAbsoluteExpiresAt: evaluation.absoluteExpiresAt,
  };
  if (permission && !can(context, permission)) throw forbidden();
  return context;
}

/** For a change whose reply shows the record. Whoever may not read it is refused before anything is written. */
export function requireAuthToChange(token: string, change: PermissionKey, read: PermissionKey): SessionContext {
  const session = requireAuth(token, change);
  if (!can(session, read)) throw forbidden();
  return session;
}

export function findActiveSession(tokenHash: string) {
  return getDatabaseClient().one("Session", { tokenHash, active: true }, { with: { user: { with: { role: true } } } });
}

interface OpenSession {
  id: string;
  userId: string;
  user: { storeId: string };
}

/** Stores that a session has locked or expired. Returns false if another request stored it first. */
export function persistSessionPolicyTransition(
  session: OpenSession,
  { state, absoluteExpiresAt, idleExpiresAt }: SessionEvaluation,
  at: Date,
  source: "protected_operation" | "system_resume",
): boolean {
  if (state === "ACTIVE" || state === "LOCKED") return false;
  return transaction(() => {
    const hasEnded = state === "ABSOLUTE_EXPIRED";
    const changed = hasEnded ? endSessions({ id: session.id }, at) : lockIdleSession(session.id, at);
    if (changed === 0) return false;
    writeAuditLog({
      storeId: session.user.storeId,
      userId: session.userId,
      action: hasEnded ? "SESSION_EXPIRED" : "SESSION_AUTO_LOCKED",
      entityType: "User",
      entityId: session.userId,
      metadata: { sessionId: session.id, source, absoluteExpiresAt, idleExpiresAt },
    });
    return true;
  });
}

const lockIdleSession = (id: string, at: Date) =>
  getDatabaseClient().update("Session", { id, active: true, lockedAt: null }, { lockedAt: at });

/** Ends the matching active sessions and returns their number. */
export function endSessions(which: { id: string } | { userId: string }, at: Date): number {
  return getDatabaseClient().update(
    "Session",
    { ...which, active: true },
    { active: false, endedAt: at, lockedAt: null },
  );
}
