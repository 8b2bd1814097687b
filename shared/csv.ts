import type { Language } from "./translations/index.ts";

const formulaStart = /^(?:\s*[=+@-]|[\t\r\n])/;
const plainNumber = /^-?\d+(?:[.,]\d+)?$/;

/** Quotes one CSV field. A leading apostrophe stops spreadsheets from running a text such as "=1+1" as a formula. */
export function csvCell(value: string | number | bigint | boolean | null | undefined): string {
  const text = String(value ?? "");
  const harmless = formulaStart.test(text) && !plainNumber.test(text) ? `'${text}` : text;
  return `"${harmless.replaceAll(/\r\n|\r|\n/g, "\r\n").replaceAll('"', '""')}"`;
}

/** Puts semicolons between the columns where numbers have a decimal comma, because spreadsheets there expect them. */
export const csvForSpreadsheet = (content: string, language: Language): string =>
  language === "en" ? content : content.replaceAll(/"[^"]*"|,/g, (part) => (part === "," ? ";" : part));
