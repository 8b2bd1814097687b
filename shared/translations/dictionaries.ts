// All texts of one language as a tree. Use `translate` for a single text.
import { isText, nodeAt, type TextTree } from "./text.ts";
import { texts } from "./texts/index.ts";

export type Dictionary = { readonly [segment: string]: string | Dictionary };

/** Each is built when it is first read: most starts of the application never need one. */
export const dictionaries = {
  get fr() {
    return dictionaryOf(0);
  },
  get en() {
    return dictionaryOf(1);
  },
  get pt() {
    return dictionaryOf(2);
  },
};

type LanguagePlace = 0 | 1 | 2;
const built: Dictionary[] = [];

function dictionaryOf(language: LanguagePlace): Dictionary {
  built[language] ??= split(texts, language);
  return built[language];
}

function split(tree: TextTree, language: LanguagePlace): Dictionary {
  return Object.fromEntries(
    Object.entries(tree).map(([segment, node]) => [segment, isText(node) ? node[language] : split(node, language)]),
  );
}

export function readPath(tree: Dictionary, key: string): string | undefined {
  const node = nodeAt(tree, key);
  return typeof node === "string" ? node : undefined;
}
