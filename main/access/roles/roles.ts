// Role queries for the role editor.
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { requireAuth } from "../session/session.ts";
import { toPermissionItem } from "./permission-groups.ts";
import { loadRole, type RoleWithPermissions } from "./role-lookup.ts";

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
  requireAuth(token, "roles.read");
  return getDatabaseClient().query<RoleListItem>(
    sql`SELECT id, name, description, active, isProtected, isSuperAdminRole,
          (SELECT count(*) FROM RolePermission WHERE roleId = Role.id) AS permissionCount,
          (SELECT count(*) FROM RolePermission JOIN Permission ON Permission.id = permissionId
            WHERE roleId = Role.id AND isSensitive) AS sensitivePermissionCount,
          (SELECT count(*) FROM User WHERE roleId = Role.id) AS userCount,
          createdAt, updatedAt
        FROM Role ORDER BY isProtected DESC, isSuperAdminRole DESC, name`,
  );
}

export function getRoleById(token: string, roleId: string): RoleDetail {
  requireAuth(token, "roles.read");
  return loadRoleDetail(roleId);
}

export const loadRoleDetail = (roleId: string) => toRoleDetail(loadRole(roleId));

function toRoleDetail({ permissions: links, ...role }: RoleWithPermissions) {
  const permissions = links.map(({ permission }) => toPermissionItem(permission));
  return {
    ...role,
    permissionCount: permissions.length,
    sensitivePermissionCount: permissions.filter(({ isSensitive }) => isSensitive).length,
    permissions,
  };
}
