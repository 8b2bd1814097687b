/*
 * Runs the permission labels, the grouping and the search against the real permission catalog, so
 * a permission added there is covered without a change here. Some names are checked word for word,
 * and all of them for being filled in and distinct.
 */
import { expect, test } from "vitest";
import { permissionCatalog } from "../../../../shared/access/permission-catalog.ts";
import { supportedLanguageCodes } from "../../../../shared/translations/index.ts";
import { filterGroups, localizeGroups } from "./permission-groups.ts";
import { localizedPermissionLabel } from "./permission-labels.ts";

/**
 * Rebuilds the shape of the grouped reply: one group per module, in the order in which the modules
 * first appear.
 */
const groups = [...new Set(permissionCatalog.map(({ module }) => module))].map((module) => ({
  module,
  permissions: permissionCatalog.filter((row) => row.module === module).map((row) => ({ ...row, description: null })),
}));

test.each([
  ["sales.read", "fr", "Voir les ventes"],
  ["roles.delete", "fr", "Supprimer dans les rôles"],
  ["cash_drawer.open", "fr", "Ouvrir le tiroir caisse"],
  ["returns.cancel", "fr", "Annuler un retour"],
  ["settings.receipt.logo.update", "pt", "Alterar o logótipo do recibo"],
  ["cloud_api.manage", "en", "Manage device Cloud capabilities"],
] as const)("%s reads in %s as %s", (key, language, label) => {
  expect(localizedPermissionLabel(key, language)).toBe(label);
});

test.each(supportedLanguageCodes)("in %s every permission and group has a name of its own", (language) => {
  const names = localizeGroups(groups, language).flatMap(({ label, permissions }) => [
    label,
    ...permissions.map((permission) => permission.label),
  ]);
  // The pattern catches a raw key such as `sales.read` and a placeholder left in braces. `indexOf`
  // gives the first position of a name, so a repeated one is caught at its second place. Groups
  // and permissions share one list and may not share a name.
  expect(names.filter((name, index) => /\w\.\w|[{}]/.test(name) || names.indexOf(name) !== index)).toEqual([]);
});

test("a search finds labels and keys in any letter case, and keeps a permission above those that depend on it", () => {
  // Two leading spaces mark a child, so one comparison covers both order and nesting.
  const found = (search: string) =>
    filterGroups(localizeGroups(groups, "fr"), search).map(({ label, permissions }) => [
      label,
      ...permissions.map(({ key, isChild }) => (isChild ? `  ${key}` : key)),
    ]);
  // The permission still counts as a child although the search has hidden its parent.
  expect(found(" LOGO DU REÇU ")).toEqual([["Paramètres · Reçu", "  settings.receipt.logo.update"]]);
  expect(found("backup.")).toEqual([
    [
      "Paramètres · Sauvegarde",
      "settings.backup.read",
      "  backup.create",
      "  backup.restore",
      "  settings.backup.automatic.update",
    ],
  ]);
});
