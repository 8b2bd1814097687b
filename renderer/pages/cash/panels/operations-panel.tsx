/*
 * Runs the cash operations screen: it reads the current session, lets the cashier choose and fill
 * in an operation, and shows the history from which operations can be cancelled. Most types are
 * sent to the service as soon as the form is submitted, but a withdrawal is first prepared against
 * a fresh reading and then confirmed in its own dialog. Recording or cancelling ends in
 * `announceChange`, which reloads the list and tells the rest of the window. One `busy` is shared
 * by the form and both dialogs, so work in one locks the others.
 */
import { Wallet } from "lucide-react";
import { useEffect, useId, useState } from "react";
import type { CashOperationType } from "../../../../shared/cash/cash-operations.ts";
import { explainRefusedApproval } from "../../../shell/approval.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessageIfAny } from "../../../shell/errors.ts";
import { hasEdits } from "../../../shell/form-edits.ts";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { Button, classNames, EmptyState, ErrorLine, Modal, Notice } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import { emitWindowEvent, refreshEvent } from "../../../shell/window-events.ts";
import type { CashOperationInput, CashOperationView, SessionOperations } from "../records.ts";
import { CancellationDialog } from "./cancellation-dialog.tsx";
import { OperationForm } from "./operation-form.tsx";
import { OperationHistory, OperationSummary } from "./operation-history.tsx";
import { emptyOperationForm } from "./operation-input.ts";
import { OperationKinds } from "./operation-kinds.tsx";
import styles from "./panels.module.css";
import { prepareWithdrawal, type Withdrawal } from "./withdrawal.ts";
import { WithdrawalDialog } from "./withdrawal-dialog.tsx";

/** Cash that enters or leaves the drawer outside a sale. Forms start anew at each opening; the list stays meanwhile. */
export function CashOperationsPanel({ open, onClose }: { open: boolean; onClose: () => void }) {
  // Held here because closing unmounts `OpenPanel` with all its state. The next opening can then
  // show the last list at once while a new one loads.
  const [lastReply, setLastReply] = useState<SessionOperations | null>(null);
  return open && <OpenPanel lastReply={lastReply} onReply={setLastReply} onClose={onClose} />;
}

interface OpenPanelProps {
  lastReply: SessionOperations | null;
  onReply: (reply: SessionOperations | null) => void;
  onClose: () => void;
}

