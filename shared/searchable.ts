// How a search finds texts, the same everywhere: each of its words counts, in any order, and accents don't, since the
// touch keyboard has none.

const plainLetters: Record<string, string> = { Œ: "Oe", œ: "oe", Æ: "Ae", æ: "ae", "’": "'" };

/** "Caissière d’été" becomes "Caissiere d'ete". */
export const withoutAccents = (text: string): string =>
  text.normalize("NFD").replaceAll(/[\u0300-\u036fŒœÆæ’]/g, (letter) => plainLetters[letter] ?? "");

/** A longer text, which can only have been pasted by mistake, is cut. */
export const longestSearch = 180;

/** A dash that stands alone is no word: between a product and its variant it is written in some places only. */
export function searchedWords(search: string): string[] {
  const words = search.slice(0, longestSearch).split(/\s+/).filter(Boolean);
  const withoutDashes = words.filter((word) => !/^[-–]$/.test(word));
  return withoutDashes.length > 0 ? withoutDashes : words;
}

/** The plain letters, each with all that are written in its place. */
const forms = new Map([["'", "'’"]]);
for (const [first, last] of [
  [0xc0, 0x24f],
  [0x400, 0x4ff],
  [0x1e00, 0x1eff],
] as const) {
  for (let code = first; code <= last; code++) {
    const letter = String.fromCharCode(code);
    const plain = withoutAccents(letter);
    const isAccented = plain !== letter && plain.length === 1 && plain === plain.toLowerCase();
    if (isAccented) forms.set(plain, (forms.get(plain) ?? plain) + letter);
  }
}

function letterPattern(letter: string): string {
  const written = forms.get(letter);
  // An accent can also be a character of its own, after its letter.
  return written ? `[${written}][\u0300-\u036f]*` : letter.replace(/[\\^$.*+?()[\]{}|]/, "\\$&");
}

/**
 * A pattern is far faster than bringing each text into a plain form. "oe" also stands for "œ", of which the last typed "o"
 * may be the beginning.
 */
const textPattern = (text: string): string =>
  withoutAccents(text)
    .toLowerCase()
    .replaceAll(/([oa])(e|$)|./g, (letters, vowel?: string) => {
      const plain = Array.from(letters, letterPattern).join("");
      return vowel ? `(?:${plain}|${vowel === "o" ? "œ" : "æ"})` : plain;
    });

/** Where a text has this word. */
export const wordPattern = (word: string): RegExp => new RegExp(textPattern(word), "i");

/** Each word once, whatever its capitals and accents. */
export function distinctWords(search: string): string[] {
  const words = new Map(searchedWords(search).map((word) => [withoutAccents(word).toLowerCase(), word]));
  return [...words.values()];
}

/**
 * The test whether a row is found: each word stands in one of its texts, and at a place of its own, so that the "m" of
 * "chemise m" is not the one in "Chemise". Beside other words, a short number begins a number: the "5" of "riz 5" is not
 * one in a barcode.
 */
export function searchFor(search: string): (...texts: readonly (string | null | undefined)[]) => boolean {
  const words = distinctWords(search).toSorted((one, other) => other.length - one.length);
  const isShortNumber = (word: string) => words.length > 1 && /^\d{1,3}$/.test(word);
  const sources = words.map((word) => (isShortNumber(word) ? `(?<!\\d)${word}` : textPattern(word)));
  const patterns = sources.map((source) => ({
    anywhere: new RegExp(source, "i"),
    atBeginning: new RegExp(`(?<![^\\s'’(/-])${source}`, "i"),
  }));
  return (...texts) => {
    const text = texts.join("\n");
    if (!patterns.every(({ anywhere }) => anywhere.test(text))) return false;
    let rest = text.split("\n");
    // A word takes one place in each text. That of "eau" is the one that begins a word, so "eau be" finds "Eau de beauté".
    return patterns.every(({ anywhere, atBeginning }) => {
      const before = rest;
      rest = before.map((part) => part.replace(atBeginning.test(part) ? atBeginning : anywhere, "\0"));
      return rest.some((part, index) => part !== before[index]);
    });
  };
}

/** The order of found names: 0 for the name that was searched, 1 for those that begin with the text, 2 for the others. */
export function nameRankFor(search: string): (name: string) => number {
  const start = `^${searchedWords(search).map(textPattern).join("[\\s–-]+")}`;
  const [whole, beginning] = [new RegExp(`${start}$`, "i"), new RegExp(start, "i")];
  return (name) => (whole.test(name) ? 0 : beginning.test(name) ? 1 : 2);
}
