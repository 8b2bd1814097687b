/*
 * Checks, without a shop or a cloud, the form and preview of activation codes and the capabilities
 * that a role's permissions give a till.
 */
import { expect, test } from "vitest";
import { buildActivationCode, grantCapabilities, previewActivationCode } from "./code-rules.ts";

// Accents and signs are dropped, so " é! " ends up empty and falls back to STORE, while the third
// prefix is cut after ten characters.
test.each([
  ["main", "MAIN", "MAIN"],
  [" é! ", "STORE", "STORE"],
  ["chez  awa diallo", "CHEZ-AWA-D", "CHEZ"],
])("the code of the store %j", (storeCode, prefix, shownPrefix) => {
  const code = buildActivationCode(storeCode);
  expect(code).toMatch(new RegExp(`^${prefix}(-[0-9A-F]{8}){3}$`));
  expect(previewActivationCode(code)).toBe(`${shownPrefix}-****-${code.slice(-8)}`);
});

// Reading, viewing and exporting add nothing, nor does a setting that belongs to the workstation.
test.each([
  [["sales.read", "stock.view_costs", "products.export", "settings.interface.keyboard.update"], []],
  [["cash_sessions.open"], ["sync:write:operations"]],
  [
    ["taxes.update", "devices.manage"],
    ["sync:write:master-data", "devices:manage"],
  ],
  [["purchases.receive"], ["sync:write:operations", "sync:write:master-data"]],
  [["services.manage"], ["sync:write:master-data"]],
  [["users.disable"], ["sync:write:users"]],
  [["settings.receipt.logo.update"], ["sync:write:configuration"]],
  [
    ["activation_codes.manage", "cloud_api.manage"],
    ["sync:write:users", "sync:write:configuration", "activation:manage", "bootstrap:publish"],
  ],
])("a role with %j lets its till read and %j", (permissions, capabilities) => {
  expect(grantCapabilities(permissions)).toEqual(["sync:read", ...capabilities]);
});
