// The browser writes its own words (the print dialog, "Today" in a calendar) in the language that it was started in.
// It starts before the shop's database is open, so it takes the language that the interface showed last.
import { readFileSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import path from "node:path";
import type { Language } from "../../../shared/translations/index.ts";

const locales: Readonly<Record<Language, string>> = { fr: "fr", en: "en-GB", pt: "pt-PT" };
const isLanguage = (value: unknown): value is Language => typeof value === "string" && Object.hasOwn(locales, value);
const fileIn = (folder: string) => path.join(folder, "window-language.txt");

/** French at the first start. */
export function readLastLanguage(folder: string): Language {
  try {
    const language = readFileSync(fileIn(folder), "utf8");
    return isLanguage(language) ? language : "fr";
  } catch {
    return "fr";
  }
}

/** The browser's name for that language. */
export const readLastLocale = (folder: string): string => locales[readLastLanguage(folder)];

export async function keepLanguage(folder: string, language: unknown): Promise<void> {
  if (!isLanguage(language) || language === readLastLanguage(folder)) return;
  // A failure only costs the language of those words, and the next start tries again.
  await mkdir(folder, { recursive: true })
    .then(() => writeFile(fileIn(folder), language))
    .catch(() => {});
}
