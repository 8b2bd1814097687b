import { expect, test } from "vitest";
import { csvCell } from "./csv.ts";

test.each([
  [null, '""'],
  ['a "b"\nc', '"a ""b""\r\nc"'],
  ["=1+1", `"'=1+1"`],
  ["  @SUM(A1)", `"'  @SUM(A1)"`],
  ["\ttab", `"'\ttab"`],
  ["- promo", `"'- promo"`],
  [-12.5, '"-12.5"'],
  ["-3", '"-3"'],
])("writes %j as one harmless field", (value, field) => {
  expect(csvCell(value)).toBe(field);
});
