// How every field reads a number: as a person would, or not at all.
import { wholeBps } from "../../shared/pricing/amounts.ts";
import { translate } from "../../shared/translations/index.ts";
import { FieldError } from "./errors.ts";
import { currencySign, formatNumber, money } from "./format.ts";
import { readStoredLanguage } from "./language.ts";

/** What a field takes, and what it says of everything else. */
interface NumberField<Text> {
  /** In cents for an amount. Zero unless given; below zero, a sign may be typed. */
  min?: number;
  max?: number;
  /** What the field means while it is empty. Without it, an empty field is refused. */
  empty?: number;
  /** For a text that can't be read, and wherever none of the others is given. */
  invalid?: Text;
  missing?: Text;
  tooLow?: Text;
  tooHigh?: Text;
}

type TypedNumber<Text> = { value: number; fault?: undefined } | { value: null; fault: Text | string };

/** The cents of an amount with at most two decimals, after a point or a comma. */
export const readAmount = <Text = undefined>(text: string, field: NumberField<Text> = {}): TypedNumber<Text> =>
  readNumber(text, centsOf, field);

/** The basis points of a percentage, which is written like an amount and may end in "%". */
export const readPercent = <Text = undefined>(text: string, field: NumberField<Text> = {}): TypedNumber<Text> =>
  readAmount(text.replace(/%\s*$/, ""), { max: wholeBps, ...field });

export const readWholeNumber = <Text = undefined>(text: string, field: NumberField<Text> = {}): TypedNumber<Text> =>
  readNumber(text, (digits) => (/^\d+$/.test(digits) ? Number(digits) : Number.NaN), field);

/** The number, or else the refusal at the field of this name. */
export function requireNumber(name: string, { value, fault }: TypedNumber<string>): number {
  if (value === null) throw new FieldError(name, fault);
  return value;
}

/**
 * Forms hold a decimal as the service writes it, "12.50". Its field shows the separator of the language, as every printed
 * amount does, and takes it back out of what is typed.
 */
export const decimalAsShown = (text: string): string => text.replace(/^(-?\d+)\.(\d{1,2})$/, `$1${decimalSign()}$2`);

export function decimalAsHeld(text: string): string {
  const [, whole, sign, decimals] = /^(-?\d+)([.,])(\d{1,2})$/.exec(text) ?? [];
  return sign === decimalSign() ? `${whole}.${decimals}` : text;
}

const decimalSign = (): string => formatNumber(0.5).charAt(1);

/**
 * An amount as the pages print it, "GHS 18,608.00" or "2 000 F CFA", without its currency. That of a dinar also loses
 * its third decimal, which is always 0, since the shop counts in hundredths.
 */
export function withoutCurrency(text: string, currency: string): string {
  const number = withoutSign(text, currency);
  const [separator] = /[.,](?=000)/.exec(money(0, currency)) ?? [];
  return separator && number.at(-4) === separator && number.endsWith("0") ? number.slice(0, -1) : number;
}

function withoutSign(text: string, currency: string): string {
  const sign = currencySign(currency);
  const signs = [currency, sign.replaceAll(/\s/g, ""), ...sign.split(/\s/)];
  const [, before = "", number = text, after = ""] = /^([^\d,.+-]*)(.*?)([^\d,.+-]*)$/.exec(text) ?? [];
  return signs.includes((before + after).replaceAll(/\s/g, "").toUpperCase()) ? number : text;
}

function centsOf(digits: string): number {
  const [, whole, decimals = ""] = /^(\d+)(?:[.,](\d{1,2}))?$/.exec(digits) ?? [];
  return Number(whole) * 100 + Number(decimals.padEnd(2, "0"));
}

/** Thousands that are separated by points or commas, with or without decimals. */
const groupedNumber = /^[1-9]\d{0,2}([.,])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d{1,2})?$/;

/**
 * "18,500" is eighteen thousand to the person who types it, and eighteen and a half to the next: it is read as the page
 * prints its numbers. In Portuguese, people also write thousands with a point. Every other number with separated
 * thousands can be read in one way only.
 */
function separatorFault(digits: string, separator: string): string | undefined {
  const language = readStoredLanguage();
  const printed = formatNumber(Number(digits.replace(separator, "")));
  if (!/^\d+[.,]\d{3}$/.test(digits) || printed === digits) return undefined;
  if (language === "pt" && separator === ".") return undefined;
  const key = separator === "," ? "validation.commaBeforeDecimals" : "validation.pointBeforeDecimals";
  return translate(language, key, { number: printed });
}

function readNumber<Text>(
  text: string,
  sizeOf: (digits: string) => number,
  { min = 0, max = Number.MAX_SAFE_INTEGER, empty, invalid, missing, tooLow, tooHigh }: NumberField<Text>,
): TypedNumber<Text> {
  // Without texts of its own, a field has no `Text` either.
  const refused = (fault: Text | string | undefined = invalid) => ({ value: null, fault: fault as Text | string });
  // French pages group thousands with blanks, narrow ones among them.
  const typed = text.replaceAll(/\s/g, "");
  if (typed === "") return empty === undefined ? refused(missing) : { value: empty };
  const isNegative = typed.startsWith("-");
  if (isNegative && min >= 0) return refused(tooLow);
  const digits = min < 0 ? typed.replace(/^[+-]/, "") : typed;
  const [, separator] = groupedNumber.exec(digits) ?? [];
  const size = sizeOf(separator ? digits.replaceAll(separator, "") : digits);
  if (Number.isNaN(size)) return refused();
  const value = isNegative ? 0 - size : size;
  if (value < min) return refused(tooLow);
  if (value > max) return refused(tooHigh);
  // Only now, so that nobody is told how to write thousands where the field takes none, as for a percentage.
  const fault = separator && separatorFault(digits, separator);
  return fault ? refused(fault) : { value };
}
