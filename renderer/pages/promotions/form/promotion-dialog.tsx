/*
 * Edits one promotion in a modal, stored or new, and saves it. The fields, the target picker and
 * the manager check all work on the one form that `useRecordForm` holds, and loading, saving and
 * the picker share one `failure`. On submit the form passes through `readPromotionForm`, which
 * throws before any request if a field is wrong, and then goes to the service as an update or a
 * creation. Without the matching right the same dialog shows the record with its inputs disabled
 * and no save button.
 */
import { Save } from "lucide-react";
import { useRef } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../../shell/hooks/use-record-form.ts";
import { Button, Check, Modal, Section } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CategoryRow } from "../../catalog/records.ts";
import type { Promotion } from "../records.ts";
import { PromotionFields } from "./promotion-fields.tsx";
import { type PromotionForm, readPromotionForm, toPromotionForm } from "./promotion-form.ts";
import { PromotionTargetPicker } from "./target-picker.tsx";

interface PromotionDialogProps {
  /** Null for a new one. */
  promotion: Promotion | null;
  categories: readonly CategoryRow[];
  /**
   * Called after `onClose`, with the promotion that the save returned.
   */
  onSaved: (saved: Promotion) => void;
  onClose: () => void;
}

export function PromotionDialog({ promotion, categories, onSaved, onClose }: PromotionDialogProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const failure = useFailure();
  const saving = useAction(failure);
  // `save` has to ask the inputs themselves about their validity, because the form state can't
  // tell a half-typed date from an empty one.
  const fields = useRef<HTMLFieldSetElement>(null);
  const record = useRecordForm({
    stored: promotion,
    toForm: toPromotionForm,
    read: (id) => service.promotions.get({ token, id }),
    failure,
    together: ["discountType", "discountValue"],
    amounts: ["discountValue", "minCartSubtotal"],
  });
  const { form, setForm } = record;
  const leave = useLeaveGuard(record.isEdited, unsavedChangesQuestion(t));
  // Updating and creating are separate rights, so the same user may be able to edit here but not
  // to add, or the reverse.
  const canSave = can(promotion ? "promotions.update" : "promotions.create");
  const { scope } = form;

  async function save() {
    // The modal keeps its submit handler even when the save button is absent, so the right is
    // checked again here.
    if (!canSave) return;
    const incomplete = incompleteDates(fields.current);
    const send = () =>
      record.save((current, stored) => {
        // `incomplete` must be spread after `current`: it replaces the empty text of a half-typed
        // date with "incomplete", which the date check then refuses.
        const payload = { token, promotion: readPromotionForm({ ...current, ...incomplete }, stored, t) };
        return stored
          ? service.promotions.update({ ...payload, promotionId: stored.id })
          : service.promotions.create(payload);
      });
    // If sending throws, neither callback runs, so the dialog stays open with what was typed.
    const sendAndClose = async () => {
      const saved = await send();
      onClose();
      onSaved(saved);
    };
    await saving.run(sendAndClose, { done: t(promotion ? "promotions.toasts.updated" : "promotions.toasts.created") });
  }

  const storedTitle = canSave ? "promotions.form.editTitle" : "promotions.form.detailTitle";
  return (
    <Modal
      open
      size="lg"
      title={t(promotion ? storedTitle : "promotions.form.newTitle")}
      error={failure.text}
      closeDisabled={saving.isBusy}
      onClose={() => leave(onClose)}
      onSubmit={save}
      footer={
        <>
          <Button type="button" variant="secondary" disabled={saving.isBusy} onClick={onClose}>
            {t(canSave ? "common.actions.cancel" : "common.actions.close")}
          </Button>
          {canSave && (
            <Button formNoValidate icon={Save} loading={saving.isBusy}>
              {t(promotion ? "common.actions.save" : "promotions.form.create")}
            </Button>
          )}
        </>
      }
    >
      <fieldset ref={fields} disabled={!canSave}>
        <PromotionFields {...record} isArchived={record.filled.status === "ARCHIVED"} />
      </fieldset>
      {scope !== "CART" && (
        <PromotionTargetPicker
          key={scope}
          scope={scope}
          categories={categories}
          selected={form.targetSelection[scope]}
          disabled={!canSave}
          selectionError={failure.errorOf("targetSelection")}
          onChange={(options) => {
            failure.unmark("targetSelection");
            // Replaces the list of the current scope and leaves the other two, so products that
            // were picked are still there after a switch to categories and back.
            setForm((now) => ({ ...now, targetSelection: { ...now.targetSelection, [scope]: options } }));
          }}
        />
      )}
      <Section>
        <Check
          bare
          label={t("promotions.form.managerRequired")}
          disabled={!canSave}
          checked={form.requiresManager}
          onCheck={(requiresManager) => setForm((now) => ({ ...now, requiresManager }))}
        />
      </Section>
    </Modal>
  );
}

/** A date without its time reads as empty, and the promotion would never end. It counts as an invalid date instead. */
function incompleteDates(fields: HTMLFieldSetElement | null): Partial<PromotionForm> {
  const inputs = [...(fields?.querySelectorAll("input") ?? [])];
  // The result is keyed by input name, so those names have to equal the keys of `PromotionForm`.
  // An end with a day but no time gives { endsAt: "incomplete" }; no bad input gives an empty
  // object, which changes nothing.
  return Object.fromEntries(inputs.filter(({ validity }) => validity.badInput).map(({ name }) => [name, "incomplete"]));
}
