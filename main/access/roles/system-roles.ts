// Updates the stored permissions and the system roles to those of this version, at every start.
import { allPermissionKeys, type PermissionKey, permissionCatalog } from "../../../shared/access/permission-catalog.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is, oldestFirst } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { type SystemRoleName, systemRoleTemplates } from "./role-templates.ts";

/**
 * This name is both searched for and written, so a role found under another name ends up with it.
 */
const superAdmin = "SUPER_ADMIN";

export function ensureAuthorizationCatalog(): void {
  // One transaction for the whole update: if a step throws, the earlier steps are undone with it.
  transaction(() => {
    // Must come first. The roles below look up their permissions by key and throw when a row is
    // missing, as it would be for a permission new in this version.
    syncPermissionCatalog();
    ensureSuperAdminRole();
    for (const name of Object.keys(systemRoleTemplates) as SystemRoleName[]) {
      ensureSystemRole(name, systemRoleTemplates[name]);
    }
  });
}

/** Writes only changed rows. Permissions of earlier versions stay in the table but have no effect. */
function syncPermissionCatalog(): void {
  const db = getDatabaseClient();
  // Reads the table once, so the loop needs no query to compare a permission.
  const stored = new Map(db.many("Permission").map((row) => [row.key, row]));
  for (const { key, ...fields } of permissionCatalog) {
    // The null is compared and written like the other fields, so a stored description is cleared.
    const wanted = { ...fields, description: null };
    const row = stored.get(key);
    // Only the catalog's fields count. If `sales.read` has the label "Other" while the catalog
    // says "Voir les ventes", the comparison fails and the row is written again; a missing row
    // takes the same way.
    const isCurrent =
      row && (Object.keys(wanted) as (keyof typeof wanted)[]).every((name) => row[name] === wanted[name]);
    if (!isCurrent) db.upsert("Permission", ["key"], { key, ...wanted }, wanted);
  }
}

/** The role with every permission is `SUPER_ADMIN`, or else the oldest super-administrator role with another name. */
function ensureSuperAdminRole() {
  const candidates = findSuperAdminRoles();
  // The candidates come oldest first, so `candidates[0]` is the oldest. With no candidate at all,
  // the null makes `ensureRole` insert the role.
  const chosen = candidates.find(({ name }) => name === superAdmin) ?? candidates[0] ?? null;
  const role = ensureRole(chosen, superAdmin, true, "Accès complet au système");
  reconcileRolePermissions(role.id, allPermissionKeys);
  return role;
}

/** Oldest first. */
export function findSuperAdminRoles() {
  // The names are needed besides the flag: a role called "Super Admin" whose flag is off would
  // otherwise be missed, and a second role created next to it.
  const named = { name: is({ in: [superAdmin, "Super Admin"] }) };
  return getDatabaseClient().many("Role", { or: [{ isSuperAdminRole: true }, named] }, { orderBy: oldestFirst });
}

function ensureSystemRole(name: SystemRoleName, keys: readonly PermissionKey[]): void {
  const found = getDatabaseClient().one("Role", { name });
  const role = ensureRole(found, name, false, `Rôle système ${name}`);
  reconcileRolePermissions(role.id, keys);
}

type Role = ReturnType<typeof findSuperAdminRoles>[number];

/**
 * Inserts the role if none was found, and otherwise updates it in place. Keeping the id matters
 * because users and permission links refer to the role by it.
 */
function ensureRole(found: Role | null, name: string, isSuperAdminRole: boolean, description: string): Role {
  const db = getDatabaseClient();
  const wanted = { name, active: true, isProtected: true, isSuperAdminRole };
  if (!found) return db.insert("Role", { ...wanted, description });
  const isCurrent = (Object.keys(wanted) as (keyof typeof wanted)[]).every((field) => found[field] === wanted[field]);
  // A null description alone is enough to cause an update. Any other stored description is kept,
  // even if it differs from the default.
  if (isCurrent && found.description !== null) return found;
  return db.updateOne("Role", { id: found.id }, { ...wanted, description: found.description ?? description });
}

/** Gives the role exactly these permissions; writes nothing when it has them. */
export function reconcileRolePermissions(roleId: string, keys: readonly PermissionKey[]) {
  const db = getDatabaseClient();
  // The set drops duplicate keys. Otherwise a key given twice would count as two but find one row,
  // and the check below would report a shortage.
  const wanted = new Set(keys);
  const rows = db.many("Permission", { key: is({ in: [...wanted] }) });
  if (rows.length < wanted.size) {
    const missing = [...wanted].filter((key) => !rows.some((row) => row.key === key));
    throw new Error(`Permissions système introuvables: ${missing.join(", ")}`);
  }
  // Two set differences give the changes. With A and B linked and B and C expected, C is added, A
  // is removed and B keeps its row and its `assignedAt`.
  const expected = new Set(rows.map(({ id }) => id));
  const linked = new Set(db.many("RolePermission", { roleId }).map(({ permissionId }) => permissionId));
  const added = [...expected].filter((id) => !linked.has(id));
  const removed = [...linked].filter((id) => !expected.has(id));
  if (added.length + removed.length > 0) {
    transaction(() => {
      // Taken once, so the links added together share one time.
      const assignedAt = now();
      db.delete("RolePermission", { roleId, permissionId: is({ in: removed }) });
      for (const permissionId of added) db.insert("RolePermission", { roleId, permissionId, assignedAt });
    });
  }
  return { added: added.length, removed: removed.length };
}
