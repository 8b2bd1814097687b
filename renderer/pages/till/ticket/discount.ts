import { clamp } from "../../../../shared/pricing/amounts.ts";
import { centsFromDecimal } from "../../../shell/format.ts";

export type DiscountMode = "AMOUNT" | "PERCENT";

/** A discount as the cashier typed it, on a line or on the whole ticket. */
export interface Discount {
  mode: DiscountMode;
  text: string;
}

export function parsePercent(text: string): number {
  const percent = Number(text.replace(",", "."));
  return Number.isFinite(percent) ? clamp(percent, 0, 100) : 0;
}

/** Text that can't be read counts as 0, and no discount is larger than its base. */
export function discountCentsOf({ mode, text }: Discount, baseCents: number): number {
  const cents = mode === "PERCENT" ? Math.round((baseCents * parsePercent(text)) / 100) : centsFromDecimal(text);
  return clamp(cents, 0, baseCents);
}
