import { Save } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { type Failure, useReportedError } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Button, Check, Modal, Section } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CategoryRow } from "../../catalog/records.ts";
import type { Promotion } from "../records.ts";
import { PromotionFields } from "./promotion-fields.tsx";
import { type PromotionForm, readPromotionForm, toPromotionForm } from "./promotion-form.ts";
import { PromotionTargetPicker } from "./target-picker.tsx";
import { mergePromotionTargetDetails } from "./targets.ts";

interface PromotionDialogProps {
  /** Null for a new one. */
  promotion: Promotion | null;
  categories: readonly CategoryRow[];
  failure: Failure;
  onSaved: () => void;
  onClose: () => void;
}

export function PromotionDialog({ promotion, categories, failure, onSaved, onClose }: PromotionDialogProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const saving = useAction(failure);
  const fields = useRef<HTMLFieldSetElement>(null);
  const [form, setForm] = useState(() => toPromotionForm(promotion));
  const canSave = can(promotion ? "promotions.update" : "promotions.create");
  const { scope } = form;

  const { report } = failure;
  const { data: detail, error } = useLatest(promotion && (() => service.promotions.get({ token, id: promotion.id })), [
    token,
    promotion?.id,
  ]);
  useReportedError(error, report);
  useEffect(() => {
    if (!detail) return;
    setForm((now) => ({ ...now, targetSelection: mergePromotionTargetDetails(now.targetSelection, detail.targets) }));
  }, [detail]);

  async function save() {
    if (!canSave) return;
    function send() {
      const typed = { ...form, ...incompleteDates(fields.current) };
      const payload = { token, promotion: readPromotionForm(typed, promotion, t) };
      return promotion
        ? service.promotions.update({ ...payload, promotionId: promotion.id })
        : service.promotions.create(payload);
    }
    const isSaved = await saving.run(send, {
      done: t(promotion ? "promotions.toasts.updated" : "promotions.toasts.created"),
    });
    if (!isSaved) return;
    onClose();
    onSaved();
  }

  const storedTitle = canSave ? "promotions.form.editTitle" : "promotions.form.detailTitle";
  return (
    <Modal
      open
      size="lg"
      title={t(promotion ? storedTitle : "promotions.form.newTitle")}
      error={failure.text}
      closeDisabled={saving.isBusy}
      onClose={onClose}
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
        <PromotionFields
          form={form}
          setForm={setForm}
          failure={failure}
          isArchived={promotion?.status === "ARCHIVED"}
        />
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
  return Object.fromEntries(inputs.filter(({ validity }) => validity.badInput).map(({ name }) => [name, "incomplete"]));
}
