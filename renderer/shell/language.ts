import { type Language, normalizeLanguageCode } from "../../shared/translations/index.ts";

/** Where this workstation keeps the language it shows. */
export const languageStorageKey = "orvela-pos-display-language";

/** What a visit to the training shop shows. It is not stored, or the sign-in page of the real shop would show it too. */
let trainingLanguage: Language | null = null;

export function readStoredLanguage(): Language {
  return trainingLanguage ?? normalizeLanguageCode(localStorage.getItem(languageStorageKey));
}

/** Formatters read the storage and failures the document: both are written before anything is drawn anew. */
export function writeLanguage(language: Language): void {
  if (document.body.classList.contains("training")) trainingLanguage = language;
  else localStorage.setItem(languageStorageKey, language);
  document.documentElement.lang = language;
}

/** The language of the page, for code that stands outside of its components. */
export function activeLanguage(languageOverride?: string): Language {
  return normalizeLanguageCode(languageOverride ?? document.documentElement.lang);
}
