// Writes received roles. Rights that this workstation cannot vouch for wait for an administrator's review.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { sha256 } from "../contract/digests.ts";
import { mappedLocalId, mappingInvalid } from "../identity/entity-map.ts";
import {
  auditReceived,
  type ImportContext,
  onlyFields,
  recordApplied,
  recordPreservation,
  rememberIdentity,
} from "./import-context.ts";
import { mergeIdentity, planCloudRbacMerge } from "./merge-state.ts";
import type { RoleRow } from "./payload.ts";
import { differingFields } from "./three-way-merge.ts";
import {
  findLocalRole,
  hasOpenRoleReview,
  isSystemRole,
  type LocalRole,
  localRoles,
  rightsFields,
  roleValues,
} from "./values.ts";

export function importRoles(context: ImportContext, rows: readonly RoleRow[]): void {
  const met = new Set<string>();
  for (const row of rows) {
    // The roles before a duplicate have already been written when this throws, so undoing them is
    // left to the caller.
    if (met.has(row.id)) throw mappingInvalid(`Le rôle ${row.id} apparaît plusieurs fois.`);
    met.add(row.id);
    importRole(context, row);
  }
}

function importRole(context: ImportContext, row: RoleRow): void {
  const mappedId = mappedLocalId("Role", row.id);
  const direct = findLocalRole(row.id);
  if (mappedId && direct && mappedId !== direct.id) {
    throw mappingInvalid(`La correspondance Role/${row.id} est incohérente.`);
  }
  // An existing mapping is final: if its role is gone, neither the direct id nor an equal role is
  // tried, and the row is skipped. Equality counts only for a role met for the first time.
  const existing = mappedId ? findLocalRole(mappedId) : (direct ?? equivalentRole(row));
  if (existing) mergeRole(context, row, existing);
  else if (!mappedId) createRole(context, row);
  // Otherwise the role was deleted here. Deletions do not travel, so the other workstations go on sending it.
}

const roleNamed = (name: string): LocalRole | undefined => localRoles({ name })[0];

/** Every workstation makes the system roles itself, under ids of its own. */
function equivalentRole(row: RoleRow): LocalRole | null {
  const role = roleNamed(row.name);
  // The name alone is not enough. If two roles called "Caissier" differ in a single permission,
  // this returns null and createRole adds the received one under a distinct name, so nobody's
  // rights change through a shared name.
  return role && differingFields(roleValues(role), roleValues(row)).length === 0 ? role : null;
}

/**
 * Depends on nothing but the received id and name, so mergeRole can work it out again later and
 * recognise a role that was stored this way.
 */
const distinctRoleName = ({ id, name }: RoleRow): string => `${name} (Cloud ${sha256(id).slice(0, 8)})`;

/** The received permissions that this version knows. A newer workstation may send others. */
function knownPermissions({ permissionKeys }: RoleRow) {
  const permissions = getDatabaseClient().many("Permission", { key: is({ in: permissionKeys }) });
  // The set keeps repeated keys from looking like unknown ones: a, a, b finds two permissions for
  // two distinct keys and is complete, while a, b, c with c unknown finds two for three and is
  // not.
  return { permissions, isComplete: permissions.length === new Set(permissionKeys).size };
}

function mergeRole(context: ImportContext, row: RoleRow, role: LocalRole): void {
  const { permissions, isComplete } = knownPermissions(row);
  const identity = mergeIdentity(context, "Role", row.id, role.id);
  const denied = deniedFields(context, row, role, isComplete);
  const plan = planCloudRbacMerge(identity, roleValues(role), roleValues(row), denied);
  if (plan.apply.length > 0) {
    // Permissions are rows of RolePermission, not a column of Role, so they are split off before
    // the update. They are undefined unless the plan applies them, and the links then stay
    // untouched.
    const { permissionKeys, ...changes } = onlyFields(roleValues(row), plan.apply);
    getDatabaseClient().update("Role", { id: role.id }, changes);
    if (permissionKeys) linkPermissions(role.id, permissions);
    recordApplied(context, row, role.id, plan.apply);
  }
  if (rightsFields.some((field) => plan.requiresReview.includes(field))) requireRoleReview(context, row.id, role.id);
  // A role stored under its distinct name differs from the cloud's name for good. Without this
  // filter, each new version of it would bring another warning about the name.
  const reported = plan.preserved.filter((field) => field !== "name" || role.name !== distinctRoleName(row));
  if (reported.length > 0) {
    const reason = plan.conflicts.length > 0 ? "concurrent_fields_preserved" : "existing_role_preserved";
    recordPreservation(context, row, reported, reason);
  }
  rememberIdentity(row, role.id);
}

