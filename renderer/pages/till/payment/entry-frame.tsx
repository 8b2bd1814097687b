import { ArrowLeft, X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId } from "react";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Money, submitOnly, useLayer } from "../../../shell/kit/index.ts";
import styles from "./entry.module.css";
import { PaymentMethodIcon } from "./method-icon.tsx";

interface Exit {
  label: string;
  onPress: () => void;
}

interface EntryFrameProps {
  method: PaymentMethod;
  logoSrc?: string;
  eyebrow?: string;
  title: ReactNode;
  remainingCents?: number;
  /** The arrow at the left; it takes the focus when the panel opens. */
  back?: Exit;
  /** The cross at the right, and Escape. */
  close: Exit;
  onSubmit?: () => void;
  children: ReactNode;
}

/** A payment panel. It stands in the place of the method buttons and pauses the scanner as a dialog does. */
export function EntryFrame(props: EntryFrameProps) {
  const { method, logoSrc, eyebrow, title, remainingCents, back, close, onSubmit = () => {}, children } = props;
  const { t } = useI18n();
  const titleId = useId();
  useLayer("page", true, close.onPress);
  return (
    <form role="dialog" aria-labelledby={titleId} className={styles.entry} noValidate onSubmit={submitOnly(onSubmit)}>
      <header>
        {back && (
          <Button
            type="button"
            variant="ghost"
            icon={ArrowLeft}
            title={back.label}
            autoFocus
            onKeyDown={sendDigitsToField}
            onClick={back.onPress}
          />
        )}
        <PaymentMethodIcon method={method} logoSrc={logoSrc} />
        <div className={styles.title}>
          {eyebrow && <span className="eyebrow cut">{eyebrow}</span>}
          <h2 id={titleId}>{title}</h2>
        </div>
        {remainingCents !== undefined && (
          <p aria-live="polite">
            {t("sales.posUi.mobileMoney.remaining")}
            <Money cents={remainingCents} />
          </p>
        )}
        <Button type="button" variant="ghost" icon={X} title={close.label} onClick={close.onPress} />
      </header>
      {children}
    </form>
  );
}

/** The panel opens with the focus on its back button. A number typed there is meant for the first field. */
function sendDigitsToField({ key, currentTarget }: KeyboardEvent) {
  const field = currentTarget.closest("form")?.querySelector("input");
  if (/^\d$/.test(key) || (key === "+" && field?.type === "tel")) field?.focus();
}
