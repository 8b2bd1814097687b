/*
 * Runs the per-field merge on plain values and compares the plan lists and kept states, with no
 * database involved. The histories `agreed` and `inConflict` are themselves built by mergeFields,
 * the second on top of the first, and then serve as the starting point of later cases for both
 * mergeFields and confirmFields.
 */
import { expect, test } from "vitest";
import { confirmFields, type FieldStates, type FieldValue, fingerprint, mergeFields } from "./three-way-merge.ts";

/** What is known of one field that both sides last held as "A". */
const agreed = mergeFields({}, { field: "A" }, { field: "A" }, []).fields;
/**
 * Local "B" and remote "C" have both left the common "A", so the state keeps the hash of "A" as
 * common, takes that of "C" as remote, and sets conflict.
 */
const inConflict = mergeFields(agreed, { field: "B" }, { field: "C" }, []).fields;

test.each<[string, FieldStates, FieldValue, FieldValue, boolean, string[], string | undefined]>([
  ["equal lists in another order", {}, ["b", "a", "b"], ["a", "b"], false, [], undefined],
  ["equal, though denied", {}, "A", "A", true, [], undefined],
  ["no common value", {}, "A", "B", false, ["preserved", "requiresReview"], "initial_divergence"],
  ["changed in the cloud", agreed, "A", "B", false, ["apply"], undefined],
  [
    "changed in the cloud, denied",
    agreed,
    "A",
    "B",
    true,
    ["preserved", "requiresReview"],
    "protected_or_unverified_field",
  ],
  ["changed here", agreed, "B", "A", false, ["preserved"], "local_change_pending"],
  [
    "changed on both sides",
    agreed,
    "B",
    null,
    false,
    ["preserved", "conflicts", "requiresReview"],
    "concurrent_changes",
  ],
  [
    "in conflict, undone here",
    inConflict,
    "A",
    "C",
    false,
    ["preserved", "conflicts", "requiresReview"],
    "concurrent_changes",
  ],
  ["in conflict, then equal", inConflict, "B", "B", false, [], undefined],
])("merges a field: %s", (_, known, local, remote, isDenied, lists, reason) => {
  const { plan, fields } = mergeFields(known, { field: local }, { field: remote }, isDenied ? ["field"] : []);
  // The names come out in the key order of emptyPlan, so an expected list must be written as
  // apply, preserved, conflicts, requiresReview.
  expect(Object.entries(plan).flatMap(([list, names]) => (names.length > 0 ? [list] : []))).toEqual(lists);
  expect([fields.field?.reason, fields.field?.remoteHash]).toEqual([reason, fingerprint(remote)]);
});

test.each([false, true])("two resets of a PIN are decided by time, also if they were in conflict: %s", (conflict) => {
  const hash = fingerprint("A");
  // Both sides have left "A". Without a later local reset the base becomes "B", so "C" looks like
  // a change of the cloud alone and is applied; with one the base becomes "C", and "B" stays as a
  // pending local change.
  const known = { pinHash: { commonHash: hash, remoteHash: hash, conflict } };
  const merge = (resetHere: string[]) => mergeFields(known, { pinHash: "B" }, { pinHash: "C" }, [], [], resetHere);
  expect(merge([]).plan).toMatchObject({ apply: ["pinHash"], preserved: [] });
  expect(merge(["pinHash"]).plan).toMatchObject({ apply: [], preserved: ["pinHash"], requiresReview: [] });
});

test("a confirmation ends a review only if this workstation holds the confirmed value", () => {
  // Local "B" is not the confirmed "C", so the open conflict survives the confirmation.
  expect(confirmFields(inConflict, { field: "B" }, { field: "C" })).toEqual(inConflict);
  expect(confirmFields(inConflict, { field: "A" }, { field: "A" })).toEqual(agreed);
  expect(confirmFields({}, { field: "B" }, { field: "A" }).field).toEqual({
    ...agreed.field,
    reason: "local_change_pending",
  });
});
