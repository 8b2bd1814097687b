/*
 * Shows one cash operation or one drawer opening in a modal, as labelled facts. The operation
 * dialog doubles as the cancellation form: when the operation can be cancelled, the same modal
 * gains a reason field, approval fields and a danger button, with their state kept in the
 * cancellation hook. The drawer dialog only reads. Stored codes pass through the label functions
 * of the control lists, so a dialog and its table row use the same words.
 */
import { Ban } from "lucide-react";
import { ApprovalFields } from "../../../shell/approval-fields.tsx";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { serviceSentence } from "../../../shell/errors.ts";
import { dateTime } from "../../../shell/format.ts";
import { Button, Fact, Facts, Modal, Money, Section, TextAreaField } from "../../../shell/kit/index.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import type { CashDrawerEventView, CashOperationView } from "../records.ts";
import { SettlementNotice } from "../settlement-notice.tsx";
import { type CancellationProps, useCancellation } from "../use-cancellation.ts";
import {
  directionLabel,
  drawerOccasionLabel,
  hardwareStatusLabel,
  operationStatusLabel,
  operationTypeLabel,
} from "./control-labels.ts";
import { Impact } from "./control-tables.tsx";

/**
 * The facts are drawn in both cases; footer button and form section hang on the same flag, so one
 * never appears without the other.
 */
export function OperationDetail(props: CancellationProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // One hook supplies closing, sending, the error, the busy state and the field bindings, so the
  // reason and the approval inputs feed the same submission.
  const { close, field, error, isBusy, submit } = useCancellation(props);
  const { status, cashSessionStatus } = props.operation;
  // All three must hold: an ACTIVE operation in an OPEN session, seen by a user with the cancel
  // permission. An ACTIVE operation of a closed session, for example, shows its facts but no form.
  const isCancellable = status === "ACTIVE" && cashSessionStatus === "OPEN" && can("cash_operations.cancel");
  return (
    <Modal
      open
      size="lg"
      title={t("cashControl.detail.operationTitle")}
      closeLabel={t("cashControl.detail.closeOperation")}
      error={error}
      onClose={close}
      onSubmit={submit}
      footer={
        isCancellable && (
          <Button variant="danger" icon={Ban} loading={isBusy}>
            {t("cashControl.detail.cancelOperation")}
          </Button>
        )
      }
    >
      <OperationFacts operation={props.operation} />
      {isCancellable && (
        <Section heading={t("cashControl.detail.cancelOperationTitle")}>
          <SettlementNotice operation={props.operation} />
          <TextAreaField
            label={t("tables.columns.cancellationReason")}
            required
            rows={2}
            maxLength={300}
            {...field("reason")}
          />
          <ApprovalFields field={field} />
        </Section>
      )}
    </Modal>
  );
}

/**
 * Lays out the record as it was loaded, cancelled or not; the cancellation facts stay in place and
 * read as a dash while they are empty.
 */
function OperationFacts({ operation }: { operation: CashOperationView }) {
  const { t } = useI18n();
  const { cancelledAt, cashSessionStatus } = operation;
  // Empty values are replaced before they are formatted: a null direction becomes NONE, and the
  // cancellation date is tested first so that dateTime gets a real value. A session status other
  // than OPEN reads as closed.
  return (
    <Facts look="quiet" across={4}>
      <Fact label={t("tables.columns.type")}>{operationTypeLabel(operation.type, t)}</Fact>
      <Fact label={t("tables.columns.amount")}>
        <Money cents={operation.amountCents} />
      </Fact>
      <Fact label={t("tables.columns.impact")}>
        <Impact operation={operation} />
      </Fact>
      <Fact label={t("tables.columns.direction")}>{directionLabel(operation.direction ?? "NONE", t)}</Fact>
      <Fact label={t("tables.columns.reason")}>{storedWords(operation.reason)}</Fact>
      <Fact label={t("tables.columns.note")}>{operation.note ?? "—"}</Fact>
      <Fact label={t("tables.columns.status")}>{operationStatusLabel(operation.status, t)}</Fact>
      <Fact label={t("tables.columns.cashSession")} minWidthPx={200}>
        {operation.cashSessionReference}
      </Fact>
      <Fact label={t("tables.columns.createdBy")}>{operation.createdByName}</Fact>
      <Fact label={t("tables.columns.approvedBy")}>{operation.approvedByName ?? "—"}</Fact>
      <Fact label={t("tables.columns.createdDate")}>{dateTime(operation.createdAt)}</Fact>
      <Fact label={t("tables.columns.sessionStatus")}>
        {t(cashSessionStatus === "OPEN" ? "common.status.open" : "common.status.closed")}
      </Fact>
      <Fact label={t("cashControl.detail.cancelledBy")}>{operation.cancelledByName ?? "—"}</Fact>
      <Fact label={t("tables.columns.cancellationDate")}>{cancelledAt ? dateTime(cancelledAt) : "—"}</Fact>
      <Fact double label={t("tables.columns.cancellationReason")}>
        {operation.cancellationReason ?? "—"}
      </Fact>
    </Facts>
  );
}

/**
 * Takes the whole opening for the reason label, because an automatic opening is labelled by its
 * isAutomatic flag and not by its stored reason. A missing note or hardware message becomes a dash
 * first, so the text helpers receive a string either way.
 */
export function DrawerDetail({ opening, onClose }: { opening: CashDrawerEventView; onClose: () => void }) {
  const { t } = useI18n();
  return (
    <Modal
      open
      title={t("cashControl.detail.drawerTitle")}
      closeLabel={t("cashControl.detail.closeDrawer")}
      onClose={onClose}
    >
      <Facts look="quiet" across={2}>
        <Fact label={t("tables.columns.reason")}>{drawerOccasionLabel(opening, t)}</Fact>
        <Fact label={t("tables.columns.note")}>{storedWords(opening.note ?? "—")}</Fact>
        <Fact label={t("tables.columns.user")}>{opening.openedByName}</Fact>
        <Fact label={t("tables.columns.cashSession")}>{opening.cashSessionReference}</Fact>
        <Fact label={t("tables.columns.hardwareStatus")}>{hardwareStatusLabel(opening.hardwareStatus, t)}</Fact>
        <Fact label={t("tables.columns.hardwareMessage")}>{serviceSentence(opening.hardwareMessage ?? "—")}</Fact>
        <Fact label={t("tables.columns.date")}>{dateTime(opening.createdAt)}</Fact>
      </Facts>
    </Modal>
  );
}
