import { Boxes } from "lucide-react";
import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { textFields } from "../../shell/form-fields.ts";
import { hasGoneOn } from "../../shell/hands.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { useIsMounted } from "../../shell/hooks/use-is-mounted.ts";
import {
  Button,
  Card,
  classNames,
  EmptyState,
  Field,
  focusField,
  Notice,
  QuantityField,
  ScrollArea,
  Section,
  Segmented,
  SelectField,
  submitOnly,
  TextAreaField,
} from "../../shell/kit/index.ts";
import { isSameValue } from "../../shell/same-value.ts";
import { goToSearch } from "../../shell/search-focus.ts";
import type { StockMovement } from "../catalog/records.ts";
import { ChangeOutcome } from "./change-outcome.tsx";
import styles from "./inventory.module.css";
import type { ChangeMode, StockChangeForm } from "./stock-change.ts";
import type { DialogOpening } from "./stock-change-dialog.tsx";
import { type InventoryTarget, variantsOf, writableTarget } from "./stock-targets.ts";
import { TargetNotes, TargetSummary } from "./target-summary.tsx";
import { useAllowedModes, useStockChange } from "./use-stock-change.ts";

interface TargetPanelProps {
  amountRef: RefObject<HTMLInputElement | null>;
  target: InventoryTarget | undefined;
  /** Counts the scans and searches that have found a target, be it the same one again. */
  timesFound: number;
  targets: readonly InventoryTarget[];
  movements: readonly StockMovement[];
  /** The variant whose stock is changed, where the target is a product with variants. */
  variantKey: string;
  onVariant: (key: string) => void;
  /** Whether the target was booked, or counted right: what is typed next is the code of another one. */
  isFinished: boolean;
  onFinished: (isFinished: boolean) => void;
  failure: Failure;
  onChanged: () => void;
  onDialog: (opening: DialogOpening) => void;
}

const untyped = { amount: "", reference: "", reason: "" };

/**
 * The selected target and the quick form that supplies or counts it. Reference and note stay when the target changes, as
 * for the next article of a delivery. The amount and the reason of a count were typed for the last one, and go.
 */
