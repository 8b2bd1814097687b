import type { Translate } from "../../../../shared/translations/index.ts";
import { applicationErrorCode, errorMessage, serviceSentence } from "../../../shell/errors.ts";
import type { CartPricing } from "../store/records.ts";
import type { TillState } from "../store/state.ts";
import { runAfter, type Till, watch } from "../store/till.ts";
import { discountCentsOf } from "./discount.ts";
import { pricingItems } from "./ticket.ts";
import { changeTicket } from "./ticket-actions.ts";
import { discountableCents, globalDiscountCents, hasPercentDiscount, pricingKey } from "./totals.ts";

const quoteDelayMs = 120;

/**
 * Has the service price the ticket after every change, and again when a payment begins: a promotion may have ended since.
 * Only the newest request may write its reply.
 */
export const watchQuote = (till: Till) =>
  watch(
    till,
    (state) => {
      const { lines, customerId, promotionCode, discount } = state.ticket;
      const mayDiscount = state.can("sales.apply_global_discount");
      const isPaying = state.entry !== null;
      return [lines, customerId, promotionCode, discount, mayDiscount, state.pricingRevision, isPaying, state.isLocked];
    },
    (state, signal) => {
      if (state.ticket.lines.length === 0) till.set({ quote: null, servicePriceStale: false });
      else if (!state.isLocked) runAfter(quoteDelayMs, signal, () => requestQuote(till, state, signal));
    },
  );

async function requestQuote(till: Till, state: TillState, signal: AbortSignal): Promise<void> {
  const { promotionCode } = state.ticket;
  try {
    const pricing = await priceTicket(till, state, promotionCode);
    if (signal.aborted) return;
    till.set({ quote: { pricing, pricingKey: pricingKey(state) }, servicePriceStale: false });
    if (promotionCode && pricing.invalidCodeReason) {
      const reason = codeRefusalText(pricing.invalidCodeReason, till.t);
      changeTicket(till, { promotionCode: null }, { promotionFeedback: { tone: "bad", message: reason } });
      // The panel of the codes may be closed, and the total has gone up.
      till.notify(till.t("sales.posUi.promotion.removed", { reason }), "bad");
    }
  } catch (failure) {
    const code = applicationErrorCode(failure);
    const isOfLine = code === "NOT_FOUND" || code === "VARIANT_REQUIRED";
    const name = isOfLine && !signal.aborted ? await findInactiveItem(till, state) : null;
    if (signal.aborted) return;
    const servicePriceStale = code === "SERVICE_PRICE_FIXED";
    const error = name ? till.t("sales.posUi.cart.notForSale", { name }) : errorMessage(failure);
    // A changed service price has a notice of its own with the same sentence.
    till.set({ quote: null, servicePriceStale, ...(!servicePriceStale && { error }) });
  }
}

/** An item can be deactivated, perhaps on another till, while it is on the ticket. The refusal doesn't tell which. */
async function findInactiveItem({ service, token }: Till, { ticket }: TillState): Promise<string | null> {
  for (const { sellable } of ticket.lines) {
    const product = await service.products.get({ token, id: sellable.product.id }).catch(() => null);
    const variant = product?.variants.find(({ id }) => id === sellable.variant?.id);
    if (product?.active === false || variant?.active === false) return sellable.name;
  }
  return null;
}

/** Asks for the price of the ticket with this code. What a percentage is taken from, only a first answer can tell. */
export async function priceTicket(till: Till, state: TillState, promotionCode: string | null): Promise<CartPricing> {
  const { lines, customerId, discount } = state.ticket;
  const items = pricingItems(lines);
  const price = (discountCents: number) => {
    const input = { customerId, globalDiscountCents: discountCents, promotionCode, items };
    return till.service.promotions.priceCart({ token: till.token, input });
  };
  if (!hasPercentDiscount(state)) return price(globalDiscountCents(state));
  return price(discountCentsOf(discount, discountableCents(await price(0))));
}

export function codeRefusalText(reason: string | null, t: Translate): string {
  const invalid = t("sales.posUi.promotion.invalid");
  return reason ? serviceSentence(reason, invalid) : invalid;
}
