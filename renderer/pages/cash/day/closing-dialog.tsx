/*
 * Asks for a last confirmation before a cash day is closed. The count arrives already worked out,
 * so expected cash, counted cash and difference are only shown here, and confirming or cancelling
 * is handed to the caller's callbacks. While isBusy holds, both ways out are disabled and the
 * confirm button shows its loading state. The dialog has no open flag: it is open for as long as
 * the caller renders it.
 */
import { useEffect } from "react";
import { SignedAmount } from "../../../shell/amount.tsx";
import { askForNews } from "../../../shell/ask-for-news.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { Button, CancelButton, Figure, Modal, Money, Notice, Outcome, Sign } from "../../../shell/kit/index.ts";
import type { CashSessionView } from "../records.ts";
import styles from "./cash-day.module.css";
import { type Count, differenceText, differenceTone } from "./count.ts";

interface ClosingDialogProps {
  session: CashSessionView;
  count: Count;
  isBusy: boolean;
  error: string | null;
  onConfirm: () => void;
  onCancel: () => void;
}

export function ClosingDialog({ session, count, isBusy, error, onConfirm, onCancel }: ClosingDialogProps) {
  const { t } = useI18n();
  const currency = useCurrency();
  const { countedCents, differenceCents } = count;
  // Balanced means exactly 0 cents. With 10000 expected and 9999 counted the difference is -1, so
  // the large sign turns to warning and the notice names the amount.
  const isBalanced = differenceCents === 0;
  const { reference } = session;
  // Runs on mounting, not on every render. The void drops the call's result, because React would
  // take a returned value for a cleanup function.
  useEffect(() => void askForNews(), []);
  // The sentence is cut at the reference so that the reference alone can be set in bold: "Close
  // A-7 now?" gives "Close " and " now?". A translation must contain the reference exactly once,
  // as only the first two pieces are kept.
  const [before, after] = t("cashSession.close.confirmDescription", { reference }).split(reference);
  return (
    <Modal
      open
      title={t("cashSession.close.confirm")}
      error={error}
      closeDisabled={isBusy}
      onClose={onCancel}
      footer={
        <>
          <CancelButton disabled={isBusy} onClick={onCancel} />
          <Button variant="danger" loading={isBusy} onClick={onConfirm}>
            {t("cashSession.close.confirm")}
          </Button>
        </>
      }
    >
      <div className="banner">
        <Sign size="lg" tone={isBalanced ? "success" : "warning"} />
        <p>
          {before}
          <b className={styles.reference}>{reference}</b>
          {after}
        </p>
      </div>
      <Outcome>
        <Figure label={t("cashSession.amounts.expected")}>
          <Money cents={session.expectedCashCents} />
        </Figure>
        <Figure label={t("cashSession.close.countedCash")}>
          <Money cents={countedCents} />
        </Figure>
        <Figure label={t("cashSession.difference.closing")} tone={differenceTone(differenceCents)}>
          <SignedAmount cents={differenceCents} />
        </Figure>
      </Outcome>
      <Notice tone={differenceTone(differenceCents)}>
        {isBalanced ? t("cashSession.difference.noneDetected") : differenceText(differenceCents, currency, t)}
      </Notice>
    </Modal>
  );
}
