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
export const plainText = (text: string): string => withoutAccents(text).toUpperCase();

/** A longer text, which can only have been pasted by mistake, is cut. */
export const longestSearch = 180;

/** A dash that stands alone is no word: between a product and its variant it is written in some places only. */
export function searchedWords(search: string): string[] {
  const words = search.slice(0, longestSearch).split(/\s+/).filter(Boolean);
  const withoutDashes = words.filter((word) => !/^[-–]$/.test(word));
  return withoutDashes.length > 0 ? withoutDashes : words;
}

/** A word of a search, in plain capitals, and the pattern of the places where it counts. */
export interface SearchedWord {
  text: string;
  pattern: string;
}

/** Stands before a telephone number among the texts of a row, of which a name is the first. */
export const phoneSign = "☎";

/**
 * Each word once: a row is found if all of them stand in its texts, one that is typed twice in two places. Digits in groups
 * are also one number, and so are the last ones of them: "Chambre 12 97 10 20 30".
 */
export function wordsOf(search: string): SearchedWord[] {
  const typed = searchedWords(search).map(plainText);
  // One begins at each group of digits, up to the next word, and each group is one by itself.
  const numbers = typed.flatMap((group, index) => {
    const number = /^(?:[\d+().-]+(?: |$))+/.exec(typed.slice(index).join(" "))?.[0].trim();
    return number ? [group, number] : [];
  });
  return [...new Set(typed)].map((text) => {
    const place = placeOf(text, typed);
    const timesIn = (words: readonly string[]) => words.filter((word) => word === text).length;
    const times = timesIn(typed);
    const places = times > 1 ? `^(?:(?:(?!${place})[^])*${place}){${times}}` : place;
    const inNumbers = numbers.filter((number) => timesIn(number.split(" ")) === times).flatMap(numberPattern);
    return { text, pattern: [places, ...new Set(inNumbers)].join("|") };
  });
}

const escaped = (text: string) => text.replaceAll(/[\\^$.*+?()[\]{}|]/g, "\\$&");
// "5kg" is as short as the "5" in it.
const isShort = (word: string) => /^(?:\d{1,3}(?!\d)|..?$)/u.test(word);
const beginning = (word: string) =>
  isShort(word) ? `(?<!\\p{Lu}(?=\\p{Lu})|\\d[.,]?(?=\\d)|${phoneSign}.*)${escaped(word)}` : escaped(word);

/**
 * Up to two letters or three digits stand in many texts by chance. Beside other words they are a whole word: "riz 5 kg" is
 * not the one of 25 kg. Only in a text with another of the words may they begin one, and a number only while it is typed.
 */
function placeOf(word: string, typed: readonly string[]): string {
  if (typed.length === 1 || !isShort(word)) return escaped(word);
  const whole = `${beginning(word)}(?!(?<=\\p{Lu})\\p{Lu}|(?<=\\d)[.,]?\\d)`;
  if (/\d$/.test(word) && word !== typed.at(-1)) return whole;
  const others = [...new Set(typed.toSpliced(typed.indexOf(word), 1).map(beginning))].join("|");
  const begun = `${notWithin(word, typed)}${beginning(word)}`;
  return `(?:${whole}|${begun}(?=.*(?:${others}))|(?<=(?:${others}).*)${begun})`;
}

/** The "6" of "60 W lot de 6" is not the one in "60", nor the "s" of "t-shirt s" that in "T-shirt". */
const notWithin = (word: string, typed: readonly string[]): string =>
  typed
    .filter((other) => other !== word && other.includes(word))
    .map((other) => [other.slice(0, other.indexOf(word)), other.slice(other.indexOf(word))].map(escaped))
    .map(([before, from]) => `(?<!${before}(?=${from}))`)
    .join("");

/**
 * From three digits on, a number is found in any part of a telephone number, however it is grouped. Two digits are found only
 * at its beginning, behind what all numbers begin with, and not for a name with a number: "Table 07" is one table.
 */
function numberPattern(number: string): string[] {
  const digits = number.match(/\d/g) ?? [];
  const grouped = digits.join("[ \\t\\xa0\\u202f().-]*");
  if (digits.length < 2) return [];
  if (digits.length === 2) return [`(?<=^[^\\d\\n]*\\n[^]*${phoneSign}(?:\\+\\d{3} ?)?(?:01 ?)?)${grouped}`];
  const inPhone = `(?<=${phoneSign}.*)${grouped}`;
  return digits.length === 3 ? [inPhone] : [digits.join(""), inPhone];
}

/** The test whether a row with these texts is found. */
export function searchFor(search: string): (...texts: readonly (string | null | undefined)[]) => boolean {
  const patterns = wordsOf(search).map(({ pattern }) => new RegExp(pattern, "u"));
  return (...texts) => {
    const text = plainText(texts.join("\n"));
    return patterns.every((pattern) => pattern.test(text));
  };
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

/** Those whose whole name was searched, in whatever capitals and accents: "table 1" is not "Table 12". */
export function withWholeName<One>(all: readonly One[], search: string, nameOf: (one: One) => string): One[] {
  const rankOf = nameRankFor(search);
  return all.filter((one) => rankOf(nameOf(one)) === 0);
}
