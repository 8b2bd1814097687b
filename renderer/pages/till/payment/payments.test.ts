/*
 * Tables of cases check what the till does with payments, from the typed amount to the recorded
 * sale. Typed amounts go through buildPaymentDraft, which answers with a payment or the code of a
 * refusal. Payments already taken go through settlePayments and then checkoutPayments, and the
 * result is held against normalizeSalePayments, so that the change on the screen and the change on
 * record can't drift apart. The last table reads mobile money amounts from text.
 */
import { expect, test } from "vitest";
import { normalizeSalePayments } from "../../../../shared/sales/payments.ts";
import { paymentMethodCodes } from "../../../../shared/settings/payment-methods.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import { readMobileMoneyAmount } from "./mobile-money.ts";
import {
  buildPaymentDraft,
  checkoutPayments,
  paymentBalance,
  paymentBreakdown,
  settlePayments,
  type TypedPayment,
} from "./payments.ts";

/**
 * Without a second argument the customer hands over the exact amount. The change is then null
 * rather than 0, as in the payments that are built: cash(1500, 2000) has 500 of change, cash(1000)
 * has null.
 */
const cash = (amountCents: number, receivedAmountCents = amountCents): TicketPayment => ({
  method: "CASH",
  amountCents,
  receivedAmountCents,
  changeAmountCents: receivedAmountCents - amountCents || null,
});
const credit = (amountCents: number): TicketPayment => ({ method: "CUSTOMER_CREDIT", amountCents });

const points = "LOYALTY_POINTS";
// Some rows break two rules at once and so pin the order of the checks. A covered ticket is
// reported before a missing customer, and 1600 of credit is over the 1500 left before it is over
// the balance of 0.
test.each<[TypedPayment["method"], number, Partial<TypedPayment>, unknown]>([
  ["CASH", 2000, {}, cash(1500, 2000)],
  ["CASH", 1000, {}, cash(1000)],
  ["CASH", 618_000_000_069_000, {}, "correctPayment"],
  [points, 300, { remainingCents: 0, hasCustomer: false }, "covered"],
  [points, 300, { hasCustomer: false }, "selectLoyaltyCustomer"],
  [points, 250, {}, "wholePoints"],
  [points, 1600, {}, "loyaltyOverRemaining"],
  [points, 300, { availableLoyaltyPoints: 2 }, "loyaltyInsufficient"],
  [points, 300, {}, { method: points, amountCents: 300 }],
  ["CUSTOMER_CREDIT", 1600, { availableCreditCents: 0 }, "creditOverRemaining"],
  ["CUSTOMER_CREDIT", 1, { availableCreditCents: 0 }, "creditInsufficient"],
  ["CUSTOMER_CREDIT", 1500, { availableCreditCents: 1500 }, credit(1500)],
])("%s of %i with 1500 left, %j", (method, enteredCents, changes, draft) => {
  const hidden = { availableCreditCents: null, availableLoyaltyPoints: null };
  // The changes of a row are spread last, so they replace the defaults. A balance that stays null
  // sets no limit, which is why only rows that name a balance can be refused as insufficient.
  const typed = { method, enteredCents, remainingCents: 1500, hasCustomer: true, ...hidden, ...changes };
  expect(buildPaymentDraft(typed)).toEqual(draft);
});

test.each<[string, TicketPayment[], number, boolean]>([
  ["is paid as it was rung up", [credit(400), cash(600, 1000)], 1000, true],
  ["got cheaper after cash was taken", [cash(2000)], 1500, true],
  ["got cheaper by more than the last payment", [cash(1000), cash(500, 2000)], 800, false],
  ["grew after change was given", [cash(1000, 5000), cash(500)], 1500, false],
  ["grew after change was given, and the rest goes on credit", [cash(1000, 5000), credit(500)], 1500, false],
])("the service records the change that is shown for a ticket that %s", (_, taken, totalCents, staysAsItIs) => {
  // With cash(1000) and cash(500, 2000) on a total of 800, the first settles 800 and gives back
  // 200, the second settles 0 and gives back 2000. Submitted as one payment, that is 800 settled,
  // 3000 received and 2200 of change.
  const payments = settlePayments(taken, totalCents);
  const sale = { totalCents, customerId: "awa", enabledPaymentMethods: paymentMethodCodes };
  const submitted = checkoutPayments(payments, sale);
  const recorded = normalizeSalePayments(submitted, sale);

  // checkoutPayments returns the very array it was given unless it has to merge the cash, so
  // identity tells which way it took.
  expect(submitted === payments).toBe(staysAsItIs);
  expect(paymentBalance(submitted, totalCents)).toEqual(paymentBalance(payments, totalCents));
  expect(paymentBalance(payments, totalCents)).toMatchObject({
    remainingCents: 0,
    changeCents: recorded.totalChangeCents,
  });
  // The lengths of the arrays have to match too, so the record must hold one payment for each
  // method, in the order of first use.
  expect(recorded.payments).toMatchObject(paymentBreakdown(submitted, totalCents));
});

// Credit of 2000 already exceeds the total of 1850, so nothing is left for the cash and all 1100
// goes back. The 150 of credit above the total is not paid out as change.
test.each<[string, TicketPayment[], number, number]>([
  ["credit", [credit(3100)], 1850, 0],
  ["more credit than cash", [credit(2000), cash(1100)], 1850, 1100],
])("a ticket that got cheaper gives back no more than the cash on it: %s", (_, payments, totalCents, changeCents) => {
  const settled = settlePayments(payments, totalCents);
  expect(paymentBalance(settled, totalCents)).toMatchObject({ remainingCents: 0, changeCents });
});

// The whole sum due is refused as too much at once, yet one unit more is reported as over the
// remaining amount: that check takes precedence.
test.each([
  ["1 000 000", { cents: 100_000_000 }],
  ["1 440 000", { error: "amountAtOnce" }],
  ["1 440 001", { error: "amountOverRemaining" }],
  ["0", { error: "amountInvalid" }],
])("of 1 440 000 due, %s by mobile money gives %j", (text, read) => {
  expect(readMobileMoneyAmount(text, 144_000_000)).toEqual(read);
});
