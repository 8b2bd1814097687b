/*
 * Draws two separate forms, one for a manual discount on the whole ticket and one for a promotion
 * code. Both keep their draft in the till's store and not in component state, so closing the panel
 * does not by itself lose it. A submit goes to applyGlobalDiscount or applyPromotionCode, and
 * expectArticle then closes the panel and hands the focus to the scan field. The code form does
 * not wait for the service, so its outcome travels through promotionFeedback in the store, where
 * PromotionCodeStatus finds it when the panel is open again.
 */
import { useId, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Input, Money, submitOnly } from "../../../shell/kit/index.ts";
import { lookUp } from "../store/till.ts";
import { useTill, useTillState, useTillValue } from "../store/use-till.ts";
import { type Discount, discountFault } from "../ticket/discount.ts";
import { DiscountInput } from "../ticket/discount-input.tsx";
import { totalsOf } from "../ticket/totals.ts";
import { applyGlobalDiscount, applyPromotionCode, expectArticle, removePromotionCode } from "./discount-actions.ts";
import styles from "./quick-actions.module.css";

export function DiscountsPanel() {
  return (
    <div className={styles.discounts}>
      <GlobalDiscountForm />
      <PromotionCodeForm />
    </div>
  );
}

function GlobalDiscountForm() {
  const { t } = useI18n();
  const till = useTill();
  const id = useId();
  const state = useTillState();
  const discount = state.discountInput;
  const isAllowed = state.can("sales.apply_global_discount");
  // Both figures belong to the whole ticket, so the sum below this form also counts promotions
  // that nobody entered here.
  const { manualDiscountCents, promotionCents } = totalsOf(state);
  // Local on purpose: the fault goes away with the panel, and change clears it at the first edit.
  const [fault, setFault] = useState<string>();
  const labels = {
    field: t("sales.posUi.quick.globalDiscount"),
    mode: t("sales.posUi.quick.discountType"),
    amount: t("sales.posUi.quick.amountDiscount"),
    percent: t("sales.posUi.quick.percentDiscount"),
  };
  function change(discountInput: Discount) {
    setFault(undefined);
    till.set({ discountInput });
  }
  // The text has to pass discountFault before it reaches the ticket, because applyGlobalDiscount
  // checks only the permission. On a fault the panel stays open and the ticket keeps the discount
  // it had.
  function apply() {
    const found = discountFault(discount, labels.field, t);
    if (found) return setFault(found);
    applyGlobalDiscount(till, discount);
    expectArticle(till);
  }
  return (
    <form onSubmit={submitOnly(apply)}>
      <label htmlFor={id}>{labels.field}</label>
      <div className="row">
        <DiscountInput
          id={id}
          discount={discount}
          onChange={change}
          labels={labels}
          invalid={fault !== undefined}
          disabled={!isAllowed}
          autoFocus
        />
        <Button variant="secondary" disabled={!isAllowed}>
          {t("sales.posUi.quick.apply")}
        </Button>
      </div>
      <div className={styles.outcome}>
        {!isAllowed && <span>{t("sales.posUi.quick.discountPermission")}</span>}
        {fault ? (
          <span role="alert" className="due">
            {fault}
          </span>
        ) : (
          <span className="money">
            {t("sales.posUi.quick.benefits")}{" "}
            <b>
              <Money cents={manualDiscountCents + promotionCents} />
            </b>
          </span>
        )}
      </div>
    </form>
  );
}

function PromotionCodeForm() {
  const { t } = useI18n();
  const till = useTill();
  const id = useId();
  const code = useTillValue((state) => state.promotionCodeInput);
  // Without this permission the discount field is disabled and cannot take the focus, so the code
  // field asks for it instead.
  const canDiscount = useTillValue((state) => state.can("sales.apply_global_discount"));
  const label = t("sales.posUi.quick.promoCode");
  const { scanner } = useTillValue((state) => state.settings.peripheralConfig);
  // An empty code is still passed on, because applyPromotionCode answers it with a request to
  // enter one; the panel then stays open to show it.
  function apply() {
    void lookUp(till, () => applyPromotionCode(till, code));
    // The panel does not wait for the answer: the next article may be scanned meanwhile.
    if (code.trim() !== "") expectArticle(till);
  }
  return (
    <form onSubmit={submitOnly(apply)}>
      <label htmlFor={id}>{label}</label>
      <div className="row">
        <Input
          id={id}
          keyboard="code"
          // While the till takes codes, it tells a coupon from an article, wherever they are scanned.
          takesCodes={!scanner.enabled}
          maxLength={120}
          spellCheck={false}
          autoFocus={!canDiscount}
          placeholder={label}
          data-touch-label={label}
          data-touch-submit-on-close="true"
          value={code}
          onValue={(promotionCodeInput) => till.set({ promotionCodeInput, promotionFeedback: null })}
        />
        <Button variant="secondary">{t("sales.posUi.quick.apply")}</Button>
      </div>
      <div className={styles.outcome} aria-live="polite">
        <PromotionCodeStatus />
      </div>
    </form>
  );
}

/**
 * An applied code wins over any feedback, so the remove button stays within reach even while a
 * refusal is shown.
 */
function PromotionCodeStatus() {
  const { t } = useI18n();
  const till = useTill();
  const feedback = useTillValue((state) => state.promotionFeedback);
  // Needs the code on the ticket as well as its masked form in the quote. Until a new quote
  // carries an accepted code, the feedback speaks for it; after a removal the ticket's null hides
  // a name that an older quote may still hold.
  const codeMasked = useTillValue(({ ticket, quote }) => ticket.promotionCode && quote?.pricing?.codeMasked);
  if (codeMasked) {
    // A refused code leaves the applied one on the ticket, and its refusal names both.
    const refusal = feedback?.tone === "bad" && <span className="due">{feedback.message}</span>;
    // refusal is undefined without feedback and false after a good one; both fall through to the
    // masked code.
    return (
      <>
        {refusal || <b className="good cut">{codeMasked}</b>}
        <Button type="button" variant="ghost" size="sm" onClick={() => removePromotionCode(till)}>
          {t("sales.posUi.quick.remove")}
        </Button>
      </>
    );
  }
  if (!feedback) return t("sales.posUi.quick.promoHint");
  return <span className={feedback.tone === "good" ? "good" : "due"}>{feedback.message}</span>;
}
