import type { Translate } from "../../../../shared/translations/index.ts";
import { money } from "../../../shell/format.ts";
import { refundCents } from "../payment/payments.ts";
import type { TillState } from "../store/state.ts";
import { isBegun } from "./ticket.ts";

/** What a ticket still holds although its last line is gone. Null while it has lines, or nothing at all. */
export function leftoversText(state: TillState, t: Translate): string | null {
  const { ticket, settings } = state;
  if (ticket.lines.length > 0 || !isBegun(ticket)) return null;
  const refund = refundCents(ticket.payments);
  if (refund === 0) return t("sales.posUi.cart.detailsLeft");
  const amount = money(refund, settings.currency);
  return t("sales.posUi.cart.moneyLeft", { amount });
}
