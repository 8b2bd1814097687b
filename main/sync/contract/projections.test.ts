/*
 * Checks when two payloads count as the same business content. A projection is a text that stays
 * equal while only local bookkeeping or order differs, and is null when the content can't be
 * projected. The small builders wrap rows in an envelope, so that each case spreads a base row and
 * changes little, and the tables then expect equal texts or null.
 */
import { expect, test } from "vitest";
import { envelopeOf } from "./envelope.ts";
import {
  catalogBusinessEquivalent,
  catalogBusinessProjection,
  operationalBusinessProjection,
  stableJson,
  usersRbacBusinessProjection,
} from "./projections.ts";

const [createdAt, updatedAt] = ["2026-01-01T00:00:00.000Z", "2026-02-02T00:00:00.000Z"];
/**
 * Spread over a row, these must leave its projection alone. The store differs from the envelope's
 * "store" and the date from the one in the base rows, so a projection that kept either would
 * change.
 */
const local = { storeId: "elsewhere", syncStatus: "SYNCED", updatedAt };

test("stableJson orders by code units and refuses what is not JSON", () => {
  // By code units the capital "C" comes before "a", unlike the alphabetical order used for the
  // payload hash.
  expect(stableJson({ b: [1, null], C: "é", a: true })).toBe('{"C":"é","a":true,"b":[1,null]}');
  const loop: unknown[] = [];
  loop.push(loop);
  // JSON.stringify would drop the undefined member, turn NaN into null and the date into text, and
  // throw on the loop. Here each of them must give null instead.
  for (const value of [undefined, Number.NaN, new Date(), loop]) expect(stableJson({ value })).toBeNull();
});

const catalog = (...rows: object[]) => envelopeOf("CATALOG_SNAPSHOT_V1", "store", rows);
const rice = { entity: "PRODUCT", id: "rice", salePriceCents: 100 };
const bag = { entity: "VARIANT", id: "bag" };

// A product without a kind equals one whose kind is "PRODUCT". A variant gets no such allowance,
// so adding a kind to it breaks the equivalence.
test.each<[string, object[], boolean]>([
  ["order, local members and a missing kind", [bag, { ...rice, ...local, kind: "PRODUCT" }], true],
  ["a price", [{ ...rice, salePriceCents: 101 }, bag], false],
  ["the kind of a variant", [rice, { ...bag, kind: "PRODUCT" }], false],
])("catalog chunks that differ in %s", (_, rows, areEquivalent) => {
  expect(catalogBusinessEquivalent(catalog(rice, bag), catalog(...rows))).toBe(areEquivalent);
});

const access = (...rows: object[]) => usersRbacBusinessProjection(envelopeOf("USERS_RBAC_SNAPSHOT_V1", "store", rows));
const common = { active: true, createdAt, updatedAt: createdAt };
const role = { entity: "ROLE", id: "r", name: "Caisse", description: null, permissionKeys: ["a", "b"], ...common };
const blanks = { roleId: null, email: null, phone: null, passwordHash: null, pinHash: null, deletedAt: null };
const user = { entity: "USER", id: "u", username: "awa", fullName: "Awa", ...blanks, ...common };

/**
 * The amounts agree with each other: 1 - 0 + 0 = 1, of which 1 is paid and 0 remains.
 */
const saleRow = {
  ...{ id: "s", registerId: "r", userId: "u", status: "PAID", createdAt, payments: [] },
  ...{ subtotalCents: 1, discountTotalCents: 0, taxTotalCents: 0, totalCents: 1 },
  ...{ amountPaidCents: 1, amountRemainingCents: 0, items: [{ id: "i", productId: "p", quantity: 1 }] },
};
const operation = (type: "SALE_AGGREGATE_V1" | "CASH_SESSION_AGGREGATE_V1", row: object) =>
  operationalBusinessProjection(type, envelopeOf(type, "store", [row]));
const sale = (changes: object) => operation("SALE_AGGREGATE_V1", { ...saleRow, ...changes });
const sessionRow = { id: "d", registerId: "r", openedById: "u", status: "OPEN", createdAt, openedAt: createdAt };
const session = (changes: object) => operation("CASH_SESSION_AGGREGATE_V1", { ...sessionRow, ...changes });

// The users case also swaps the two rows and the permission keys, so their order must not count.
// The session case puts the local members inside a cash operation, so they must be left out of
// nested rows too.
test.each([
  [
    "users",
    access(role, user),
    access({ ...user, ...local, lastLoginAt: updatedAt }, { ...role, permissionKeys: ["b", "a"] }),
  ],
  ["a sale", sale({}), sale(local)],
  ["a session", session({ cashOperations: [{ id: "o" }] }), session({ cashOperations: [{ id: "o", ...local }] })],
])("local bookkeeping leaves the projection of %s as it is", (_, projection, other) => {
  // Two null projections would be equal as well, so the comparison below proves something only
  // once this one is known to be text.
  expect(projection).toBeTypeOf("string");
  expect(other).toBe(projection);
});

// The second user has another id, so only the username clashes. An unknown member voids the
// projection, whereas the local members above are merely left out.
test.each([
  ["a kind of null", catalogBusinessProjection(catalog({ ...rice, kind: null }))],
  ["a product twice", catalogBusinessProjection(catalog(rice, rice))],
  ["a username twice", access(user, { ...user, id: "v" })],
  ["a permission twice", access({ ...role, permissionKeys: ["a", "a"] })],
  ["an unknown member of a user", access({ ...user, isRootSuperAdmin: true })],
  ["a sale without items", sale({ items: [] })],
  ["a total as text", sale({ totalCents: "1" })],
  ["a cash operation twice", session({ cashOperations: [{ id: "o" }, { id: "o" }] })],
])("%s has no projection", (_, projection) => {
  expect(projection).toBeNull();
});
