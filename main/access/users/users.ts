// User queries for the administration pages.
import { z } from "zod";
import { userIssues } from "../../../shared/access/user-rules.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { assertFound, UserValidationError } from "../../runtime/errors.ts";
import { type AuditEntry, writeAuditLog } from "../audit/audit.ts";
import { findUserById, forbidden, listUsersByStore, loadUser, type UserWithRole } from "../identity.ts";
import { noPasswordFailures, noPinFailures } from "../session/lockout.ts";
import { can, requireAuth, type SessionContext } from "../session/session.ts";
import { toUserSummary, type UserSummary } from "./user-summary.ts";

export type UserDetail = ReturnType<typeof toUserDetail>;

/**
 * The store comes from the session and not from the caller, so a token lists only the users of its
 * own store.
 */
export function listUsers(token: string): UserSummary[] {
  return listUsersByStore(requireAuth(token, "users.read").storeId).map(toUserSummary);
}

/** The people by whom lists can be filtered. Those who have left are among them: their sales stay. */
export function listUserNames(token: string): { id: string; name: string }[] {
  const session = requireAuth(token);
  // No permission is named in requireAuth because either of these two is enough, and a signed-in
  // user with neither is refused.
  if (!can(session, "sales.read") && !can(session, "cash_control.read")) throw forbidden();
  // The id breaks ties, so two people with the same full name keep the same order in each list.
  const users = getDatabaseClient().many(
    "User",
    { storeId: session.storeId },
    { orderBy: { fullName: "asc", id: "asc" } },
  );
  return users.map(({ id, fullName }) => ({ id, name: fullName }));
}

export function getUserById(token: string, userId: string): UserDetail {
  const session = requireAuth(token, "users.read");
  return toUserDetail(session, loadStoreUser(session, userId));
}

/**
 * For callers that already hold a session: it takes no token and makes no users.read check of its
 * own.
 */
export const loadUserDetail = (session: SessionContext, userId: string) => toUserDetail(session, loadUser(userId));

function toUserDetail(session: SessionContext, user: UserWithRole) {
  // Without users.view_security the four lockout fields come from the constants for a user with no
  // failures, so the result keeps its shape and the real values stay hidden.
  const { failedLoginAttempts, lockedUntil, failedPinAttempts, pinLockedUntil } = can(session, "users.view_security")
    ? user
    : { ...noPasswordFailures, ...noPinFailures };
  return {
    ...toUserSummary(user),
    sessionIdleTimeoutMinutes: user.sessionIdleTimeoutMinutes,
    failedLoginAttempts,
    lockedUntil,
    failedPinAttempts,
    pinLockedUntil,
    createdAt: user.createdAt,
    updatedAt: user.updatedAt,
    createdByUserId: user.createdByUserId,
  };
}

/** Validates the id, which may come straight from a payload. Finds deleted users, but not those of other stores. */
export function loadStoreUser({ storeId }: SessionContext, userId: string): UserWithRole {
  const user = findUserById(z.string().parse(userId));
  // A missing user and one of another store end in the same error, so the answer doesn't tell
  // whether the id exists elsewhere.
  return assertFound(user?.storeId === storeId ? user : null, "Utilisateur introuvable.");
}

/** Throws the field issues that the form displays. */
export function parseUserInput<Schema extends z.ZodType>(schema: Schema, payload: unknown): z.output<Schema> {
  const { data, error } = schema.safeParse(payload);
  if (!error) return data;
  const issues = userIssues(error, payload);
  // When userIssues finds nothing to show, the schema's own error is thrown, so wrong input can't
  // pass as valid.
  throw issues.length > 0 ? new UserValidationError(issues) : error;
}

/**
 * The session gives the store and the acting user, while targetId is the user acted upon. By their
 * type, the details can add only before, after and metadata.
 */
export function auditUser(
  { storeId, userId }: SessionContext,
  targetId: string,
  action: string,
  details: Pick<AuditEntry, "before" | "after" | "metadata"> = {},
): void {
  writeAuditLog({ storeId, userId, action, entityType: "User", entityId: targetId, ...details });
}
