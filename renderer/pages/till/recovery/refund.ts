import type { Translate } from "../../../../shared/translations/index.ts";
import { money } from "../../../shell/format.ts";
import { refundCents } from "../payment/payments.ts";
import type { TicketPayment } from "../ticket/ticket.ts";

/** A text about giving up a ticket, with the money that the customer then gets back. */
export function withRefund(text: string, payments: readonly TicketPayment[], currency: string, t: Translate) {
  const refund = refundCents(payments);
  if (refund === 0) return text;
  return `${text} ${t("sales.posUi.suspended.toGiveBack", { amount: money(refund, currency) })}`;
}
