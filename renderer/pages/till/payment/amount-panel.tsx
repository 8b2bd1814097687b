/*
 * Draws the panels that open for a payment method: one for typing an amount and one for a method
 * that is still to come. They keep no amount of their own. Each key goes to the till store through
 * the payment actions, and the next render derives the payment, the error and the disabled state
 * from that store through the gates. Cash, credit and points share one panel, and the last two add
 * the customer and the balance.
 */
import { Check } from "lucide-react";
import { isAccountPaymentMethod } from "../../../../shared/sales/payments.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, classNames, EmptyState } from "../../../shell/kit/index.ts";
import { paymentMethodIcons, paymentMethodLabel } from "../../../shell/statuses.ts";
import { customerDisplayName } from "../../customers/customer-identity.ts";
import { CustomerAvatar, removeCustomerAndSearch } from "../quick-actions/customer-panel.tsx";
import { useTill, useTillState } from "../store/use-till.ts";
import type { EnteredAmount } from "./amount-text.ts";
import styles from "./entry.module.css";
import { EntryFrame } from "./entry-frame.tsx";
import {
  awaitsCustomer,
  balanceOf,
  canTakePayments,
  customerBlockedForAccount,
  nothingDueText,
  paymentDraft,
  remainingBalances,
} from "./gates.ts";
import { AmountKeypadField } from "./keypad.tsx";
import type { TypedMethod } from "./methods.ts";
import { addPayment, closePaymentPanel, enterExactAmount, typePaymentAmount } from "./payment-actions.ts";
import { missingCustomerRefusal, pointsOf } from "./payments.ts";

/**
 * Calls hooks, so a component must call it on every render and never behind a condition. The arrow
 * and the cross differ in their labels only: both close the panel.
 */
function useFrameOf(method: PaymentMethod) {
  const { t } = useI18n();
  const till = useTill();
  const onPress = () => closePaymentPanel(till);
  return {
    method,
    title: paymentMethodLabel(method, t),
    remainingCents: balanceOf(useTillState()).remainingCents,
    back: { label: t("sales.posUi.methodPanel.back"), onPress },
    close: { label: t("sales.posUi.methodPanel.close"), onPress },
  };
}

/**
 * Passes no onSubmit, so submitting the form does nothing.
 */
export function SoonPanel({ method }: { method: PaymentMethod }) {
  const { t } = useI18n();
  return (
    <EntryFrame {...useFrameOf(method)}>
      <div role="status">
        <EmptyState icon={paymentMethodIcons[method]} title={t("common.soon")}>
          {t("sales.posUi.paymentErrors.soon")}
        </EmptyState>
      </div>
    </EntryFrame>
  );
}

/** Takes cash, customer credit or loyalty points. */
export function AmountPanel({ method, amount }: { method: TypedMethod; amount: EnteredAmount }) {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const frame = useFrameOf(method);
  const isCash = method === "CASH";
  const isAccount = isAccountPaymentMethod(method);
  // An empty field gives neither a payment nor an error: the confirm button stays disabled and no
  // message shows.
  const { payment, error: draftError } = paymentDraft(state, t);
  // A missing customer comes before an inactive one. The second can also stop the cash panel, when
  // the ticket already holds a payment by credit or points and its customer is inactive.
  const warning = awaitsCustomer(state)
    ? missingCustomerRefusal(method)
    : customerBlockedForAccount(state) && "inactiveCustomer";
  const nothingDue = nothingDueText(state, t);
  // The most basic obstacle wins: nothing to take, then the customer, then the typed amount.
  const error = nothingDue ?? (warning ? t(`sales.posUi.paymentErrors.${warning}`) : draftError);
  // An error in the typed amount is left out on purpose of this condition, or the cashier could
  // not correct it. It blocks only the confirm button, through the absent payment.
  const disabled = !canTakePayments(state) || nothingDue !== undefined || Boolean(warning);

  // For cash, the header already subtracts the payment being typed: 5 000 due and a draft of 2 000
  // show 3 000. The keypad field still gets the full 5 000 as its due amount. When nothing is due
  // the field is not marked invalid, since the text in it is not at fault.
  return (
    <EntryFrame
      {...frame}
      remainingCents={frame.remainingCents - (isCash ? (payment?.amountCents ?? 0) : 0)}
      onSubmit={() => addPayment(till)}
    >
      {isAccount && <CustomerAccount method={method} />}
      <AmountKeypadField
        label={t(isCash ? "sales.posUi.payment.receivedAmount" : "sales.posUi.methodPanel.paymentAmount")}
        amount={amount}
        onAmount={(entered) => typePaymentAmount(till, entered)}
        onExact={() => enterExactAmount(till)}
        dueCents={frame.remainingCents}
        invalid={error !== undefined && nothingDue === undefined}
        disabled={disabled}
      />
      {method === "LOYALTY_POINTS" && (
        <p aria-live="polite" className={styles.feedback}>
          {payment && t("sales.posUi.methodPanel.pointsUsed", { count: pointsOf(payment.amountCents) })}
        </p>
      )}
      {error && (
        <p role="alert" className={classNames("small due", styles.error)}>
          {error}
        </p>
      )}
      <Button size="lg" fullWidth icon={Check} disabled={disabled || !payment}>
        {t(isCash ? "sales.posUi.mobileMoney.confirmReceived" : "sales.posUi.methodPanel.confirmPayment")}
      </Button>
    </EntryFrame>
  );
}

function CustomerAccount({ method }: { method: TypedMethod }) {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const record = state.customer?.record;
  // Taken from the ticket and not from the record, which can be absent while an id is set. The
  // panel then says that a customer is selected, without a name.
  const hasCustomer = state.ticket.customerId !== null;
  const unnamed = t(hasCustomer ? "sales.posUi.methodPanel.selectedCustomer" : "sales.posUi.quick.noCustomer");
  return (
    <div className={styles.account}>
      <div className="row">
        <CustomerAvatar customer={record} />
        <div className={styles.who}>
          <span className="eyebrow">{t("sales.posUi.methodPanel.customer")}</span>
          <b className="cut">{record ? customerDisplayName(record, t) : unnamed}</b>
        </div>
        <Button
          type="button"
          variant="secondary"
          size="sm"
          disabled={!canTakePayments(state)}
          onClick={() => removeCustomerAndSearch(till)}
        >
          {t(hasCustomer ? "sales.posUi.quick.change" : "sales.posUi.methodPanel.selectCustomer")}
        </Button>
      </div>
      {hasCustomer && <Balance isCredit={method === "CUSTOMER_CREDIT"} />}
    </div>
  );
}

function Balance({ isCredit }: { isCredit: boolean }) {
  const { t } = useI18n();
  const amountText = useAmountText();
  // What is left after the payments already on the ticket: a credit of 10 000 with 4 000 used
  // shows 6 000, and it does not go below zero.
  const { availableCreditCents: cents, availableLoyaltyPoints: points } = remainingBalances(useTillState());
  // The comparison with null lets a balance of 0 be written as such. Null means the user may not
  // see it, and the text below then says that it is checked at payment.
  const balance = isCredit
    ? cents !== null && amountText(cents)
    : points !== null && t("sales.posUi.points", { count: points });
  return (
    <p className="row small soft">
      {t(isCredit ? "sales.posUi.methodPanel.availableCredit" : "sales.posUi.methodPanel.availablePoints")}
      <b className="push">{balance || t("sales.posUi.payment.validateAtPayment")}</b>
    </p>
  );
}
