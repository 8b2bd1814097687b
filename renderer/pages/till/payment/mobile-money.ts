// The till never talks to a provider: the cashier checks the merchant account and confirms what has arrived.
import {
  isMobileMoneyAccountConfigured,
  isValidMobileMoneyCustomerPhone,
  normalizeMobileMoneyCustomerPhone,
} from "../../../../shared/settings/mobile-money-config.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";
import type { TillState } from "../store/state.ts";
import type { EnteredAmount } from "./amount-text.ts";
import { balanceOf, canSelectMethod, canTakePayments, mayBeDue } from "./gates.ts";

/** Of one payment. A ticket can have several. */
export const maxMobileMoneyCents = 100_000_000;

/** A blank text gives neither member. */
export function readMobileMoneyAmount(
  amount: EnteredAmount,
  remainingCents: number,
): { cents?: number; error?: "amountInvalid" | "amountOverRemaining" | "amountAtOnce" } {
  const isTyped = typeof amount === "string";
  if (isTyped && amount.trim() === "") return {};
  const cents = isTyped ? readAmount(amount, { min: 1 }).value : (amount.cents ?? remainingCents);
  if (cents === null) return { error: "amountInvalid" };
  if (cents > remainingCents) return { error: "amountOverRemaining" };
  return cents > maxMobileMoneyCents ? { error: "amountAtOnce" } : { cents };
}

export const canTakeMobileMoney = (state: TillState): boolean =>
  canTakePayments(state) && canSelectMethod(state, "MOBILE_MONEY") && mayBeDue(state);

/** The payment that the open panel stands for; undefined while one of the rules is broken. */
export function mobileMoneyPayment(state: TillState) {
  const { entry, settings } = state;
  if (entry?.kind !== "mobileMoney" || !canTakeMobileMoney(state)) return;
  const { providers, accounts } = settings.mobileMoneyConfig;
  const provider = providers.find(({ id, enabled }) => enabled && id === entry.providerId);
  if (!provider || !isMobileMoneyAccountConfigured(accounts[provider.id])) return;
  const { cents } = readMobileMoneyAmount(entry.amount, balanceOf(state).remainingCents);
  if (cents === undefined || !isValidMobileMoneyCustomerPhone(entry.phone)) return;
  return {
    method: "MOBILE_MONEY",
    amountCents: cents,
    reference: provider.name,
    mobileMoneyProviderId: provider.id,
    customerPhone: normalizeMobileMoneyCustomerPhone(entry.phone),
  } as const;
}
