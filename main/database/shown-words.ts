// The service stores its own words in French, and the screen shows them in the shop's language. A search finds both.
import { type SearchedWord, searchFor } from "../../shared/searchable.ts";
import {
  type Language,
  normalizeLanguageCode,
  storedKey,
  storedWordsShownWith,
  type TextGroup,
  translate,
} from "../../shared/translations/index.ts";
import { getDatabaseClient } from "./client.ts";
import { containing, type Sql, sql } from "./layer/index.ts";

/** The language in which every workstation of the shop shows it. */
export const shopLanguage = (storeId: string): Language =>
  normalizeLanguageCode(getDatabaseClient().one("CompanySettings", { storeId })?.displayLanguage);

/** The condition on a column that is shown through `storedWords`, such as the reason of a stock movement. */
export const shownWordsContaining = (column: Sql, word: SearchedWord, language: Language): Sql =>
  storedWordsShownWith(language, word.text).reduce(
    (any, pattern) => sql`${any} OR ${column} GLOB ${pattern}`,
    containing(word, column),
  );

/** The codes whose label has this word: `codesLabelled("cashControl.hardwareStatus", statuses, word, language)`. */
export function codesLabelled<Code extends string>(
  labels: TextGroup,
  codes: readonly Code[],
  word: SearchedWord,
  language: Language,
): Code[] {
  const isFound = searchFor(word.text);
  return codes.filter((code) => isFound(translate(language, storedKey(labels, code))));
}
