// The rules that hold after every change of the till's state, whatever caused it.
import { displayedPaymentMethods, entryMethod } from "../payment/methods.ts";
import { settlePayments } from "../payment/payments.ts";
import { withoutZero } from "../ticket/discount.ts";
import { findLine, isBegun } from "../ticket/ticket.ts";
import { totalsOf } from "../ticket/totals.ts";
import { type Dialog, isScannerBlocked, type TillState } from "./state.ts";

/**
 * The order counts. Payments are settled first, because a dialog for removing one is checked
 * against the payments that remain. The lines below may write to `state`, since it is a new object
 * and not `before`.
 */
export function applyChange(before: TillState, change: Partial<TillState>): TillState {
  const state = withPaymentsSettled(before, { ...before, ...change });
  if (state.dialog && !canStayOpen(state.dialog, state)) state.dialog = null;
  if (state.entry && !displayedPaymentMethods(state.settings).includes(entryMethod(state.entry))) state.entry = null;
  if (state.ticket.discount !== before.ticket.discount) state.discountInput = withoutZero(state.ticket.discount);
  const isOtherDialog = state.dialog?.kind !== before.dialog?.kind;
  if (isOtherDialog) state.dialogError = change.dialogError ?? null;
  // Compared last, when the dialog and the entry have their final values. The count rises both
  // when a block begins and when it ends.
  if (isScannerBlocked(state) !== isScannerBlocked(before)) state.scanEpoch += 1;
  return state;
}

function withPaymentsSettled(before: TillState, state: TillState): TillState {
  const { payments } = state.ticket;
  const { totalCents } = totalsOf(state);
  // The list is compared by identity, so a change must bring a new array for its payments to be
  // settled.
  const isSettled = payments === before.ticket.payments && totalCents === totalsOf(before).totalCents;
  return isSettled ? state : { ...state, ticket: { ...state.ticket, payments: settlePayments(payments, totalCents) } };
}

/**
 * Closes what has lost its subject: a dialog for payment 1 goes when one payment is left, as 1 < 1
 * is false.
 */
function canStayOpen(dialog: Dialog, { ticket, settings, isLocked }: TillState): boolean {
  switch (dialog.kind) {
    case "line":
      return findLine(ticket.lines, dialog.key) !== undefined;
    case "removePayment":
      return dialog.index < ticket.payments.length;
    case "clear":
      return isBegun(ticket);
    case "catalog":
      return settings.posProductTilesEnabled;
    case "services":
      return !isLocked;
    case "quickCustomer":
    case "returnGuard":
    case "suspension":
    case "suspendedList":
    case "recovery":
      return true;
  }
}
