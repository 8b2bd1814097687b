// The count of the drawer, at the opening and at the closing, against what is expected in it.
import type { Translate } from "../../../../shared/translations/index.ts";
import { money } from "../../../shell/format.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";
import type { CashOpeningContext } from "../records.ts";

export interface CountForm {
  amount: string;
  note: string;
}

export const emptyCountForm: CountForm = { amount: "", note: "" };

export interface Count {
  countedCents: number;
  differenceCents: number;
  note: string | null;
}

/** Null for the first day of a register, and without an answer. */
export const expectedAtOpening = (context: CashOpeningContext | null): number | null =>
  context?.source === "PREVIOUS_CLOSING" ? context.openingExpectedCashCents : null;

/** Null while the amount can't be read. Where nothing is known to be expected, no count differs. */
export function readCount({ amount, note }: CountForm, expectedCents: number | null): Count | null {
  const countedCents = readAmount(amount).value;
  if (countedCents === null) return null;
  return { countedCents, differenceCents: countedCents - (expectedCents ?? countedCents), note: note.trim() || null };
}

/** A difference of even one cent must be explained. */
export const needsNote = (count: Count | null): boolean => count !== null && count.differenceCents !== 0;

export const isComplete = (count: Count | null): count is Count =>
  count !== null && (!needsNote(count) || count.note !== null);

/** What the field of the note says while it is empty. `isKnown` is false where nobody could read what is expected. */
export function notePlaceholder(count: Count | null, isKnown: boolean, t: Translate): string {
  if (needsNote(count)) return t("cashSession.open.explain");
  return t(isKnown ? "cashSession.open.optional" : "cashSession.open.ifDifferent");
}

export function differenceTone(cents: number) {
  if (cents === 0) return "success";
  return cents > 0 ? "warning" : "danger";
}

export function differenceText(cents: number, currency: string, t: Translate): string {
  if (cents === 0) return t("cashSession.difference.none");
  const amount = money(Math.abs(cents), currency);
  return t(cents > 0 ? "cashSession.difference.surplus" : "cashSession.difference.missing", { amount });
}
