/*
 * Lets the cashier change the quantity or the discount of one ticket line in a dialog, or remove
 * the line. The line is read from the store, so the dialog follows changes made elsewhere and
 * disappears with its line. What is typed is held by two hooks that `OpenEditor` calls, one for
 * each form, because the leave guard and the closing rule need to know about both. A form shows a
 * fault when its value is applied or stepped, and hands only its own member of the line to
 * `applyLineEdit`.
 */
import { Minus, Plus, Trash2 } from "lucide-react";
import { useId, useState } from "react";
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import { maxLineQuantity } from "../../../../shared/sales/cart-recovery-draft.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { Button, Modal, QuantityInput, StepButton, submitOnly } from "../../../shell/kit/index.ts";
import { readWholeNumber } from "../../../shell/typed-numbers.ts";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { type Discount, discountCentsOf, discountFault } from "./discount.ts";
import { DiscountInput } from "./discount-input.tsx";
import styles from "./line-editor.module.css";
import { canUseQuantity, stockLimitMessage } from "./sellable.ts";
import { findLine, grossCents, lineDiscountCents, type TicketLine } from "./ticket.ts";
import { applyLineEdit, removeLine } from "./ticket-actions.ts";
import { discountableLineCents } from "./totals.ts";

/**
 * Renders nothing when the key has no line, as after Remove, so `OpenEditor` and its hooks can
 * count on having one.
 */
export function LineEditor({ lineKey }: { lineKey: string }) {
  const line = useTillValue((state) => findLine(state.ticket.lines, lineKey));
  return line && <OpenEditor line={line} />;
}

/** Its two forms apply apart. Each closes it, unless the other has been edited too. */
function OpenEditor({ line }: { line: TicketLine }) {
  const { t } = useI18n();
  const till = useTill();
  const { key, name, sku, barcode } = line.sellable;
  // Both edits are held here and not in their forms, since each `onApply` below must know whether
  // the other is edited. With the quantity changed from 2 to 3 and the discount untouched,
  // applying the quantity passes true as the last argument; with both changed it passes false, and
  // the typed discount is kept.
  const quantity = useQuantityEdit(line);
  const discount = useDiscountEdit(line);
  const leave = useLeaveGuard(quantity.isEdited || discount.isEdited, unsavedChangesQuestion(t));
  const close = () => leave(() => closeDialog(till));
  return (
    <Modal
      open
      aria-label={t("sales.posUi.lineEditor.dialogAria")}
      eyebrow={t("sales.posUi.lineEditor.title")}
      title={name}
      closeLabel={t("sales.posUi.lineEditor.closeAria")}
      closesOnOutsidePress={false}
      onClose={close}
      footer={
        <>
          <Button
            type="button"
            variant="danger"
            size="sm"
            icon={Trash2}
            className={styles.remove}
            onClick={() => removeLine(till, key)}
          >
            {t("sales.posUi.lineEditor.remove")}
          </Button>
          <Button type="button" variant="secondary" size="sm" onClick={close}>
            {t("common.actions.close")}
          </Button>
        </>
      }
    >
      <p className="small soft">{sku ?? barcode ?? t("sales.posUi.cart.noCode")}</p>
      <QuantityForm
        line={line}
        edit={quantity}
        onApply={(change) => applyLineEdit(till, key, change, !discount.isEdited)}
      />
      <DiscountForm
        line={line}
        edit={discount}
        onApply={(change) => applyLineEdit(till, key, change, !quantity.isEdited)}
      />
    </Modal>
  );
}

const Fault = ({ children }: { children: string | undefined }) =>
  children && (
    <p role="alert" className="small due">
      {children}
    </p>
  );

interface EditFormProps<Edit> {
  line: TicketLine;
  edit: Edit;
  /**
   * Holds just the member that the form edits, `quantity` or `discountCents`, so applying one
   * never writes the other.
   */
  onApply: (change: Partial<TicketLine>) => void;
}

function useQuantityEdit(line: TicketLine) {
  const { t } = useI18n();
  // The line gives only the starting text. A later change of the line leaves the text alone but is
  // compared with it again in `isEdited`.
  const [text, setText] = useState(String(line.quantity));
  const wrong = t("sales.posUi.validation.invalidQuantity");
  const texts = { missing: wrong, tooLow: wrong, tooHigh: wrong, invalid: t("validation.wholeNumber") };
  // Accepts 1 to `maxLineQuantity`; zero is refused, so a line is taken off with Remove.
  const { value: quantity, fault } = readWholeNumber(text, { min: 1, max: maxLineQuantity, ...texts });
  // A text with a fault has a null quantity, which differs from the line's, so it counts as edited
  // and closing asks first.
  return { text, setText, quantity, fault, isEdited: quantity !== line.quantity };
}

