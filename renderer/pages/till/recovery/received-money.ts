import { sumCents } from "../../../../shared/pricing/amounts.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { money } from "../../../shell/format.ts";
import { receivedCents } from "../payment/payments.ts";
import type { TicketPayment } from "../ticket/ticket.ts";

/** Names the money on a ticket that waits or is about to go, "Déjà reçu : 10 000 F CFA". Empty when there is none. */
export function receivedMoneyText(payments: readonly TicketPayment[], currency: string, t: Translate): string {
  if (payments.length === 0) return "";
  const amount = money(sumCents(payments.map(receivedCents)), currency, { exact: true });
  return t("sales.posUi.suspended.received", { amount });
}
