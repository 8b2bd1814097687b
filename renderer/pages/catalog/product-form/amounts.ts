// How the catalog reads typed amounts and whole numbers. Other pages have rules of their own.
import { readCents } from "../../../shell/format.ts";

/** What is wrong with a typed number: a text under "validation". */
export type NumberFault = "required" | "nonNegative" | "invalidMoney" | "nonNegativeInteger";

type Typed<Value> = { value: Value; fault: null } | { value: null; fault: NumberFault };

/** The service stores no larger number. */
export const largestNumber = 2_147_483_647;

/** "1 234,50" gives 123450 cents. */
export function parseMoneyCents(text: string): Typed<number> {
  const typed = text.replace(/\s/g, "");
  if (typed === "") return refused("required");
  if (typed.startsWith("-")) return refused("nonNegative");
  const cents = readCents(typed);
  return cents !== null && cents <= largestNumber ? { value: cents, fault: null } : refused("invalidMoney");
}

export function parseNonNegativeInteger(text: string): Typed<number> {
  const typed = text.trim();
  if (typed === "") return refused("required");
  const isWhole = /^\d+$/.test(typed) && Number(typed) <= largestNumber;
  return isWhole ? { value: Number(typed), fault: null } : refused("nonNegativeInteger");
}

const refused = (fault: NumberFault) => ({ value: null, fault });
