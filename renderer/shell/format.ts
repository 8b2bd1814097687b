import { isDrawableDataUrl } from "../../shared/catalog/image-pixels.ts";
import { currencyFormat, widenBlanks } from "../../shared/money.ts";
import { dateLocaleForLanguage, localeForLanguage, type ParameterValues } from "../../shared/translations/index.ts";
import { readStoredLanguage } from "./language.ts";

/** Read at each call, so that every amount follows a change of language. */
export function displayLocale(): string {
  return localeForLanguage(readStoredLanguage());
}

/** A currency without decimals shows them too, unless the amount is whole: figures must add up, wherever they stand. */
export function money(cents: number, currency: string): string {
  const parts = moneyParts(cents, currency).map((part) => part.value);
  // A word joiner, or a line could end between the sign and "F CFA".
  return parts.join("").replace(/^-(?=\p{L})/u, "-\u2060");
}

/** The pieces of an amount, so that a screen can draw the currency smaller than the digits. */
export function moneyParts(cents: number, currency: string) {
  return currencyFormat(displayLocale(), currency, cents % 100 !== 0)
    .formatToParts(cents / 100)
    .map((part) => ({ value: widenBlanks(part.value), isCurrency: part.type === "currency" }));
}

/** What stands beside the digits of an amount, such as "€" or "F CFA". */
export function currencySign(currency: string): string {
  return moneyParts(0, currency).find((part) => part.isCurrency)?.value ?? currency;
}

const numberFormats = new Map<string, Intl.NumberFormat>();

export function formatNumber(value: number, options?: Intl.NumberFormatOptions): string {
  const key = JSON.stringify([displayLocale(), options]);
  const format = numberFormats.get(key) ?? new Intl.NumberFormat(displayLocale(), options);
  numberFormats.set(key, format);
  return widenBlanks(format.format(value));
}

const countNames = new Set(["count", "total", "shown", "covered", "from", "to", "page", "totalPages"]);

/** The parameters of a text, with the thousands of its counts grouped. Other numbers, such as versions, stay plain. */
export function formatCounts(parameters: ParameterValues): ParameterValues {
  return Object.fromEntries(
    Object.entries(parameters).map(([name, value]) => [
      name,
      typeof value === "number" && countNames.has(name) ? formatNumber(value) : value,
    ]),
  );
}

/** A label before its value: only French puts a blank before the colon. */
export const withColon = (label: string, language = readStoredLanguage()) =>
  `${label}${language === "fr" ? " :" : ":"}`;

export function percentFromBps(bps: number): string {
  return `${formatNumber(bps / 100, { minimumFractionDigits: 2, maximumFractionDigits: 2 })} %`;
}

/** "TVA (18,00 %)" */
export const taxLineLabel = ({ taxName, rateBps }: { taxName: string; rateBps: number }): string =>
  `${taxName} (${percentFromBps(rateBps)})`;

export const plusSign = (value: number): string => (value > 0 ? "+" : "");

export const signedQuantity = (quantity: number): string => plusSign(quantity) + quantity;

/** The cents of a decimal that the service has written. What people type is read in `typed-numbers.ts`. */
export const centsFromDecimal = (decimal: string): number => Math.round(Number(decimal) * 100);

/** A dash for what has not happened. */
export function dateTime(value: string | Date | null | undefined): string {
  return value ? formatDate(new Date(value), { dateStyle: "medium", timeStyle: "short" }) : "-";
}

/** A day such as "2026-03-01", read in local time and not in UTC. */
export function dateOnly(day: string): string {
  return formatDate(new Date(`${day}T00:00`), { dateStyle: "medium" });
}

const dateFormats = new Map<string, Intl.DateTimeFormat>();

export function formatDate(date: Date, options: Intl.DateTimeFormatOptions): string {
  if (Number.isNaN(date.getTime())) return "-";
  // The offset is part of the key, because a format keeps the time zone in which it was made.
  const locale = dateLocaleForLanguage(readStoredLanguage());
  const key = JSON.stringify([locale, options, date.getTimezoneOffset()]);
  const format = dateFormats.get(key) ?? new Intl.DateTimeFormat(locale, options);
  dateFormats.set(key, format);
  return format.format(date);
}

/** One or two letters that stand for somebody in a small circle. */
export function userInitials(name: string): string {
  const [first = "", second = ""] = name.split(/\s+/).filter(Boolean);
  return [first, second].map((part) => [...part][0]?.toUpperCase() ?? "").join("");
}

const catalogImageProtocolUrl = "orvela-pos-image://local/";

export function localImageSrc(imagePath: string | null | undefined): string | null {
  const path = imagePath?.trim();
  if (!path) return null;
  // A restored database may hold such an image in place of its path.
  if (/^data:/i.test(path)) return isDrawableDataUrl(path) ? path : null;
  if (/^(orvela-pos-image:|https?:\/\/)/i.test(path)) return path;
  return catalogImageProtocolUrl + encodeURIComponent(path.replaceAll("\\", "/"));
}
