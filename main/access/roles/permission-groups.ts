/*
 * Supplies permissions for display: the grouped list that the role editor offers, and the keys
 * that the signed-in user holds. Stored rows are read in display order, freed of hidden keys,
 * reduced to plain items and then gathered under the module labels of the shared catalog.
 */
import type { Row } from "../../../schema/tables.ts";
import { type PermissionModule, permissionModuleLabels } from "../../../shared/access/permission-catalog.ts";
import { hiddenPermissionKeys } from "../../../shared/access/permissions.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { getUserPermissions } from "../identity.ts";
import { requireAuth } from "../session/session.ts";

export function toPermissionItem({ id, key, module, label, description, isSensitive, sortOrder }: Row<"Permission">) {
  // A permission stored by an earlier version may belong to a module that no longer exists.
  const moduleLabel: string | undefined = permissionModuleLabels[module as PermissionModule];
  return { id, key, module, moduleLabel, label, description, isSensitive, sortOrder };
}

/** Lists the permissions that the role editor offers, by group. */
export function listPermissionGroups(token: string) {
  requireAuth(token, "permissions.read");
  const rows = getDatabaseClient().many("Permission", {}, { orderBy: { sortOrder: "asc", label: "asc" } });
  const items = rows.filter(({ key }) => !hiddenPermissionKeys.has(key)).map(toPermissionItem);
  // Groups follow the order of the label table and items keep the order of the query. A row whose
  // module has no label matches no group and so drops out.
  return Object.entries(permissionModuleLabels)
    .map(([module, label]) => ({ module, label, permissions: items.filter((item) => item.module === module) }))
    .filter(({ permissions }) => permissions.length > 0);
}

/**
 * Asks for a valid session but no particular permission, since users only see their own keys.
 */
export const getMyPermissions = (token: string) => getUserPermissions(requireAuth(token).userId);
