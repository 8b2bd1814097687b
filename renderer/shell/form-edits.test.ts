import { expect, test } from "vitest";
import { hasEdits, withEdits } from "./form-edits.ts";

const rice = { id: "rice", name: null };
const salt = { id: "salt", name: null };
const filled = { price: "600", phone: "", active: true, keys: new Set(["a", "b"]), targets: { PRODUCT: [rice] } };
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
    { targets: { PRODUCT: [{ id: "oil", name: null }, salt] } },
  ],
  ["a chosen image waits for its save", { imageData: "data:" }, { phone: "97" }, { imageData: "data:", phone: "97" }],
])("%s", (_, typed, changed, expected) => {
  const form: Form = { ...filled, ...typed };
  expect(withEdits<Form>({ ...filled, ...changed }, filled, form)).toEqual({ ...filled, ...expected });
  expect(hasEdits(filled, form)).toBe(true);
});

test("names that arrive late are no edits", () => {
  const named = { ...filled, targets: { PRODUCT: [{ id: "rice", name: "Riz" }] } };
  expect(hasEdits(filled, named)).toBe(false);
  expect(withEdits<object>(named, filled, filled)).toEqual(named);
});
