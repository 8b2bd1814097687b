import type { Translate } from "../../../../shared/translations/index.ts";
import { money } from "../../../shell/format.ts";
import { balanceOf } from "../payment/gates.ts";
import type { TillState } from "../store/state.ts";
import { isBegun } from "./ticket.ts";

/** What a ticket still holds although its last line is gone. Null while it has lines, or nothing at all. */
export function leftoversText(state: TillState, t: Translate): string | null {
  const { ticket, settings } = state;
  if (ticket.lines.length > 0 || !isBegun(ticket)) return null;
  if (ticket.payments.length === 0) return t("sales.posUi.cart.detailsLeft");
  const amount = money(balanceOf(state).receivedCents, settings.currency, { exact: true });
  return t("sales.posUi.cart.moneyLeft", { amount });
}
