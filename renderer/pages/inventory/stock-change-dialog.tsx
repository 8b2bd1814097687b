/*
 * Edits a supply, a count or a signed difference in a modal form and sends it for the chosen
 * target. One form state holds the mode, the target and a separate text for each kind of amount.
 * On each render the text of the current mode is passed as the amount to `useStockChange`, whose
 * result drives the hint, the error, the submit button and the outcome shown below the fields.
 * Failures go through the shared `failure` object to the fields and the modal.
 */
import { Diff } from "lucide-react";
import { useState } from "react";
import { flushSync } from "react-dom";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { hasEdits } from "../../shell/form-edits.ts";
import { textFields } from "../../shell/form-fields.ts";
import { findField, useDialogFailure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import {
  Button,
  CancelButton,
  Modal,
  QuantityField,
  ReferenceField,
  Segmented,
  SelectField,
  TextAreaField,
} from "../../shell/kit/index.ts";
import { ChangeOutcome } from "./change-outcome.tsx";
import type { ChangeMode } from "./stock-change.ts";
import type { InventoryTarget } from "./stock-targets.ts";
import { useAllowedModes, useStockChange } from "./use-stock-change.ts";

export interface DialogOpening {
  mode: ChangeMode;
  targetKey: string;
}

interface StockChangeDialogProps {
  opening: DialogOpening;
  targets: readonly InventoryTarget[];
  onChanged: () => void;
  onClose: () => void;
}

/** Each mode keeps its own text, so that switching between them loses none. */
const amountFields = {
  SUPPLY: { name: "quantity", label: "inventory.supply.quantity" },
  COUNTED: { name: "countedStock", label: "inventory.adjust.countedStock" },
  DELTA: { name: "delta", label: "inventory.adjust.delta" },
} as const;

/**
 * The difference starts at "0", so this is also the state that counts as nothing typed.
 */
const untyped = { quantity: "", countedStock: "", delta: "0", reference: "", reason: "" };

/** A supply, or an adjustment by count or by difference, of any product or variant. */
export function StockChangeDialog({ opening, targets, onChanged, onClose }: StockChangeDialogProps) {
  const { t } = useI18n();
  const allowed = useAllowedModes();
  const failure = useDialogFailure();
  // `opening` is read on the first render only; a later value of that prop doesn't change an
  // already mounted form.
  const [form, setForm] = useState({ ...opening, ...untyped });
  const field = textFields({ form, setForm, failure });
  // A product that can't be booked as a whole is left out, as stock is changed on writable
  // targets.
  const choices = targets.filter(({ writable }) => writable);
  // Describes the field of the current mode, not its value: in DELTA the name is "delta", and
  // `form.delta` is what gets sent as the amount.
  const amount = amountFields[form.mode];
  // Undefined while no target is chosen, or when the key belongs to none of the writable ones.
  const target = choices.find(({ key }) => key === form.targetKey);
  const change = useStockChange(target, { ...form, amount: form[amount.name] }, failure);
  // It can be closed while it works: then nothing is lost.
  const isTyped = hasEdits({ ...form, ...untyped }, form) && !change.isSaving;
  // The form is compared with itself after its texts are reset, so a changed mode or target alone
  // raises no question, while a typed reference does.
  const leave = useLeaveGuard(isTyped, unsavedChangesQuestion(t));
  const isSupply = form.mode === "SUPPLY";
  // Both kinds of adjustment share one set of texts; only a supply has its own.
  const texts = isSupply ? "inventory.supply" : "inventory.adjust";

  const submit = () =>
    change.send(() => {
      // The dialog closes before the parent is told to refresh.
      onClose();
      onChanged();
    });

  return (
    <Modal
      open
      eyebrow={t(`${texts}.eyebrow`)}
      title={t(`${texts}.title`)}
      closesOnEscape={false}
      // Its 0 doesn't look like something to fill in.
      firstFocus={opening.mode === "DELTA" ? "[name=delta]" : undefined}
      onClose={() => leave(onClose)}
      onSubmit={submit}
      footer={
        <>
          <CancelButton onClick={onClose} />
          <Button loading={change.isSaving} disabled={!change.canSend}>
            {t(isSupply ? "inventory.actions.validateSupply" : "inventory.actions.validateAdjustment")}
          </Button>
        </>
      }
      error={failure.text}
    >
      <div className="form-grid two">
        <SelectField className="wide" label={t("inventory.filters.target")} required {...field("targetKey")}>
          <option value="">{t("inventory.supply.selectTarget")}</option>
          {choices.map(({ key, label }) => (
            <option key={key} value={key}>
              {label}
            </option>
          ))}
        </SelectField>
        {!isSupply && (
          <Segmented
            className="wide"
            label={t("inventory.adjust.title")}
            choices={[
              { value: "COUNTED", label: t("inventory.adjust.countedMode"), disabled: !allowed.COUNTED },
              { value: "DELTA", label: t("inventory.adjust.deltaMode"), disabled: !allowed.DELTA },
            ]}
            value={form.mode}
            onValue={(mode) => {
              // The amount field takes its name from the mode, so the new one must be rendered
              // before it can be looked up. Without the flush, a switch from COUNTED to DELTA
              // would search for "delta" while the page still holds "countedStock".
              flushSync(() => setForm({ ...form, mode }));
              findField(amountFields[mode].name)?.focus();
            }}
          />
        )}
        <QuantityField
          label={t(amount.label)}
          required
          {...field(amount.name)}
          hint={change.countHint}
          error={change.problem}
          action={form.mode === "DELTA" && <SignButton {...field("delta")} />}
        />
        <ReferenceField
          label={t(isSupply ? "inventory.supply.invoiceReference" : "inventory.adjust.reference")}
          {...field("reference")}
        />
        <TextAreaField
          className="wide"
          label={t(`${texts}.reason`)}
          required={!isSupply}
          maxLength={300}
          {...field("reason")}
        />
      </div>
      <ChangeOutcome
        change={change}
        labels={{
          stock: t(`${texts}.currentStock`),
          difference: isSupply ? undefined : t("inventory.adjust.difference"),
          after: t(`${texts}.afterStock`),
        }}
        unknown="-"
      />
    </Modal>
  );
}

/** The touch keypad has no minus. */
function SignButton({ value, onValue }: { value: string; onValue: (text: string) => void }) {
  const { t } = useI18n();
  // Trimmed first, so that a leading space doesn't hide a sign.
  const text = value.trim();
  // Preventing the default of the mouse press keeps the focus in the amount field, and with it the
  // keypad. A click turns "5" or "+5" into "-5", and "-5" back into "5". A lone "0" or an empty
  // text becomes "-", ready for digits, while "10" keeps its zero and becomes "-10".
  return (
    <Button
      type="button"
      variant="ghost"
      icon={Diff}
      title={t("inventory.adjust.changeSign")}
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => onValue(text.startsWith("-") ? text.slice(1) : `-${text.replace(/^\+|^0$/, "")}`)}
    />
  );
}
