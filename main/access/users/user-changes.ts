/*
 * Creates user accounts and changes their fields, role and active state. The operations follow one
 * path: check the permission of the session, validate the input and load the user or role, refuse
 * what is protected, then write. The change and its audit entry share one transaction, so neither
 * is kept without the other. The answer is loaded again afterwards, for the session that asked.
 */
import {
  createUserSchema,
  type NewUser,
  type UserChanges,
  updateUserSchema,
} from "../../../shared/access/user-rules.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { findUserByUsername, requirePermission, type UserWithRole } from "../identity.ts";
import { loadRole } from "../roles/roles.ts";
import { hashSecret } from "../secrets.ts";
import { noPasswordFailures, noPinFailures } from "../session/lockout.ts";
import { requireAuth, type SessionContext } from "../session/session.ts";
import { auditUser, loadStoreUser, loadUserDetail, parseUserInput, type UserDetail } from "./users.ts";

export async function createUser(token: string, user: NewUser): Promise<UserDetail> {
  const session = requireAuth(token, "users.create");
  // The plain secrets are split off here, so `fields` can go into the insert as it is.
  const { password, pin, ...fields } = parseUserInput(createUserSchema, user);
  ensureUniqueUsername(fields.username);
  // Only a missing role id skips this permission. An explicit null counts as assigning a role and
  // needs it too.
  if (fields.roleId !== undefined) requirePermission(session.userId, "users.assign_role");
  resolveRole(fields.roleId);
  // A missing password stays missing and is not hashed, so an account can be created with a PIN
  // only, or with neither.
  const passwordHash = password && (await hashSecret(password));
  const pinHash = pin && (await hashSecret(pin));

  const id = transaction(() => {
    // Check again: the name may have been taken, or the role disabled, while the secrets were hashed.
    ensureUniqueUsername(fields.username);
    // The role comes from this second lookup, because the first one may be out of date by now.
    const roleId = resolveRole(fields.roleId)?.id;
    const { storeId, userId: createdByUserId } = session;
    const account = { ...fields, roleId, passwordHash, pinHash, storeId, createdByUserId };
    const { id, username, active, sessionIdleTimeoutMinutes, ...created } = getDatabaseClient().insert("User", account);
    const after = { username, roleId: created.roleId, active, sessionIdleTimeoutMinutes };
    auditUser(session, id, "USER_CREATED", { after });
    return id;
  });
  return loadUserDetail(session, id);
}

/**
 * Nothing is awaited between the checks and the write, so no other request can come in between and
 * the name needs no second check, unlike in `createUser`.
 */
export function updateUser(token: string, userId: string, user: UserChanges): UserDetail {
  const session = requireAuth(token, "users.update");
  const changes = parseUserInput(updateUserSchema, user);
  const before = loadStoreUser(session, userId);
  // The user's own id is passed along, so a form that sends the name back unchanged is not a
  // conflict.
  if (changes.username !== undefined) ensureUniqueUsername(changes.username, before.id);
  // Sending the present state again needs no extra permission. A real change needs "users.disable"
  // in both directions, but only switching off is refused for the root and for oneself.
  if (changes.active !== undefined && changes.active !== before.active) {
    requirePermission(session.userId, "users.disable");
    if (!changes.active) ensureUserNotProtected(before, session);
  }
  transaction(() => {
    const after = getDatabaseClient().updateOne("User", { id: before.id }, changes);
    auditUser(session, before.id, "USER_UPDATED", { before: auditedFields(before), after: auditedFields(after) });
  });
  return loadUserDetail(session, before.id);
}

type AuditedFields = Pick<UserWithRole, "username" | "fullName" | "active" | "sessionIdleTimeoutMinutes">;
/**
 * Picks the fields by name, so whole rows can be passed in without their hashes reaching the audit
 * log.
 */
const auditedFields = ({ username, fullName, active, sessionIdleTimeoutMinutes }: AuditedFields) => ({
  username,
  fullName,
  active,
  sessionIdleTimeoutMinutes,
});

/** Without a role id, the user's role is removed. */
export function assignRole(token: string, userId: string, roleId?: string | null): UserDetail {
  const session = requireAuth(token, "users.assign_role");
  const { id, role: before, ...user } = loadStoreUser(session, userId);
  ensureUserNotProtected({ id, ...user }, session);
  const role = resolveRole(roleId);
  transaction(() => {
    // Null is written explicitly when there is no role, as that is what removes the old one.
    getDatabaseClient().update("User", { id }, { roleId: role?.id ?? null });
    auditUser(session, id, "USER_ROLE_CHANGED", { before: auditedRole(before), after: auditedRole(role) });
  });
  return loadUserDetail(session, id);
}

const auditedRole = (role: { id: string; name: string } | null) => ({
  roleId: role?.id ?? null,
  roleName: role?.name ?? null,
});

export function disableUser(token: string, userId: string): UserDetail {
  const session = requireAuth(token, "users.disable");
  const user = loadStoreUser(session, userId);
  ensureUserNotProtected(user, session);
  return setActive(session, user, "USER_DISABLED", { active: false });
}

/** Also clears failed sign-in attempts and their locks. */
export function reactivateUser(token: string, userId: string): UserDetail {
  // There is no separate permission for reactivating. The protection check is left out, since
  // giving access back cannot lock anybody out.
  const session = requireAuth(token, "users.disable");
  const user = loadStoreUser(session, userId);
  return setActive(session, user, "USER_REACTIVATED", { active: true, ...noPasswordFailures, ...noPinFailures });
}

/**
 * `changes` may carry more than its type says: `reactivateUser` adds the cleared counters, and
 * they are written too. The audit entry records only `active`, with the earlier value taken from
 * the row the caller loaded.
 */
function setActive(
  session: SessionContext,
  { id, active }: UserWithRole,
  action: "USER_DISABLED" | "USER_REACTIVATED",
  changes: { active: boolean },
): UserDetail {
  transaction(() => {
    getDatabaseClient().update("User", { id }, changes);
    auditUser(session, id, action, { before: { active }, after: { active: changes.active } });
  });
  return loadUserDetail(session, id);
}

/** User names are unique across all stores, deleted users included. */
function ensureUniqueUsername(username: string, ownId?: string): void {
  // The search is not limited to a store. Without `ownId`, any holder of the name is a conflict.
  const holder = findUserByUsername(username);
  if (holder && holder.id !== ownId) throw new AppError("USERNAME_CONFLICT", "Ce nom utilisateur existe déjà.");
}

/**
 * Null means that no role was asked for. An inactive role is refused here, so callers can use the
 * result without checking it.
 */
function resolveRole(roleId: string | null | undefined) {
  if (roleId === null || roleId === undefined) return null;
  const role = loadRole(roleId);
  if (!role.active) throw new AppError("ROLE_INACTIVE", "Ce rôle est inactif.");
  return role;
}

/** Nobody may lock the shop out of its own administration. */
function ensureUserNotProtected(user: Pick<UserWithRole, "id" | "isRootSuperAdmin">, actor: SessionContext): void {
  // The root is tested first, so a root user acting on their own account gets ROOT_USER_PROTECTED
  // and not SELF_ACCESS_LOCK.
  if (user.isRootSuperAdmin) throw rootProtected();
  if (user.id === actor.userId) {
    throw new AppError("SELF_ACCESS_LOCK", "Vous ne pouvez pas modifier votre propre accès critique.");
  }
}

export const rootProtected = () => new AppError("ROOT_USER_PROTECTED", "Le Super Admin racine est protégé.");
