import { searchFor } from "../searchable.ts";
import { paymentMethodCodes } from "../settings/payment-methods.ts";
import type { ParametersOf, ParameterValues, StoredKey, TextGroup, TranslationKey } from "./keys.ts";
import { flatten, nodeAt, type Text } from "./text.ts";
import { texts } from "./texts/index.ts";

export { type Dictionary, dictionaries, readPath } from "./dictionaries.ts";
export type { LabelKey, ParametersOf, ParameterValues, StoredKey, TextGroup, TranslationKey } from "./keys.ts";

/** In the order in which each text lists its translations. */
export const supportedLanguageCodes = ["fr", "en", "pt"] as const;
export type Language = (typeof supportedLanguageCodes)[number];
const defaultLanguage: Language = "fr";
const languageLocales: Readonly<Record<Language, string>> = { fr: "fr", en: "en", pt: "pt-PT" };
export const languageOptions: readonly { code: Language; label: string }[] = [
  { code: "fr", label: "Français" },
  { code: "en", label: "English" },
  { code: "pt", label: "Português" },
];

function isSupportedLanguageCode(value: unknown): value is Language {
  return supportedLanguageCodes.some((code) => code === value);
}

export function normalizeLanguageCode(value: unknown): Language {
  return isSupportedLanguageCode(value) ? value : defaultLanguage;
}

export function localeForLanguage(value: unknown): string {
  return languageLocales[normalizeLanguageCode(value)];
}

/** Shops that work in English write the day before the month. */
export function dateLocaleForLanguage(value: unknown): string {
  const locale = localeForLanguage(value);
  return locale === "en" ? "en-GB" : locale;
}

/** Returns the translated text, or the key itself if it has none. */
export function translate<Key extends TranslationKey | StoredKey>(
  language: unknown,
  key: Key,
  ...[parameters]: ParametersOf<Key>
): string {
  const text = readText(key)?.[supportedLanguageCodes.indexOf(normalizeLanguageCode(language))];
  return interpolate(text?.replaceAll("Windows", systemName) ?? key, parameters);
}

/** The texts about printers are written for Windows, where most tills run. Elsewhere they name the system in use. */
const systemName = () => ({ Lin: "Linux", Mac: "macOS" })[navigator.platform.slice(0, 3)] ?? "Windows";

/** `translate` in a language that is already chosen. */
export type Translate = <Key extends TranslationKey | StoredKey>(key: Key, ...parameters: ParametersOf<Key>) => string;

/**
 * The key of a text that is chosen by a stored value: `storedKey("promotions.status", promotion.status)`.
 * A value without a text of its own reads as `otherwise`, where that is given.
 */
export function storedKey(group: TextGroup, value: string, otherwise?: string): StoredKey {
  const key = `${group}.${value}`;
  const known = otherwise === undefined || readText(key) !== undefined;
  return (known ? key : `${group}.${otherwise}`) as StoredKey;
}

/** A text in its three languages. */
export function readText(key: string): Text | undefined {
  const node = nodeAt(texts, key);
  return Array.isArray(node) ? (node as unknown as Text) : undefined;
}

let textsByFrench: ReadonlyMap<string, Text> | undefined;
/** Sentences of the service that name something: `{name}` stands for any words. */
let sentencePatterns: readonly [RegExp, Text][] | undefined;

/** A French sentence of the service in the given language; undefined when no text has these very words. */
export function translateSentence(language: Language, french: string): string | undefined {
  if (language === "fr") return french;
  const place = supportedLanguageCodes.indexOf(language);
  textsByFrench ??= new Map(flatten(texts).map(([, text]) => [text[0], text]));
  const text = textsByFrench.get(french);
  if (text) return text[place];
  sentencePatterns ??= flatten(texts.serviceSentences)
    .filter(([, [sentence]]) => sentence.includes("{"))
    .map(([, text]) => [patternOf(text[0]), text]);
  for (const [pattern, text] of sentencePatterns) {
    const words = pattern.exec(french)?.groups;
    if (!words) continue;
    const { permission } = words;
    const named = permission && { permission: translateSentence(language, permission) ?? permission };
    return interpolate(text[place] ?? french, { ...words, ...named });
  }
  return undefined;
}

