import type { Translate } from "../../../../shared/translations/index.ts";
import { applicationErrorCode, errorMessage, isRefusedByLock, serviceSentence } from "../../../shell/errors.ts";
import { money } from "../../../shell/format.ts";
import type { CartPricing } from "../store/records.ts";
import type { TillState } from "../store/state.ts";
import { runAfter, type Till, watch } from "../store/till.ts";
import { discountCentsOf } from "./discount.ts";
import { isService } from "./sellable.ts";
import { findLine, pricingItem, type TicketLine } from "./ticket.ts";
import { changeTicket } from "./ticket-actions.ts";
import {
  discountableCents,
  globalDiscountCents,
  hasPercentDiscount,
  isPriceAwaited,
  pricingKey,
  type Totals,
  totalsOf,
} from "./totals.ts";

const quoteDelayMs = 120;

/** Has the service price the ticket after every change. */
export const watchQuote = (till: Till) =>
  watch(
    till,
    (state) => [pricingKey(state), state.isLocked],
    ({ ticket, isLocked }, signal) => {
      if (ticket.lines.length === 0) till.set({ quote: null, servicePriceStale: false });
      else if (!isLocked) runAfter(quoteDelayMs, signal, () => updatePrice(till));
    },
  );

/** Asks at once; false without an answer. A locked till learns the price when it is unlocked. */
export async function updatePrice(till: Till): Promise<boolean> {
  const answer = await readPrice(till).catch(() => null);
  if (answer) showPrice(till, answer);
  return answer !== null;
}

/** For what waits for the price: asks again while the ticket has changed since, be it only by its new prices. */
export async function confirmPrice(till: Till): Promise<void> {
  while ((await updatePrice(till)) && isPriceAwaited(till.get()));
}

type PriceAnswer = NonNullable<TillState["quote"]> & {
  /** Why there is no price. */
  refusal?: Pick<TillState, "servicePriceStale"> & Partial<Pick<TillState, "error">>;
};

/** Null for an empty ticket. Nothing changes on the screen before `showPrice`. Fails only on a locked till. */
export async function readPrice(till: Till): Promise<PriceAnswer | null> {
  const state = till.get();
  if (state.ticket.lines.length === 0) return null;
  const key = pricingKey(state);
  try {
    return { pricingKey: key, pricing: await priceTicket(till, state, state.ticket.promotionCode) };
  } catch (failure) {
    if (isRefusedByLock(failure)) throw failure;
    return { pricingKey: key, pricing: null, refusal: await explainRefusal(till, state, failure) };
  }
}

async function explainRefusal(till: Till, state: TillState, failure: unknown): Promise<PriceAnswer["refusal"]> {
  const code = applicationErrorCode(failure);
  // A changed service price has a notice of its own with the same sentence.
  if (code === "SERVICE_PRICE_FIXED") return { servicePriceStale: true };
  const isOfLine = code === "NOT_FOUND" || code === "VARIANT_REQUIRED";
  const name = isOfLine ? await findInactiveItem(till, state) : null;
  const error = name ? till.t("sales.posUi.cart.notForSale", { name }) : errorMessage(failure);
  return { servicePriceStale: false, error };
}

/**
 * Does nothing when the ticket has changed since: it is priced again then. What has changed without this till is told, as
 * the cashier may have named the old total. A toast says it too, because a dialog may cover the error line.
 */
export function showPrice(till: Till, { refusal, ...quote }: PriceAnswer): void {
  const before = till.get();
  const { ticket } = before;
  if (quote.pricingKey !== pricingKey(before)) return;
  if (!quote.pricing) {
    till.set({ quote, ...refusal });
    return;
  }
  const { items, invalidCodeReason } = quote.pricing;
  const lines = ticket.lines.map((line, index) => atPrice(line, items[index]?.unitPriceCents));
  const changed = lines.filter((line, index) => line !== ticket.lines[index]);
  // The reason why there was no price no longer holds.
  const wasRefused = before.quote?.pricing === null;
  till.set({ quote, servicePriceStale: false, ...(wasRefused && { error: null }) });
  const report = (error: string) => {
    till.set({ error });
    till.notify(error, "bad");
  };
  if (changed.length > 0) {
    changeTicket(till, { lines });
    report(newPricesText(till, ticket.lines, changed));
  } else if (ticket.promotionCode && invalidCodeReason) {
    const message = codeRefusalText(invalidCodeReason, till.t);
    changeTicket(
      till,
      { promotionCode: null },
      { promotionFeedback: { code: ticket.promotionCode, tone: "bad", message } },
    );
    report(till.t("sales.posUi.promotion.removed", { reason: message }));
  } else if (!isPriceAwaited(before)) {
    const text = newTotalText(till, before);
    if (text) report(text);
  }
}

const atPrice = (line: TicketLine, priceCents = line.sellable.priceCents): TicketLine =>
  priceCents === line.sellable.priceCents ? line : { ...line, sellable: { ...line.sellable, priceCents } };

export function newTotalText({ t, get }: Till, before: TillState): string | null {
  const [from, to] = [totalsOf(before), totalsOf(get())];
  if (from.totalCents === to.totalCents) return null;
  const changed = from.promotionCents === to.promotionCents ? "taxes" : "promotions";
  const reason = pricingKey(before) === pricingKey(get()) ? changed : "ticket";
  const amount = ({ totalCents }: Totals) => money(totalCents, get().settings.currency);
  return t(`sales.posUi.cart.newTotal.${reason}`, { from: amount(from), to: amount(to) });
}

function newPricesText({ t, get }: Till, before: readonly TicketLine[], changed: readonly TicketLine[]): string {
  const [line] = changed;
  const old = line && findLine(before, line.sellable.key);
  if (!old || changed.length > 1) return t("sales.posUi.cart.newPrices", { count: changed.length });
  const price = ({ sellable }: TicketLine) => money(sellable.priceCents, get().settings.currency);
  return t("sales.posUi.cart.newPrice", { name: line.sellable.name, from: price(old), to: price(line) });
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
  const items = lines.map(itemToPrice);
  const price = (discountCents: number) => {
    const input = { customerId, globalDiscountCents: discountCents, promotionCode, items };
    return till.service.promotions.priceCart({ token: till.token, input });
  };
  if (!hasPercentDiscount(state)) return price(globalDiscountCents(state));
  return price(discountCentsOf(discount, discountableCents(await price(0))));
}

/** An article costs what the catalog says now. For a service, only the price that was agreed on is asked about. */
const itemToPrice = (line: TicketLine) =>
  isService(line.sellable) ? pricingItem(line) : { ...pricingItem(line), unitPriceCents: undefined };

export function codeRefusalText(reason: string | null, t: Translate): string {
  const invalid = t("sales.posUi.promotion.invalid");
  return reason ? serviceSentence(reason, invalid) : invalid;
}
