import { applyBps } from "../../../../shared/pricing/amounts.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { readAmount, readPercent } from "../../../shell/typed-numbers.ts";

export type DiscountMode = "AMOUNT" | "PERCENT";

/** A discount as the cashier typed it, on a line or on the whole ticket. An empty text is none. */
export interface Discount {
  mode: DiscountMode;
  text: string;
}

/** Why a discount can't be applied as it was typed. */
export function discountFault({ mode, text }: Discount, label: string, t: Translate): string | undefined {
  if (mode === "PERCENT") return readPercent(text, { empty: 0, invalid: t("validation.percent") }).fault;
  return readAmount(text, { empty: 0, invalid: t("sales.posUi.validation.invalidAmount", { label }) }).fault;
}

/** The cents of an amount or the basis points of a percentage; null for a text that has a fault. */
export const readDiscount = ({ mode, text }: Discount): number | null =>
  (mode === "PERCENT" ? readPercent : readAmount)(text, { empty: 0 }).value;

/** Zero for a text that has a fault, which is never applied. */
export const discountNumber = (discount: Discount): number => readDiscount(discount) ?? 0;

/** A field shows none as empty, so that a number can be typed at once. */
export const withoutZero = (discount: Discount): Discount =>
  discountNumber(discount) === 0 ? { ...discount, text: "" } : discount;

/** No discount is larger than its base. */
export function discountCentsOf(discount: Discount, baseCents: number): number {
  const number = discountNumber(discount);
  return Math.min(discount.mode === "PERCENT" ? applyBps(baseCents, number) : number, baseCents);
}
