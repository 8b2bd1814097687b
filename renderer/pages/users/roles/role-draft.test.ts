/*
 * Pins down the pure draft logic of a role: how checking one permission moves others with it, and
 * which parts of an edited role reach the save request. Each case calls the functions directly,
 * with no rendering or service.
 */
import { expect, test } from "vitest";
import { buildRoleSaveInput, populateRoleDraft, type RoleDraft, toggleRolePermission } from "./role-draft.ts";

const logo = "settings.receipt.logo.update";
const receiptKeys = ["settings.read", "settings.receipt.read", logo];

// The result is spread into an array, so the order counts too: the checked key comes first, then
// its parents. The last row shows that unchecking drops only keys that list the unchecked one
// among their parents, so "cloud_api.manage" stays.
test.each([
  [[], logo, true, [logo, "settings.read", "settings.receipt.read"]],
  [[], "settings.read", true, ["settings.read"]],
  [receiptKeys, logo, false, ["settings.read", "settings.receipt.read"]],
  [receiptKeys, "settings.receipt.read", false, ["settings.read"]],
  [
    [...receiptKeys, "backup.create", "cloud_api.read", "cloud_api.manage"],
    "settings.read",
    false,
    ["cloud_api.manage"],
  ],
])("in %j, setting %s to %s leaves %j", (held, key, isChecked, left) => {
  expect([...toggleRolePermission(new Set(held), key, isChecked)]).toEqual(left);
});

const role = { id: "r", name: "Caissier", description: null, active: true, permissions: [{ key: "sales.read" }] };

// The first row sends nothing because " Caissier " trims to the saved name and a blank description
// becomes null.
test.each<[Partial<RoleDraft>, object]>([
  [{ name: " Caissier ", description: " " }, {}],
  [{ description: " Vend " }, { role: { name: "Caissier", description: "Vend", active: true } }],
  [{ active: false }, { role: { name: "Caissier", description: null, active: false } }],
  [{ keys: new Set(["pos.access"]) }, { permissionKeys: ["pos.access"] }],
  [{ keys: new Set() }, { permissionKeys: [] }],
])("a save sends only what has changed: %o", (change, sent) => {
  // The strict comparison also rejects a property that is present but undefined.
  expect(buildRoleSaveInput(role, { ...populateRoleDraft(role), ...change })).toStrictEqual({ id: "r", ...sent });
});

test("a new role without permissions sends its fields alone", () => {
  expect(buildRoleSaveInput(null, { ...populateRoleDraft(null), name: " Renfort " })).toStrictEqual({
    role: { name: "Renfort", description: null, active: true },
  });
});
