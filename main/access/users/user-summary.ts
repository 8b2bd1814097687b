/*
 * Turns a stored user and its role into the flat object for the page, with the permissions worked
 * out and the hashes reduced to a yes or no.
 */
import { resolveUserPermissionKeys, type UserWithRole } from "../identity.ts";

export type UserSummary = ReturnType<typeof toUserSummary>;

/** The user as sent to the page, without hashes and failure counters. */
export function toUserSummary(user: UserWithRole) {
  // Fields are listed by name, so a new column stays out until it is added here. `canSignIn` looks
  // only at the hashes: an inactive user with a PIN still has it true.
  const { id, username, fullName, email, phone, roleId, storeId, active, isRootSuperAdmin, lastLoginAt } = user;
  return {
    id,
    username,
    fullName,
    email,
    phone,
    roleId,
    roleName: user.role?.name ?? null,
    permissions: resolveUserPermissionKeys(user),
    storeId,
    active,
    canSignIn: user.passwordHash !== null || user.pinHash !== null,
    isRootSuperAdmin,
    isProtected: isRootSuperAdmin,
    lastLoginAt,
  };
}
