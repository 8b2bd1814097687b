// A role as it is being edited, how it differs from the saved one, and what a save sends.
import { isPermissionKey } from "../../../../shared/access/permissions.ts";
import { compareNames } from "../../../../shared/name-order.ts";
import { settingsPermissionParents } from "../../../../shared/settings/settings-permissions.ts";
import type { PayloadOf } from "../../../shell/service.ts";
import type { PermissionGroup, RoleDetail, RoleListItem } from "../records.ts";

export const roleLimits = { nameLength: 120, descriptionLength: 300 } as const;

export interface RoleDraft {
  name: string;
  description: string;
  active: boolean;
  /** Also holds the role's keys that the editor has no check box for, so that a save does not take them away. */
  keys: ReadonlySet<string>;
}

/** Null for a new role. */
type SavedRole =
  (Pick<RoleDetail, "id" | "name" | "description" | "active"> & { permissions: { key: string }[] }) | null;

export const populateRoleDraft = (role: SavedRole): RoleDraft => ({
  name: role?.name ?? "",
  description: role?.description ?? "",
  active: role?.active ?? true,
  keys: new Set(role?.permissions.map(({ key }) => key)),
});

export const parentsOf = (key: string): string[] => (isPermissionKey(key) ? settingsPermissionParents(key) : []);

/** Checking a key also checks what it depends on; unchecking it also unchecks what depends on it. */
export function toggleRolePermission(keys: ReadonlySet<string>, key: string, isChecked: boolean): Set<string> {
  if (isChecked) return new Set([...keys, key, ...parentsOf(key)]);
  return new Set([...keys].filter((held) => held !== key && !parentsOf(held).includes(key)));
}

const roleFields = ({ name, description, active }: RoleDraft) => ({
  name: name.trim(),
  description: description.trim() || null,
  active,
});

export function roleEditorChanges(role: SavedRole, draft: RoleDraft) {
  const saved = populateRoleDraft(role);
  const metadata = JSON.stringify(roleFields(saved)) !== JSON.stringify(roleFields(draft));
  const permissions = draft.keys.size !== saved.keys.size || [...draft.keys].some((key) => !saved.keys.has(key));
  return { metadata, permissions, dirty: metadata || permissions };
}

/** Only what has changed, because each kind of change needs a permission of its own. */
export function buildRoleSaveInput(role: SavedRole, draft: RoleDraft): PayloadOf<"roles:save">["input"] {
  const changes = roleEditorChanges(role, draft);
  return {
    ...(role && { id: role.id }),
    ...((!role || changes.metadata) && { role: roleFields(draft) }),
    ...(changes.permissions && { permissionKeys: [...draft.keys] }),
  };
}

export function addsSensitivePermission(
  role: SavedRole,
  draft: RoleDraft,
  groups: readonly PermissionGroup[],
): boolean {
  const held = populateRoleDraft(role).keys;
  const isAdded = (key: string) => draft.keys.has(key) && !held.has(key);
  return groups.some(({ permissions }) => permissions.some(({ key, isSensitive }) => isSensitive && isAdded(key)));
}

/** Puts a written role into the list, where the service will list it. */
export const withRole = (roles: readonly RoleListItem[], role: RoleListItem): RoleListItem[] =>
  [...roles.filter(({ id }) => id !== role.id), role].sort(
    (a, b) =>
      Number(b.isProtected) - Number(a.isProtected) ||
      Number(b.isSuperAdminRole) - Number(a.isSuperAdminRole) ||
      compareNames(a.name, b.name),
  );
