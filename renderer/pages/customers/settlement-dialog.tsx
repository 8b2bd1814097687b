/*
 * Takes a payment towards what a customer owes and shows the balance that would remain. The amount
 * starts as the whole balance and is checked on every render against the balance given by the
 * parent, which may change while the dialog is open. Saving sends the payment, then announces it,
 * closes the dialog and lets the parent reload; a refusal calls onRefused instead, so that the
 * balance can be brought up to date.
 */
import { useState } from "react";
import { decimalFromCents } from "../../../shared/pricing/amounts.ts";
import { useAmountText } from "../../shell/amount.tsx";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { hasEdits, withEdits } from "../../shell/form-edits.ts";
import { textFields } from "../../shell/form-fields.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import {
  AmountField,
  Button,
  CancelButton,
  ChoiceField,
  Figure,
  Modal,
  Money,
  Outcome,
  ReferenceField,
  TextAreaField,
} from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { paymentMethodLabel } from "../../shell/statuses.ts";
import { readAmount, requireNumber } from "../../shell/typed-numbers.ts";
import { customerDisplayName } from "./customer-identity.ts";
import { CustomerCodeBadge } from "./customer-marks.tsx";
import type { CustomerRecord } from "./records.ts";

/**
 * The choices offered, in this order; the type of the method state is taken from them.
 */
const settlementMethods = ["CASH", "CARD", "MOBILE_MONEY", "BANK_TRANSFER"] as const;

interface SettlementDialogProps {
  customer: CustomerRecord;
  /** What the customer owes now. */
  balanceCents: number;
  onClose: () => void;
  onSettled: () => void;
  /** Another till may have taken a payment meanwhile. */
  onRefused: () => void;
}

export function SettlementDialog({ customer, balanceCents, onClose, onSettled, onRefused }: SettlementDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  const amountText = useAmountText();
  const failure = useFailure();
  const saving = useAction(failure);
  const [method, setMethod] = useState<(typeof settlementMethods)[number]>("CASH");
  const { form, setForm, isEdited } = usePaymentForm(balanceCents);
  const leave = useLeaveGuard(isEdited, unsavedChangesQuestion(t));
  const field = textFields({ form, setForm, failure });
  const amountLabel = t("customers.form.amount");
  // Runs from 1 cent up to the whole balance. With 5000 owed, 5000 is accepted and 5001 is too
  // high. If the balance then falls to 3000, a typed 4000 becomes too high on the next render.
  const typed = readAmount(form.amount, {
    min: 1,
    max: balanceCents,
    invalid: t("validation.invalidMoney", { field: amountLabel }),
    missing: t("customers.validation.positiveCreditPayment"),
    tooLow: t("customers.validation.positiveCreditPayment"),
    tooHigh: t("customers.validation.paymentExceedsBalance"),
  });
  // Null while the amount is not usable: the save button is disabled and the paid and remaining
  // figures show "-".
  const paidCents = typed.value;

  async function settle() {
    const amountCents = requireNumber("amount", typed);
    // Text of nothing but spaces is sent as null, not as an empty string.
    const texts = { reference: form.reference.trim() || null, note: form.note.trim() || null };
    const payment = { customerId: customer.id, amountCents, method, ...texts };
    // Awaited before anything else happens, so a refused payment leaves the dialog open with what
    // was typed.
    const paid = await service.customers.recordCreditPayment({ token, payment });
    // Names the amount from the service's reply, not the one typed.
    notify(t("customers.toasts.creditPaymentSaved", { amount: amountText(paid.amountCents) }), "good");
    onClose();
    onSettled();
  }

  const name = customerDisplayName(customer, t);
  const optional = t("customers.form.optional");
  return (
    <Modal
      open
      aria-label={t("customers.form.paymentAria")}
      eyebrow={t("customers.form.creditTitle")}
      title={t("customers.form.settleBalance")}
      error={failure.text}
      closesOnEscape={false}
      closeDisabled={saving.isBusy}
      firstFocus="[name=amount]"
      onClose={() => leave(onClose)}
      onSubmit={() => saving.run(settle, { onFailure: onRefused })}
      footer={
        <>
          <CancelButton disabled={saving.isBusy} onClick={onClose} />
          <Button loading={saving.isBusy} disabled={paidCents === null}>
            {t(saving.isBusy ? "customers.form.saving" : "customers.actions.savePayment")}
          </Button>
        </>
      }
    >
      <p className="wrap small">
        <span className="soft">{t("customers.form.customer")}</span>
        <CustomerCodeBadge code={customer.customerCode} />
        <b className="cut" title={name}>
          {name}
        </b>
      </p>
      <Outcome>
        <Figure label={t("customers.form.currentBalance")}>
          <Money cents={balanceCents} />
        </Figure>
        <Figure label={t("customers.form.paidAmount")}>{paidCents === null ? "-" : <Money cents={paidCents} />}</Figure>
        <Figure label={t("customers.form.remainingBalance")}>
          {paidCents === null ? "-" : <Money cents={balanceCents - paidCents} />}
        </Figure>
      </Outcome>
      <div className="form-grid two">
        <AmountField {...field("amount")} label={amountLabel} required fault={typed.fault} maxLength={15} />
        <ChoiceField
          label={t("customers.form.method")}
          required
          values={settlementMethods}
          labelOf={(value) => paymentMethodLabel(value, t)}
          value={method}
          onValue={setMethod}
        />
        <ReferenceField {...field("reference")} label={t("customers.form.reference")} placeholder={optional} />
        <TextAreaField
          {...field("note")}
          label={t("customers.form.note")}
          placeholder={optional}
          rows={2}
          maxLength={500}
        />
      </div>
    </Modal>
  );
}

/**
 * The untouched form for a given balance. It is built for the old and the new balance alike, so
 * that edits can be told from prefilled values.
 */
const paymentOf = (balanceCents: number) => ({ amount: decimalFromCents(balanceCents), reference: "", note: "" });

/** Offers the whole balance, also after it has changed, until another amount is typed. */
function usePaymentForm(balanceCents: number) {
  const filled = paymentOf(balanceCents);
  // The balance is stored beside the form to remember which prefilled amount the form started
  // from.
  const [typed, setTyped] = useState({ balanceCents, form: filled });
  // Setting state during render makes React render again at once, before the outdated amount is
  // shown. Storing the new balance makes this condition false on that pass; without it the renders
  // would never end. When 5000 falls to 3000, an untouched amount follows to 3000, while one typed
  // as 2000 stays.
  if (typed.balanceCents !== balanceCents) {
    setTyped({ balanceCents, form: withEdits(filled, paymentOf(typed.balanceCents), typed.form) });
  }
  // Works on the latest state, so changes made in quick succession build on each other and the
  // stored balance is kept.
  const setForm = (change: (form: typeof filled) => typeof filled) =>
    setTyped((now) => ({ ...now, form: change(now.form) }));
  // Compared with the form as prefilled, so the offered amount alone does not count as an unsaved
  // change.
  return { form: typed.form, setForm, isEdited: hasEdits(filled, typed.form) };
}
