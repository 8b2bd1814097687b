import { expect, test } from "vitest";
import { searchable, withoutAccents } from "./searchable.ts";

test.each([
  ["epices", "Épices"],
  ["ÉPICES", "epices"],
  ["oeufs", "Œufs frais"],
  ["œufs", "OEUFS"],
  ["coe", "Cœur de palmier"],
  ["acucar", "AÇÚCAR MASCAVADO"],
  ["pão", "Pa\u0303o de forma"],
  ["pa\u0303o", "Pão de forma"],
  ["ёлка", "Ёлка"],
  ["lait d'amande", "Lait d’amande"],
  ["50%_[a-z]*?\\", "Remise 50%_[A-Z]*?\\"],
  ["Chemise Oxford - Bleu M", "Chemise Oxford Bleu M"],
  ["chemise oxford bleu", "Chemise Oxford - Bleu M"],
  // Typed as far as the dash, with the blank that follows it.
  ["Chemise Oxford - ", "Chemise Oxford - Bleu M"],
  ["-", "T-shirt"],
])("%s finds %s", (typed, text) => {
  expect(searchable(text)).toContain(searchable(typed));
});

test.each([
  ["onde", "Œufs"],
  ["cour", "Cœur"],
  ["t shirt", "T-shirt"],
  ["50_", "50%"],
])("%s does not find %s", (typed, text) => {
  expect(searchable(text)).not.toContain(searchable(typed));
});

test("a text without accents keeps its case", () => {
  expect(withoutAccents("Caissière d’Œuvres")).toBe("Caissiere d’Oeuvres");
});
