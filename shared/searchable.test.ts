/*
 * Pins down which rows a typed search finds and in what order names rank. The tables run whole
 * searches through searchFor, first with rows that must match and then with near misses that must
 * not. Later tests cover rows of several texts, telephone numbers, the marking of a word in a name
 * and the ranking.
 */
import { expect, test } from "vitest";
import { longestSearch, nameRankFor, phoneSign, placeInName, searchFor, withoutAccents } from "./searchable.ts";

// The last rows are limits: a lone dash stays a word when nothing else is typed, a text is cut to
// longestSearch, and an empty search has no patterns and so finds every row.
test.each([
  ["epices", "Épices"],
  ["ÉPICES", "epices"],
  ["oeufs", "Œufs frais"],
  ["œufs", "OEUFS"],
  ["co", "Cœur de palmier"],
  ["coe", "Cœur de palmier"],
  ["acucar", "AÇÚCAR MASCAVADO"],
  ["pão", "Pa\u0303o de forma"],
  ["pa\u0303o", "Pão de forma"],
  ["ёлка", "Ёлка"],
  ["Mahugnɔ́n", "Mahugnɔ́n Sɛ́nami"],
  ["أحمد", "أحمد"],
  ["ελιές", "ΕΛΙΈΣ"],
  ["içim", "İçim"],
  ["lait d'amande", "Lait d’amande"],
  ["50%_[a-z]*?\\", "Remise 50%_[A-Z]*?\\"],
  ["jean 32", "Jean slim 32"],
  ["riz 2", "Riz 25 kg"],
  ["riz 5 kg", "Riz 5kg"],
  [" jour  creme ", "Crème de jour"],
  ["Chemise Oxford - Bleu M", "Chemise Oxford Bleu M"],
  ["- promo", "Riz - promo"],
  ["jean pa", "Jean-Paul"],
  ["10 000", "Recharge 10 000 F"],
  ["bon bon", "Bonbon"],
  ["Robe robe longue", "Robe robe longue"],
  ["eau be", "Eau de beauté"],
  ["eau be", "Beauté d’eau"],
  ["sa ma", "Savon de Marseille"],
  ["ko ko", "Kossi Kouassi"],
  ["savon sav", "Savon savonnette"],
  ["-", "T-shirt"],
  ["x".repeat(longestSearch + 1), "x".repeat(longestSearch)],
  ["", "Riz"],
])("%s finds %s", (typed, text) => {
  expect(searchFor(typed)(text)).toBe(true);
});

// "66 66" and "crème CREME" fail because a word typed twice, compared without accents and
// capitals, needs two places. The last two rows show that signs are sought literally.
test.each([
  ["onde", "Œufs"],
  ["cour", "Cœur"],
  ["jean 32", "Jean slim 34"],
  ["chemise m", "Chemise - L"],
  ["short s", "Short - M"],
  ["t-shirt coton s", "T-shirt coton - M"],
  ["chemise slim s", "Chemise slim M"],
  ["60 w lot de 6", "Ampoule 60 W lot de 2"],
  ["riz 5", "Riz 25 kg 6180000000065"],
  ["riz 2 kg", "Riz 25 kg"],
  ["riz 5kg", "Riz 25kg"],
  ["eau 5 l", "Eau 1,5 L"],
  ["polo m", "Polo homme - L"],
  ["66 66", "CUST-000066"],
  ["crème CREME", "Crème 5 kg"],
  ["tshirt", "T-shirt"],
  ["50_", "50%"],
  ["ri.", "Riz"],
])("%s does not find %s", (typed, text) => {
  expect(searchFor(typed)(text)).toBe(false);
});

test("the words may stand in several texts of a row, where a code can repeat the name", () => {
  expect(searchFor("chemise m")("Chemise", "L", "CHEMISE-L")).toBe(false);
  // The S of "SHO-M" begins a word, but a short word may do so only in a text that holds another
  // searched word, and "SHORT" isn't in that one.
  expect(searchFor("short s")("Short M", "SHO-M")).toBe(false);
  expect(searchFor("eau 1 l lot de 6")("Eau 1 L lot de 4", "6180000000119")).toBe(false);
  expect(searchFor("body 6 mois lot de 6")("Body 12 mois lot de 4", "6180000000119")).toBe(false);
  expect(searchFor("32 jean")("Jean", null, "SLIM-32")).toBe(true);
  // Null and undefined are joined as empty texts, not as the word "null".
  expect(searchFor("null")("Jean", null, undefined)).toBe(false);
});

// Three digits such as "001" match across the groups, but two only at a number's beginning, so
// "44" fails.
test.each([
  ["(229) 97000001", true],
  ["awa 97-00", true],
  ["awa 001", true],
  ["awa 97", true],
  ["awa 44", false],
  ["chambre 9", false],
  ["chambre 12 97 00 00 01", true],
  ["95 44 55 66", true],
  ["66 55 44 95", false],
  ["97 00 00 01", true],
  ["97 97 00 01", false],
  ["chambre 12 97000001", true],
  ["koffi 97000001", false],
])("%s finds Awa by her telephone number: %s", (typed, isFound) => {
  expect(searchFor(typed)("Awa", "Chambre 12", `${phoneSign}+229 97 00 00 01 / 95 44 55 66`)).toBe(isFound);
});

test("a number in a name is not sought at the beginning of somebody else's telephone number", () => {
  // The digits in the name "Table 02" rule out the two-digit match that "Kofi" allows below.
  expect(searchFor("table 07")("Table 02", null, `${phoneSign}07 11 22 33`)).toBe(false);
  expect(searchFor("kofi 07")("Kofi", "CUST-000002", `${phoneSign}07 11 22 33`)).toBe(true);
});

test.each([
  ["eau", "Eaux", "Eau"],
  ["oe", "Cœur", "œ"],
  ["pao", "O pa\u0303o", "pa\u0303o"],
])("%s is marked in %s", (word, name, marked) => {
  // The positions count in the original name, where "œ" is one letter although it is compared as
  // two.
  const { start, end } = placeInName(name, word) ?? {};
  expect(name.slice(start, end)).toBe(marked);
});

test("the exact name comes first, then names that begin with the text", () => {
  const names = ["Eau", "EAU ", "Eau de Javel", "Allumettes Fleur d’Eau"];
  // "EAU " ranks 1, not 0, because its trailing space is kept in the comparison.
  expect(names.map(nameRankFor(" eau"))).toEqual([0, 1, 1, 2]);
  expect(nameRankFor("riz promo")("Riz - Promo")).toBe(0);
});

test("a text without accents keeps its case", () => {
  expect(withoutAccents("Caissière d’Œuvres")).toBe("Caissiere d'Oeuvres");
});
