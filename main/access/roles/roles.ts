/*
 * Answers the role queries and supplies other modules with a role, its permissions and its number
 * of users. The two queries that take a token check `roles.read` before they touch the database;
 * the loaders take no token, so their callers must have settled access already. A single role
 * passes through the shared lookup, the check that it exists, and the reshaping for display. The
 * list skips that path and counts in SQL, which avoids loading the permissions of the roles it
 * shows.
 */
import { z } from "zod";
import { getDatabaseClient } from "../../database/client.ts";
import { nameOrder, sql } from "../../database/layer/index.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { requireAuth } from "../session/session.ts";
import { toPermissionItem } from "./permission-groups.ts";

export interface RoleListItem {
  id: string;
  name: string;
  description: string | null;
  active: boolean;
  isProtected: boolean;
  isSuperAdminRole: boolean;
  permissionCount: number;
  sensitivePermissionCount: number;
  /** Inactive and deleted users count too. */
  userCount: number;
  createdAt: Date;
  updatedAt: Date;
}

export type RoleDetail = ReturnType<typeof toRoleDetail>;

/** System roles come first. */
export function listRoles(token: string): RoleListItem[] {
  // The result is not looked at, so a refusal can stop the query below only by throwing.
  requireAuth(token, "roles.read");
  return getDatabaseClient().query<RoleListItem>(
    sql`SELECT id, name, description, active, isProtected, isSuperAdminRole,
          (SELECT count(*) FROM RolePermission WHERE roleId = Role.id) AS permissionCount,
          (SELECT count(*) FROM RolePermission JOIN Permission ON Permission.id = permissionId
            WHERE roleId = Role.id AND isSensitive) AS sensitivePermissionCount,
          (SELECT count(*) FROM User WHERE roleId = Role.id) AS userCount,
          createdAt, updatedAt
        FROM Role ORDER BY isProtected DESC, isSuperAdminRole DESC, ${nameOrder("name")}, id`,
  );
}

export function getRoleById(token: string, roleId: string): RoleDetail {
  requireAuth(token, "roles.read");
  return loadRoleDetail(roleId);
}

export const loadRoleDetail = (roleId: string) => toRoleDetail(loadRole(roleId));

/**
 * Takes the raw link rows out of the role, so that the result holds flat permission items instead
 * of links. The other fields, `userCount` among them, pass through the spread unchanged.
 */
function toRoleDetail({ permissions: links, ...role }: RoleWithPermissions) {
  const permissions = links.map(({ permission }) => toPermissionItem(permission));
  return {
    ...role,
    permissionCount: permissions.length,
    sensitivePermissionCount: permissions.filter(({ isSensitive }) => isSensitive).length,
    permissions,
  };
}

export type RoleWithPermissions = NonNullable<ReturnType<typeof findRoleById>>;

/** Includes the role's permissions, in the order they were granted, and its number of users. */
const findRoleById = (id: string) => findRole({ id });

/** The name is case-sensitive. */
export const findRoleByName = (name: string) => findRole({ name });

function findRole(where: { id: string } | { name: string }) {
  const db = getDatabaseClient();
  // `as const` keeps `"asc"` and `true` as literal types instead of widening them to `string` and
  // `boolean`.
  const permissions = { orderBy: { assignedAt: "asc" }, with: { permission: true } } as const;
  const role = db.one("Role", where, { with: { permissions } });
  // Without a role the empty result is returned as it is and no users are counted.
  return role && { ...role, userCount: db.count("User", { roleId: role.id }) };
}

/** Validates the id, which may come straight from a payload, and throws if the role does not exist. */
export const loadRole = (id: string): RoleWithPermissions =>
  assertFound(findRoleById(z.string().parse(id)), "Rôle introuvable.");

export function loadWritableRole(id: string): RoleWithPermissions {
  // An unknown id fails here as not found, before protection is considered. The system roles are
  // stored with `isProtected` set, so this function refuses them.
  const role = loadRole(id);
  if (role.isProtected) throw new AppError("ROLE_PROTECTED", "Rôle protégé.");
  return role;
}
