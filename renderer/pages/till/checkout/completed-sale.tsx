/*
 * Shows the dialog of a completed sale: its total, what was received, the change to give back, the
 * payment methods and the receipt buttons. The payments come from the recovery record and the
 * total from the sale, which may be absent. Printing and previewing go through the till store, so
 * their progress and failures come back here as state. The close control, the new-sale button and
 * a focus on the scan field all end in the same acknowledgement.
 */
import { Eye, Printer } from "lucide-react";
import { creditCents, paidCents } from "../../../../shared/sales/payments.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeMode } from "../../../shell/contexts/runtime-mode.tsx";
import { dateTime } from "../../../shell/format.ts";
import { useWindowEvent } from "../../../shell/hooks/use-window-event.ts";
import { Button, ErrorLine, Ledger, LedgerLine, Modal, Money, Sign } from "../../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../../shell/statuses.ts";
import { PaymentMethodIcon } from "../payment/method-icon.tsx";
import { paymentBreakdown, recordedChangeCents } from "../payment/payments.ts";
import { useFocusWhenEnabled } from "../recovery/use-focus-when-enabled.ts";
import { scanField } from "../scanner/scanner-focus.ts";
import type { RecoveryCandidate } from "../store/records.ts";
import { useTill, useTillState } from "../store/use-till.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import { acknowledgeCompletedRecovery } from "./checkout-actions.ts";
import styles from "./completed-sale.module.css";
import { canPrintReceipt, previewReceipt, printReceipt } from "./receipt-actions.ts";

/** Ends every sale, and stays until the cashier starts the next one, also across a restart. */
export function CompletedSale({ candidate: { sale, record } }: { candidate: RecoveryCandidate }) {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const { isTraining } = useRuntimeMode();
  // Read from the record and not from the sale, so the methods can still be listed when the
  // candidate has no sale.
  const { payments } = record.draft;
  // Whatever the till is busy with, the dialog's close control and its footer buttons wait for it.
  const isWaiting = state.busy !== null;
  // Printing holds back the focus but does not disable the button, so the cashier can go on while
  // a receipt prints. A print that fails after that shows as a toast, because the record of this
  // sale is no longer open.
  const newSale = useFocusWhenEnabled(!isWaiting && !state.isPrinting);
  const acknowledge = () => acknowledgeCompletedRecovery(till);
  // What is typed here is the next customer's first article.
  useWindowEvent("focusin", ({ target }) => target === scanField() && acknowledge());
  // Without "as const" both values would widen to string and lose the literal types when they are
  // spread into the buttons.
  const secondary = { type: "button", variant: "secondary" } as const;

  // Without a sale, the receipt buttons, the amounts and the reference line are left out, since
  // each needs data of the sale. The methods still show, with the sum of the payments in place of
  // the total.
  return (
    <Modal
      open
      data-gives-way
      title={t("sales.posUi.recovery.completedTitle")}
      closeLabel={t("sales.posUi.recovery.newSale")}
      closeDisabled={isWaiting}
      onClose={acknowledge}
      footer={
        <>
          {sale && state.can("sales.reprint_receipt") && (
            <>
              {isTraining && (
                <Button
                  {...secondary}
                  icon={Eye}
                  loading={state.isPreviewing}
                  disabled={isWaiting || state.isPrinting}
                  onClick={() => previewReceipt(till, sale)}
                >
                  {t("sales.posUi.recovery.previewReceipt")}
                </Button>
              )}
              <Button
                {...secondary}
                icon={Printer}
                loading={state.isPrinting}
                disabled={isWaiting || !canPrintReceipt(state)}
                onClick={() => printReceipt(till, sale)}
              >
                {t("sales.posUi.recovery.printReceipt")}
              </Button>
            </>
          )}
          <Button ref={newSale} type="button" className={styles.next} disabled={isWaiting} onClick={acknowledge}>
            {t("sales.posUi.recovery.newSale")}
          </Button>
        </>
      }
    >
      <div role="status" className={styles.status}>
        <Sign tone="success" size="lg" />
        <div>
          <b>{t("sales.posUi.recovery.completedMessage")}</b>
          <p className="small soft">{t("sales.posUi.recovery.completedHint")}</p>
        </div>
      </div>
      {sale && <SaleAmounts payments={payments} totalCents={sale.totalCents} />}
      {payments.length > 0 && <Methods payments={payments} totalCents={sale?.totalCents ?? paidCents(payments)} />}
      {sale && (
        <p className="small soft">
          {t("sales.posUi.recovery.completedDetails", { reference: sale.reference, date: dateTime(sale.createdAt) })}
        </p>
      )}
      <ErrorLine slim>{state.receiptError}</ErrorLine>
      <ErrorLine slim>{state.dialogError}</ErrorLine>
    </Modal>
  );
}

/**
 * Amounts are in cents. The total is the price of the sale, or the sum paid when no sale is known;
 * change is not part of it.
 */
interface PaidSale {
  payments: readonly TicketPayment[];
  totalCents: number;
}

function SaleAmounts({ payments, totalCents }: PaidSale) {
  const { t } = useI18n();
  const changeCents = recordedChangeCents(payments, totalCents);
  // One cash payment is enough to call the amount "received" instead of "paid", even beside other
  // methods.
  const hasCash = payments.some(({ method }) => method === "CASH");
  // The second line is the total, less what went on credit, plus the change that was handed back.
  // A total of 10 000 with 3 000 on credit and 500 of change shows 7 500. The change has its own
  // block only above zero, named for screen readers through the fixed id "change-due", so two of
  // these blocks must not stand on one page.
  return (
    <>
      <Ledger className={styles.amounts}>
        <LedgerLine label={t("sales.posUi.recovery.total")}>
          <Money cents={totalCents} />
        </LedgerLine>
        <LedgerLine label={t(hasCash ? "sales.posUi.recovery.amountReceived" : "sales.posUi.recovery.amountPaid")}>
          <Money cents={totalCents - creditCents({ payments }) + changeCents} />
        </LedgerLine>
      </Ledger>
      {changeCents > 0 && (
        <div className={styles.change}>
          <span id="change-due">{t("sales.posUi.recovery.changeDue")}</span>
          <output aria-labelledby="change-due">
            <Money cents={changeCents} className="good" />
          </output>
        </div>
      )}
    </>
  );
}

function Methods({ payments, totalCents }: PaidSale) {
  const { t } = useI18n();
  // The method serves as the key of its row below, so the breakdown must hold a method no more
  // than once.
  const breakdown = paymentBreakdown(payments, totalCents);
  return (
    <section className={styles.methods} aria-label={t("sales.posUi.recovery.paymentMethods")}>
      <h3 className="eyebrow">
        {t(breakdown.length === 1 ? "sales.posUi.recovery.paymentMethod" : "sales.posUi.recovery.paymentMethods")}
      </h3>
      {breakdown.map(({ method, amountCents }) => (
        <p key={method} className="row">
          <PaymentMethodIcon method={method} />
          {paymentMethodLabel(method, t)}
          <Money cents={amountCents} className="push" />
        </p>
      ))}
    </section>
  );
}
