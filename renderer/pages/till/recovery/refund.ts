import type { Translate } from "../../../../shared/translations/index.ts";
import { money } from "../../../shell/format.ts";
import { refundCents } from "../payment/payments.ts";
import type { TicketPayment } from "../ticket/ticket.ts";

/** A text about giving up a ticket, with the money that the customer then gets back. */
export const withRefund = (text: string, payments: readonly TicketPayment[], currency: string, t: Translate) =>
  withMoneyBack(text, refundCents(payments), currency, t);

/** The text, and what the cashier has to hand over, if anything. */
export const withMoneyBack = (text: string, cents: number, currency: string, t: Translate): string =>
  cents === 0 ? text : `${text} ${t("sales.posUi.suspended.toGiveBack", { amount: money(cents, currency) })}`;
