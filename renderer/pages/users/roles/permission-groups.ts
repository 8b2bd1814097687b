// The permission catalog as the role editor shows it.
import { searchFor } from "../../../../shared/searchable.ts";
import type { Language } from "../../../../shared/translations/index.ts";
import type { PermissionGroup } from "../records.ts";
import { localizedModuleLabel, localizedPermissionLabel } from "./permission-labels.ts";
import { parentsOf } from "./role-draft.ts";

/**
 * The part of a permission that the tree needs, so that callers can pass less than a full reply.
 */
type Permission = Pick<PermissionGroup["permissions"][number], "key" | "description" | "isSensitive">;

interface ShownGroup {
  module: string;
  label: string;
  permissions: (Permission & { label: string; isChild: boolean })[];
}

/** In each group, the permission that others depend on comes first, and they follow it. */
export function localizeGroups(
  groups: readonly { module: string; permissions: readonly Permission[] }[],
  language: Language,
): ShownGroup[] {
  return groups.map(({ module, permissions }) => {
    // A parent counts only if it is in the same group; one from elsewhere leaves the row
    // unindented.
    const keys = new Set(permissions.map(({ key }) => key));
    // Every key that some permission of this group depends on.
    const parents = new Set(permissions.flatMap(({ key }) => parentsOf(key)));
    const rows = permissions.map(({ key, description, isSensitive }) => {
      const label = localizedPermissionLabel(key, language);
      const isChild = parentsOf(key).some((parent) => keys.has(parent));
      return { key, description, isSensitive, label, isChild };
    });
    // Parents come first, then children, then rows that are neither. In the backup group
    // `settings.backup.read` is a parent and leads, and `backup.create` follows as its child.
    // Equal rows keep their order because the sort is stable. It changes `rows`, a new array, and
    // not the caller's list.
    rows.sort(
      (a, b) => Number(parents.has(b.key)) - Number(parents.has(a.key)) || Number(b.isChild) - Number(a.isChild),
    );
    return { module, label: localizedModuleLabel(module, language), permissions: rows };
  });
}

/**
 * Runs after `localizeGroups`, since it searches the translated label as well as the key and
 * description. It keeps the order and the child marks, drops groups with no match, and leaves its
 * input untouched.
 */
export function filterGroups(groups: readonly ShownGroup[], search: string): ShownGroup[] {
  const isFound = searchFor(search);
  return groups
    .map((group) => ({
      ...group,
      permissions: group.permissions.filter(({ label, key, description }) => isFound(label, key, description)),
    }))
    .filter(({ permissions }) => permissions.length > 0);
}
