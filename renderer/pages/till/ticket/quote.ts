import type { Translate } from "../../../../shared/translations/index.ts";
import { applicationErrorCode, errorMessage, serviceSentence } from "../../../shell/errors.ts";
import type { TillState } from "../store/state.ts";
import { runAfter, type Till, watch } from "../store/till.ts";
import { pricingItems } from "./ticket.ts";
import { changeTicket } from "./ticket-actions.ts";
import { globalDiscountCents, pricingKey } from "./totals.ts";

const quoteDelayMs = 120;

/** Has the service price the ticket after every change. Only the newest request may write its reply. */
export const watchQuote = (till: Till) =>
  watch(
    till,
    (state) => {
      const { lines, customerId, promotionCode } = state.ticket;
      return [lines, customerId, promotionCode, globalDiscountCents(state), state.pricingRevision, state.isLocked];
    },
    (state, signal) => {
      if (state.ticket.lines.length === 0) till.set({ quote: null, servicePriceStale: false });
      else if (!state.isLocked) runAfter(quoteDelayMs, signal, () => requestQuote(till, state, signal));
    },
  );

async function requestQuote(till: Till, state: TillState, signal: AbortSignal): Promise<void> {
  const { lines, customerId, promotionCode } = state.ticket;
  const items = pricingItems(lines);
  const input = { customerId, globalDiscountCents: globalDiscountCents(state), promotionCode, items };
  try {
    const pricing = await till.service.promotions.priceCart({ token: till.token, input });
    if (signal.aborted) return;
    till.set({ quote: { pricing, pricingKey: pricingKey(state) }, servicePriceStale: false });
    if (promotionCode && pricing.invalidCodeReason) {
      const promotionFeedback = { tone: "bad", message: codeRefusalText(pricing.invalidCodeReason, till.t) } as const;
      changeTicket(till, { promotionCode: null }, { promotionFeedback });
    }
  } catch (failure) {
    if (signal.aborted) return;
    const servicePriceStale = applicationErrorCode(failure) === "SERVICE_PRICE_FIXED";
    // A changed service price has a notice of its own with the same sentence.
    till.set({ quote: null, servicePriceStale, ...(!servicePriceStale && { error: errorMessage(failure) }) });
  }
}

export function codeRefusalText(reason: string | null, t: Translate): string {
  const invalid = t("sales.posUi.promotion.invalid");
  return reason ? serviceSentence(reason, invalid) : invalid;
}
