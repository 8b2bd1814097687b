/*
 * Creates, edits, disables, deletes and copies roles. The operations follow one pattern:
 * authenticate, validate, load the role, check the rules, write the change with its audit entry in
 * one transaction. Those that leave a role behind return it freshly loaded. Edits and deletion go
 * through the loader that refuses protected roles, while copying uses the plain one.
 */
import { z } from "zod";
import { isSensitivePermission } from "../../../shared/access/permissions.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { endRoleReviews } from "../../sync/role-review.ts";
import { requirePermission } from "../identity.ts";
import { requireAuth, type SessionContext } from "../session/session.ts";
import {
  applyKeyChange,
  assignableKeys,
  permissionKeysSchema,
  planKeyChange,
  replaceRolePermissions,
  requireSensitivePermission,
} from "./role-permissions.ts";
import { auditRole, ensureUniqueRoleName, type RoleFields, roleSchema, type ValidRole } from "./role-rules.ts";
import {
  findRoleByName,
  loadRole,
  loadRoleDetail,
  loadWritableRole,
  type RoleDetail,
  type RoleWithPermissions,
} from "./roles.ts";

/**
 * An id alone is refused because it changes nothing, and permission keys alone are refused because
 * a new role needs its fields. An id with an empty key list is valid and removes all permissions.
 */
const saveRoleSchema = z
  .object({
    /** Absent for a new role. */
    id: z.string().trim().min(1).nullish(),
    role: roleSchema.optional(),
    permissionKeys: permissionKeysSchema.optional(),
  })
  .refine(({ id, role }) => id || role, {
    path: ["role"],
    message: "La fiche du rôle est obligatoire pour créer un rôle.",
  })
  .refine(({ role, permissionKeys }) => role || permissionKeys, "Aucune modification du rôle à enregistrer.");

/**
 * Changes fields and permissions in one transaction, so that a role is never half changed. Any signed-in user may call
 * this; each kind of change checks its own permission.
 */
export function saveRole(token: string, input: z.input<typeof saveRoleSchema>): RoleDetail {
  const session = requireAuth(token);
  const { userId, storeId } = session;
  const { id, role, permissionKeys } = saveRoleSchema.parse(input);
  // Runs before any role is loaded or any specific permission is checked, so an unknown key is the
  // first of these errors to surface. Undefined leaves the permissions alone, while an empty array
  // is truthy and counts as a change.
  const keys = permissionKeys && assignableKeys(permissionKeys);
  return transaction(() => {
    const before = id ? loadWritableRole(id) : null;
    if (!before) requirePermission(userId, "roles.create");
    else if (role) requirePermission(userId, "roles.update");
    if (keys) requirePermission(userId, "roles.assign_permissions");
    // Passing the role's own id lets it be saved under the name it already has.
    if (role) ensureUniqueRoleName(role.name, before?.id);
    // Planned before the first write, so a missing right to give sensitive permissions stops the
    // save early. For a new role `before` is null, and every sensitive key counts as newly
    // granted.
    const change = keys && planKeyChange(session, before, keys);

    // The schema requires the fields when there is no id.
    const roleId = before?.id ?? insertRole(session, role as ValidRole);
    if (before && role) writeRole(session, before, role);
    if (change) applyKeyChange(session, roleId, change);
    const { cloudExternalId } = getDatabaseClient().get("Store", { id: storeId });
    // Applies only to an existing role whose permissions were part of this save, and only if the
    // session's store is mapped to a cloud store.
    if (before && change && cloudExternalId) endRoleReviews(cloudExternalId, roleId);
    return loadRoleDetail(roleId);
  });
}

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

function insertRole(session: SessionContext, { name, description, active }: ValidRole): string {
  // createRole calls this without a transaction of its own, so one is opened here to keep the row
  // and its audit entry together.
  return transaction(() => {
    const createdByUserId = session.userId;
    const role = getDatabaseClient().insert("Role", { name, description, active, createdByUserId });
    // The audit takes `active` from the stored row, because the input may omit it.
    auditRole(session, role.id, "ROLE_CREATED", { after: { name, active: role.active } });
    return role.id;
  });
}

/** An omitted description is cleared; an omitted `active` is kept. */
function writeRole(
  session: SessionContext,
  before: RoleWithPermissions,
  { name, description = null, active }: ValidRole,
): void {
  transaction(() => {
    // The audit compares the loaded role with the row returned here, so an omitted `active` is
    // logged with the value that was kept.
    const after = getDatabaseClient().updateOne("Role", { id: before.id }, { name, description, active });
    auditRole(session, before.id, "ROLE_UPDATED", { before: auditedFields(before), after: auditedFields(after) });
  });
}

/**
 * Keeps permissions, user count and other columns out of the audit entry.
 */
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
    // Disabling a role that is already inactive succeeds and is logged too, with false on both
    // sides.
    auditRole(session, id, "ROLE_DISABLED", { before: { active }, after: { active: false } });
  });
  return loadRoleDetail(id);
}

export function deleteRole(token: string, roleId: string) {
  const session = requireAuth(token, "roles.delete");
  const { id, name, userCount } = loadWritableRole(roleId);
  // The count filters on the role id alone, so deleted users who still hold the role block its
  // deletion as well.
  if (userCount > 0) throw new AppError("ROLE_IN_USE", "Ce rôle est encore attribué à des utilisateurs.");
  transaction(() => {
    // The entry stores the name, which can no longer be looked up from the id once the role is
    // gone.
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
    // A role without permissions can be copied with roles.create alone. Otherwise copying would be
    // a way to hand out permissions without the right to assign them, so the same rights are
    // required as for a direct change.
    if (source.permissions.length > 0) requirePermission(userId, "roles.assign_permissions");
    if (source.permissions.some(({ permission }) => isSensitivePermission(permission.key))) {
      requireSensitivePermission(userId);
    }
    const { description, active } = source;
    // Only these fields are carried over; protection is left out, which makes the copy editable.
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
  // Takes the first free name: "Vendeur" gives "Vendeur (copie)", and if that exists "Vendeur
  // (copie 2)", then 3 and so on.
  for (let number = 2; findRoleByName(copy); number++) copy = `${name} (copie ${number})`;
  return copy;
}
