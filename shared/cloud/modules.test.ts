/*
 * Pins down how stored module flags are read, how modules pull in the ones they require, and what
 * publishing a store switches on. Flags are compared as lists of keys in the order of moduleKeys,
 * so expected lists must follow that order.
 */
import { expect, test } from "vitest";
import { moduleKeys, normalizeModules, parseStoredModules, storeBootstrapModules } from "./modules.ts";

// An absent syncCustomers follows receiveCustomersSuppliers, but a stored null or false keeps such
// a flag off. A requirement is stronger: syncPurchasesReceipts switches syncSuppliers on despite
// its false.
test.each([
  ["not JSON", []],
  ["[]", []],
  ['{"receiveCustomersSuppliers":true,"other":true}', ["syncCustomers", "syncSuppliers", "receiveCustomersSuppliers"]],
  ['{"receiveCustomersSuppliers":true,"syncCustomers":null}', ["syncSuppliers", "receiveCustomersSuppliers"]],
  [
    '{"receivePromotionsTaxes":true,"syncTaxes":false}',
    ["receiveProductsCatalog", "syncCustomers", "syncPromotionsCodes", "receivePromotionsTaxes"],
  ],
  [
    '{"syncPurchasesReceipts":1,"syncSuppliers":false}',
    ["receiveProductsCatalog", "syncSuppliers", "syncPurchasesReceipts"],
  ],
])("the stored flags %s switch on %j", (stored, on) => {
  const flags = parseStoredModules(stored);
  expect(moduleKeys.filter((key) => flags[key])).toEqual(on);
});

test("a required module brings its own requirements along", () => {
  for (const key of moduleKeys) {
    // Had one pass left out a requirement of a requirement, the second would add it and the two
    // would differ.
    const flags = normalizeModules({ [key]: true });
    expect(normalizeModules(flags), key).toEqual(flags);
  }
});

test("publishing a store leaves the audit log and the backups as they are", () => {
  const offIn = (given: object) => {
    const flags = storeBootstrapModules(normalizeModules({ ...given }));
    return moduleKeys.filter((key) => !flags[key]);
  };
  const legacy = ["receiveCustomersSuppliers", "receivePromotionsTaxes"];
  expect(offIn({ sendAuditLogs: true, cloudBackup: true })).toEqual(legacy);
  expect(offIn({})).toEqual(["sendAuditLogs", ...legacy, "cloudBackup"]);
});
