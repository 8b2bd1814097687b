import { isSensitivePermission } from "../../../shared/access/permissions.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { requirePermission } from "../identity.ts";
import { requireAuth, type SessionContext } from "../session/session.ts";
import { findRoleByName, loadRole, loadWritableRole, type RoleWithPermissions } from "./role-lookup.ts";
import { replaceRolePermissions, requireSensitivePermission } from "./role-permissions.ts";
import { auditRole, ensureUniqueRoleName, type RoleFields, roleSchema, type ValidRole } from "./role-rules.ts";
import { loadRoleDetail, type RoleDetail } from "./roles.ts";

/** The new role has no permissions. */
export function createRole(token: string, role: RoleFields): RoleDetail {
  const session = requireAuth(token, "roles.create");
  const fields = roleSchema.parse(role);
  ensureUniqueRoleName(fields.name);
  return loadRoleDetail(insertRole(session, fields));
}

export function updateRole(token: string, roleId: string, role: RoleFields): RoleDetail {
  const session = requireAuth(token, "roles.update");
  const fields = roleSchema.parse(role);
  const before = loadWritableRole(roleId);
  ensureUniqueRoleName(fields.name, before.id);
  writeRole(session, before, fields);
  return loadRoleDetail(before.id);
}

export function insertRole(session: SessionContext, { name, description, active }: ValidRole): string {
  return transaction(() => {
    const createdByUserId = session.userId;
    const role = getDatabaseClient().insert("Role", { name, description, active, createdByUserId });
    auditRole(session, role.id, "ROLE_CREATED", { after: { name, active: role.active } });
    return role.id;
  });
}

/** An omitted description is cleared; an omitted `active` is kept. */
export function writeRole(
  session: SessionContext,
  before: RoleWithPermissions,
  { name, description = null, active }: ValidRole,
): void {
  transaction(() => {
    const after = getDatabaseClient().updateOne("Role", { id: before.id }, { name, description, active });
    auditRole(session, before.id, "ROLE_UPDATED", { before: auditedFields(before), after: auditedFields(after) });
  });
}

const auditedFields = ({ name, description, active }: Pick<RoleDetail, "name" | "description" | "active">) => ({
  name,
  description,
  active,
});

/** Users with this role lose its permissions from their next request on. */
export function disableRole(token: string, roleId: string): RoleDetail {
  const session = requireAuth(token, "roles.disable");
  const { id, active } = loadWritableRole(roleId);
  transaction(() => {
    getDatabaseClient().update("Role", { id }, { active: false });
    auditRole(session, id, "ROLE_DISABLED", { before: { active }, after: { active: false } });
  });
  return loadRoleDetail(id);
}

export function deleteRole(token: string, roleId: string) {
  const session = requireAuth(token, "roles.delete");
  const { id, name, userCount } = loadWritableRole(roleId);
  if (userCount > 0) throw new AppError("ROLE_IN_USE", "Ce rôle est encore attribué à des utilisateurs.");
  transaction(() => {
    auditRole(session, id, "ROLE_DELETED", { before: { name } });
    getDatabaseClient().delete("Role", { id });
  });
  return { ok: true as const };
}

/** The copy is editable even if the role is protected. The caller must be allowed to assign the copied permissions. */
export function duplicateRole(token: string, roleId: string): RoleDetail {
  const session = requireAuth(token, "roles.create");
  const { userId } = session;
  const source = loadRole(roleId);
  const name = nextDuplicateRoleName(source.name);
  const copyId = transaction(() => {
    if (source.permissions.length > 0) requirePermission(userId, "roles.assign_permissions");
    if (source.permissions.some(({ permission }) => isSensitivePermission(permission.key))) {
      requireSensitivePermission(userId);
    }
    const { description, active } = source;
    const { id } = getDatabaseClient().insert("Role", { name, description, active, createdByUserId: userId });
    replaceRolePermissions(
      session,
      id,
      source.permissions.map(({ permissionId }) => permissionId),
    );
    auditRole(session, id, "ROLE_CREATED", { after: { name }, metadata: { duplicatedFromRoleId: source.id } });
    return id;
  });
  return loadRoleDetail(copyId);
}

function nextDuplicateRoleName(name: string): string {
  let copy = `${name} (copie)`;
  for (let number = 2; findRoleByName(copy); number++) copy = `${name} (copie ${number})`;
  return copy;
}
