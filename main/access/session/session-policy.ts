// Decides when a session locks and when it expires. There is no timer: each request checks the deadlines.
import { getDatabaseClient } from "../../database/client.ts";

const minuteMs = 60_000;

export interface SessionPolicy {
  idleTimeoutMinutes: number;
  absoluteTimeoutMinutes: number;
}

const defaultPolicy: SessionPolicy = { idleTimeoutMinutes: 15, absoluteTimeoutMinutes: 720 };

/**
 * Each time-out falls back on its own, so a store without a settings row gets 15 and 720 minutes,
 * and one with only an unusable idle value keeps its own absolute length.
 */
export function sessionPolicyForStore(storeId: string): SessionPolicy {
  const settings = getDatabaseClient().one("CompanySettings", { storeId });
  return {
    idleTimeoutMinutes: positive(settings?.sessionIdleTimeoutMinutes) ?? defaultPolicy.idleTimeoutMinutes,
    absoluteTimeoutMinutes: positive(settings?.sessionAbsoluteTimeoutMinutes) ?? defaultPolicy.absoluteTimeoutMinutes,
  };
}

/** A user may override the idle time-out. The maximum session length always comes from the store. */
export function sessionPolicyForUser(storeId: string, ownIdleMinutes: number | null): SessionPolicy {
  const policy = sessionPolicyForStore(storeId);
  return { ...policy, idleTimeoutMinutes: positive(ownIdleMinutes) ?? policy.idleTimeoutMinutes };
}

/**
 * Turns null, zero, negative and fractional minutes into undefined, so that `??` moves on to the
 * next source. With 0 in the store and 5 for the user the result is 5; with -3 and null it is the
 * default 15.
 */
const positive = (minutes: number | null | undefined) =>
  minutes && Number.isInteger(minutes) && minutes > 0 ? minutes : undefined;

export const afterMinutes = (time: Date, minutes: number): Date => new Date(time.getTime() + minutes * minuteMs);

export interface SessionTimes {
  startedAt: Date;
  lastActivityAt: Date | null;
  expiresAt: Date | null;
  lockedAt: Date | null;
}

export interface SessionEvaluation {
  state: "ACTIVE" | "LOCKED" | "IDLE_TIMEOUT" | "ABSOLUTE_EXPIRED";
  absoluteExpiresAt: Date;
  idleExpiresAt: Date;
}

export function evaluateSessionPolicy(session: SessionTimes, policy: SessionPolicy, at: Date): SessionEvaluation {
  // A stored expiry wins over the policy, so a later change of the store's setting does not move
  // the end of a session that has one.
  const absoluteExpiresAt = session.expiresAt ?? afterMinutes(session.startedAt, policy.absoluteTimeoutMinutes);
  const idleExpiresAt = afterMinutes(session.lastActivityAt ?? session.startedAt, policy.idleTimeoutMinutes);
  const deadlines = { absoluteExpiresAt, idleExpiresAt };
  // Expiry is tested before the lock, or a locked session would never end. A deadline counts as
  // reached at its exact millisecond.
  if (at >= absoluteExpiresAt) return { state: "ABSOLUTE_EXPIRED", ...deadlines };
  // An existing lock hides the idle time-out, so it is not stored and audited a second time.
  if (session.lockedAt) return { state: "LOCKED", ...deadlines };
  return { state: at >= idleExpiresAt ? "IDLE_TIMEOUT" : "ACTIVE", ...deadlines };
}