/** The same for a message that joins several such sentences. What has no translation stays French. */
export function translateMessage(language: Language, french: string): string {
  const sentences = french.split(/(?<=[.:]) /);
  const translated: string[] = [];
  while (sentences.length > 0) {
    const known = [1, 2].find(
      (count) => translateSentence(language, sentences.slice(0, count).join(" ")) !== undefined,
    );
    const text = sentences.splice(0, known ?? 1).join(" ");
    translated.push(translateSentence(language, text) ?? text);
  }
  return translated.join(" ");
}

let storedWordPatterns: readonly { pattern: RegExp; text: Text }[] | undefined;

/** What the system itself has stored, such as "Vente TV-MAIN-1", in the given language; people's own words unchanged. */
export function translateStoredWords(language: Language, stored: string): string {
  storedWordPatterns ??= Object.values(texts.storedWords).map((text) => ({ pattern: patternOf(text[0]), text }));
  for (const { pattern, text } of storedWordPatterns) {
    const match = pattern.exec(stored);
    if (!match) continue;
    const method = match.groups?.method;
    const named = method && { method: translate(language, storedKey("sales.paymentMethods", method)) };
    return interpolate(text[supportedLanguageCodes.indexOf(language)] ?? stored, { ...match.groups, ...named });
  }
  return stored;
}

/**
 * The stored words that are shown with this word in the given language only, as patterns for GLOB: "venda" gives
 * "Vente [A-Z0-9]*". What is stored with the word itself needs no pattern.
 */
export function storedWordsShownWith(language: Language, word: string): string[] {
  const place = supportedLanguageCodes.indexOf(language);
  const isFound = searchFor(word);
  const hasWord = (text: string, method = "") => isFound(interpolate(text, { method }).replaceAll(/\{\w+\}/g, " "));
  const storedAs = (french: string, method: string) =>
    interpolate(french, { method, reference: "[A-Z0-9]*" }).replaceAll(/\{\w+\}/g, "*");
  return Object.values(texts.storedWords).flatMap((text) => {
    const [french, shown = french] = [text[0], text[place]];
    if (hasWord(french)) return [];
    if (hasWord(shown)) return storedAs(french, "*");
    const nameOf = (method: string) => translate(language, storedKey("sales.paymentMethods", method));
    return paymentMethodCodes
      .filter((method) => hasWord(shown, nameOf(method)) && !hasWord(french, method))
      .map((method) => storedAs(french, method));
  });
}

const wholeNumber = "\\d+";

/** What may stand in the place of a parameter; in any other, everything. */
const parameterPatterns: Readonly<Record<string, string>> = {
  count: wholeNumber,
  total: wholeNumber,
  applied: wholeNumber,
  conflicts: wholeNumber,
  rejected: wholeNumber,
  same: wholeNumber,
  reference: "POS|[A-Z0-9]+(?:-[A-Z0-9]+)+",
  method: paymentMethodCodes.join("|"),
};

const patternOf = (french: string): RegExp =>
  new RegExp(
    `^${french
      .replaceAll(/[.?()]/g, "\\$&")
      .replaceAll(/\{(\w+)\}/g, (_, name) => `(?<${name}>${parameterPatterns[name] ?? "[^]*"})`)}$`,
  );

export function interpolate(text: string, parameters?: ParameterValues): string {
  if (!parameters) return text;
  return text.replace(/\{(\w+)\}/g, (placeholder, name) =>
    Object.hasOwn(parameters, name) ? String(parameters[name] ?? placeholder) : placeholder,
  );
}
