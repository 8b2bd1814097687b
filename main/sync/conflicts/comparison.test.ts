import { expect, test } from "vitest";
import { buildConflictComparison } from "./comparison.ts";

const payload = (rows: object[], cloudStoreId = "store") =>
  JSON.stringify({ schemaVersion: 1, module: "CATALOG", cloudStoreId, rows });

test("lists what differs in the business data, local rows first", () => {
  const local = [
    { id: "A", code: "a" },
    { id: "B", price: 1, phone: "97" },
    { id: "C", updatedAt: "1" },
    { name: "no id" },
  ];
  const remote = [
    { id: "D", entity: "VARIANT" },
    { id: "B", price: 2, name: "b", phone: null },
    { id: "C", updatedAt: "2" },
  ];
  expect(buildConflictComparison(payload(local), payload(remote), "SUPPLIERS_SNAPSHOT_V1")).toEqual({
    available: true,
    localItemCount: 4,
    remoteItemCount: 3,
    differenceCount: 3,
    localOnlyCount: 1,
    remoteOnlyCount: 1,
    changedCount: 1,
    differences: [
      { kind: "LOCAL_ONLY", entityType: "ITEM", entityId: "A", name: "a" },
      {
        kind: "CHANGED",
        entityType: "ITEM",
        entityId: "B",
        name: "b",
        values: [
          { member: "name", here: null, cloud: "b" },
          { member: "phone", here: "97", cloud: null },
        ],
      },
      { kind: "REMOTE_ONLY", entityType: "VARIANT", entityId: "D", name: null },
    ],
  });
});

test.each([
  ["the counts of a cash day", "closingCountedCashCents", (count: number) => ({ closingCountedCashCents: count })],
  ["what an order has received", "quantityReceived", (count: number) => ({ items: [{ quantityReceived: count }, {}] })],
])("shows %s", (_, member, recordWith) => {
  const [local, remote] = [payload([{ id: "A", ...recordWith(2) }]), payload([{ id: "A", ...recordWith(3) }])];
  const { differences } = buildConflictComparison(local, remote, "ANY");
  expect(differences[0]?.values).toEqual([{ member, here: 2, cloud: 3 }]);
});

const products = Array.from({ length: 12 }, (_, number) => ({ entity: "PRODUCT", id: `p${number}` }));

test.each([
  ["many differences", payload([]), { available: true, localOnlyCount: 12, differences: { length: 5 } }],
  ["no cloud payload", null, { available: false, localItemCount: 12, remoteItemCount: null, differenceCount: 0 }],
  ["another store's catalog", payload(products, "other"), { available: false, remoteItemCount: 12 }],
  ["an invalid catalog", payload([{ id: "p0" }]), { available: false, differences: [] }],
])("compares a catalog chunk with %s", (_, remote, expected) => {
  expect(buildConflictComparison(payload(products), remote, "CATALOG_SNAPSHOT_V1")).toMatchObject(expected);
});
