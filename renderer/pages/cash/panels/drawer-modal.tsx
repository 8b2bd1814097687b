/*
 * Opens the cash drawer on request, with a reason, a note and a PIN. The dialog loads the current
 * cash session first and keeps its button disabled without one. On submit the form is checked, the
 * request is sent, its outcome is told in a toast and the dialog closes. Since the dialog may be
 * closed while the request runs, what follows the answer depends on whether it is still mounted.
 */
import { Inbox, Wallet } from "lucide-react";
import { useState } from "react";
import { cashDrawerReasons } from "../../../../shared/cash/cash-drawer.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useFailureToast, useToast } from "../../../shell/contexts/toast.tsx";
import { FieldError, serviceSentence } from "../../../shell/errors.ts";
import { textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { type Busy, useBusy } from "../../../shell/hooks/use-busy.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useIsMounted } from "../../../shell/hooks/use-is-mounted.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import {
  Button,
  CancelButton,
  EmptyState,
  ErrorLine,
  Field,
  Modal,
  Notice,
  SelectField,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import { type PayloadOf, service } from "../../../shell/service.ts";
import { refusalWithAdvice } from "../../../shell/sign-in/advice.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import type { CashDrawerEventView } from "../records.ts";

/** Opens the drawer outside a sale. It can be closed at any time; a running request still tells its outcome. */
export function CashDrawerModal({ open, onClose }: { open: boolean; onClose: () => void }) {
  // Held here and not in the dialog, because this component stays mounted when the dialog goes. A
  // dialog opened again during a running request therefore still finds it busy, while its form
  // starts afresh.
  const busy = useBusy();
  return open && <DrawerDialog busy={busy} onClose={onClose} />;
}

interface DrawerForm {
  /**
   * Taken from the payload of the service, so a reason the service doesn't accept fails to
   * compile.
   */
  reason: PayloadOf<"cashDrawer:open">["input"]["reason"];
  note: string;
  userPin: string;
}

function DrawerDialog({ busy, onClose }: { busy: Busy; onClose: () => void }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const notifyFailure = useFailureToast();
  const isMounted = useIsMounted();
  const { data: session, isLoading, error } = useLatest(() => service.cashSessions.current({ token }), [token]);
  const failure = useFailure(error);
  const opening = useAction(failure, busy);
  const [form, setForm] = useState<DrawerForm>({ reason: "CHANGE_GIVEN_AFTER_SALE", note: "", userPin: "" });
  const field = textFields({ form, setForm, failure });
  const isAllowed = can("cash_drawer.open");
  // Only a note with text in it is worth a question; the reason and the PIN are not counted. While
  // a request runs there is no question either, as the note has already been sent.
  const leave = useLeaveGuard(form.note.trim() !== "" && !opening.isBusy, unsavedChangesQuestion(t));
  const needsDetail = form.reason === "OTHER";

  // A FieldError thrown by readOpening rejects this async function before anything is sent, and so
  // takes the same way as a refusal by the service.
  async function openDrawer() {
    const input = readOpening(form, t);
    // The toast comes before the check for mounting, so the outcome is told even after the dialog
    // was closed.
    notify(...outcomeToast(await service.cashDrawer.open({ token, input }).catch(refusalWithAdvice(t)), t));
    // Without this check, an answer arriving late could close a dialog that was opened anew in the
    // meantime, since onClose belongs to the parent.
    if (isMounted()) onClose();
  }
  // In an open dialog the PIN is emptied and has to be typed again, while reason and note are
  // kept. In a closed one there is no form left to show the failure, so it becomes a toast.
  function onFailure(refusal: unknown) {
    if (isMounted()) setForm((now) => ({ ...now, userPin: "" }));
    else notifyFailure(refusal);
  }

  return (
    <Modal
      open
      layer="panel"
      title={t("cashDrawer.title")}
      closeLabel={t("cashDrawer.closeLabel")}
      error={failure.text}
      onClose={() => leave(onClose)}
      onSubmit={() => opening.run(openDrawer, { onFailure })}
      footer={
        <>
          <CancelButton disabled={opening.isBusy} onClick={onClose} />
          <Button icon={Inbox} loading={opening.isBusy} disabled={isLoading || !session || !isAllowed}>
            {t("cashDrawer.open")}
          </Button>
        </>
      }
    >
      <Notice slim>{t("cashDrawer.auditNotice")}</Notice>
      {!session && !isLoading && !error && (
        <EmptyState icon={Wallet} title={t("cashDrawer.emptyTitle")}>
          {t("cashDrawer.emptyDescription")}
        </EmptyState>
      )}
      <ErrorLine slim>{!isAllowed && t("cashDrawer.denied")}</ErrorLine>
      <SelectField label={t("cashDrawer.reason")} required {...field("reason")}>
        {cashDrawerReasons.map((reason) => (
          <option key={reason} value={reason}>
            {t(`cashControl.drawerReason.${reason}`)}
          </option>
        ))}
      </SelectField>
      <TextAreaField
        label={t(needsDetail ? "cashDrawer.detail" : "cashDrawer.note")}
        placeholder={t(needsDetail ? "cashDrawer.detailPlaceholder" : "cashDrawer.notePlaceholder")}
        required={needsDetail}
        rows={3}
        maxLength={500}
        {...field("note")}
      />
      <Field
        type="password"
        keyboard="integer"
        label={t("cashDrawer.userPin")}
        required
        maxLength={32}
        {...field("userPin")}
      />
      {(session || isLoading) && (
        <Field
          readOnly
          keyboard="off"
          label={t("cashDrawer.session")}
          value={session ? `${session.reference} · ${storedWords(session.registerName)}` : t("cashDrawer.checking")}
        />
      )}
    </Modal>
  );
}

/**
 * Trims before it checks, so a note of blanks becomes null and a PIN of blanks counts as missing.
 * The first fault found is thrown with the name of its field: for the reason OTHER with neither
 * note nor PIN, that is the note.
 */
function readOpening(form: DrawerForm, t: Translate) {
  const input = { reason: form.reason, note: form.note.trim() || null, userPin: form.userPin.trim() };
  if (input.reason === "OTHER" && !input.note) throw new FieldError("note", t("cashDrawer.validation.otherDetail"));
  if (!input.userPin) throw new FieldError("userPin", t("cashDrawer.validation.pinRequired"));
  return input;
}

/** The opening is recorded whatever became of the command. */
function outcomeToast(opening: CashDrawerEventView, t: Translate): Parameters<ReturnType<typeof useToast>> {
  // Serves twice: in place of a missing hardware message, and as the second argument of
  // serviceSentence.
  const failed = t("cashDrawer.toasts.failed");
  // A failed drawer is an ordinary answer and not a rejection, so the dialog closes on it as it
  // does on success, and this toast is where the failure is told.
  if (opening.hardwareStatus === "FAILED") return [serviceSentence(opening.hardwareMessage ?? failed, failed), "bad"];
  if (opening.hardwareStatus === "NOT_CONFIGURED") return [t("cashDrawer.toasts.notConfigured"), "neutral"];
  return [t("cashDrawer.toasts.opened"), "good"];
}