function QuantityForm({ line, edit, onApply }: EditFormProps<ReturnType<typeof useQuantityEdit>>) {
  const { sellable } = line;
  const { text, setText, quantity, fault: textFault } = edit;
  const { t } = useI18n();
  const id = useId();
  // Separate from the fault of the text, so that nothing is reported while the cashier is still
  // typing.
  const [fault, setFault] = useState<string>();

  // Also sets or clears the shown fault, so call it only when a quantity is really being tried.
  function isInStock(wanted: number): boolean {
    const isAllowed = canUseQuantity(sellable, wanted);
    setFault(isAllowed ? undefined : stockLimitMessage(sellable, t));
    return isAllowed;
  }
  function step(by: number) {
    // There is no number to step from, so the text stays and its fault is shown.
    if (quantity === null) return setFault(textFault);
    // Stepping down stops at 1: from 1, a step of -1 gives 0, which is raised to 1 again.
    const next = Math.max(1, quantity + by);
    if (isInStock(next)) setText(String(next));
  }
  function apply() {
    if (quantity === null) setFault(textFault);
    else if (isInStock(quantity)) onApply({ quantity });
  }

  return (
    <form className={styles.form} onSubmit={submitOnly(apply)}>
      <label htmlFor={id}>{t("sales.posUi.lineEditor.quantity")}</label>
      <div>
        <StepButton
          size="lg"
          icon={Minus}
          title={t("sales.posUi.lineEditor.decrease")}
          disabled={quantity === 1}
          onClick={() => step(-1)}
        />
        <QuantityInput
          id={id}
          size="lg"
          className={styles.quantity}
          data-touch-label={t("sales.posUi.lineEditor.quantity")}
          data-touch-submit-on-close="true"
          autoFocus
          invalid={fault !== undefined}
          value={text}
          onValue={(typed) => {
            setFault(undefined);
            setText(typed);
          }}
        />
        <StepButton
          size="lg"
          icon={Plus}
          title={t("sales.posUi.lineEditor.increase")}
          disabled={quantity !== null && !canUseQuantity(sellable, quantity + 1)}
          onClick={() => step(1)}
        />
      </div>
      <Button
        size="lg"
        variant={quantity !== null && edit.isEdited ? "primary" : "secondary"}
        aria-label={t("sales.posUi.lineEditor.applyQuantity")}
      >
        {t("sales.posUi.quick.apply")}
      </Button>
      <Fault>{fault}</Fault>
    </form>
  );
}

function useDiscountEdit(line: TicketLine) {
  // Without this permission the discount never counts as edited, so it can't hold the dialog open
  // or make leaving ask.
  const isAllowed = useTillValue((state) => state.can("sales.apply_line_discount"));
  const [discount, setDiscount] = useState<Discount>({
    mode: "AMOUNT",
    text: line.discountCents === 0 ? "" : decimalFromCents(line.discountCents),
  });
  // The base of a percentage comes from the whole state and is read again when it changes, so the
  // cents of a typed percentage follow it.
  const shareBaseCents = useTillValue((state) => discountableLineCents(state, line));
  // A typed 10 % is 1000 basis points and takes 200 cents from a base of 2000. An amount is capped
  // at the line's gross: 2500 cents on a gross of 2000 count as 2000.
  const discountCents = discountCentsOf(discount, discount.mode === "PERCENT" ? shareBaseCents : grossCents(line));
  return {
    isAllowed,
    discount,
    setDiscount,
    discountCents,
    isEdited: isAllowed && discountCents !== lineDiscountCents(line),
  };
}

function DiscountForm({ edit, onApply }: EditFormProps<ReturnType<typeof useDiscountEdit>>) {
  const { isAllowed, discount, setDiscount, discountCents } = edit;
  const { t } = useI18n();
  const id = useId();
  const [fault, setFault] = useState<string>();
  const labels = {
    field: t("sales.posUi.lineEditor.discountLabel"),
    mode: t("sales.posUi.lineEditor.discountType"),
    amount: t("sales.posUi.lineEditor.amountDiscount"),
    percent: t("sales.posUi.lineEditor.percentDiscount"),
  };
  function change(changed: Discount) {
    setFault(undefined);
    setDiscount(changed);
  }
  function apply() {
    // Must come before applying: a text with a fault counts as zero in `discountCents`, so without
    // this check it would wipe out the line's discount.
    const found = discountFault(discount, labels.field, t);
    // Only the cents go to the line; the percentage they came from isn't passed on.
    if (found) setFault(found);
    else onApply({ discountCents });
  }
  return (
    <form className={styles.form} onSubmit={submitOnly(apply)}>
      <label htmlFor={id}>{t("sales.posUi.lineEditor.discount")}</label>
      <div>
        <DiscountInput
          id={id}
          discount={discount}
          onChange={change}
          labels={labels}
          invalid={fault !== undefined}
          disabled={!isAllowed}
        />
      </div>
      <Button
        variant={edit.isEdited ? "primary" : "secondary"}
        aria-label={t("sales.posUi.lineEditor.applyDiscount")}
        disabled={!isAllowed}
      >
        {t("sales.posUi.quick.apply")}
      </Button>
      <Fault>{fault}</Fault>
      {!isAllowed && <p className="small soft">{t("sales.posUi.lineEditor.permission")}</p>}
    </form>
  );
}
