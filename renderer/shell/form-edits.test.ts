/*
 * These cases pin down the three-way merge behind an open form: the values it was filled with,
 * what the user typed over them, and what others have since stored in the record. The first tables
 * call `withEdits` and `hasEdits` directly with small changes to one shared base. The later ones
 * go through `follow`, whose `seen` decides what counts as an edit and what `clashesOf` reports.
 */
import { expect, test } from "vitest";
import { clashesOf, follow, hasEdits, withEdits } from "./form-edits.ts";

const rice = { id: "rice", name: null };
const salt = { id: "salt", name: null };
/**
 * A set and a list of records, so that both kinds of member-by-member merge are covered.
 */
const filled = { price: "600", phone: "", active: true, keys: new Set(["a", "b"]), targets: { PRODUCT: [rice] } };
/**
 * `imageData` is absent from `filled`, so its case passes only if the merge keeps fields that the
 * record doesn't have.
 */
type Form = typeof filled & { imageData?: string };

test.each<[string, Partial<Form>, Partial<Form>, Partial<Form>]>([
  ["another till's price stays", { phone: "97" }, { price: "750" }, { price: "750", phone: "97" }],
  ["the field that both changed is the user's", { price: "650" }, { price: "750" }, { price: "650" }],
  ["an emptied field stays empty", { price: "" }, { phone: "97" }, { price: "", phone: "97" }],
  [
    "both add and both remove",
    { keys: new Set(["b", "c"]) },
    { keys: new Set(["a", "d"]) },
    { keys: new Set(["d", "c"]) },
  ],
  [
    "a removed target stays removed, a new one stays new",
    { targets: { PRODUCT: [salt] } },
    { targets: { PRODUCT: [{ id: "rice", name: "Riz" } as never, { id: "oil", name: null }] } },
    { targets: { PRODUCT: [salt, { id: "oil", name: null }] } },
  ],
  ["a chosen image waits for its save", { imageData: "data:" }, { phone: "97" }, { imageData: "data:", phone: "97" }],
])("%s", (_, typed, changed, expected) => {
  const form: Form = { ...filled, ...typed };
  // With keys a and b at first, b and c typed, and a and d stored: a goes because the user removed
  // it, b because others did, and the new d and c both stay. The order of a set doesn't matter to
  // `toEqual`.
  expect(withEdits<Form>({ ...filled, ...changed }, filled, form)).toEqual({ ...filled, ...expected });
  expect(hasEdits(filled, form)).toBe(true);
});

test("names that arrive late are no edits", () => {
  const named = { ...filled, targets: { PRODUCT: [{ id: "rice", name: "Riz" }] } };
  // Members of a list are matched by id, so a name going from null to "Riz" is not compared at
  // all.
  expect(hasEdits(filled, named)).toBe(false);
  expect(withEdits<object>(named, filled, filled)).toEqual(named);
});

test.each<[string, string[], string[], string[]]>([
  [
    "an order of one's own",
    ["card", "cash", "credit"],
    ["cash", "card", "credit", "points"],
    ["card", "cash", "credit", "points"],
  ],
  ["the order of others", ["cash", "card", "points"], ["credit", "card", "cash"], ["card", "cash", "points"]],
  [
    "the place of what was replaced",
    ["cheque", "card", "credit"],
    ["cash", "card", "credit", "points"],
    ["cheque", "card", "credit", "points"],
  ],
  [
    "the end for what was added, though its neighbour is gone",
    ["cash", "card", "credit", "points"],
    ["cash", "card"],
    ["cash", "card", "points"],
  ],
])("a list keeps %s", (_, typed, changed, expected) => {
  // In the last case "points" was typed after cash, card and credit. Credit is gone, so it goes
  // behind card, the last neighbour still there.
  expect(withEdits(changed, ["cash", "card", "credit"], typed)).toEqual(expected);
});

test.each<[string, object, object, object, object]>([
  ["a value that only others have changed", { phone: "97" }, { price: "750" }, { price: "750", phone: "97" }, {}],
  ["the same change on both sides", { price: "750" }, { price: "750" }, { price: "750" }, {}],
  ["two changes of one value", { price: "650" }, { price: "750" }, { price: "650" }, { price: "750" }],
  [
    "an edited part of a group",
    { name: "Afi" },
    { surname: "Ayi" },
    { name: "Afi", surname: "Dossou" },
    { surname: "Ayi" },
  ],
  [
    "lists that both have ordered",
    { keys: ["b", "c", "a"] },
    { keys: ["c", "a", "b"] },
    { keys: ["b", "c", "a"] },
    { keys: ["c", "a", "b"] },
  ],
])("of %s, a save tells what would be lost", (_, typed, changed, form, clashes) => {
  const seen = { price: "600", phone: "", name: "Akua", surname: "Dossou", keys: ["a", "b", "c"] };
  // Name and surname are decided together: typing "Afi" also keeps the surname "Dossou" against
  // the new "Ayi", which is then reported as a clash.
  const editing = follow({ seen, form: { ...seen, ...typed } }, { ...seen, ...changed }, ["name", "surname"]);
  expect(editing.form).toEqual({ ...seen, ...form });
  expect(Object.fromEntries(clashesOf(editing).map(({ path, value }) => [path.join("."), value]))).toEqual(clashes);
});

test("what is put back after others have changed it counts as unchanged", () => {
  const before = { price: "600" };
  // The price was changed on both sides, so `seen` stays at 600 instead of moving to 750. Typing
  // 600 again therefore equals `seen`, and the stored 750 shows through.
  const { seen } = follow({ seen: before, form: { price: "650" } }, { price: "750" });
  expect(follow({ seen, form: before }, { price: "750" })).toMatchObject({
    form: { price: "750" },
    seen: { price: "750" },
  });
});
