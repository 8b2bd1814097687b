// Updates all sessions after the application restarts or the computer wakes from sleep.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { endSessions, persistSessionPolicyTransition } from "./session.ts";
import { evaluateSessionPolicy, sessionPolicyForUser } from "./session-policy.ts";

const activeSessions = () => getDatabaseClient().many("Session", { active: true }, { with: { user: true } });

/** The page keeps its token in memory only, so no session survives a restart. Returns how many were expired. */
export function expireActiveSessionsAfterRestart(): number {
  const sessions = activeSessions();
  if (sessions.length === 0) return 0;
  const at = now();
  // Ending the sessions and writing their audit entries succeed or fail together.
  return transaction(() => {
    // The filter does the ending: `endSessions` returns 0 for a session that is no longer active,
    // which then gets no audit entry and is not counted.
    const ended = sessions.filter(({ id }) => endSessions({ id }, at) > 0);
    for (const { id: sessionId, userId, user } of ended) {
      writeAuditLog({
        storeId: user.storeId,
        userId,
        action: "SESSION_EXPIRED",
        entityType: "User",
        entityId: userId,
        metadata: { sessionId, reason: "application_restart" },
      });
    }
    return ended.length;
  });
}

/**
 * All sessions are measured against one moment. Those that are still active or were already locked
 * are not counted, so a second run straight afterwards reports zeros.
 */
export function reconcileSessionsAfterSystemResume(): { locked: number; expired: number } {
  const at = now();
  const changed = { locked: 0, expired: 0 };
  for (const session of activeSessions()) {
    const policy = sessionPolicyForUser(session.user.storeId, session.user.sessionIdleTimeoutMinutes);
    const evaluation = evaluateSessionPolicy(session, policy, at);
    if (!persistSessionPolicyTransition(session, evaluation, at, "system_resume")) continue;
    // Past the check above, the state is either ABSOLUTE_EXPIRED or IDLE_TIMEOUT, so whatever has
    // not expired was locked just now.
    changed[evaluation.state === "ABSOLUTE_EXPIRED" ? "expired" : "locked"]++;
  }
  return changed;
}
