/*
 * Asks for the opening fund and a note, and opens the cash session from the till. The service's
 * opening context gives the expected amount, against which the typed one is counted on each
 * render; the result decides whether a note is required. On submit the amount is read again with
 * messages for the field, then handed to openSession, and the context is loaded anew. One failure
 * object is shared by the fields and the action.
 */
import { useState } from "react";
import { useAmountText } from "../../../shell/amount.tsx";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { AmountField, Button, Field, submitOnly } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { readAmount, requireNumber } from "../../../shell/typed-numbers.ts";
import { expectedAtOpening, needsNote, notePlaceholder, readCount } from "../../cash/day/count.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import styles from "./pay-zone.module.css";
import { openSession } from "./payment-actions.ts";

/** Opens the cash day without leaving the till. */
export function OpeningForm() {
  const { t } = useI18n();
  const till = useTill();
  // Without this right the form can still be seen, but its button is disabled and a line says why.
  const isAllowed = useTillValue((state) => state.can("cash_session.open"));
  // Kept as texts, so a half-typed amount survives until it is read.
  const [form, setForm] = useState({ openingAmount: "0.00", openingNote: "" });
  const failure = useFailure();
  const opening = useAction(failure);
  const field = textFields({ form, setForm, failure });
  const label = t("sales.posUi.opening.fund");
  const amountText = useAmountText();
  const token = useToken();
  const context = useLatest(() => service.cashSessions.openingContext({ token }), [token]);
  // Null means that no expected amount is known, and the hint is left out. Zero is a real
  // expectation and is shown, hence the comparison with null below.
  const expectedCents = expectedAtOpening(context.data);
  const count = readCount({ amount: form.openingAmount, note: form.openingNote }, expectedCents);

  // Runs inside the action, which keeps the button loading until the reading, the opening and the
  // start of the reload are done.
  async function open() {
    const missing = t("sales.posUi.validation.required", { label });
    const typed = readAmount(form.openingAmount, {
      missing,
      invalid: t("sales.posUi.validation.invalidAmount", { label }),
    });
    // The amount is checked before openSession is called, as its argument. The name passed here
    // has to be the form's key, so that the error can be matched to its field.
    await openSession(till, requireNumber("openingAmount", typed), form.openingNote);
    // After a refusal: another till may have closed a day of this register in the meantime.
    void context.reload();
  }
  return (
    <form className={styles.opening} data-opening-form onSubmit={submitOnly(() => opening.run(open))}>
      <div>
        <span className="eyebrow">{t("sales.posUi.opening.eyebrow")}</span>
        <h2>{t("sales.posUi.opening.title")}</h2>
      </div>
      <AmountField
        {...field("openingAmount")}
        label={label}
        hint={expectedCents !== null && t("sales.posUi.opening.expected", { amount: amountText(expectedCents) })}
        size="xl"
        zero="0.00"
      />
      <Field
        {...field("openingNote")}
        label={t("sales.posUi.opening.note")}
        required={needsNote(count)}
        placeholder={notePlaceholder(count, context.data !== null, t)}
        data-touch-label={t("sales.posUi.opening.noteLabel")}
      />
      {!isAllowed && <p className="small soft">{t("sales.posUi.opening.permission")}</p>}
      <Button size="lg" fullWidth loading={opening.isBusy} disabled={!isAllowed}>
        {t("sales.posUi.opening.action")}
      </Button>
    </form>
  );
}
