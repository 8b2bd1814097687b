/*
 * Exercises buildConflictComparison with small JSON payloads: which rows it pairs, which members
 * it shows for a changed row, and when it declares two payloads not comparable. The last test
 * guards the list of compared members instead: it collects the columns of the tables that are
 * merged by row, plus the store settings, and fails for a field that is neither compared nor
 * listed in `unseen`.
 */
import { expect, test } from "vitest";
import { tables } from "../../../schema/tables.ts";
import { comparedMembers } from "../../../shared/cloud/compared-members.ts";
import { storeSettingsSnapshotSchema } from "../contract/snapshots.ts";
import { isMergedByRow } from "../outgoing/merged-collections.ts";
import { outgoingModules } from "../outgoing/modules.ts";
import { buildConflictComparison } from "./comparison.ts";

/**
 * The members beside the rows only matter to the catalog event type, where both envelopes must
 * agree.
 */
const payload = (rows: object[], cloudStoreId = "store") =>
  JSON.stringify({ schemaVersion: 1, module: "CATALOG", cloudStoreId, rows });

test("lists what differs in the business data, local rows first", () => {
  // A has no counterpart, B differs, and C differs only in `updatedAt`, which is no business data.
  // The row without an id counts among the four local items but is not compared.
  const local = [
    { id: "A", code: "a" },
    { id: "B", price: 1, phone: "97" },
    { id: "C", updatedAt: "1" },
    { name: "no id" },
  ];
  // B's price differs too, but is not among the compared members, so only name and phone are
  // expected. B has no local name and takes the cloud's.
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

// The empty second item counts as zero received, so the sums stay 2 and 3.
test.each([
  ["the counts of a cash day", "closingCountedCashCents", (count: number) => ({ closingCountedCashCents: count })],
  ["what an order has received", "quantityReceived", (count: number) => ({ items: [{ quantityReceived: count }, {}] })],
])("shows %s", (_, member, recordWith) => {
  const [local, remote] = [payload([{ id: "A", ...recordWith(2) }]), payload([{ id: "A", ...recordWith(3) }])];
  const { differences } = buildConflictComparison(local, remote, "ANY");
  expect(differences[0]?.values).toEqual([{ member, here: 2, cloud: 3 }]);
});

test("says that one side has deleted the record, whose other values then don't count", () => {
  const [local, remote] = [
    payload([{ id: "A", name: "Fêtes et cadeaux", active: true, deletedAt: null }]),
    payload([{ id: "A", name: "Fêtes", active: false, deletedAt: "2027-01-01T00:00:00.000Z" }]),
  ];
  const { differences } = buildConflictComparison(local, remote, "ANY");
  // The name and `active` differ as well, but the deletion displaces them. Its date has become a
  // boolean by then.
  expect(differences[0]?.values).toEqual([{ member: "deletedAt", here: false, cloud: true }]);
});

/**
 * Twelve exceeds the five differences that are returned, which shows that the counts are taken
 * before the list is cut.
 */
const products = Array.from({ length: 12 }, (_, number) => ({ entity: "PRODUCT", id: `p${number}` }));

test.each([
  ["many differences", payload([]), { available: true, localOnlyCount: 12, differences: { length: 5 } }],
  ["no cloud payload", null, { available: false, localItemCount: 12, remoteItemCount: null, differenceCount: 0 }],
  ["another store's catalog", payload(products, "other"), { available: false, remoteItemCount: 12 }],
  ["an invalid catalog", payload([{ id: "p0" }]), { available: false, differences: [] }],
])("compares a catalog chunk with %s", (_, remote, expected) => {
  expect(buildConflictComparison(payload(products), remote, "CATALOG_SNAPSHOT_V1")).toMatchObject(expected);
});

/** What no page changes, what follows from other fields, and what the machinery needs. */
const unseen =
  `id storeId productId promotionId batchId roleId userId assignedCustomerId cloudExternalId createdByUserId
  updatedByUserId createdAt updatedAt archivedAt expiresAt lastSeenAt lastSyncAt syncStatus kind type imagePath
  supplierCode customerCode stockQuantity hasVariants loyaltyPoints balanceDueCents size color format shoeSize model
  attributes discountValue stackPolicy buyQuantity getQuantity generationMode prefix quantityGenerated usagePolicy
  maxRedemptionsPerCode maxRedemptions redeemedCount codeHash codeEncrypted codeMasked isPrimary globalTaxRateBps`.split(
    /\s+/,
  );

test("whoever chooses between two versions of a record sees every field that people change", () => {
  const kinds = outgoingModules.flatMap(({ eventType, kinds }) => (isMergedByRow(eventType) ? kinds : []));
  const fields = kinds.flatMap(({ table }) => Object.keys(tables[table].columns).map((field) => `${table}.${field}`));
  for (const setting of Object.keys(storeSettingsSnapshotSchema.shape.settings.shape))
    fields.push(`settings.${setting}`);
  const isSeen = (field: string) => Object.hasOwn(comparedMembers, field) || unseen.includes(field);
  // The part before the dot only makes a failure readable. A name in `unseen` therefore exempts
  // that field in every table and in the settings, so check the other tables before adding one.
  expect(fields.filter((field) => !isSeen(field.slice(field.indexOf(".") + 1)))).toEqual([]);
});
