/*
 * Checks which settings sections a set of permission keys opens, and when a section counts as
 * read-only. A row lists keys, and `holding` turns them into a `can` function that grants exactly
 * those.
 */
import { expect, test } from "vitest";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { isReadOnlySection, reachableSections, type SectionId } from "./sections.ts";

const holding = (keys: PermissionKey[]) => (key: PermissionKey) => keys.includes(key);

// General's own read key opens nothing without `settings.read`, and `settings.read` opens nothing
// without a section's read key.
test.each<[PermissionKey[], SectionId[]]>([
  [["settings.general.read"], []],
  [["settings.read", "settings.updates.check"], []],
  [
    ["settings.read", "cloud_api.read", "settings.peripherals.read"],
    ["print", "apiCloud"],
  ],
])("%j opens %j", (keys, sections) => {
  expect(reachableSections(holding(keys))).toEqual(sections);
});

// An action key counts like an edit key: `cash_drawer.open` changes no setting, yet print is no
// longer read-only.
test.each<[SectionId, PermissionKey[], boolean]>([
  ["general", ["settings.general.read", "settings.receipt.logo.update"], true],
  ["general", ["settings.general.read", "settings.general.currency.update"], false],
  ["print", ["settings.peripherals.read", "cash_drawer.open"], false],
  ["backup", ["settings.backup.read", "backup.restore"], false],
  ["updates", ["settings.updates.read"], true],
  ["advanced", ["settings.advanced.read", "logs.export"], false],
])("%s with %j is read-only: %s", (section, keys, isReadOnly) => {
  expect(isReadOnlySection(holding(["settings.read", ...keys]), section)).toBe(isReadOnly);
});
