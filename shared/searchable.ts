// How a search finds texts, the same everywhere: what is typed and what is stored lose their capitals and accents, since the
// touch keyboard has none, and then every typed word has to stand in the texts of one row.

const plainLetters = new Map([
  ["Œ", "Oe"],
  ["œ", "oe"],
  ["Æ", "Ae"],
  ["æ", "ae"],
  ["’", "'"],
]);

/** Each letter is brought into its plain form once, since a search compares many texts. */
function plainLetter(letter: string): string {
  const known = plainLetters.get(letter);
  if (known !== undefined) return known;
  const plain = letter.normalize("NFD").replaceAll(/[\u0300-\u036f]/g, "");
  plainLetters.set(letter, plain);
  return plain;
}

/** "Caissière d’été" becomes "Caissiere d'ete". */
export const withoutAccents = (text: string): string => text.replaceAll(/[^\0-\x7f]/gu, plainLetter);

/** What is compared. Capitals, since small letters differ by their place in some scripts: "ΣΑΣ" is "σας". */
const plainText = (text: string): string => withoutAccents(text).toUpperCase();

/** A longer text, which can only have been pasted by mistake, is cut. */
export const longestSearch = 180;

/** A dash that stands alone is no word: between a product and its variant it is written in some places only. */
export function searchedWords(search: string): string[] {
  const words = search.slice(0, longestSearch).split(/\s+/).filter(Boolean);
  const withoutDashes = words.filter((word) => !/^[-–]$/.test(word));
  return withoutDashes.length > 0 ? withoutDashes : words;
}

/** Each word once, as it is compared. */
export const distinctWords = (search: string): string[] => [...new Set(searchedWords(search).map(plainText))];

/**
 * The test whether a row is found: each word stands in one of its texts, and beside other words at a place of its own, so
 * that the "m" of "chemise m" is not the one in "Chemise".
 */
export function searchFor(search: string): (...texts: readonly (string | null | undefined)[]) => boolean {
  const words = searchedWords(search).map(plainText);
  const places = words.map((word, index) => ({ word, ...placeOf(word, index === words.length - 1) }));
  const longestFirst = places
    .filter(({ word }, index) => words.indexOf(word) === index)
    .sort((one, other) => other.word.length - one.word.length);
  return (...texts) => {
    const text = plainText(texts.join("\n"));
    if (!words.every((word) => text.includes(word))) return false;
    if (words.length < 2) return true;
    let rest = text.split("\n");
    const hasSeveral = rest.map((part) => places.filter(({ beside }) => beside.test(part)).length > 1);
    // A word takes one place in each text, since a code can repeat the name.
    return longestFirst.every(({ best, alone, beside }) => {
      const before = rest;
      rest = before.map((part, index) =>
        part.replace(best.test(part) ? best : hasSeveral[index] ? beside : alone, "\0"),
      );
      return rest.some((part, index) => part !== before[index]);
    });
  };
}

/**
 * Where a word stands beside others: as a whole word, or else anywhere. Up to two letters or three digits stand in many
 * texts by chance, most of all in codes. So they are a whole word: "riz 5 kg" is neither the one of 25 kg nor one with a 5
 * in its barcode. Only where another word stands, too, may they begin one, and a number only while it is typed.
 */
function placeOf(word: string, isLast: boolean): Record<"best" | "alone" | "beside", RegExp> {
  const text = word.replaceAll(/[\\^$.*+?()[\]{}|]/g, "\\$&");
  const endsInNumber = /\d$/.test(word);
  const beginning = new RegExp(`${/^\d/.test(word) ? "(?<!\\d[.,]?)" : "(?<!\\p{Lu})"}${text}`, "u");
  const whole = new RegExp(`${beginning.source}${endsInNumber ? "(?![.,]?\\d)" : "(?!\\p{Lu})"}`, "u");
  // "5kg" is as short as the "5" in it.
  if (/^(?:\d{1,3}(?!\d)|..?$)/u.test(word)) {
    return { best: whole, alone: whole, beside: endsInNumber && !isLast ? whole : beginning };
  }
  const anywhere = new RegExp(text, "u");
  return { best: beginning, alone: anywhere, beside: anywhere };
}

/**
 * The telephone number in a search, without the signs that group its digits, and the words beside it. One or two digits
 * beside a name are no number.
 */
export function phoneIn(search: string): { digits: string; others: string } {
  const isOfPhone = (word: string) => /^[+\d().-]+$/.test(word);
  const words = searchedWords(search);
  const others = words.filter((word) => !isOfPhone(word)).join(" ");
  const digits = words.filter(isOfPhone).join("").replaceAll(/\D/g, "");
  return { digits: others && digits.length < 3 ? "" : digits, others };
}

/** The same for people and companies, who are also found by their telephone number however it is grouped. */
export function searchForContact(search: string) {
  const { digits, others } = phoneIn(search);
  const [isFound, isOther] = [searchFor(search), searchFor(others)];
  return (phone: string | null, ...texts: readonly (string | null)[]): boolean =>
    isFound(...texts) || (digits !== "" && isOther(...texts) && !!phone?.replaceAll(/\D/g, "").includes(digits));
}

/** Between which letters a name has this word; null if it hasn't. The "œ" of "Œufs" counts as two when they are compared. */
export function placeInName(name: string, word: string): { start: number; end: number } | null {
  const found = plainText(name).indexOf(plainText(word));
  if (found < 0) return null;
  const lengthUntil = (index: number) => plainText(name.slice(0, index)).length;
  let start = 0;
  while (lengthUntil(start + 1) <= found) start++;
  let end = start + 1;
  while (end < name.length && lengthUntil(end + 1) <= found + plainText(word).length) end++;
  return { start, end };
}

/** The order of found names: 0 for the name that was searched, 1 for those that begin with the text, 2 for the others. */
export function nameRankFor(search: string): (name: string) => number {
  const inWords = (text: string) => plainText(text).replaceAll(/[\s–-]+/g, " ");
  const start = inWords(searchedWords(search).join(" "));
  return (name) => {
    const plain = inWords(name);
    return plain === start ? 0 : plain.startsWith(start) ? 1 : 2;
  };
}
