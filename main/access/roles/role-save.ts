// Saves a role's fields and permissions in one transaction, so that a role is never half changed.
import { z } from "zod";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { endRoleReviews } from "../../sync/role-review.ts";
import { requirePermission } from "../identity.ts";
import { requireAuth } from "../session/session.ts";
import { insertRole, writeRole } from "./role-changes.ts";
import { loadWritableRole } from "./role-lookup.ts";
import { applyKeyChange, assignableKeys, permissionKeysSchema, planKeyChange } from "./role-permissions.ts";
import { ensureUniqueRoleName, roleSchema, type ValidRole } from "./role-rules.ts";
import { loadRoleDetail, type RoleDetail } from "./roles.ts";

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

/** Any signed-in user may call this; each kind of change checks its own permission. */
export function saveRole(token: string, input: z.input<typeof saveRoleSchema>): RoleDetail {
  const session = requireAuth(token);
  const { userId, storeId } = session;
  const { id, role, permissionKeys } = saveRoleSchema.parse(input);
  const keys = permissionKeys && assignableKeys(permissionKeys);
  return transaction(() => {
    const before = id ? loadWritableRole(id) : null;
    if (!before) requirePermission(userId, "roles.create");
    else if (role) requirePermission(userId, "roles.update");
    if (keys) requirePermission(userId, "roles.assign_permissions");
    if (role) ensureUniqueRoleName(role.name, before?.id);
    const change = keys && planKeyChange(session, before, keys);

    // The schema requires the fields when there is no id.
    const roleId = before?.id ?? insertRole(session, role as ValidRole);
    if (before && role) writeRole(session, before, role);
    if (change) applyKeyChange(session, roleId, change);
    const { cloudExternalId } = getDatabaseClient().get("Store", { id: storeId });
    if (before && change && cloudExternalId) endRoleReviews(cloudExternalId, roleId);
    return loadRoleDetail(roleId);
  });
}
