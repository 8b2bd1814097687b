import { resolveUserPermissionKeys, type UserWithRole } from "../identity.ts";

export type UserSummary = ReturnType<typeof toUserSummary>;

/** A user as the page sees them: no hash, no counter. */
export function toUserSummary(user: UserWithRole) {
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
    isRootSuperAdmin,
    isProtected: isRootSuperAdmin,
    lastLoginAt,
  };
}
