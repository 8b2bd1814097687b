// Names stand as in a dictionary: neither case nor accents count, and "œ" is "oe".

/** Which accented letters count as which plain ones, in names that have one of the letters in `marks`. */
interface Alphabet {
  readonly marks: string;
  readonly forms: ReadonlyMap<string, string>;
}

function alphabet(marks: string, accented: Readonly<Record<string, string>>): Alphabet {
  const inBothCases = (letters: string) => [...letters, ...letters.toUpperCase()];
  const forms = Object.entries(accented).flatMap(([plain, letters]) =>
    inBothCases(letters).map((letter) => [letter, plain] as const),
  );
  return { marks: inBothCases(marks).join(""), forms: new Map([...forms, ["’", "'"]]) };
}

/**
 * Portuguese, others and French, which has every name without a mark. An index holds the plain names, so a change here
 * needs a migration. With one alphabet for all, SQLite before version 3.46 could not open the file: it nests 28 calls.
 */
export const alphabets: readonly Alphabet[] = [
  alphabet("áãíóõú", { a: "àáâã", c: "ç", e: "èéê", i: "í", o: "óôõ", u: "ú" }),
  alphabet("äåñöùüÿ", { a: "àäå", c: "ç", e: "èéê", n: "ñ", o: "ôö", u: "ùü", y: "ÿ" }),
  alphabet("", { a: "àâ", ae: "æ", c: "ç", e: "èéêë", i: "îï", o: "ô", oe: "œ", u: "û" }),
];

const patterns = alphabets.map(({ marks, forms }) => ({
  forms,
  marks: new RegExp(marks && `[${marks}]`),
  letters: new RegExp(`[A-Z${[...forms.keys()].join("")}]`, "g"),
}));

function plainName(name: string): string {
  const pattern = patterns.find(({ marks }) => marks.test(name));
  return pattern ? name.replace(pattern.letters, (letter) => pattern.forms.get(letter) ?? letter.toLowerCase()) : name;
}

/** The order in which the service lists names. It is 0 for names that differ only in case and accents. */
export function compareNames(one: string, other: string): number {
  const difference = firstDifference(one, other);
  if (difference !== 0) return difference;
  const [first, second] = [plainName(one), plainName(other)];
  return first < second ? -1 : Number(first > second);
}

/** Decides between most names of a large catalog without spelling them out; 0 if an accent comes first. */
function firstDifference(one: string, other: string): number {
  for (let at = 0; at < one.length && at < other.length; at++) {
    const [first, second] = [one.charCodeAt(at), other.charCodeAt(at)];
    if (first > 127 || second > 127) return 0;
    if (first !== second && smallLetter(first) !== smallLetter(second)) return smallLetter(first) - smallLetter(second);
  }
  return 0;
}

const smallLetter = (code: number) => (code >= 65 && code <= 90 ? code + 32 : code);
