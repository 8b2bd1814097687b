// How every field reads a number: as a person would, or not at all.
import { wholeBps } from "../../shared/pricing/amounts.ts";
import { FieldError } from "./errors.ts";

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

type TypedNumber<Text> = { value: number; fault?: undefined } | { value: null; fault: Text };

/**
 * The cents of an amount with at most two decimals, after a point or a comma. "2.000" is refused: it is two thousand to
 * the person who types it, and two to the next.
 */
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

function centsOf(digits: string): number {
  const [, whole, decimals = ""] = /^(\d+)(?:[.,](\d{1,2}))?$/.exec(digits) ?? [];
  return Number(whole) * 100 + Number(decimals.padEnd(2, "0"));
}

function readNumber<Text>(
  text: string,
  sizeOf: (digits: string) => number,
  { min = 0, max = Number.MAX_SAFE_INTEGER, empty, invalid, missing, tooLow, tooHigh }: NumberField<Text>,
): TypedNumber<Text> {
  // Without texts of its own, a field has no `Text` either.
  const refused = (fault = invalid) => ({ value: null, fault: fault as Text });
  // The pages group thousands with blanks, narrow ones among them.
  const typed = text.replaceAll(/\s/g, "");
  if (typed === "") return empty === undefined ? refused(missing) : { value: empty };
  const isNegative = typed.startsWith("-");
  if (isNegative && min >= 0) return refused(tooLow);
  const size = sizeOf(min < 0 ? typed.replace(/^[+-]/, "") : typed);
  if (Number.isNaN(size)) return refused();
  const value = isNegative ? 0 - size : size;
  if (value < min) return refused(tooLow);
  return value > max ? refused(tooHigh) : { value };
}
