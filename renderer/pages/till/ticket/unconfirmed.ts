// A text at the till counts by its own Enter, ✓ or button, and by nothing else. What stands there without it is named.
import type { Translate } from "../../../../shared/translations/index.ts";
import { scanField } from "../scanner/scanner-focus.ts";
import type { TillState } from "../store/state.ts";
import type { Till } from "../store/till.ts";
import { discountNumber, readDiscount } from "./discount.ts";

/** Whether a promotion code stands typed that the ticket doesn't have. Why a code was refused has been told. */
export function isCodeOpen({ ticket, promotionCodeInput, promotionFeedback }: TillState): boolean {
  const code = promotionCodeInput.trim();
  return code !== "" && code !== ticket.promotionCode && code !== promotionFeedback?.code;
}

/** A discount and a promotion code that differ from those of the ticket. A unit that was touched without a number is none. */
export function unconfirmedDiscounts(state: TillState, t: Translate): string[] {
  const { ticket, discountInput, promotionCodeInput } = state;
  const number = readDiscount(discountInput);
  const isOther =
    number !== discountNumber(ticket.discount) || (number !== 0 && discountInput.mode !== ticket.discount.mode);
  const value = `${discountInput.text.trim() || 0}${discountInput.mode === "PERCENT" ? " %" : ""}`;
  return [
    ...(isOther ? [t("sales.posUi.cart.typedDiscount", { value })] : []),
    ...(isCodeOpen(state) ? [t("sales.posUi.cart.typedPromotionCode", { code: promotionCodeInput.trim() })] : []),
  ];
}

/** Null when nothing stands there. */
export function unconfirmedText({ get, t }: Till, code = scanField()?.value.trim()): string | null {
  const entries = [...unconfirmedDiscounts(get(), t), ...(code ? [t("sales.posUi.cart.typedCode", { code })] : [])];
  return entries.length > 0 ? t("sales.posUi.cart.notApplied", { entries: entries.join(", ") }) : null;
}

export function nameUnconfirmed(till: Till): string | null {
  const text = unconfirmedText(till);
  if (text) till.notify(text, "bad");
  return text;
}
