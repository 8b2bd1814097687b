/*
 * Creates, renames or deletes a service section in one modal, which swaps its form for a question
 * before deleting. Both views share the failure text and the busy flag, so a request under way
 * disables the controls of either. Results leave through `onChanged`, called only after the
 * service has succeeded. The dialog does not close itself then; that is left to the component that
 * opened it.
 */
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { FieldError, refusalsAt } from "../../../shell/errors.ts";
import { textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../../shell/hooks/use-record-form.ts";
import { Button, CancelButton, Field, Modal, Section } from "../../../shell/kit/index.ts";
import {
  deleteServiceSection,
  listServiceSections,
  type ServiceSection,
  saveServiceSection,
} from "./services-client.ts";

interface SectionDialogProps {
  /** Null for a new one. */
  section: ServiceSection | null;
  onClose: () => void;
  /** Receives the id of a saved section, and nothing after a deletion. */
  onChanged: (sectionId?: string) => void;
}

/** Names a section or, after a question in the same dialog, deletes it. */
export function SectionDialog({ section, onClose, onChanged }: SectionDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const failure = useFailure();
  const sending = useAction(failure);
  const record = useRecordForm({
    stored: section,
    toForm: (stored) => ({ name: stored?.name ?? "" }),
    // There is no call for a single section here, so the whole list is read and searched. A
    // section that is no longer in it falls back to the one passed in.
    read: async (id) => (await listServiceSections({ token })).find((stored) => stored.id === id) ?? section,
    failure,
  });
  const [isConfirming, setConfirming] = useState(false);
  const field = textFields(record);
  const leave = useLeaveGuard(record.isEdited, unsavedChangesQuestion(t));

  const save = () =>
    sending.run(
      async () => {
        // Thrown inside the action, so a blank name is handled like a refusal by the service, but
        // before any request. A name of spaces counts as blank.
        if (record.form.name.trim() === "") throw new FieldError("name", t("services.sectionNameRequired"));
        // A new section has no id to send. The service's refusal of a duplicate name is tied to
        // the name field.
        const saved = await record.save(({ name }) =>
          saveServiceSection({ token, section: { id: section?.id, name } }).catch(
            refusalsAt({ SERVICE_SECTION_DUPLICATE: "name" }),
          ),
        );
        onChanged(saved.id);
      },
      { done: t("services.sectionSaved") },
    );
  // Takes the id as an argument because `section` can be null; the question below is shown only
  // when there is one.
  const remove = (sectionId: string) =>
    sending.run(
      async () => {
        await deleteServiceSection({ token, sectionId });
        onChanged();
      },
      { done: t("services.sectionDeleted") },
    );
  // Both views show the same failure text, so it is cleared on each switch. Otherwise the message
  // of a failed deletion would still stand above the form after cancelling.
  function confirm(isAsked: boolean) {
    failure.report(null);
    setConfirming(isAsked);
  }

  // Shared by both views. While a request runs the modal cannot be closed, and closing it with an
  // edited name goes through the leave guard.
  const frame = {
    open: true,
    size: "sm",
    error: failure.text,
    closeDisabled: sending.isBusy,
    onClose: () => leave(onClose),
  } as const;
  // In the question the focus starts on cancel, so a stray Enter does not delete. In the form it
  // belongs to the name field.
  const cancelButton = (onClick: () => void) => (
    <CancelButton autoFocus={isConfirming} disabled={sending.isBusy} onClick={onClick} />
  );
  if (section && isConfirming) {
    return (
      <Modal
        {...frame}
        title={t("services.deleteSection")}
        footer={
          <>
            {cancelButton(() => confirm(false))}
            <Button variant="danger" icon={Trash2} loading={sending.isBusy} onClick={() => remove(section.id)}>
              {t("services.deleteSection")}
            </Button>
          </>
        }
      >
        {t("services.deleteSectionConfirm", { name: section.name })}
      </Modal>
    );
  }
  return (
    <Modal
      {...frame}
      title={t(section ? "services.renameSection" : "services.addSection")}
      onSubmit={save}
      footer={
        <>
          {cancelButton(onClose)}
          <Button formNoValidate loading={sending.isBusy}>
            {t("common.actions.save")}
          </Button>
        </>
      }
    >
      <Field
        label={t("services.sectionName")}
        placeholder={t("services.sectionExamples")}
        required
        autoFocus
        maxLength={120}
        disabled={sending.isBusy}
        {...field("name")}
      />
      {section && (
        <Section>
          <p className="small soft">{t("services.deleteSectionHelp")}</p>
          <Button
            type="button"
            variant="danger"
            size="sm"
            icon={Trash2}
            disabled={sending.isBusy}
            onClick={() => confirm(true)}
          >
            {t("services.deleteSection")}
          </Button>
        </Section>
      )}
    </Modal>
  );
}
