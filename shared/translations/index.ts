import type { ParametersOf, ParameterValues, StoredKey, TextGroup, TranslationKey } from "./keys.ts";
import type { Text, TextTree } from "./text.ts";
import { texts } from "./texts/index.ts";

export type { LabelKey, ParametersOf, StoredKey, TextGroup, TranslationKey } from "./keys.ts";

export const supportedLanguageCodes = ["fr", "en", "pt"] as const;
export type Language = (typeof supportedLanguageCodes)[number];
export const defaultLanguage: Language = "fr";
export const languageLocales: Readonly<Record<Language, string>> = { fr: "fr", en: "en", pt: "pt" };
export const languageOptions: readonly { code: Language; label: string }[] = [
  { code: "fr", label: "Français" },
  { code: "en", label: "English" },
  { code: "pt", label: "Português" },
];

export type Dictionary = { readonly [segment: string]: string | Dictionary };

export const dictionaries: Readonly<Record<Language, Dictionary>> = {
  fr: dictionaryOf(texts, 0),
  en: dictionaryOf(texts, 1),
  pt: dictionaryOf(texts, 2),
};

function dictionaryOf(tree: TextTree, language: 0 | 1 | 2): Dictionary {
  return Object.fromEntries(
    Object.entries(tree).map(([segment, node]) => [
      segment,
      isText(node) ? node[language] : dictionaryOf(node, language),
    ]),
  );
}

function isText(node: Text | TextTree): node is Text {
  return Array.isArray(node);
}

export function isSupportedLanguageCode(value: unknown): value is Language {
  return supportedLanguageCodes.some((code) => code === value);
}

export function normalizeLanguageCode(value: unknown): Language {
  return isSupportedLanguageCode(value) ? value : defaultLanguage;
}

export function localeForLanguage(value: unknown): string {
  return languageLocales[normalizeLanguageCode(value)];
}

/** The text to show: in the language, else in French, else the key itself. */
export function translate<Key extends TranslationKey | StoredKey>(
  language: unknown,
  key: Key,
  ...[parameters]: ParametersOf<Key>
): string {
  const text = readPath(dictionaries[normalizeLanguageCode(language)], key) ?? readPath(dictionaries.fr, key) ?? key;
  return interpolate(text, parameters);
}

/** `translate` in a language that is already chosen. */
export type Translate = <Key extends TranslationKey | StoredKey>(key: Key, ...parameters: ParametersOf<Key>) => string;

/**
 * The key of a text that is chosen by a stored value: `storedKey("promotions.status", promotion.status)`.
 * A value without a text of its own reads as `otherwise`, where that is given.
 */
export function storedKey(group: TextGroup, value: string, otherwise?: string): StoredKey {
  const key = `${group}.${value}`;
  const known = otherwise === undefined || readPath(dictionaries.fr, key) !== undefined;
  return (known ? key : `${group}.${otherwise}`) as StoredKey;
}

export function readPath(tree: Dictionary, key: string): string | undefined {
  let node: string | Dictionary | undefined = tree;
  for (const segment of key.split(".")) {
    if (typeof node !== "object" || !Object.hasOwn(node, segment)) return undefined;
    node = node[segment];
  }
  return typeof node === "string" ? node : undefined;
}

export function interpolate(text: string, parameters?: ParameterValues): string {
  if (!parameters) return text;
  return text.replace(/\{(\w+)\}/g, (placeholder, name) =>
    Object.hasOwn(parameters, name) ? String(parameters[name] ?? placeholder) : placeholder,
  );
}
