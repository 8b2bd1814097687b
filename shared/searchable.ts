// How texts are compared where they are typed: the touch keyboard has no accents.

const ligatures: Record<string, string> = { Œ: "Oe", œ: "oe", Æ: "Ae", æ: "ae" };

/** "Caissière" becomes "Caissiere". */
export const withoutAccents = (text: string): string =>
  text.normalize("NFD").replaceAll(/[\u0300-\u036fŒœÆæ]/g, (letter) => ligatures[letter] ?? "");

/**
 * What `searchable` puts in the place of a letter, kept because a search reads whole tables. The dash between a product
 * and its variant goes, as it is written in some places only: "Chemise - M" is "chemise m".
 */
const plainForms = new Map([
  [" -", ""],
  ["’", "'"],
]);

function plainForm(letter: string): string {
  const plain = plainForms.get(letter) ?? withoutAccents(letter);
  plainForms.set(letter, plain);
  return plain;
}

/** The form in which searches compare texts: " Œufs d’Été" becomes "oeufs d'ete". */
export const searchable = (text: string): string =>
  text
    .replaceAll(/[^\0-\x7f]| -(?!\S)/g, plainForm)
    .trim()
    .toLowerCase();
