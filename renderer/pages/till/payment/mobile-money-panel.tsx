/*
 * Takes a payment at one chosen provider: the cashier compares the merchant's details, enters the
 * amount and the buyer's phone, and confirms. Both entries live in the till store.
 * useMobileMoneyForm turns them into texts, errors and validity on each render, and typing goes
 * back through the payment actions. Local state holds just the open keypad and whether the phone
 * was left once. A submit has two meanings: it closes an open keypad, and from the review it adds
 * the payment.
 */
import { Check, Keyboard, QrCode } from "lucide-react";
import { type MouseEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import {
  isMobileMoneyAccountConfigured,
  isValidMobileMoneyCustomerPhone,
  type MobileMoneyMerchantAccount,
} from "../../../../shared/settings/mobile-money-config.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { currencySign } from "../../../shell/format.ts";
import { Button, Fact, Facts, Field, isTouch, Notice, Thumb } from "../../../shell/kit/index.ts";
import type { DisplayedProvider } from "../../../shell/mobile-money/providers.ts";
import { useTill, useTillState } from "../store/use-till.ts";
import { entryTextOf, phoneMaxLength, shownAmount } from "./amount-text.ts";
import { EntryFrame } from "./entry-frame.tsx";
import { balanceOf, nothingDueText } from "./gates.ts";
import { AmountKeypadField, PhoneKeypadField } from "./keypad.tsx";
import type { MobileMoneyEntry } from "./methods.ts";
import styles from "./mobile-money.module.css";
import { canTakeMobileMoney, maxMobileMoneyCents, mobileMoneyPayment, readMobileMoneyAmount } from "./mobile-money.ts";
import {
  addPayment,
  closePaymentPanel,
  enterExactAmount,
  selectMobileMoneyProvider,
  typeCustomerPhone,
  typePaymentAmount,
} from "./payment-actions.ts";

/**
 * One name for three things: the key in the form's fields, the open keypad, and the data-keypad
 * mark that closeKeypad looks for.
 */
type FieldName = "amount" | "phone";

interface PanelProps {
  entry: MobileMoneyEntry;
  provider: DisplayedProvider;
  account: MobileMoneyMerchantAccount | undefined;
}

/** Shows where the buyer pays to, and takes what the cashier has seen arrive. A field's keypad replaces that view. */
export function MobileMoneyPaymentPanel({ entry, provider, account }: PanelProps) {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const { fields, remainingCents, shownRemainingCents, touchPhone } = useMobileMoneyForm(entry);
  const [keypad, setKeypad] = useState<FieldName | null>(null);
  const review = useRef<HTMLElement>(null);
  const disabled = !canTakeMobileMoney(state);
  // With a keypad open, only its own field counts: 3000 of 10000 cents due enables OK while the
  // phone is still blank. In the review, mobileMoneyPayment must accept the amount, phone,
  // provider and account together.
  const canSubmit = keypad ? !disabled && fields[keypad].isValid : mobileMoneyPayment(state) !== undefined;

  function closeKeypad() {
    // Enter can submit while the phone field still has the focus, so the touch isn't left to a
    // blur.
    if (keypad === "phone") touchPhone();
    // Rendered at once: until then the review is hidden, and a hidden button can't take the focus.
    flushSync(() => setKeypad(null));
    // The name is still the old one here, because this function closed over it before the state
    // changed. So the focus goes to the button that belongs to the keypad just closed.
    review.current?.querySelector<HTMLElement>(`[data-keypad=${keypad}]`)?.focus();
  }
  // While a keypad is open, both exits lead to the review and the entry stays. From there they
  // lead to the providers or close the panel.
  const exits = keypad
    ? {
        back: { label: t("touchKeyboard.backToPayment"), onPress: closeKeypad },
        close: { label: t("touchKeyboard.closeAria"), onPress: closeKeypad },
      }
    : {
        back: {
          label: t("sales.posUi.mobileMoney.backToProviders"),
          onPress: () => selectMobileMoneyProvider(till, null),
        },
        close: { label: t("sales.posUi.mobileMoney.close"), onPress: () => closePaymentPanel(till) },
      };

  // The review's fields can be typed into directly; their button, or a touch if the settings allow
  // it, opens the keypad for the same text.
  function reviewField(name: FieldName, keypadLabel: string) {
    const { label, text, onText, error } = fields[name];
    const action = (
      <Button
        type="button"
        variant="ghost"
        icon={Keyboard}
        title={keypadLabel}
        data-keypad={name}
        disabled={disabled}
        onClick={() => setKeypad(name)}
      />
    );
    // A finger that touches the field has no other keys to type with.
    const onClick = (event: MouseEvent) => state.settings.touchKeyboardEnabled && isTouch(event) && setKeypad(name);
    const typing = { keyboard: "off" } as const;
    return { label, value: text, onValue: onText, error, disabled, action, onClick, ...typing };
  }
  function keypadField(name: FieldName) {
    // The field learns only that there is an error. The text itself stands below the keys, in the
    // alert paragraph.
    const { label, error } = fields[name];
    return { label, invalid: error !== undefined, disabled, autoFocus: true };
  }

  // The review is hidden, not removed, while a keypad is open: closeKeypad needs its ref and its
  // buttons right after the change.
  return (
    <EntryFrame
      {...exits}
      method="MOBILE_MONEY"
      logoSrc={provider.logoSrc}
      eyebrow={t("sales.posUi.mobileMoney.title")}
      title={provider.name}
      remainingCents={shownRemainingCents}
      onSubmit={keypad ? closeKeypad : () => addPayment(till)}
    >
      <section ref={review} className={styles.review} aria-label={provider.name} hidden={keypad !== null}>
        <Field
          {...reviewField("phone", `${t("touchKeyboard.title")} — ${fields.phone.label}`)}
          type="tel"
          aria-required
          maxLength={phoneMaxLength}
          hint={t("sales.posUi.mobileMoney.customerPhoneHint")}
          // The keypad that a tap opens takes the focus: the number is still to be typed.
          onBlur={() => keypad === null && touchPhone()}
        />
        <div className={styles.amount}>
          <Field
            {...reviewField("amount", t("touchKeyboard.title"))}
            label={`${fields.amount.label} (${currencySign(state.settings.currency)})`}
            aria-label={fields.amount.label}
            inputMode="decimal"
            placeholder={entryTextOf(0, state.settings.currency)}
          />
          <Button type="button" variant="secondary" disabled={disabled} onClick={() => enterExactAmount(till)}>
            {t("sales.posUi.payment.exactAmount")}
          </Button>
        </div>
        <MerchantDetails account={account} />
        <p className="small watch">{nothingDueText(state, t) ?? t("sales.posUi.mobileMoney.manualNotice")}</p>
      </section>
      {keypad && (
        <>
          <b className="small">{fields[keypad].label}</b>
          {keypad === "amount" ? (
            <AmountKeypadField
              {...keypadField("amount")}
              amount={entry.amount}
              onAmount={(amount) => typePaymentAmount(till, amount)}
              onExact={() => enterExactAmount(till)}
              dueCents={remainingCents}
            />
          ) : (
            <PhoneKeypadField
              {...keypadField("phone")}
              text={entry.phone}
              onText={fields.phone.onText}
              onBlur={touchPhone}
            />
          )}
          <p role="alert" className={styles.keypadError}>
            {fields[keypad].error}
          </p>
        </>
      )}
      <Button size="lg" fullWidth icon={Check} disabled={!canSubmit}>
        {t(keypad ? "touchKeyboard.ok" : "sales.posUi.mobileMoney.confirmReceived")}
      </Button>
    </EntryFrame>
  );
}

/**
 * Derives what the fields show from the entry and the balance. A field can be invalid without an
 * error: a blank amount, or a wrong phone that wasn't left yet.
 */
function useMobileMoneyForm({ amount, phone }: MobileMoneyEntry) {
  const till = useTill();
  const { t } = useI18n();
  const { remainingCents } = balanceOf(useTillState());
  const currency = useCurrency();
  // Once true, it stays so until the panel is mounted anew, as happens for another provider.
  const [isPhoneTouched, setPhoneTouched] = useState(false);
  // An exact amount without cents of its own follows the balance. With 10000 cents due, 3000
  // leaves 7000 shown as remaining; 12000 gives an error and no cents, so 10000 stays shown.
  const { cents, error } = readMobileMoneyAmount(amount, remainingCents);
  // This text needs the limit in whole units: 100000000 cents become 1000000. The other codes end
  // their translation key, so a new code needs a text of that name.
  const amountError =
    error === "amountAtOnce"
      ? t("validation.amountAtOnce", { count: maxMobileMoneyCents / 100 })
      : error && t(`sales.posUi.mobileMoney.${error}`);
  const isPhoneValid = isValidMobileMoneyCustomerPhone(phone);
  return {
    remainingCents,
    shownRemainingCents: remainingCents - (cents ?? 0),
    touchPhone: () => setPhoneTouched(true),
    fields: {
      amount: {
        label: t("sales.posUi.mobileMoney.amountPaid"),
        text: shownAmount(amount, remainingCents, currency),
        onText: (text: string) => typePaymentAmount(till, text),
        isValid: cents !== undefined,
        error: amountError,
      },
      phone: {
        label: t("sales.posUi.mobileMoney.customerPhone"),
        text: phone,
        onText: (text: string) => typeCustomerPhone(till, text),
        isValid: isPhoneValid,
        error: isPhoneTouched && !isPhoneValid ? t("sales.posUi.mobileMoney.customerPhoneInvalid") : undefined,
      },
    },
  };
}

/**
 * The notice uses the same account check as mobileMoneyPayment, so while it shows, the payment
 * can't be confirmed. The dash stands for an empty number as well as for a missing account.
 */
function MerchantDetails({ account }: Pick<PanelProps, "account">) {
  const { t } = useI18n();
  const qrLabel = t("sales.posUi.mobileMoney.merchantQr");
  return (
    <>
      <div className={styles.merchant}>
        <Facts className={styles.numbers}>
          <Fact label={t("sales.posUi.mobileMoney.merchantPhone")}>{account?.merchantPhone || "—"}</Fact>
          <Fact label={t("sales.posUi.mobileMoney.merchantNumber")}>{account?.merchantNumber || "—"}</Fact>
        </Facts>
        <figure>
          <Thumb image={account?.qrCodeDataUrl} alt={qrLabel} icon={QrCode} className={styles.qr} />
          <figcaption>{qrLabel}</figcaption>
        </figure>
      </div>
      {!isMobileMoneyAccountConfigured(account) && (
        <Notice slim tone="warning">
          {t("sales.posUi.mobileMoney.notConfigured")}
        </Notice>
      )}
    </>
  );
}
