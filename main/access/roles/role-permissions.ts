// Which permissions a role holds, and who may change that.
import { z } from "zod";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { isPermissionKey, isSensitivePermission } from "../../../shared/access/permissions.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { canAssignSensitivePermissions, forbidden } from "../identity.ts";
import { requireAuth, type SessionContext } from "../session/session.ts";
import { auditRole } from "./role-rules.ts";
import { loadRoleDetail, loadWritableRole, type RoleDetail, type RoleWithPermissions } from "./roles.ts";

/**
 * The limit of 300 applies to the list as sent, before duplicates are removed.
 */
export const permissionKeysSchema = z.array(z.string().min(1)).max(300);

export function updateRolePermissions(
  token: string,
  roleId: string,
  permissionKeys: z.input<typeof permissionKeysSchema>,
): RoleDetail {
  const session = requireAuth(token, "roles.assign_permissions");
  const role = loadWritableRole(roleId);
  const keys = assignableKeys(permissionKeysSchema.parse(permissionKeys));
  // The plan is an argument, so it is computed, with its checks, before applyKeyChange deletes
  // anything.
  transaction(() => applyKeyChange(session, role.id, planKeyChange(session, role, keys)));
  return loadRoleDetail(role.id);
}

/** Returns each key once, and only keys that this version knows. */
export function assignableKeys(keys: readonly string[]): PermissionKey[] {
  // A Set keeps first occurrences in order: sales.read, sales.cancel, sales.read becomes
  // sales.read, sales.cancel. planKeyChange relies on this, as it compares the number of keys with
  // the number of rows found.
  const wanted = [...new Set(keys)];
  if (!wanted.every(isPermissionKey)) throw unknownPermission();
  return wanted;
}

type KeyChange = ReturnType<typeof planKeyChange>;

/**
 * Compares the keys with the role's current ones. Adding a sensitive permission needs an extra permission; removing one
 * does not.
 */
export function planKeyChange(
  { userId }: SessionContext,
  role: RoleWithPermissions | null,
  keys: readonly PermissionKey[],
) {
  const held = role?.permissions.map(({ permission }) => permission.key) ?? [];
  // Only differences count. With sales.read and users.read held, and sales.read and users.create
  // wanted, users.create is granted and users.read is removed. Sending a sensitive key that the
  // role already holds needs no extra right.
  const granted = keys.filter((key) => !held.includes(key) && isSensitivePermission(key));
  const removed = held.filter((key) => !keys.some((kept) => kept === key) && isSensitivePermission(key));
  if (granted.length > 0) requireSensitivePermission(userId);
  const orderBy = { sortOrder: "asc", label: "asc" } as const;
  const rows = getDatabaseClient().many("Permission", { key: is({ in: keys }) }, { orderBy });
  // The keys are distinct, so fewer rows means that a key known to the code has no row in the
  // Permission table.
  if (rows.length < keys.length) throw unknownPermission();
  return { held, keys, granted, removed, permissionIds: rows.map(({ id }) => id) };
}

/** Call it in the transaction that changes the role. */
export function applyKeyChange(session: SessionContext, roleId: string, change: KeyChange): void {
  // Runs even if the keys are the same as before, and the update is then logged with equal lists.
  // The two sensitive entries below appear only for real differences.
  replaceRolePermissions(session, roleId, change.permissionIds);
  const { held, keys, granted, removed } = change;
  auditRole(session, roleId, "ROLE_PERMISSIONS_UPDATED", {
    before: { permissionKeys: held },
    after: { permissionKeys: keys },
  });
  if (granted.length > 0) {
    auditRole(session, roleId, "SENSITIVE_PERMISSION_GRANTED", { metadata: { permissionKeys: granted } });
  }
  if (removed.length > 0) {
    auditRole(session, roleId, "SENSITIVE_PERMISSION_REMOVED", { metadata: { permissionKeys: removed } });
  }
}

export function replaceRolePermissions({ userId }: SessionContext, roleId: string, permissionIds: string[]): void {
  const db = getDatabaseClient();
  const assignedAt = now();
  // Everything is deleted and inserted again, so permissions that the role keeps also get a new
  // time and giver. The callers supply the transaction; without one, a failed insert would leave
  // the role with only part of its permissions.
  db.delete("RolePermission", { roleId });
  for (const permissionId of permissionIds) {
    db.insert("RolePermission", { roleId, permissionId, assignedAt, assignedByUserId: userId });
  }
}

/**
 * Shared by planKeyChange and the copying of roles, so both refuse with the same message.
 */
export function requireSensitivePermission(userId: string): void {
  if (!canAssignSensitivePermissions(userId)) {
    throw forbidden("Permission insuffisante pour attribuer des permissions sensibles.");
  }
}

const unknownPermission = () => new AppError("PERMISSION_INVALID", "Permission introuvable.");