function deniedFields({ storeId, cloudStoreId }: ImportContext, row: RoleRow, role: LocalRole, isComplete: boolean) {
  // A role that accounts of another local store also hold is denied in full, like a system role,
  // since a change received for this store would alter their rights too.
  const isHeldElsewhere = getDatabaseClient().count("User", { roleId: role.id, storeId: is({ not: storeId }) }) > 0;
  if (isSystemRole(role) || isHeldElsewhere) return Object.keys(roleValues(role));
  // If no role has the received name, the fallback to the role itself makes the ids equal and the
  // name counts as free. Only a different role with that name blocks the renaming.
  const isNameTaken = (roleNamed(row.name) ?? role).id !== role.id;
  // An open review keeps the rights denied even when a later version contains only known
  // permissions.
  const areRightsUnverified = !isComplete || hasOpenRoleReview(cloudStoreId, row.id);
  return [...(isNameTaken ? ["name"] : []), ...(areRightsUnverified ? rightsFields : [])];
}

function createRole(context: ImportContext, row: RoleRow): void {
  const { permissions, isComplete } = knownPermissions(row);
  const name = freeName(context, row);
  if (!isComplete) {
    // The new role takes over the cloud's id, so the review can name it before it is inserted.
    requireRoleReview(context, row.id, row.id);
    recordPreservation(context, row, ["permissionKeys"], "unknown_permissions_require_review");
  }
  const role = getDatabaseClient().insert("Role", {
    id: row.id,
    name,
    description: row.description,
    active: isComplete && row.active,
    createdAt: new Date(row.createdAt),
    updatedAt: new Date(row.updatedAt),
  });
  linkPermissions(role.id, permissions);
  rememberIdentity(row, role.id);
  auditReceived(context, row, role.id);
  // Built from the permissions that were linked, not from those received, so the merge state
  // starts from what this workstation really holds. The returned plan is not needed here.
  const created = roleValues({ ...role, permissionKeys: permissions.map(({ key }) => key) });
  const identity = mergeIdentity(context, "Role", row.id, role.id);
  planCloudRbacMerge(identity, created, roleValues(row), isComplete ? [] : rightsFields);
}

function freeName(context: ImportContext, row: RoleRow): string {
  if (!roleNamed(row.name)) return row.name;
  const name = distinctRoleName(row);
  if (roleNamed(name)) {
    // The distinct name can be taken only by a role that has no mapping to this row, because a
    // mapped one would have been merged or skipped before.
    throw mappingInvalid(`Le nom du rôle reçu ${row.id} est déjà utilisé sans correspondance établie.`);
  }
  recordPreservation(context, row, ["name"], "distinct_role_name_preserved");
  return name;
}

/** Links that stay keep who assigned them, and when. */
function linkPermissions(roleId: string, permissions: readonly Row<"Permission">[]): void {
  const db = getDatabaseClient();
  // With links to a and b and a received list of b and c, this removes a, and the loop then keeps
  // b and adds c.
  db.delete("RolePermission", { roleId, permissionId: is({ notIn: permissions.map(({ id }) => id) }) });
  for (const { id } of permissions) db.insertOrKeep("RolePermission", { roleId, permissionId: id });
}

/** While the review is open, the cloud gives this role to nobody. */
function requireRoleReview({ cloudStoreId }: ImportContext, cloudRoleId: string, localRoleId: string): void {
  const review = { cloudStoreId, cloudRoleId, localRoleId, reason: "permissions_or_active_state_require_review" };
  // There is one review per cloud store and cloud role. If it exists, only its local role is
  // brought up to date.
  getDatabaseClient().upsert("CloudRbacRoleReview", ["cloudStoreId", "cloudRoleId"], review, { localRoleId });
}