function OpenPanel({ lastReply, onReply, onClose }: OpenPanelProps) {
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  const descriptionId = useId();
  const busy = useBusy();
  /** `turn` counts the presses on the cards: each one starts an empty form. */
  const [chosen, setChosen] = useState<{ type: CashOperationType; turn: number } | null>(null);
  const [form, setForm] = useState(emptyOperationForm);
  // Leaving asks for confirmation only when a form is open and differs from the empty one.
  const leave = useLeaveGuard(chosen !== null && hasEdits(emptyOperationForm, form), unsavedChangesQuestion(t));
  const [withdrawal, setWithdrawal] = useState<Withdrawal | null>(null);
  const [showsHistory, setShowsHistory] = useState(false);
  // An id rather than the operation itself, so that the dialog is given the version in the latest
  // reply.
  const [idToCancel, setIdToCancel] = useState<string | null>(null);

  const readSession = () => service.cashOperations.listCurrentSession({ token });
  const list = useLatest(readSession, [token]);
  // The earlier reply stands in until this opening's first reading arrives.
  const reply = list.data ?? lastReply;
  // Hands the reply to the parent for the next opening. While there is no new data this passes
  // back the parent's own value, so it causes no render loop.
  useEffect(() => onReply(reply), [reply, onReply]);
  const session = reply?.cashSession ?? null;
  const operationToCancel = reply?.operations.find(({ id }) => id === idToCancel);

  // The list is reloaded before the event goes out, so this panel has asked for its new figures by
  // the time other listeners react.
  async function announceChange() {
    await list.reload();
    emitWindowEvent(refreshEvent);
  }

  // Called without an operation when an untraceable withdrawal is given up: no toast claims
  // success, but the list is still reloaded. A retry can also return a withdrawal that was
  // recorded earlier and cancelled since, hence the separate message.
  async function finishOperation(recorded?: CashOperationView) {
    setWithdrawal(null);
    setChosen(null);
    if (recorded?.status === "CANCELLED") notify(t("cashOperations.withdrawal.alreadyCancelled"));
    else if (recorded) notify(t("cashOperations.toasts.created"), "good");
    await announceChange();
  }

  // Errors are left to reach the form that called this, which stays open because `finishOperation`
  // is not run.
  async function submit(operation: CashOperationInput) {
    if (operation.type !== "WITHDRAWAL") {
      return finishOperation(
        await service.cashOperations.create({ token, operation }).catch(explainRefusedApproval(t)),
      );
    }
    // The amount must be checked against the cash expected now, not when the list was loaded.
    // `session` below still comes from the render in which the form was submitted, even after
    // `setData`, so comparing its id with the fresh one reveals a session that changed in the
    // meantime.
    const fresh = await readSession();
    list.setData(fresh);
    setWithdrawal(prepareWithdrawal(operation, fresh.cashSession, session?.id, t));
  }

  // The turn is the form's key, so pressing the same card twice still mounts a new form. From no
  // choice the first turn is 1, and a press on another card makes it 2.
  function choose(type: CashOperationType) {
    setForm(emptyOperationForm);
    setChosen({ type, turn: (chosen?.turn ?? 0) + 1 });
  }

  // Leaving a pending withdrawal drops the prepared request but keeps `chosen` and `form`, so the
  // cashier returns to the filled form. Submitting again prepares a new request with a new id.
  function leaveWithdrawal() {
    // Its form is not offered again, since sending it anew could take the money out twice.
    if (withdrawal?.status === "untraceable") void finishOperation();
    else setWithdrawal(null);
  }

  // Hides the withdrawal dialog without dropping its request, and reloads so that the cashier can
  // look for the withdrawal in the list.
  function showHistory() {
    setShowsHistory(true);
    void list.reload();
  }

  const [isBusy] = busy;
  // A withdrawal locks the cards, the form and the cancel buttons even while its dialog is hidden
  // behind the history.
  const isLocked = isBusy || withdrawal !== null;
  // Closing now would unmount the panel and lose the request id, which a retry needs to find out
  // whether the money was already recorded.
  const mustStayOpen = isBusy || withdrawal?.status === "uncertain";
  const close = () => leave(onClose);
  return (
    <>
      <Modal
        open
        id="cash-operations-panel"
        layer="panel"
        size="xl"
        className={styles.panel}
        eyebrow={t("cashOperations.page.eyebrow")}
        title={t("cashOperations.page.title")}
        aria-describedby={descriptionId}
        closeLabel={t("cashOperations.page.closeLabel")}
        closeDisabled={mustStayOpen}
        onClose={close}
        footer={
          <>
            <span className={styles.session}>
              {session
                ? t("cashOperations.footer.session", {
                    reference: session.reference,
                    register: storedWords(session.registerName),
                  })
                : reply && t("cashOperations.footer.unavailable")}
            </span>
            <Button type="button" variant="secondary" disabled={mustStayOpen} onClick={close}>
              {t("common.actions.close")}
            </Button>
          </>
        }
      >
        <div className={styles.content}>
          <p id={descriptionId} className="small soft">
            {t("cashOperations.page.description")}
          </p>
          {showsHistory && <UncertainNotice onReturn={() => setShowsHistory(false)} />}
          <ErrorLine onRetry={list.reload}>{errorMessageIfAny(list.error)}</ErrorLine>
          {reply && !session && !list.isLoading && (
            <EmptyState icon={Wallet} title={t("cashOperations.empty.title")}>
              {t("cashOperations.empty.description")}
            </EmptyState>
          )}
          <OperationKinds
            chosen={chosen?.type}
            hasSession={session !== null}
            disabled={list.isLoading || isLocked}
            onChoose={(type) => leave(() => choose(type))}
          />
          <div className={styles.work}>
            {chosen && (
              <OperationForm
                key={chosen.turn}
                type={chosen.type}
                form={form}
                setForm={setForm}
                expectedCashCents={session?.expectedCashCents}
                busy={busy}
                disabled={isLocked}
                onSubmit={submit}
                onCancel={() => setChosen(null)}
              />
            )}
            <div className={classNames("stack", styles.history)}>
              {reply && <OperationSummary summary={reply.summary} />}
              {(reply || list.isLoading) && (
                <OperationHistory
                  operations={reply?.operations ?? []}
                  isLoading={list.isLoading}
                  disabled={isLocked}
                  onCancel={setIdToCancel}
                />
              )}
            </div>
          </div>
        </div>
      </Modal>
      {withdrawal && (
        <WithdrawalDialog
          open={!showsHistory}
          withdrawal={withdrawal}
          busy={busy}
          onStatus={(status) => setWithdrawal({ ...withdrawal, status })}
          onRecorded={finishOperation}
          onShowHistory={showHistory}
          onClose={leaveWithdrawal}
        />
      )}
      {operationToCancel && (
        <CancellationDialog
          operation={operationToCancel}
          busy={busy}
          onClose={() => setIdToCancel(null)}
          onCancelled={announceChange}
        />
      )}
    </>
  );
}

/**
 * Stands in for the hidden withdrawal dialog while the history is looked at. Its button is the way
 * back to the request and takes the focus on mounting, since the dialog that held it has gone.
 */
function UncertainNotice({ onReturn }: { onReturn: () => void }) {
  const { t } = useI18n();
  const action = (
    <Button type="button" variant="secondary" size="sm" autoFocus onClick={onReturn}>
      {t("cashOperations.withdrawal.returnToRequest")}
    </Button>
  );
  return (
    <Notice tone="warning" role="status" action={action}>
      {t("cashOperations.withdrawal.uncertain")}
    </Notice>
  );
}
