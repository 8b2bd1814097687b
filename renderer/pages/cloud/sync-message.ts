import { translateSentence } from "../../../shared/translations/index.ts";
import { activeLanguage } from "../../shell/language.ts";

/**
 * A message of the synchronisation in the reader's language. The service joins several texts, each of one sentence or
 * two; what has no translation stays French.
 */
export function syncMessage(french: string, language = activeLanguage()): string {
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