export function TargetPanel({
  amountRef,
  target,
  timesFound,
  targets,
  movements,
  variantKey,
  onVariant,
  isFinished,
  onFinished,
  failure,
  onChanged,
  onDialog,
}: TargetPanelProps) {
  const { t } = useI18n();
  const allowed = useAllowedModes();
  const [form, setForm] = useState<StockChangeForm>({ mode: "SUPPLY", ...untyped });
  const changed = writableTarget(target, variantKey, targets);
  const change = useStockChange(changed, form, failure);
  const entry = `${changed?.key} ${timesFound}`;
  const typedFor = useRef({ entry, product: "", difference: null as number | null });
  const booked = useRef({ entry: "", form });
  const notify = useToast();
  const isMounted = useIsMounted();
  const key = target && `${target.key} ${timesFound}`;
  const dropEntry = useEffectEvent(() => {
    const { entry, product, difference } = typedFor.current;
    if (change.isSaving && isSameValue({ entry, form }, booked.current)) return setForm({ ...form, ...untyped });
    // A count that was right leaves nothing to record, nor does an article that has not come.
    const isLost = form.amount.trim() !== "" && difference !== 0;
    if (isLost) notify(t("inventory.toasts.notRecorded", { product }), "bad");
    setForm({ ...form, amount: "", reason: form.mode === "SUPPLY" ? form.reason : "" });
  });
  useEffect(() => (key ? () => dropEntry() : undefined), [key]);
  // `dropEntry` runs before this, and so still finds the target that the amount was typed for.
  useEffect(() => {
    typedFor.current = { entry, product: target?.label ?? "", difference: change.difference };
  });
  if (!target) return <NoTarget />;

  const field = textFields({ form, setForm, failure });
  const isSupply = form.mode === "SUPPLY";
  // The quick form has no preview without the present stock, and nothing is booked unseen.
  const canSend = change.canSend && change.after !== null;
  const openDialog = (mode: ChangeMode) => changed && onDialog({ mode, targetKey: changed.key });
  const goToAmount = () => amountRef.current && focusField(amountRef.current);
  function setMode(mode: ChangeMode) {
    const isRight = change.difference === 0;
    if (isRight) onFinished(true);
    const leadsOn = isRight || (isFinished && (form.amount === "" || change.isSaving));
    // The touch keyboard names the field as it is when it gets the focus.
    flushSync(() => setForm({ ...form, mode, amount: mode === "SUPPLY" && !leadsOn ? form.amount : "" }));
    if (leadsOn) goToSearch();
    else goToAmount();
  }
  /**
   * Enter also sends from the reason, where Shift and Enter begin a line. It leads to what is still missing, or on to the next
   * article where there is nothing to record.
   */
  function sendOnEnter(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.shiftKey || !(event.target as Element).matches("input, textarea, select:valid"))
      return;
    event.preventDefault();
    if (event.repeat) return;
    if (change.difference === 0) {
      onFinished(true);
      setForm({ ...form, amount: "" });
      goToSearch();
    } else if (change.amount === null) goToAmount();
    else if (!changed) event.currentTarget.querySelector("select")?.focus();
    else if (!isSupply && form.reason.trim() === "") event.currentTarget.querySelector("textarea")?.focus();
    else void submit();
  }
  /** The answer empties the form, unless another article has been found meanwhile, or the same one again. */
  async function submit() {
    if (!canSend || change.isSaving) return;
    // What is typed before the answer is already the next article's.
    goToSearch();
    onFinished(true);
    booked.current = { entry, form };
    const isLeft = () => !isMounted() || typedFor.current.entry !== entry;
    const isRecorded = await change.send(() => {
      if (!isLeft()) setForm((now) => ({ ...now, ...untyped }));
      onChanged();
    });
    if (isRecorded) return;
    if (isLeft()) return notify(t("inventory.toasts.notRecorded", { product: target?.label ?? "" }), "bad");
    onFinished(false);
    if (!hasGoneOn()) goToAmount();
  }

  return (
    <Card as="form" aria-label={t("inventory.selected.title")} onSubmit={submitOnly(submit)} onKeyDown={sendOnEnter}>
      <ScrollArea shown={target.key}>
        <TargetSummary target={target} />
        <Section
          className={styles.operation}
          heading={t("inventory.selected.operation")}
          description={target.writable && `${t("inventory.selected.target")} ${target.label}`}
        >
          {!target.writable && (
            <VariantChoice variants={variantsOf(target, targets)} value={changed?.key ?? ""} onValue={onVariant} />
          )}
          <div className={classNames("form-grid", styles.quickFields)}>
            <Segmented
              className="wide"
              label={t("inventory.selected.operation")}
              choices={[
                { value: "SUPPLY", label: t("inventory.actions.supply"), disabled: !allowed.SUPPLY },
                { value: "COUNTED", label: t("inventory.actions.adjust"), disabled: !allowed.COUNTED },
              ]}
              value={form.mode}
              onValue={setMode}
            />
            <QuantityField
              ref={amountRef}
              label={t(isSupply ? "inventory.selected.quantityToAdd" : "inventory.selected.countedStock")}
              required
              disabled={!allowed[form.mode]}
              {...field("amount")}
              hint={change.countHint}
              error={change.problem}
            />
            <Field label={t("inventory.selected.reference")} maxLength={120} {...field("reference")} />
            <TextAreaField
              className="wide"
              label={t(isSupply ? "inventory.selected.reasonNote" : "inventory.selected.requiredReason")}
              hint={t("inventory.selected.auditNotice")}
              required={!isSupply}
              maxLength={300}
              {...field("reason")}
            />
          </div>
          {allowed.DELTA && !allowed.COUNTED && (
            // Whoever may not count has no other way to the adjustment dialog.
            <Button type="button" variant="secondary" size="sm" disabled={!changed} onClick={() => openDialog("DELTA")}>
              {t("inventory.adjust.deltaMode")}
            </Button>
          )}
        </Section>
        <TargetNotes target={target} movements={movements} />
      </ScrollArea>
      <Section as="footer">
        <ChangeOutcome
          change={change}
          labels={{
            stock: t("inventory.selected.current"),
            difference: t(isSupply ? "inventory.selected.entry" : "inventory.selected.difference"),
            after: t("inventory.selected.after"),
          }}
          unknown="—"
        />
        <div className="row">
          <Button
            type="button"
            variant="secondary"
            disabled={!changed || !allowed[form.mode]}
            onClick={() => openDialog(form.mode)}
          >
            {t("inventory.selected.advancedOptions")}
          </Button>
          <Button className="grow" loading={change.isSaving} disabled={!canSend}>
            {t("inventory.selected.validate")}
          </Button>
        </div>
      </Section>
    </Card>
  );
}

function NoTarget() {
  const { t } = useI18n();
  return (
    <Card>
      <Section eyebrow={t("inventory.selected.title")}>
        <EmptyState icon={Boxes} title={t("inventory.selected.noSelection")}>
          {t("inventory.selected.noSelectionDescription")}
        </EmptyState>
      </Section>
    </Card>
  );
}

interface VariantChoiceProps {
  variants: readonly InventoryTarget[];
  value: string;
  onValue: (key: string) => void;
}

function VariantChoice({ variants, ...field }: VariantChoiceProps) {
  const { t } = useI18n();
  if (variants.length === 0) {
    return (
      <Notice
        tone="warning"
        slim
        title={`${t("inventory.selected.targetRequired")} · ${t("inventory.selected.noVariant")}`}
      >
        {t("inventory.selected.parentNoVariant")}
      </Notice>
    );
  }
  return (
    <SelectField label={t("inventory.selected.variantToEdit")} required {...field}>
      <option value="">{t("inventory.selected.chooseVariant")}</option>
      {variants.map(({ key, label }) => (
        <option key={key} value={key}>
          {label}
        </option>
      ))}
    </SelectField>
  );
}
