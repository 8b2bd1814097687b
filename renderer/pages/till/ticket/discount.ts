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

/** The cents of an amount or the basis points of a percentage. Zero for a text that has a fault, which is never applied. */
export const discountNumber = ({ mode, text }: Discount): number =>
  (mode === "PERCENT" ? readPercent(text) : readAmount(text)).value ?? 0;

/** No discount is larger than its base. */
export function discountCentsOf(discount: Discount, baseCents: number): number {
  const number = discountNumber(discount);
  return Math.min(discount.mode === "PERCENT" ? applyBps(baseCents, number) : number, baseCents);
}
