/*
 * Shows the permissions of a role as a searchable tree of checkboxes. The groups are translated
 * and sorted, then narrowed by the editor's search text, and each box reads its state from the
 * draft. A tick goes back to the editor as a change to that draft, so nothing is stored here.
 */
import { useMemo } from "react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge, EmptyState, Leaf, SearchField, Tree, TreeGroup } from "../../../shell/kit/index.ts";
import type { PermissionGroup } from "../records.ts";
import { filterGroups, localizeGroups } from "./permission-groups.ts";
import { toggleRolePermission } from "./role-draft.ts";
import type { RoleEditor } from "./use-role-editor.ts";

export function PermissionTree({ groups, editor }: { groups: readonly PermissionGroup[]; editor: RoleEditor }) {
  const { t, language } = useI18n();
  const { can } = useAuth();
  // Translating and sorting is repeated only when the groups or the language change. The search
  // runs on each render, over this result.
  const localized = useMemo(() => localizeGroups(groups, language), [groups, language]);
  const shown = filterGroups(localized, editor.search);
  const { keys } = editor.draft;
  const mayGrantSensitive = can("permissions.assign_sensitive");
  // Builds on the draft that the editor hands in, not on the one from this render. The set of keys
  // comes from `toggleRolePermission`, which gets the old set, the key and the new state.
  const toggle = (key: string, isChecked: boolean) =>
    editor.edit((draft) => ({ ...draft, keys: toggleRolePermission(draft.keys, key, isChecked) }));

  const search = (
    <>
      <b className="small">{t("users.role.permissionSearch")}</b>
      <SearchField
        label={t("users.role.permissionSearch")}
        placeholder={t("users.role.permissionSearchPlaceholder")}
        value={editor.search}
        onValue={editor.setSearch}
      />
    </>
  );
  // A sensitive permission that the draft holds can be removed without the right to grant it. Once
  // removed, its box is locked for that user, who can't tick it again. The count in a heading
  // covers the permissions that match the search, not the whole group.
  return (
    <Tree search={search}>
      {shown.length === 0 && <EmptyState title={t("tables.empty.default")} />}
      {shown.map(({ module, label, permissions }) => (
        <TreeGroup key={module} heading={label} count={t("users.role.groupCount", { count: permissions.length })}>
          {permissions.map(({ key, label, description, isSensitive, isChild }) => (
            <Leaf
              key={key}
              label={label}
              detail={description ? `${key} · ${description}` : key}
              mark={isSensitive && <Badge tone="warning">{t("users.sensitive")}</Badge>}
              child={isChild}
              checked={keys.has(key)}
              disabled={!editor.canEditKeys || (isSensitive && !mayGrantSensitive && !keys.has(key))}
              onCheck={(isChecked) => toggle(key, isChecked)}
            />
          ))}
        </TreeGroup>
      ))}
    </Tree>
  );
}
