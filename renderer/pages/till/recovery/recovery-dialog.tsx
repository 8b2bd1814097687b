/*
 * Shows what the till has to say about saved tickets, and hands each decision to an action. The
 * store's active candidate comes first, then the `inspected` one, and without either the dialog
 * warns about saving. The actions write their progress and failures to the store, from where they
 * come back as `busy`, `dialogError` and `saveError`. While `busy` is set, the buttons of the
 * pending ticket and of the warning are disabled, so a second decision can't start before the
 * first has ended.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Button, ErrorLine, Modal, Notice, Sign } from "../../../shell/kit/index.ts";
import { retryActiveRecovery } from "../checkout/checkout-actions.ts";
import { CompletedSale } from "../checkout/completed-sale.tsx";
import type { RecoveryCandidate } from "../store/records.ts";
import { activeRecovery } from "../store/state.ts";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillState, useTillValue } from "../store/use-till.ts";
import { recoveryDialogCapabilities } from "./candidate.ts";
import styles from "./recovery.module.css";
import {
  discardActiveRecovery,
  exportRecoveryLogs,
  resumeActiveRecovery,
  resumeActiveRecoveryForEdit,
  retryRecoveryPersistence,
} from "./recovery-actions.ts";
import { discardSuspendedTicket, restoreSuspendedTicket } from "./suspension-actions.ts";
import { useFocusWhenEnabled } from "./use-focus-when-enabled.ts";

/** Shows the completed sale, a ticket that waits for a decision, or the notice that saving is not safe. */
export function RecoveryDialog({ inspected }: { inspected?: RecoveryCandidate }) {
  // The active candidate wins, so a ticket that must be decided on can't be hidden behind one that
  // is only looked at.
  const candidate = useTillValue(activeRecovery) ?? inspected;
  // Reached, for example, when the listing has failed or has reported a quarantine without an
  // active ticket.
  if (!candidate) return <SafetyNotice />;
  return candidate.record.state === "COMPLETED" ? (
    <CompletedSale candidate={candidate} />
  ) : (
    <PendingTicket candidate={candidate} />
  );
}

/**
 * Handles a ticket in any state but COMPLETED. Discarding is always offered; the other buttons
 * depend on what `recoveryDialogCapabilities` allows for the candidate.
 */
function PendingTicket({ candidate }: { candidate: RecoveryCandidate }) {
  const { t } = useI18n();
  const till = useTill();
  const { busy, dialogError } = useTillState();
  const { record, status } = candidate;
  const { resume, retry, copyForEdit } = recoveryDialogCapabilities(candidate);
  const isSubmitting = record.state === "SUBMITTING";
  const isSuspended = record.state === "SUSPENDED";
  const isBlocked = status === "BLOCKED";
  // Spread into each footer button, so that all of them are disabled together.
  const button = { type: "button", disabled: busy !== null } as const;
  const mainButton = useFocusWhenEnabled(!button.disabled);
  // The service gives a refused sale back as a draft.
  const refusal = record.state === "DRAFT" ? dialogError : null;
  // A suspended ticket also gets the draft title, since `refusal` is set for a DRAFT alone.
  const title = isSubmitting ? "submittingTitle" : refusal ? "refusedTitle" : "draftTitle";
  // A refused draft that can be resumed asks for a correction, and so does a blocked one. If it
  // can't be resumed, the message says that it is blocked. A sale being submitted has its own
  // message on the next line, whatever this one holds.
  const draftMessage = !isBlocked && !refusal ? "draftMessage" : resume ? "correctMessage" : "blockedMessage";
  const message = t(`sales.posUi.recovery.${isSubmitting ? "submittingMessage" : draftMessage}`);

  // The actions for the active ticket look it up in the store again, so a suspended one needs its
  // own actions, which are given the candidate. A refusal is the title of the notice and is left
  // out of the error line below, which would repeat it. Its message is added only when there are
  // conflicts to explain.
  return (
    <Modal
      open
      size={isSubmitting ? "lg" : "md"}
      title={t(`sales.posUi.recovery.${title}`)}
      // The user's active ticket must be decided on; a suspended one is only being looked at.
      closeDisabled={button.disabled || !isSuspended}
      onClose={() => closeDialog(till)}
      footer={
        <>
          <Button
            {...button}
            variant="danger"
            size="sm"
            className={styles.discard}
            onClick={() => (isSuspended ? discardSuspendedTicket(till, candidate) : discardActiveRecovery(till))}
          >
            {t("sales.posUi.recovery.discard")}
          </Button>
          {copyForEdit && (
            <Button {...button} variant="secondary" onClick={() => resumeActiveRecoveryForEdit(till)}>
              {t("sales.posUi.recovery.editCopy")}
            </Button>
          )}
          {retry && (
            <Button {...button} ref={mainButton} onClick={() => retryActiveRecovery(till)}>
              {t("sales.posUi.recovery.retry")}
            </Button>
          )}
          {resume && (
            <Button
              {...button}
              ref={mainButton}
              onClick={() => (isSuspended ? restoreSuspendedTicket(till, candidate, true) : resumeActiveRecovery(till))}
            >
              {t("sales.posUi.recovery.resume")}
            </Button>
          )}
        </>
      }
    >
      {refusal ? (
        <Notice tone="danger" title={refusal}>
          {candidate.conflicts.length > 0 && message}
        </Notice>
      ) : (
        <Notice tone={isBlocked || isSubmitting ? "warning" : "info"} title={message}>
          {t("sales.posUi.recovery.updatedAt", { date: dateTime(record.updatedAt) })}
        </Notice>
      )}
      {candidate.conflicts.length > 0 && <Conflicts candidate={candidate} />}
      {isSubmitting && <p className="small soft">{t("sales.posUi.recovery.retryGuidance")}</p>}
      {!refusal && <ErrorLine>{dialogError}</ErrorLine>}
    </Modal>
  );
}

