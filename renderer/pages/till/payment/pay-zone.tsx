/*
 * Draws the payment side of the till, from the totals at the top to the Pay button at the bottom.
 * The open entry in the till's state decides the middle: its panel if there is one, else the
 * method buttons, the payments taken so far and a hint on what to do next. Choosing a method sets
 * that entry, and adding the payment or closing the panel clears it, which brings the buttons
 * back. The components keep no state of their own, and gates.ts decides which buttons work.
 */
import { Banknote } from "lucide-react";
import type { ReactElement } from "react";
import { receivedCents } from "../../../../shared/sales/cart-recovery-draft.ts";
import { missingForPayment } from "../../../../shared/sales/payment-permissions.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, classNames, Money } from "../../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../../shell/statuses.ts";
import { missingPermissionsText } from "../../users/roles/permission-labels.ts";
import { validateSale } from "../checkout/checkout-actions.ts";
import { removeCustomerAndSearch } from "../quick-actions/customer-panel.tsx";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillState } from "../store/use-till.ts";
import { leftoversText } from "../ticket/leftovers.ts";
import { isPriceAwaited, totalsOf } from "../ticket/totals.ts";
import { AmountPanel, SoonPanel } from "./amount-panel.tsx";
import { awaitsCustomer, balanceOf, canPay, canSelectMethod, checkoutRefusal } from "./gates.ts";
import { PaymentMethodIcon } from "./method-icon.tsx";
import { displayedPaymentMethods, type Entry, entryMethod } from "./methods.ts";
import { MobileMoneyPanel } from "./mobile-money-picker.tsx";
import { OpeningForm } from "./opening-form.tsx";
import styles from "./pay-zone.module.css";
import { selectPaymentMethod } from "./payment-actions.ts";
import { PaymentSummary, paymentName } from "./payment-summary.tsx";
import { excessPayment } from "./payments.ts";
import { TotalsCard } from "./totals-card.tsx";

/**
 * The panel is keyed by its method, so a change of method mounts a new panel instead of handing on
 * what the old one held. A press anywhere in the zone closes the catalog in the capture phase,
 * before the pressed button's own handler runs.
 */
export function PayZone() {
  const till = useTill();
  const state = useTillState();
  // A missing session only means that the day is closed once isCashDayKnown is set. Without that
  // check the opening form would also show while the day is still unknown.
  const { entry, dialog, cashSession, isCashDayKnown } = state;
  const method = entry && entryMethod(entry);
  // Only the cash panel fits above the footer. Pay is off while a panel is open anyway.
  const isTall = entry !== null && entry.kind !== "soon" && method !== "CASH";
  return (
    <aside
      className={styles.zone}
      data-tall={isTall}
      data-cash={method === "CASH"}
      data-outdated={isPriceAwaited(state)}
      // It stays in sight beside the tiles, and a press on it is a press outside them.
      onClickCapture={() => dialog?.kind === "catalog" && closeDialog(till)}
    >
      <TotalsCard />
      <div className={classNames("scroll", styles.content)}>
        {entry ? (
          <EntryPanel key={method} entry={entry} />
        ) : (
          <>
            {isCashDayKnown && !cashSession && <OpeningForm />}
            <MethodButtons />
            <PaymentSummary />
            <NextStep />
          </>
        )}
      </div>
      <CheckoutFooter />
    </aside>
  );
}

/**
 * There is no default case: with ReactElement as the return type, a new kind of entry without a
 * panel here is a type error.
 */
function EntryPanel({ entry }: { entry: Entry }): ReactElement {
  switch (entry.kind) {
    case "amount":
      return <AmountPanel method={entry.method} amount={entry.amount} />;
    case "soon":
      return <SoonPanel method={entry.method} />;
    case "mobileMoney":
      return <MobileMoneyPanel entry={entry} />;
  }
}

