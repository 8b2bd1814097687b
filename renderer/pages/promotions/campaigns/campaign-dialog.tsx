/*
 * Generates a batch of promotion codes from a form in a modal. The fields are held as strings,
 * turned into the request only on submit, and sent through an action that reports failures to the
 * dialog. Refusals are tied to a field by a name made of "campaign-" and the form's key, so those
 * names must agree between the fields, the number check and the table of refusals. On success the
 * dialog closes first, then the caller receives the generation and a toast tells the number of
 * codes.
 */
import { useState } from "react";
import { instantOf } from "../../../../shared/days.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { refusalsAt } from "../../../shell/errors.ts";
import { hasEdits } from "../../../shell/form-edits.ts";
import { textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import {
  Button,
  CancelButton,
  DateField,
  Field,
  Modal,
  NamedOptions,
  Notice,
  QuantityField,
  SelectField,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { readWholeNumber, requireNumber } from "../../../shell/typed-numbers.ts";
import type { Generation, Promotion } from "../records.ts";

/**
 * Every value is a string because the fields edit text; readCampaign does the conversion. The
 * quantity is filled in beforehand, the other fields start empty.
 */
const emptyForm = {
  promotionId: "",
  name: "",
  description: "",
  quantity: "100",
  prefix: "",
  startsAt: "",
  expiresAt: "",
};

/**
 * Has to equal the name that textFields gives the quantity field, its "campaign-" prefix plus the
 * key "quantity", or a refusal would not find its field.
 */
const quantityName = "campaign-quantity";

/**
 * Turns the typed form into the batch to send. Optional texts that are empty become null, and the
 * quantity must be a whole number of at least 1. The expiry must be filled in, as the field
 * requires: toISOString throws a RangeError for an invalid date, which is what an empty string
 * gives.
 */
function readCampaign(form: typeof emptyForm, t: Translate) {
  const tooLow = t("validation.invalid", { field: t("promotions.batch.quantity") });
  const quantity = readWholeNumber(form.quantity, { min: 1, tooLow, invalid: t("validation.wholeNumber") });
  return {
    ...form,
    description: form.description || null,
    quantity: requireNumber(quantityName, quantity),
    prefix: form.prefix || null,
    startsAt: instantOf(form.startsAt),
    expiresAt: new Date(form.expiresAt).toISOString(),
  };
}

/**
 * Ties error codes of the service to the field they concern. A refusal that can only be decided
 * there is thus shown in the same place as one found while reading the form.
 */
const refusedFields = {
  PROMOTION_CODE_QUANTITY_LIMIT: quantityName,
  PROMOTION_CODE_EXPIRY_INVALID: "campaign-expiresAt",
};

interface CampaignDialogProps {
  /** The promotion that is chosen at first; empty for none. */
  promotionId: string;
  /**
   * May hold promotions of every trigger type: the select offers only those with CODE.
   */
  promotions: readonly Promotion[];
  onGenerated: (generation: Generation) => void;
  onClose: () => void;
}

export function CampaignDialog({ promotionId, promotions, onGenerated, onClose }: CampaignDialogProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const failure = useFailure();
  const generating = useAction(failure);
  // Kept in state without a setter, so it stays the form as first opened, even if the promotionId
  // prop changes later. Edits are measured against it, so a promotion chosen beforehand does not
  // count as one.
  const [filled] = useState({ ...emptyForm, promotionId });
  const [form, setForm] = useState(filled);
  // Closing the modal goes through this, so the question about unsaved changes depends on the form
  // differing from its first state.
  const leave = useLeaveGuard(hasEdits(filled, form), unsavedChangesQuestion(t));
  const field = textFields({ form, setForm, failure }, "campaign-");
  // Undefined while nothing is chosen. One that is not ACTIVE brings up a warning below the
  // fields, but does not prevent generating.
  const promotion = promotions.find(({ id }) => id === form.promotionId);

  const generate = () =>
    generating.run(async () => {
      // The form is read before the request is made, so an error thrown by readCampaign goes
      // straight to the action; the catch handles only what the service rejects.
      const generation = await service.promotionCodes
        .generateBatch({ token, batch: readCampaign(form, t) })
        .catch(refusalsAt(refusedFields));
      // Reached only after success. When the request fails the dialog stays open with everything
      // that was typed.
      onClose();
      onGenerated(generation);
      notify(t("promotions.toasts.generated", { count: generation.generatedCodes.length }), "good");
    });

  return (
    <Modal
      open
      size="lg"
      title={t("promotions.batch.title")}
      error={failure.text}
      closeDisabled={generating.isBusy}
      onClose={() => leave(onClose)}
      onSubmit={generate}
      footer={
        <>
          <CancelButton disabled={generating.isBusy} onClick={onClose} />
          <Button loading={generating.isBusy} disabled={!can("promotions.create")}>
            {t("promotions.batch.generateCodes")}
          </Button>
        </>
      }
    >
      <div className="form-grid four">
        <SelectField className="wide" label={t("promotions.batch.linkedPromotion")} required {...field("promotionId")}>
          <option value="">{t("promotions.batch.selectCodePromotion")}</option>
          <NamedOptions of={promotions.filter(({ triggerType }) => triggerType === "CODE")} />
        </SelectField>
        <Field
          className="double"
          label={t("promotions.batch.campaignName")}
          required
          maxLength={180}
          {...field("name")}
        />
        <Field label={t("promotions.batch.prefix")} keyboard="code" maxLength={24} {...field("prefix")} />
        <QuantityField label={t("promotions.batch.quantity")} required {...field("quantity")} />
        <DateField className="double" withTime label={t("promotions.batch.start")} {...field("startsAt")} />
        <DateField
          className="double"
          withTime
          label={t("promotions.batch.expiration")}
          required
          {...field("expiresAt")}
        />
        <TextAreaField
          className="wide"
          label={t("promotions.batch.description")}
          rows={3}
          maxLength={500}
          {...field("description")}
        />
      </div>
      {promotion && promotion.state !== "ACTIVE" && (
        <Notice slim tone="warning">
          {t("promotions.batch.promotionInactive")}
        </Notice>
      )}
      <Notice slim title={t("promotions.batch.preview")}>
        {t("promotions.batch.previewDescription")}
      </Notice>
    </Modal>
  );
}
