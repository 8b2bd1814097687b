/*
 * Asks for a typed keyword and an optional reason, then requests the restore of one backup. The
 * keyword unlocks the submit button, and `restoring` tracks the request and passes a refusal to
 * the modal's error text. The parent decides what happens after success, through `onRestored`.
 */
import { useState } from "react";
import { restoreConfirmation } from "../../../shared/backups/confirmation.ts";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { Button, CancelButton, Field, Modal } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import type { Backup } from "./backup-texts.ts";

interface RestoreDialogProps {
  backup: Backup;
  onRestored: () => void;
  onClose: () => void;
}

/** After a refusal it stays open with what was typed, so that the user can try again. */
export function RestoreDialog({ backup, onRestored, onClose }: RestoreDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const failure = useFailure();
  const restoring = useAction(failure);
  const [typed, setTyped] = useState("");
  const [reason, setReason] = useState("");
  // The match is exact: a trailing space or a different case leaves the button disabled. The word
  // is a translated one, so it depends on the reader's language.
  const isConfirmed = typed === t("backup.restore.confirmationKeyword");

  // `onRestored` is reached just when the request succeeds. A rejection leaves this function
  // early, so the dialog is not closed.
  async function restore() {
    // The service gets the fixed `restoreConfirmation`, not the typed word, so its check doesn't
    // vary with the language. A reason of spaces alone is trimmed to nothing and sent as null.
    const request = { backupId: backup.id, confirmationText: restoreConfirmation, reason: reason.trim() || null };
    await service.backup.restore({ token, ...request });
    onRestored();
  }

  // The submit handler tests `isConfirmed` itself and doesn't rely on the disabled button. Closing
  // is blocked while the request runs, so its outcome still has a place to appear.
  return (
    <Modal
      open
      size="lg"
      title={t("backup.restore.confirmTitle")}
      error={failure.text}
      closeDisabled={restoring.isBusy}
      onClose={onClose}
      onSubmit={() => isConfirmed && restoring.run(restore, { done: t("backup.toasts.restored") })}
      footer={
        <>
          <CancelButton disabled={restoring.isBusy} onClick={onClose} />
          <Button variant="danger" disabled={!isConfirmed} loading={restoring.isBusy}>
            {t("backup.actions.restoreAndRestart")}
          </Button>
        </>
      }
    >
      <div className="form-grid two">
        <Field
          label={t("backup.restore.selectedBackup")}
          className="wide"
          readOnly
          keyboard="off"
          value={`${backup.fileName} · ${dateTime(backup.createdAt)}`}
        />
        <Field label={t("backup.restore.typeRestore")} keyboard="code" autoFocus value={typed} onValue={setTyped} />
        <Field
          label={t("audit.detail.reason")}
          placeholder={t("backup.restore.optional")}
          value={reason}
          onValue={setReason}
        />
      </div>
    </Modal>
  );
}
