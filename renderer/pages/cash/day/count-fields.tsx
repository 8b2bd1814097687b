/*
 * Draws the counting half shared by the opening and the closing card. Typed text goes up through
 * onChange, and the owner answers with a new form and the count derived from it, so the fields
 * stay controlled. The act selects the texts, the permission and the look of the button. A count
 * that differs from what is expected makes the note required and holds the button back until there
 * is one.
 */
import { Lock, Wallet } from "lucide-react";
import { SignedAmount } from "../../../shell/amount.tsx";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { AmountField, Button, Figure, Notice, Outcome, Section, TextAreaField } from "../../../shell/kit/index.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";
import styles from "./cash-day.module.css";
import {
  type Count,
  type CountForm,
  differenceText,
  differenceTone,
  isComplete,
  needsNote,
  notePlaceholder,
} from "./count.ts";

export interface CountProps {
  /**
   * The raw text as typed, kept even while it is no valid amount.
   */
  form: CountForm;
  /**
   * Has to be derived from the same form. Null while the amount can't be read, which keeps the
   * button disabled.
   */
  count: Count | null;
  isLoading: boolean;
  isBusy: boolean;
  /**
   * Receives only the field that changed, so the owner must merge it into the form and not replace
   * the form with it.
   */
  onChange: (change: Partial<CountForm>) => void;
}

interface CountFieldsProps extends CountProps {
  act: "open" | "close";
  /**
   * False hides the difference. Without a known expectation readCount reports a difference of 0,
   * which would otherwise look like a balanced drawer.
   */
  isExpectedKnown?: boolean;
}

/** The half of the card in which the drawer is counted. */
export function CountFields({
  act,
  isExpectedKnown = true,
  form,
  count,
  isLoading,
  isBusy,
  onChange,
}: CountFieldsProps) {
  const { t } = useI18n();
  // The act is part of the permission's name: cash_session.open or cash_session.close.
  const isAllowed = useAuth().can(`cash_session.${act}`);
  const isOpening = act === "open";
  const label = t(`cashSession.${act}.countedCash`);
  // The amount is read here only for its fault; the value in cents comes in with count.
  const { fault } = readAmount(form.amount, {
    missing: t("cashSession.validation.required", { field: label }),
    invalid: t("cashSession.validation.invalidAmount", { field: label }),
  });
  // With 9950 expected and 10000 counted the difference is 50, so the warning appears and the note
  // becomes required. A note of blanks is trimmed to null by readCount, and isComplete then still
  // keeps the button disabled.
  return (
    <Section className={styles.count}>
      <div className="form-grid two">
        <AmountField
          size="xl"
          label={label}
          required
          data-touch-label={isOpening ? t("cashSession.open.countedTouch") : label}
          value={form.amount}
          fault={fault}
          onValue={(amount) => onChange({ amount })}
        />
        {isExpectedKnown && (
          <DifferencePreview
            label={t(isOpening ? "cashSession.difference.opening" : "cashSession.difference.closing")}
            cents={count?.differenceCents}
          />
        )}
      </div>
      {needsNote(count) && (
        <Notice tone="warning" slim>
          {t(`cashSession.${act}.warning`)}
        </Notice>
      )}
      <TextAreaField
        className={styles.note}
        label={t(`cashSession.${act}.note`)}
        required={needsNote(count)}
        maxLength={500}
        placeholder={notePlaceholder(count, isExpectedKnown, t)}
        value={form.note}
        onValue={(note) => onChange({ note })}
      />
      {isOpening && <p className="small soft">{t("cashSession.open.help")}</p>}
      {!isAllowed && <Notice slim>{t(`cashSession.${act}.denied`)}</Notice>}
      <Button
        variant={isOpening ? "primary" : "danger"}
        size="lg"
        fullWidth
        icon={isOpening ? Wallet : Lock}
        loading={isBusy}
        disabled={isLoading || !isAllowed || !isComplete(count)}
      >
        {t(`cashSession.${act}.confirm`)}
      </Button>
    </Section>
  );
}

function DifferencePreview({ label, cents }: { label: string; cents: number | undefined }) {
  const { t } = useI18n();
  const currency = useCurrency();
  // Tested against undefined and not for a falsy value, because 0 is a real result and has to be
  // shown as balanced.
  if (cents === undefined) {
    return (
      <Outcome>
        <Figure label={label} detail={t("cashSession.difference.enterCounted")}>
          -
        </Figure>
      </Outcome>
    );
  }
  return (
    <Outcome tone={differenceTone(cents)}>
      <Figure label={label} detail={differenceText(cents, currency, t)}>
        <SignedAmount cents={cents} />
      </Figure>
    </Outcome>
  );
}
