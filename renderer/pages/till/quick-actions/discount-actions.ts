import { errorMessage } from "../../../shell/errors.ts";
import { money } from "../../../shell/format.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../../../shell/window-events.ts";
import { focusScanField } from "../scanner/scanner-focus.ts";
import { isScannerBlocked } from "../store/state.ts";
import type { Till } from "../store/till.ts";
import type { Discount } from "../ticket/discount.ts";
import { codeRefusalText, priceTicket } from "../ticket/quote.ts";
import { pricingItem } from "../ticket/ticket.ts";
import { changeTicket } from "../ticket/ticket-actions.ts";
import { globalDiscountCents } from "../ticket/totals.ts";
import { isCodeOpen } from "../ticket/unconfirmed.ts";

export function applyGlobalDiscount(till: Till, { mode, text }: Discount): void {
  if (till.get().can("sales.apply_global_discount")) {
    changeTicket(till, { discount: { mode, text: text.trim() } }, { error: null });
  } else {
    till.set({ error: till.t("sales.posUi.validation.globalDiscountPermission") });
  }
}

/** The panel has done its work. Whatever has just been entered, the next code is an article. */
export function expectArticle(till: Till): void {
  if (till.get().quickAction === "discounts") till.set({ quickAction: null });
  emitWindowEvent(closeTouchKeyboardEvent);
  focusScanField({ blocked: isScannerBlocked(till.get()), force: true });
}

export async function applyPromotionCode(till: Till, typed: string): Promise<void> {
  const state = till.get();
  const { t, token } = till;
  const { lines, customerId, clientRequestId, promotionCode: applied } = state.ticket;
  const code = typed.trim();
  // Another code that is being typed stays in the field, unless this one has to wait there for its article.
  const staysTyped = lines.length > 0 && isCodeOpen(state);
  till.set({ promotionCodeInput: staysTyped ? state.promotionCodeInput : code, promotionFeedback: null });
  /** Also by a toast, since the panel is closed, or was never open. */
  function report(message: string, tone: "good" | "bad" = "bad") {
    till.set({ promotionFeedback: { code, tone, message } });
    till.notify(message, tone);
  }
  if (code === "") return report(t("sales.posUi.promotion.enterCode"));
  // It stays in its field, and Pay names it there.
  if (lines.length === 0) return till.notify(t("sales.posUi.promotion.addItem"), "bad");

  const input = { code, customerId, globalDiscountCents: globalDiscountCents(state), items: lines.map(pricingItem) };
  try {
    const check = await till.service.promotionCodes.validateCode({ token, input });
    const refused = check.valid
      ? applied && !(await savesMore(till, code, applied)) && t("sales.posUi.promotion.savesNoMore")
      : codeRefusalText(check.reason, t);
    // The code of one customer must not land on the ticket of the next.
    if (till.get().ticket.clientRequestId !== clientRequestId) return;
    if (refused) {
      const kept = till.get().quote?.pricing?.codeMasked;
      return report(kept ? `${refused} ${t("sales.posUi.promotion.stays", { code: kept })}` : refused);
    }
    const gainCents = check.discountAmountCents ?? 0;
    const message = t("sales.posUi.promotion.applied", {
      code: check.codeMasked ?? t("sales.posUi.quick.promoCode"),
      discount: gainCents > 0 ? ` · ${money(gainCents, state.settings.currency)}` : "",
    });
    changeTicket(till, { promotionCode: code });
    report(message, "good");
  } catch (failure) {
    report(errorMessage(failure));
  }
}

async function savesMore(till: Till, code: string, applied: string): Promise<boolean> {
  const state = till.get();
  const [withCode, withApplied] = await Promise.all([
    priceTicket(till, state, code),
    priceTicket(till, state, applied),
  ]);
  return withCode.totalCents < withApplied.totalCents;
}

export function removePromotionCode(till: Till): void {
  changeTicket(till, { promotionCode: null }, { promotionCodeInput: "", promotionFeedback: null });
}