/**
 * Lists what stands between the saved ticket and today's products and stock. Of two conflicts with
 * the same code, one naming a product and one naming none, only the first is shown. A conflict
 * without a product stays when no other with its code names one.
 */
function Conflicts({ candidate: { conflicts, products } }: { candidate: RecoveryCandidate }) {
  const { t } = useI18n();
  // A price that has changed also changes the total, which then needs no line of its own.
  const isTold = ({ code, productId }: (typeof conflicts)[number]) =>
    !productId && conflicts.some((other) => other.code === code && other.productId);
  // The count is compared with undefined, so that a stock of 0 is still shown. A product that
  // isn't among the candidate's leaves its name empty, and the conflict's text stands alone.
  return (
    <section className={styles.conflicts}>
      <h3>{t("sales.posUi.recovery.conflictsTitle")}</h3>
      <ul>
        {conflicts
          .filter((conflict) => !isTold(conflict))
          .map(({ code, severity, productId, availableQuantity: count }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same conflict may stand twice
            <li key={index} className="row">
              <Sign tone={severity === "BLOCKING" ? "danger" : "warning"} />
              <span>
                {t(`sales.posUi.recovery.conflicts.${code}`)}{" "}
                <span className="soft">
                  {products.find(({ id }) => id === productId)?.name}
                  {count !== undefined && ` · ${t("sales.inStock", { count })}`}
                </span>
              </span>
            </li>
          ))}
      </ul>
    </section>
  );
}

/**
 * Unlike an active ticket, this warning can be closed without a decision. It may also go by
 * itself: `autosave` closes the dialog when a save succeeds after a failed one and the till is
 * ready.
 */
function SafetyNotice() {
  const { t } = useI18n();
  const till = useTill();
  // `saveError` outlasts a single action and brings up the retry button, while `dialogError`
  // belongs to the last action. `retryRecoveryPersistence` puts its own failure in `saveError`, so
  // the button stays for another try. When both hold the same text, it is shown once.
  const { busy, quarantine, saveError, dialogError, can } = useTillState();
  const button = { type: "button", disabled: busy !== null } as const;
  const close = () => closeDialog(till);
  // Without a correlation id the notice has its title alone. A quarantine decides the wording of
  // that title even when a save has failed too; the failure then shows in the error line.
  const reference = quarantine.correlationId;
  return (
    <Modal
      open
      size="lg"
      title={t("sales.posUi.recovery.safetyTitle")}
      closeDisabled={button.disabled}
      onClose={close}
      footer={
        <>
          <Button {...button} variant="ghost" onClick={close}>
            {t("common.actions.close")}
          </Button>
          {can("logs.export") && (
            <Button {...button} variant="secondary" onClick={() => exportRecoveryLogs(till)}>
              {t("sales.posUi.recovery.exportLogs")}
            </Button>
          )}
          {saveError && (
            <Button {...button} onClick={() => retryRecoveryPersistence(till)}>
              {t("sales.posUi.recovery.retrySave")}
            </Button>
          )}
        </>
      }
    >
      <Notice
        tone="warning"
        title={t(`sales.posUi.recovery.${quarantine.quarantined ? "quarantinedMessage" : "persistenceMessage"}`)}
      >
        {reference && t("sales.posUi.recovery.supportReference", { reference })}
      </Notice>
      <ErrorLine>{saveError}</ErrorLine>
      <ErrorLine>{dialogError !== saveError && dialogError}</ErrorLine>
    </Modal>
  );
}
