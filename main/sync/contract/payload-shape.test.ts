/*
 * Runs one payload per case through the shape check, reusing the catalog envelope under other
 * types to show that type and module must match.
 */
import { expect, test } from "vitest";
import { envelopeOf } from "./envelope.ts";
import { validSyncPayload } from "./payload-shape.ts";

const catalog = (rows: object[]) => envelopeOf("CATALOG_SNAPSHOT_V1", "store", rows);
/**
 * The proof named here is a catalog snapshot, which suits a Product but not a User. The entity
 * type alone therefore decides the two alias cases.
 */
const alias = {
  id: "a",
  cloudId: "b",
  sourceEventId: "e",
  sourceRevision: "1",
  sourceEventType: "CATALOG_SNAPSHOT_V1",
};
const aliases = (entityType: string) => ({
  ...envelopeOf("REFERENCE_ALIASES_V1", "store", [{ ...alias, entityType }]),
  sourceDeviceId: "till",
});

// A missing kind passes but null does not, and 101 rows are one more than a chunk may hold.
test.each<[string, unknown, boolean]>([
  ["CATALOG_SNAPSHOT_V1", catalog([{ id: "p", entity: "PRODUCT" }]), true],
  ["CATALOG_SNAPSHOT_V1", catalog([{ id: "p", entity: "PRODUCT", kind: null }]), false],
  ["CATALOG_SNAPSHOT_V1", catalog(Array(101).fill({ id: "p" })), false],
  ["TAXES_SNAPSHOT_V1", catalog([]), false],
  ["REFERENCE_ALIASES_V1", aliases("Product"), true],
  ["REFERENCE_ALIASES_V1", aliases("User"), false],
  ["SALE_CREATED", { saleId: "s" }, true],
  ["UNKNOWN_V1", catalog([]), false],
])("the shape of %s, case %#", (eventType, payload, isValid) => {
  expect(validSyncPayload(eventType, payload)).toBe(isValid);
});
