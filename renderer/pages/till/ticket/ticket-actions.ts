import { sumCents } from "../../../../shared/pricing/amounts.ts";
import { CART_RECOVERY_MAX_ITEMS, receivedCents } from "../../../../shared/sales/cart-recovery-draft.ts";
import { money } from "../../../shell/format.ts";
import { emptyScanField } from "../scanner/scanner-focus.ts";
import { isOccupied, type TillState } from "../store/state.ts";
import type { Till } from "../store/till.ts";
import { canUseQuantity, type Sellable, stockLimitMessage } from "./sellable.ts";
import { emptyTicket, findLine, type Ticket, type TicketLine, withLineChanged } from "./ticket.ts";

const flashMs = 520;

/** Changes the ticket, and with it other state that must never be seen apart from that change. */
export function changeTicket(till: Till, change: Partial<Ticket>, alongside?: Partial<TillState>): void {
  till.set({ ticket: { ...till.get().ticket, ...change }, ...alongside });
}

/** Adds one unit, or says why it can't. */
export function addSellable(till: Till, sellable: Sellable): void {
  const { key } = sellable;
  const { lines } = till.get().ticket;
  const quantity = (findLine(lines, key)?.quantity ?? 0) + 1;
  const isNew = quantity === 1;
  till.refocusScanner();
  if (!canUseQuantity(sellable, quantity)) {
    till.set({ selectedKey: key });
    reportNotAdded(till, sellable.name, stockLimitMessage(sellable, till.t));
  } else if (isNew && lines.length >= CART_RECOVERY_MAX_ITEMS) {
    // One line more could be neither saved nor sold.
    reportNotAdded(till, sellable.name, till.t("sales.posUi.cart.full", { max: CART_RECOVERY_MAX_ITEMS }));
  } else {
    const added = isNew
      ? [...lines, { sellable, quantity, discountCents: 0 }]
      : withLineChanged(lines, key, { quantity });
    const notAdded = till.get().notAdded.filter((name) => name !== sellable.name);
    changeTicket(till, { lines: added }, { selectedKey: key, addedKey: key, notAdded });
    if (lines.length === 0) reportEarlierPayment(till);
    setTimeout(() => till.get().addedKey === key && till.set({ addedKey: null }), flashMs);
  }
}

/** The toast shows above the product cards and the dialogs. */
export function reportNotAdded(till: Till, name: string, reason: string): void {
  till.set({ notAdded: [...new Set([...till.get().notAdded, name])] });
  till.notify(reason, "bad");
}

/** It may be that of the customer before, who has gone. */
function reportEarlierPayment(till: Till): void {
  const { ticket, settings } = till.get();
  if (ticket.payments.length === 0) return;
  const amount = money(sumCents(ticket.payments.map(receivedCents)), settings.currency);
  till.notify(till.t("sales.posUi.cart.alreadyPaid", { amount }), "bad");
}

export function openLineEditor(till: Till, key: string): void {
  if (!isOccupied(till.get())) till.set({ selectedKey: key, dialog: { kind: "line", key } });
}

/** Applies what the line editor has checked, and closes it once nothing else is edited there. */
export function applyLineEdit(till: Till, key: string, change: Partial<TicketLine>, isDone: boolean): void {
  const lines = withLineChanged(till.get().ticket.lines, key, change);
  changeTicket(till, { lines }, { selectedKey: key, ...(isDone && { dialog: null }) });
}

export function removeLine(till: Till, key: string): void {
  const lines = till.get().ticket.lines.filter((line) => line.sellable.key !== key);
  changeTicket(till, { lines }, { error: null });
}

/** Puts another ticket on the screen. Nothing of the previous one stays, and its scans under way are dropped. */
export function replaceTicket(till: Till, ticket: Ticket, alongside?: Partial<TillState>): void {
  emptyScanField();
  till.set({
    ticket,
    scanEpoch: till.get().scanEpoch + 1,
    selectedKey: null,
    quote: null,
    servicePriceStale: false,
    promotionCodeInput: ticket.promotionCode ?? "",
    promotionFeedback: null,
    notAdded: [],
    namedUnconfirmed: null,
    quickAction: null,
    entry: null,
    ...alongside,
  });
  till.refocusScanner();
}

/** The mode of the global discount stays, since a shop tends to use the same one. */
export function resetTicketState(till: Till, toastText?: string): void {
  replaceTicket(till, emptyTicket(till.get().ticket.discount.mode));
  if (toastText) till.notify(toastText, "good");
}
