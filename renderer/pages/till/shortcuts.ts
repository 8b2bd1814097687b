import { flushSync } from "react-dom";
import { useWindowEvent } from "../../shell/hooks/use-window-event.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../../shell/window-events.ts";
import { openProductCatalog } from "./catalog/catalog-actions.ts";
import { validateSale } from "./checkout/checkout-actions.ts";
import { canPay, nothingDueText } from "./payment/gates.ts";
import { openReturnFlow } from "./recovery/suspension-actions.ts";
import { focusScanField, watchOpenings } from "./scanner/scanner-focus.ts";
import { isScannerBlocked } from "./store/state.ts";
import { closeDialog, type Till, until } from "./store/till.ts";
import { useTill } from "./store/use-till.ts";
import { nameUnconfirmed } from "./ticket/unconfirmed.ts";

const shortcuts: Readonly<Record<string, (till: Till) => unknown>> = {
  F2: () => focusScanField({ blocked: false, force: true }),
  F3: searchProducts,
  F6: openReturnFlow,
  F9: goOnToPay,
};

function searchProducts(till: Till): void {
  if (till.get().settings.posProductTilesEnabled) openProductCatalog(till);
  else till.notify(till.t("sales.posUi.scanner.cardsOff"), "neutral");
}

/** Pays, or leads to what is needed for it: the opening of the cash day, or the means of payment. */
async function goOnToPay(till: Till): Promise<void> {
  if (canPay(till.get())) return validateSale(till);
  const isUndisturbed = watchOpenings(till);
  await until(till, ({ lookUps }) => lookUps === 0);
  if (!isUndisturbed()) return;
  // What is typed next takes the place of a code that still stands in the scan field.
  nameUnconfirmed(till);
  const state = till.get();
  const nothingDue = nothingDueText(state, till.t);
  // Why a paid ticket can't be sold yet stands beside its payments.
  if (nothingDue && (!state.cashSession || state.ticket.payments.length === 0)) till.notify(nothingDue, "neutral");
  const next = nothingDue ? "[data-opening-form] input" : "[data-payment-methods] button:enabled";
  document.querySelector<HTMLElement>(next)?.focus();
}

/**
 * They work from any field, also one that the touch keyboard serves, and from the product cards, which they close, but never
 * behind another dialog or a panel.
 */
export function useShortcuts(): void {
  const till = useTill();
  useWindowEvent("keydown", (event) => {
    const state = till.get();
    const shortcut = shortcuts[event.key];
    if (!shortcut || !state.settings.peripheralConfig.keyboard.shortcutsEnabled) return;
    // The browser has its own ideas for these keys, such as its search bar.
    event.preventDefault();
    if (event.repeat || isScannerBlocked(state)) return;
    // The cards give the focus back before the shortcut moves it.
    flushSync(() => closeDialog(till));
    if (document.querySelector("[role=dialog]:not(.keyboard)")) return;
    // The keys would cover what the shortcut leads to.
    emitWindowEvent(closeTouchKeyboardEvent);
    shortcut(till);
  });
}
