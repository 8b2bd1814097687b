// Loads users with their role and permissions.
import { allPermissionKeys, type PermissionKey } from "../../shared/access/permission-catalog.ts";
import { hasResolvedPermission, sortPermissionKeys } from "../../shared/access/permissions.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { AppError, assertFound } from "../runtime/errors.ts";

export type UserWithRole = NonNullable<ReturnType<typeof findUserById>>;

const role = { with: { role: true } } as const;

/** Deleted users are found too. */
export const findUserById = (id: string) => getDatabaseClient().one("User", { id }, role);

/** The exact name, in any store; deleted users are found too. */
export const findUserByUsername = (username: string) => getDatabaseClient().one("User", { username }, role);

export function listUsersByStore(storeId: string): UserWithRole[] {
  const orderBy = { isRootSuperAdmin: "desc", fullName: "asc", id: "asc" } as const;
  return getDatabaseClient().many("User", { storeId, deletedAt: null }, { orderBy, ...role });
}

/** The root user has every permission. Other users have those of their role, as long as the role is active. */
export function resolveUserPermissionKeys(user: Pick<UserWithRole, "isRootSuperAdmin" | "role">): PermissionKey[] {
  if (user.isRootSuperAdmin) return [...allPermissionKeys];
  return user.role?.active ? sortPermissionKeys(readRoleKeys(user.role.id)) : [];
}

function readRoleKeys(roleId: string): string[] {
  return getDatabaseClient()
    .query<{ key: string }>(
      sql`SELECT p.key FROM RolePermission AS granted JOIN Permission AS p ON p.id = granted.permissionId
          WHERE granted.roleId = ${roleId}`,
    )
    .map(({ key }) => key);
}

export function getUserPermissions(userId: string): PermissionKey[] {
  return resolveUserPermissionKeys(loadUser(userId));
}

/** Reads the user again: inside a transaction this sees what the transaction has written. */
function hasPermission(userId: string, key: PermissionKey): boolean {
  const user = loadUser(userId);
  return hasResolvedPermission(resolveUserPermissionKeys(user), key, user.isRootSuperAdmin);
}

export function requirePermission(userId: string, key: PermissionKey): void {
  if (!hasPermission(userId, key)) throw forbidden();
}

export const canAssignSensitivePermissions = (userId: string): boolean =>
  hasPermission(userId, "permissions.assign_sensitive");

export const forbidden = (message = "Permission insuffisante.") => new AppError("FORBIDDEN", message);

export const loadUser = (userId: string): UserWithRole => assertFound(findUserById(userId), "Utilisateur introuvable.");