function MethodButtons() {
  const { t, language } = useI18n();
  const till = useTill();
  const state = useTillState();
  // The state is read anew from the till after the selection, since the one from this render does
  // not have the new entry yet. If the method waits for a customer, the present one is taken off
  // and the search opens.
  function choose(method: PaymentMethod) {
    selectPaymentMethod(till, method);
    if (awaitsCustomer(till.get())) removeCustomerAndSearch(till);
  }
  // A method that the cashier lacks permissions for names them in its tooltip, so the button tells
  // why it is off.
  const titleOf = (method: PaymentMethod) => {
    const missing = missingForPayment(state.can, method);
    return missing.length > 0 ? missingPermissionsText(missing, language) : paymentMethodLabel(method, t);
  };
  return (
    <section className={styles.methods} data-payment-methods aria-label={t("sales.payment")}>
      <h2>{t("sales.payment")}</h2>
      {displayedPaymentMethods(state.settings).map((method) => (
        <button
          key={method}
          type="button"
          title={titleOf(method)}
          aria-haspopup="dialog"
          disabled={!canSelectMethod(state, method)}
          onClick={() => choose(method)}
        >
          <PaymentMethodIcon method={method} />
          {paymentMethodLabel(method, t)}
        </button>
      ))}
    </section>
  );
}

/** What to do before Pay, in words. */
function NextStep() {
  // The order of the checks below decides which single message shows: payments left on an empty
  // ticket come before a refusal, and a refusal before the plain reminder that a payment is
  // needed.
  const { t } = useI18n();
  const amountText = useAmountText();
  const state = useTillState();
  const { lines, payments } = state.ticket;
  const refusal = checkoutRefusal(state);
  // Used only to fill in the refusal text. If mobile money of 1500 stands on a ticket that has
  // dropped to 1000, the message can name that payment and its amount.
  const excess = excessPayment(payments, totalsOf(state).totalCents);
  const warning = (text: string | null) => (
    <p role="alert" className="small due">
      {text}
    </p>
  );
  // A payment that waits for its price is not on the ticket yet and its panel is closed. The
  // reminder to take a payment would be wrong at that moment.
  if (state.busy === "payment") return null;
  if (lines.length === 0 && payments.length > 0) return warning(leftoversText(state, t));
  if (refusal) {
    const payment = excess ? `${paymentName(excess, t)} ${amountText(receivedCents(excess))}` : "";
    return warning(t(`sales.posUi.paymentErrors.${refusal}`, { payment }));
  }
  return payments.length === 0 && <p className="small soft">{t("sales.paymentRequired")}</p>;
}

/**
 * The click count lets a keyboard press (0) and a first tap (1) through and stops the second tap
 * of a double one (2).
 */
function CheckoutFooter() {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const { receivedCents, remainingCents, changeCents } = balanceOf(state);
  // Only a running checkout shows the spinner. A payment waiting for its price sets another busy
  // value.
  const isFinalizing = state.busy === "checkout";
  // The amount to act on is the large one: the rest while something is due, then the change.
  const isDue = remainingCents > 0;
  // Nothing is enlarged while a panel is open. Otherwise, with 1000 received for 1500 the
  // remaining 500 is large, and with 5000 received the change of 3500 is.
  const large = state.entry === null && styles.now;
  return (
    <footer className={styles.checkout}>
      <Button
        type="button"
        size="xl"
        fullWidth
        icon={Banknote}
        loading={isFinalizing}
        disabled={!canPay(state)}
        // Pay may appear under the finger that has just closed the touch keyboard. A double tap must not end the sale.
        onClick={(event) => event.detail <= 1 && validateSale(till)}
      >
        {t(isFinalizing ? "sales.paymentInProgress" : "sales.pay")}{" "}
        <span className={styles.keyHint}>{isFinalizing ? t("sales.validating") : "(F9)"}</span>
      </Button>
      <dl>
        <div>
          <dt>{t("sales.received")}</dt>
          <dd>
            <Money cents={receivedCents} />
          </dd>
        </div>
        <div>
          <dt>{t("sales.remaining")}</dt>
          <dd>
            <Money cents={remainingCents} className={isDue ? classNames("due", large) : "good"} />
          </dd>
        </div>
        <div>
          <dt>{t("sales.changeDue")}</dt>
          <dd>
            <Money
              cents={changeCents}
              className={classNames(changeCents > 0 && "good", changeCents > 0 && !isDue && large)}
            />
          </dd>
        </div>
      </dl>
    </footer>
  );
}
