/*
 * Fixes what a workstation and the cloud must agree on: the digest of a payload, the types let in
 * by the stored flags, the handling of unknown types and the size of chunks.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { stablePayloadHash } from "./digests.ts";
import { rowChunks } from "./envelope.ts";
import { enabledIncomingEventTypes, requiresAggregateConcurrency, writeCapabilityForEvent } from "./event-types.ts";

test("a payload is hashed with its keys in alphabetical order, not in that of their code units", () => {
  // By code units "taxRate" would come before "taxable", since "R" sorts before "b". The undefined
  // member is dropped, but the undefined array item becomes null and so keeps its place.
  const text = '{"a":[null,{"x":1,"X":2}],"taxable":"1970-01-01T00:00:00.000Z","taxRate":null}';
  const payload = { taxRate: null, gone: undefined, taxable: new Date(0), a: [undefined, { X: 2, x: 1 }] };
  expect(stablePayloadHash(payload)).toBe(createHash("sha256").update(text).digest("hex"));
});

test("a workstation accepts aliases and the types of its modules, in bootstrap order", () => {
  expect(enabledIncomingEventTypes(null)).toEqual(["REFERENCE_ALIASES_V1"]);
  expect(enabledIncomingEventTypes('{"sendAuditLogs":true,"syncTaxes":true}')).toEqual([
    "CATALOG_SNAPSHOT_V1",
    "REFERENCE_ALIASES_V1",
    "TAXES_SNAPSHOT_V1",
    "AUDIT_LOG_APPENDED_V1",
  ]);
});

// Plain objects inherit a member called "constructor", so a lookup that did not ask for own
// members would take it for a known type.
test("an unknown type is a versioned operation, even if objects have a member of its name", () => {
  expect(requiresAggregateConcurrency("constructor")).toBe(true);
  expect(writeCapabilityForEvent("constructor")).toBe("sync:write:operations");
});

// 201 rows need ceil(201 / 100) = 3 chunks, and zero rows still give one empty chunk.
test.each([
  [0, [0]],
  [100, [100]],
  [201, [100, 100, 1]],
])("%i rows travel in chunks of %j", (length, sizes) => {
  expect(rowChunks(Array.from({ length })).map((chunk) => chunk.length)).toEqual(sizes);
});
