/*
 * Draws the figures of a cash session and the list of its operations. The components keep no state
 * of their own: they render the props they get, and a row's cancel button hands its operation id
 * up through `onCancel`, leaving any dialog or reload to the caller. A row combines the
 * operation's status, type and sign with the user's permissions to choose its tones, its texts and
 * whether cancelling is offered.
 */
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Badge, Button, EmptyState, Figure, Money, Outcome, RecordRow, Records } from "../../../shell/kit/index.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import type { CashOperationView, SessionOperations } from "../records.ts";
import styles from "./panels.module.css";

/**
 * Withdrawals and expenses share one figure, so totals of 3000 and 1250 cents appear as 4250 cents
 * of outflows. The other figures are shown as received and are not recomputed from the rows.
 */
export function OperationSummary({ summary }: { summary: SessionOperations["summary"] }) {
  const { t } = useI18n();
  return (
    <section aria-label={t("cashOperations.summary.aria")}>
      <Outcome className={styles.summary}>
        <Figure label={t("cashOperations.summary.netImpact")}>
          <Money cents={summary.netImpactCents} />
        </Figure>
        <Figure label={t("cashOperations.summary.deposits")}>
          <Money cents={summary.totalDepositsCents} />
        </Figure>
        <Figure label={t("cashOperations.summary.outflows")}>
          <Money cents={summary.totalWithdrawalsCents + summary.totalExpensesCents} />
        </Figure>
        <Figure label={t("cashOperations.summary.active")}>{summary.count}</Figure>
      </Outcome>
    </section>
  );
}

/**
 * These two props pass through the history untouched, as its rest props, and are spread on each
 * row.
 */
interface CancelProps {
  disabled: boolean;
  onCancel: (operationId: string) => void;
}

interface OperationHistoryProps extends CancelProps {
  operations: readonly CashOperationView[];
  isLoading: boolean;
}

/**
 * Loading changes the badge alone, so rows already held stay on screen during a reload instead of
 * flickering away.
 */
export function OperationHistory({ operations, isLoading, ...cancel }: OperationHistoryProps) {
  const { t } = useI18n();
  return (
    <>
      <header className="row">
        <h3>{t("cashOperations.history.title")}</h3>
        <Badge className="push">
          {isLoading ? t("common.status.loading") : t("cashOperations.history.lines", { count: operations.length })}
        </Badge>
      </header>
      {operations.length === 0 ? (
        <EmptyState title={t("cashOperations.history.emptyTitle")}>
          {t("cashOperations.history.emptyDescription")}
        </EmptyState>
      ) : (
        <Records look="boxed">
          {operations.map((operation) => (
            <OperationRow key={operation.id} operation={operation} {...cancel} />
          ))}
        </Records>
      )}
    </>
  );
}

/**
 * The cancel button needs both an operation that is not yet cancelled and the user's permission.
 * `disabled` merely blocks the button for a while and doesn't remove it.
 */
function OperationRow({ operation, disabled, onCancel }: CancelProps & { operation: CashOperationView }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { id, type, note, signedAmountCents, cancellationReason } = operation;
  const isCancelled = operation.status === "CANCELLED";
  // Counts only while the operation is active: once cancelled, the badge turns neutral whatever
  // the type.
  const activeTone = type === "CORRECTION" ? "warning" : "success";
  return (
    <RecordRow className={styles.operation}>
      <div className={isCancelled ? "soft" : undefined}>
        <span>
          <b>{t(`cashOperations.action.${type}`)}</b> · {storedWords(operation.reason)}
        </span>
        <small>{`${dateTime(operation.createdAt)} · ${operation.createdByName}`}</small>
        {note && <small className="lines-kept">{note}</small>}
        {isCancelled && cancellationReason && (
          <small>{t("cashOperations.history.cancellation", { reason: cancellationReason })}</small>
        )}
      </div>
      <div>
        <span className="row">
          <b>
            <Money cents={signedAmountCents} className={signedAmountClass(operation)} />
          </b>
          <Badge tone={isCancelled ? "neutral" : activeTone}>
            {t(isCancelled ? "common.status.cancelled" : "common.status.active")}
          </Badge>
        </span>
        {!isCancelled && can("cash_operations.cancel") && (
          <Button type="button" variant="danger" size="sm" disabled={disabled} onClick={() => onCancel(id)}>
            {t("cashControl.detail.cancelOperation")}
          </Button>
        )}
      </div>
    </RecordRow>
  );
}

/**
 * Cancellation is tested before the sign, so a cancelled -500 is "soft" while an active -500 is
 * "due". An active 500 is "good", and zero is "soft" like a cancelled amount.
 */
function signedAmountClass({ status, signedAmountCents }: CashOperationView): string {
  if (status === "CANCELLED" || signedAmountCents === 0) return "soft";
  return signedAmountCents > 0 ? "good" : "due";
}
