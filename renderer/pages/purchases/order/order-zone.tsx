/*
 * Lets the user write a purchase order and hands it over for sending. The page owns the form data;
 * this zone changes it through updates on the newest state and keeps only the article added last
 * and a count of clearings. The focus goes round from the supplier to the article picker, on to
 * the new line's quantity and price, and back to the picker. On submit the page gets a function
 * that creates the order and empties the zone once that has succeeded.
 */
import { type Dispatch, type SetStateAction, useRef, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import { unsavedChangesQuestion } from "../../../shell/hooks/use-leave-guard.ts";
import {
  AmountField,
  ask,
  Badge,
  Card,
  cssVariables,
  Field,
  NotAllowed,
  Section,
  Sections,
  submitOnly,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import { goToNextField } from "../../../shell/next-field.ts";
import { service } from "../../../shell/service.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";
import type { SupplierDetail } from "../../catalog/records.ts";
import type { Purchase } from "../purchase-rules.ts";
import { ZoneHead } from "../purchases-head.tsx";
import {
  emptyOrder,
  isBegun,
  lacksFeeReason,
  type OrderForm,
  orderPayload,
  orderProblem,
  withChoice,
} from "./order-form.ts";
import { OrderLines } from "./order-lines.tsx";
import { OrderSummary } from "./order-summary.tsx";
import type { ProductChoice } from "./product-choices.ts";
import { ProductPicker, type ProductPickerHandle } from "./product-picker.tsx";
import { SupplierPicker } from "./supplier-picker.tsx";

interface OrderZoneProps {
  /** The page keeps it, because it asks before the order is lost also while it shows something else. */
  form: OrderForm;
  /**
   * Also takes a function of the current form, which the changes below use so that two in quick
   * succession don't overwrite each other.
   */
  onForm: Dispatch<SetStateAction<OrderForm>>;
  suppliers: readonly SupplierDetail[];
  productChoices: readonly ProductChoice[];
  isSubmitting: boolean;
  /** Writes a failure into the page's error line; null clears it. */
  report: (error: unknown) => void;
  /**
   * Gets the sending as a function, not a running request, so the page decides when it starts and
   * receives its result or failure.
   */
  onSubmit: (send: () => Promise<Purchase>) => void;
}

export function OrderZone(props: OrderZoneProps) {
  const { form, onForm: setForm, suppliers, productChoices, isSubmitting, report, onSubmit } = props;
  const { t } = useI18n();
  const token = useToken();
  const seesCost = useAuth().can("purchases.cost.view");
  const formElement = useRef<HTMLFormElement>(null);
  // The first field needs the suppliers.
  useFormFocus(formElement, suppliers.length > 0 ? 1 : 0);
  const picker = useRef<ProductPickerHandle>(null);
  // Used as the supplier picker's key: a new number makes React mount a fresh picker, which drops
  // whatever the old one held in its own state.
  const [timesCleared, setTimesCleared] = useState(0);
  const [added, setAdded] = useState<ProductChoice>();
  const change = (changed: Partial<OrderForm>) => setForm((now) => ({ ...now, ...changed }));
  // Undefined while no supplier is chosen or the suppliers haven't arrived.
  const supplier = suppliers.find(({ id }) => id === form.supplierId);
  // Whoever may not see costs can't create an order, however complete the form is.
  const isValid = seesCost && orderProblem(form) === null;

  // Adds an article, or one more piece of it: a quantity of "2" becomes "3" and an empty one "1".
  // With "2.5" the lines stay as they are and the message asks for that quantity to be put right.
  function add(choice: ProductChoice) {
    const unclear = t("purchases.validation.unclearQuantity", { product: choice.name });
    // Worked out apart from the update below, because a state updater must be free of side
    // effects. When the article can be added, null clears an earlier message.
    report(withChoice(form.lines, choice) ? null : new TranslatedError(unclear));
    setForm((now) => ({ ...now, lines: withChoice(now.lines, choice) ?? now.lines }));
    // The copy is a new object even for the same article, which makes the lines table focus its
    // quantity again. That also happens when the quantity was unclear, so the user lands in the
    // field to correct.
    setAdded({ ...choice });
  }
  const goToProducts = () => picker.current?.focus();
  // What was typed lives in three places: the page's form, the supplier picker and the product
  // picker. Each has to be emptied.
  function clear() {
    setForm(emptyOrder);
    setTimesCleared((count) => count + 1);
    picker.current?.clear();
  }
  async function clearWhenMeant() {
    // An untouched form is cleared without a question; declining leaves everything as it was.
    if (isBegun(form) && !(await ask(unsavedChangesQuestion(t)))) return;
    clear();
    goToProducts();
  }
  async function send() {
    // A failed request throws here, before the clearing, so the written order is kept for another
    // attempt.
    const order = await service.purchases.create({ token, purchase: orderPayload(form, t) });
    clear();
    return order;
  }

  const state = isValid ? "purchases.create.ready" : "purchases.create.incomplete";
  // Shared by the form and by the notice that replaces it for users without the cost permission.
  const card = {
    heading: t("purchases.create.orderTitle"),
    actions: <Badge>{t("purchases.create.localDraft")}</Badge>,
  };
  return (
    <>
      <ZoneHead
        step={t("purchases.workspace.step1")}
        title={t("purchases.create.title")}
        description={t("purchases.create.description")}
      >
        <Badge tone={isValid ? "success" : "neutral"}>{t(seesCost ? state : "purchases.page.permissionTitle")}</Badge>
      </ZoneHead>
      {seesCost ? (
        <form
          ref={formElement}
          className="with-aside"
          style={cssVariables({ aside: "300px" })}
          noValidate
          // Enter would create the order, which can't be changed any more, after its first price.
          onKeyDown={(event) => goToNextField(event, goToProducts)}
          onSubmit={submitOnly(() => isValid && onSubmit(send))}
        >
          <Card flush {...card}>
            <Sections shares={[2, 3]}>
              <SupplierPicker
                key={timesCleared}
                suppliers={suppliers}
                chosen={supplier}
                text={form.supplierSearch}
                onChange={change}
                onChosen={goToProducts}
              />
              <InvoiceFields form={form} onChange={change} />
            </Sections>
            <ProductPicker ref={picker} choices={productChoices} onAdd={add} report={report} />
            <OrderLines lines={form.lines} added={added} onLines={(lines) => change({ lines })} onNext={goToProducts} />
          </Card>
          <OrderSummary
            form={form}
            supplier={supplier}
            canCreate={isValid && suppliers.length > 0}
            isSubmitting={isSubmitting}
            onClear={clearWhenMeant}
          />
        </form>
      ) : (
        <Card {...card}>
          <NotAllowed title={t("purchases.page.permissionTitle")}>{t("purchases.create.costPermission")}</NotAllowed>
        </Card>
      )}
    </>
  );
}

/**
 * The reason becomes required as soon as the fees field holds any text, even "0", and is marked
 * until it is filled in. The same rule keeps the order from being created.
 */
function InvoiceFields({ form, onChange }: { form: OrderForm; onChange: (changed: Partial<OrderForm>) => void }) {
  const { t } = useI18n();
  // Ties a text field to the form property of that name. The lines are excluded because they are a
  // list, not text.
  const field = (name: Exclude<keyof OrderForm, "lines">) => ({
    value: form[name],
    onValue: (value: string) => onChange({ [name]: value }),
  });
  return (
    <Section heading={t("purchases.form.title")} description={t("purchases.form.description")}>
      <div className="form-grid two">
        <Field label={t("purchases.form.invoiceReference")} maxLength={120} {...field("invoiceReference")} />
        {(["globalTaxes", "relatedFees"] as const).map((name) => {
          const label = t(`purchases.form.${name}`);
          // An empty amount is fine and counts as 0, while text such as "3 F" gets this message
          // with the field's own label in it.
          const invalid = t("validation.invalidMoney", { field: label });
          return (
            <AmountField
              key={name}
              label={label}
              fault={readAmount(form[name], { empty: 0, invalid }).fault}
              {...field(name)}
            />
          );
        })}
        <Field
          label={t("purchases.form.relatedFeesReason")}
          placeholder={t("purchases.form.relatedFeesPlaceholder")}
          required={form.relatedFees.trim() !== ""}
          invalid={lacksFeeReason(form)}
          {...field("relatedFeesReason")}
        />
        <TextAreaField className="wide" label={t("purchases.form.internalNote")} maxLength={500} {...field("note")} />
      </div>
    </Section>
  );
}
