// The fields of users and roles that are merged, read alike from local and from received rows.
import type { Row } from "../../../schema/tables.ts";
import { type Filter, getDatabaseClient } from "../../database/client.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import type { RoleRow, UserRow } from "./payload.ts";

export type LocalRole = Row<"Role"> & { permissionKeys: string[] };

export function localRoles(where: Filter<"Role">): LocalRole[] {
  const reading = { orderBy: { id: "asc" }, with: { permissions: { with: { permission: true } } } } as const;
  return getDatabaseClient()
    .many("Role", where, reading)
    .map(({ permissions, ...role }) => ({
      ...role,
      permissionKeys: permissions.map(({ permission }) => permission.key).sort(),
    }));
}

export const findLocalRole = (id: string | null): LocalRole | null => (id && localRoles({ id })[0]) || null;
export const findLocalUser = (id: string | null) => (id ? getDatabaseClient().one("User", { id }) : null);

/** The first account of a till that has joined a shop: nobody has signed in with it, or can on this till. */
export const isUnclaimedRoot = (user: Row<"User">): boolean =>
  user.isRootSuperAdmin && !user.passwordHash && !user.pinHash && !user.lastLoginAt;

/** Neither the cloud nor an administrator changes these roles. */
export const isSystemRole = (role: LocalRole): boolean => role.isProtected || role.isSuperAdminRole;

export const roleValues = ({ name, description, active, permissionKeys }: LocalRole | RoleRow) => ({
  name,
  description,
  active,
  permissionKeys,
});

/** The fields of a role that decide what its users may do. */
export const rightsFields = ["active", "permissionKeys"] as const;
export const rightsOf = ({ active, permissionKeys }: LocalRole | RoleRow) => ({ active, permissionKeys });

export const userValues = (user: Row<"User"> | UserRow) => ({
  username: user.username,
  roleId: user.roleId,
  fullName: user.fullName,
  email: user.email,
  phone: user.phone,
  passwordHash: user.passwordHash,
  pinHash: user.pinHash,
  active: user.active,
  deletedAt: user.deletedAt && new Date(user.deletedAt).toISOString(),
});

/** `identity` is the cloud id that an account answers to. It differs when two accounts only share a username. */
export const localUserValues = (user: Row<"User">, identity: string) => ({ ...userValues(user), identity });

export const incomingUserValues = (row: UserRow) => ({
  ...userValues(row),
  roleId: mappedLocalId("Role", row.roleId) ?? row.roleId,
  identity: row.id,
});

export const hasOpenRoleReview = (cloudStoreId: string, cloudRoleId: string | null): boolean =>
  cloudRoleId !== null && getDatabaseClient().count("CloudRbacRoleReview", { cloudStoreId, cloudRoleId }) > 0;
