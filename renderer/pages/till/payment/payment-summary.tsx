/*
 * Shows who pays and which payments the ticket holds, and lets the cashier take one back. Pressing
 * a row does not remove it: it stores the row's index in the till's dialog state, the removal
 * dialog looks up the payment at that index, and only its confirmation changes the ticket. A
 * payment is known by its place alone, so the index holds only as long as the list stays as it
 * was. The wording of points and change is shared by rows and dialog.
 */
import { Phone, TriangleAlert, X } from "lucide-react";
import { useEffect, useMemo, useRef } from "react";
import { receivedCents } from "../../../../shared/sales/cart-recovery-draft.ts";
import { isValidMobileMoneyCustomerPhone } from "../../../../shared/settings/mobile-money-config.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge, ConfirmDialog, Money } from "../../../shell/kit/index.ts";
import { getMobileMoneyProviders } from "../../../shell/mobile-money/providers.ts";
import { paymentMethodLabel } from "../../../shell/statuses.ts";
import { customerShortName } from "../../customers/customer-identity.ts";
import { CustomerAvatar } from "../quick-actions/customer-panel.tsx";
import { isOccupied } from "../store/state.ts";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import { PaymentMethodIcon } from "./method-icon.tsx";
import { confirmPaymentRemoval } from "./payment-actions.ts";
import styles from "./payment-summary.module.css";
import { changeCents, pointsOf } from "./payments.ts";

