/*
 * Checks how one value is quoted, escaped and kept from acting as a formula, and how the column
 * separators are then swapped without touching quoted text.
 */
import { expect, test } from "vitest";
import { csvCell, csvForSpreadsheet } from "./csv.ts";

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

// For French, commas inside quotes survive, and those between cells become semicolons.
test("a spreadsheet finds the columns in each language, whatever their texts hold", () => {
  const content = `name,price\n${['Thé, "vert", 5 g', "2,50", ""].map(csvCell).join(",")}`;
  expect(csvForSpreadsheet(content, "en")).toBe(content);
  expect(csvForSpreadsheet(content, "fr")).toBe('name;price\n"Thé, ""vert"", 5 g";"2,50";""');
});
