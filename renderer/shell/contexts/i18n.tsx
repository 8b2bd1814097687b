/*
 * Keeps the current language in React state and offers a `t` bound to it. A new language is
 * normalised, written through language.ts and then put into state. That rebuilds the memoised
 * context value, so components that use it render again with the new texts.
 */
import { createContext, type ReactNode, useContext, useMemo, useState } from "react";
import {
  type Language,
  normalizeLanguageCode,
  type StoredKey,
  type Translate,
  translate,
} from "../../../shared/translations/index.ts";
import { formatCounts } from "../format.ts";
import { readStoredLanguage, writeLanguage } from "../language.ts";

interface I18n {
  language: Language;
  setLanguage(value: unknown): void;
  t: Translate;
}

const I18nContext = createContext<I18n | null>(null);

export function I18nProvider({ children }: { children: ReactNode }) {
  const [language, changeLanguage] = useState(startLanguage);
  const i18n = useMemo<I18n>(
    () => ({
      language,
      setLanguage(value) {
        const next = normalizeLanguageCode(value);
        writeLanguage(next);
        changeLanguage(next);
      },
      t: (key, ...[parameters]) => translate(language, key as StoredKey, parameters && formatCounts(parameters)),
    }),
    [language],
  );
  return <I18nContext value={i18n}>{children}</I18nContext>;
}

/**
 * Passed to useState as its initialiser, so it runs for the first render only and sets the
 * document's language before those texts appear.
 */
function startLanguage(): Language {
  const language = readStoredLanguage();
  document.documentElement.lang = language;
  return language;
}

export function useI18n(): I18n {
  const i18n = useContext(I18nContext);
  if (!i18n) throw new Error("I18nProvider manquant.");
  return i18n;
}