/** Who pays, and what has been taken so far. */
export function PaymentSummary() {
  const { t } = useI18n();
  const payments = useTillValue((state) => state.ticket.payments);
  // Tests the id on the ticket and not the record, so the badge shows even when the customer's
  // record is not there.
  const hasCustomer = useTillValue((state) => state.ticket.customerId !== null);
  const list = useRef<HTMLUListElement>(null);
  const count = payments.length;
  // Keeps the newest payment in sight, as new ones join at the end of the list. It depends on the
  // count, so other changes of the till leave the cashier's scroll position alone. With no
  // payments there is no list to scroll.
  useEffect(() => {
    if (count > 0) list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [count]);

  const countName = t(`sales.posUi.paymentSummary.${count === 1 ? "transaction" : "transactions"}`);
  return (
    <>
      {hasCustomer && <CustomerBadge />}
      {count > 0 && (
        <section className={styles.summary}>
          <h2 className="row">
            {t("sales.posUi.paymentSummary.title")}
            <Badge role="img" aria-label={`${count} ${countName}`}>
              {count}
            </Badge>
          </h2>
          <ul ref={list}>
            {payments.map((payment, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a payment has no identity but its place
              <PaymentRow key={index} payment={payment} index={index} />
            ))}
          </ul>
        </section>
      )}
    </>
  );
}

/**
 * Falls back to a general label while the till has a customer id but no record to take a name
 * from.
 */
function CustomerBadge() {
  const { t } = useI18n();
  const record = useTillValue((state) => state.customer?.record);
  const name = record ? customerShortName(record) : t("sales.posUi.methodPanel.selectedCustomer");
  return (
    <div className="row">
      <CustomerAvatar customer={record} />
      <b className="cut" title={name}>
        {name}
      </b>
      <span className="small soft push">{t("sales.posUi.methodPanel.customer")}</span>
    </div>
  );
}

/** What the cashier calls a payment: the provider of mobile money, else the method. */
export const paymentName = (payment: TicketPayment, t: Translate): string =>
  payment.method === "MOBILE_MONEY" ? payment.reference : paymentMethodLabel(payment.method, t);

/** The points that a payment uses and the change that it gives. */
function usePaymentDetails(): (payment: TicketPayment) => string[] {
  // The hooks run here and the returned function uses none, so the dialog may call it after its
  // early return.
  const { t } = useI18n();
  const amountText = useAmountText();
  return (payment) => {
    // A payment in points tells how many it uses and stops there. For the others change is named
    // only above zero, so the list may be empty.
    if (payment.method === "LOYALTY_POINTS") return [t("sales.posUi.points", { count: pointsOf(payment.amountCents) })];
    return changeCents(payment) > 0 ? [`${t("sales.changeDue")} ${amountText(changeCents(payment))}`] : [];
  };
}

/**
 * The whole row is one button that asks to remove its payment. It is off while the till is
 * occupied, so that the list does not change under a running step.
 */
function PaymentRow({ payment, index }: { payment: TicketPayment; index: number }) {
  const { t } = useI18n();
  const till = useTill();
  const amountText = useAmountText();
  const details = usePaymentDetails()(payment);
  const disabled = useTillValue(isOccupied);
  const config = useTillValue((state) => state.settings.mobileMoneyConfig);
  // Worked out again only when the configuration changes, not each time the row is drawn.
  const providers = useMemo(() => getMobileMoneyProviders(config), [config]);

  // Null for the other methods, so the phone, the logo and the request to confirm again fall away
  // for them.
  const mobile = payment.method === "MOBILE_MONEY" ? payment : null;
  const phone = mobile?.customerPhone;
  const buyer = phone ? t("sales.posUi.mobileMoney.customerPhoneSummary", { phone }) : undefined;
  // A ticket saved by an older version may lack the provider or the buyer's phone.
  const isIncomplete = mobile !== null && !(mobile.mobileMoneyProviderId && isValidMobileMoneyCustomerPhone(phone));
  const reconfirm = isIncomplete ? t("sales.posUi.mobileMoney.reconfirmLegacy") : undefined;
  const name = paymentName(payment, t);
  // Tooltip and spoken label in one, so it repeats what the row only hints at. Each detail brings
  // its own separator and a missing one adds nothing, which leaves no stray dots.
  const title = t("sales.removePaymentTitle", {
    method: name,
    amount: amountText(receivedCents(payment)),
    details: [buyer, ...details, reconfirm].map((text) => (text ? ` · ${text}` : "")).join(""),
  });
  // Undefined if the payment's provider is not in the present configuration. The icon then has
  // only the method to go by.
  const logoSrc = providers.find(({ id }) => id === mobile?.mobileMoneyProviderId)?.logoSrc;

  return (
    <li>
      <button
        type="button"
        className={styles.payment}
        title={title}
        aria-label={title}
        disabled={disabled}
        onClick={() => till.set({ dialog: { kind: "removePayment", index } })}
      >
        <PaymentMethodIcon method={payment.method} logoSrc={logoSrc} />
        <span className={styles.name}>
          <b className="cut">{name}</b>
          <span className="small soft">
            {phone && (
              <span title={buyer}>
                <Phone className="icon" /> {phone}{" "}
              </span>
            )}
            {isIncomplete && (
              <span className="watch" title={reconfirm}>
                {t("sales.posUi.paymentSummary.needsConfirmation")}
              </span>
            )}
            {!mobile && (details.join(" · ") || t("sales.received"))}
          </span>
        </span>
        <b>
          <Money cents={receivedCents(payment)} />
        </b>
        <X className="icon soft" />
      </button>
    </li>
  );
}

/**
 * The index comes from the dialog state and may point past the end once the payment is gone.
 * Nothing is drawn then. The hooks stand before that check because React needs them to run in the
 * same order each time.
 */
export function PaymentRemovalDialog({ index }: { index: number }) {
  const { t } = useI18n();
  const till = useTill();
  const amountText = useAmountText();
  const detailsOf = usePaymentDetails();
  const payment = useTillValue((state) => state.ticket.payments[index]);
  if (!payment) return null;
  // Confirming gives no payment along: confirmPaymentRemoval reads the index from the dialog state
  // again and removes what stands there, so this text and the removal must go by the same index.
  const parts = [paymentMethodLabel(payment.method, t), amountText(receivedCents(payment)), ...detailsOf(payment)];
  return (
    <ConfirmDialog
      open
      title={t("sales.removePaymentQuestion")}
      icon={TriangleAlert}
      tone="danger"
      confirmLabel={t("common.actions.remove")}
      onConfirm={() => confirmPaymentRemoval(till)}
      onCancel={() => closeDialog(till)}
    >
      <p>{parts.join(" · ")}</p>
    </ConfirmDialog>
  );
}
