// An order while it is being written, and what is sent of it.
import type { Translate } from "../../../../shared/translations/index.ts";
import type { PayloadOf } from "../../../shell/service.ts";
import { decimalAsShown, readAmount, readWholeNumber } from "../../../shell/typed-numbers.ts";
import type { ProductChoice } from "./product-choices.ts";

export interface OrderLine {
  /** The product or variant as it was when the line was added. Each is on one line only. */
  choice: ProductChoice;
  quantity: string;
  unitCost: string;
}

export interface OrderForm {
  supplierId: string;
  /** The text of the supplier field. */
  supplierSearch: string;
  invoiceReference: string;
  note: string;
  /** Taxes and fees of the invoice go into the note only, never into the total. */
  globalTaxes: string;
  relatedFees: string;
  relatedFeesReason: string;
  lines: readonly OrderLine[];
}

export const emptyOrder: OrderForm = {
  supplierId: "",
  supplierSearch: "",
  invoiceReference: "",
  note: "",
  globalTaxes: "",
  relatedFees: "",
  relatedFeesReason: "",
  lines: [],
};

/** Whether anything has been typed or chosen. */
export const isBegun = (form: OrderForm): boolean => Object.values(form).some(({ length }) => length > 0);

/** Zero while it can't be read. */
export const lineQuantity = ({ quantity }: OrderLine): number => readWholeNumber(quantity, { min: 1 }).value ?? 0;
export const lineTotalCents = (line: OrderLine): number => lineQuantity(line) * (readAmount(line.unitCost).value ?? 0);
const lineIsValid = (line: OrderLine) => lineQuantity(line) > 0 && readAmount(line.unitCost).value !== null;

/** A choice that is already on the order gets one more. Null when its quantity has to be put right first. */
export function withChoice(lines: readonly OrderLine[], choice: ProductChoice): OrderLine[] | null {
  const known = lines.find((line) => line.choice.key === choice.key);
  if (!known) return [...lines, { choice, quantity: "1", unitCost: "" }];
  const { value: quantity } = readWholeNumber(known.quantity, { empty: 0 });
  if (quantity === null) return null;
  return lines.map((line) => (line === known ? { ...line, quantity: String(quantity + 1) } : line));
}

export const hasExtras = ({ globalTaxes, relatedFees }: OrderForm) => `${globalTaxes}${relatedFees}`.trim() !== "";
export const lacksFeeReason = (form: OrderForm) =>
  form.relatedFees.trim() !== "" && form.relatedFeesReason.trim() === "";

/** What the summary says is still to do; null when the order can be created. */
export function orderProblem(form: OrderForm) {
  if ([form.globalTaxes, form.relatedFees].some((text) => readAmount(text, { empty: 0 }).value === null)) {
    return "purchases.summary.extrasInvalid";
  }
  if (lacksFeeReason(form)) return "purchases.validation.feesReasonRequired";
  const isComplete = form.supplierId !== "" && form.lines.length > 0 && form.lines.every(lineIsValid);
  return isComplete ? null : "purchases.summary.missingDescription";
}

/** The payload of an order that has passed its checks. */
export function orderPayload(form: OrderForm, t: Translate): PayloadOf<"purchases:create">["purchase"] {
  return {
    supplierId: form.supplierId,
    invoiceReference: form.invoiceReference || null,
    note: buildPurchaseNote(form, t),
    items: form.lines.map((line) => ({
      productId: line.choice.productId,
      variantId: line.choice.variantId,
      quantityOrdered: lineQuantity(line),
      unitCostCents: readAmount(line.unitCost).value ?? 0,
    })),
  };
}

function buildPurchaseNote(form: OrderForm, t: Translate): string | null {
  const [taxes, fees] = [form.globalTaxes, form.relatedFees].map((amount) => decimalAsShown(amount.trim()));
  const reason = form.relatedFeesReason.trim();
  const details = [
    taxes && t("purchases.note.globalTaxes", { amount: taxes }),
    fees && t("purchases.note.relatedFees", { amount: fees, reason }),
  ]
    .filter(Boolean)
    .join(" | ");
  return [form.note.trim(), details && t("purchases.note.invoiceInfo", { details })].filter(Boolean).join("\n") || null;
}
