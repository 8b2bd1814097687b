// What the promotion dialog holds, checks and sends.
import { instantOf, localDateTime } from "../../../../shared/days.ts";
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import { maxPromotionPriority } from "../../../../shared/pricing/promotion.ts";
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import type { PayloadOf } from "../../../shell/service.ts";
import { readAmount, readPercent, readWholeNumber, requireNumber } from "../../../shell/typed-numbers.ts";
import type { Promotion } from "../records.ts";
import { promotionTargetSelection, promotionTargetsForScope, type TargetSelection } from "./targets.ts";

type PromotionInput = PayloadOf<"promotions:create">["promotion"];

/**
 * Numbers and dates stay as the texts that were typed, so unfinished input such as "10 000," can
 * stand in the form until `readPromotionForm` reads it.
 */
export interface PromotionForm extends Pick<Promotion, "triggerType" | "status" | "scope" | "discountType"> {
  name: string;
  description: string;
  discountValue: string;
  /**
   * Local time without a zone, such as "2026-03-01T08:00". It becomes an instant when the payload
   * is made.
   */
  startsAt: string;
  endsAt: string;
  minCartSubtotal: string;
  minQuantity: string;
  priority: string;
  requiresManager: boolean;
  /**
   * Holds a list for each scope at once; the payload takes the one of the chosen scope.
   */
  targetSelection: TargetSelection;
}

/**
 * Serves both the new form and a priority field that was emptied, so the two give the same result.
 */
const defaultPriority = 100;

/** For null, returns the empty form. */
export const toPromotionForm = (promotion: Promotion | null): PromotionForm => ({
  name: promotion?.name ?? "",
  description: promotion?.description ?? "",
  triggerType: promotion?.triggerType ?? "AUTOMATIC",
  status: promotion?.status ?? "DRAFT",
  scope: promotion?.scope ?? "CART",
  discountType: promotion?.discountType ?? "PERCENTAGE",
  discountValue: promotion?.discountValue ?? "10",
  startsAt: localDateTime(promotion?.startsAt),
  endsAt: localDateTime(promotion?.endsAt),
  minCartSubtotal: promotion?.minCartSubtotal ?? "",
  minQuantity: promotion?.minQuantity ? String(promotion.minQuantity) : "",
  priority: String(promotion?.priority ?? defaultPriority),
  requiresManager: promotion?.requiresManager ?? false,
  targetSelection: promotionTargetSelection(promotion?.targets),
});

/**
 * The cart is missing because it needs no targets.
 */
const targetRequired = {
  PRODUCT: "promotions.validation.productRequired",
  VARIANT: "promotions.validation.variantRequired",
  CATEGORY: "promotions.validation.categoryRequired",
} as const;

/** Throws a `FieldError` for the first field that is wrong. */
export function readPromotionForm(form: PromotionForm, stored: Promotion | null, t: Translate): PromotionInput {
  // Runs before the numbers are read, so a missing name or a wrong date is reported ahead of a
  // wrong amount.
  checkTextsAndDates(form, t);
  // The selection is taken out because the payload carries `targets` instead.
  const { targetSelection, ...fields } = form;
  const numbers = readNumbers(form, t);
  // The order of the spreads matters: the numbers read from the form must replace the texts of the
  // same names, and the entries after them replace empty texts and local dates.
  return {
    ...fields,
    ...numbers,
    ...offerOf(form.discountType, numbers.discountValue, stored),
    description: form.description || null,
    startsAt: instantOf(form.startsAt),
    endsAt: instantOf(form.endsAt),
    stackPolicy: "BEST_PRICE",
    targets: promotionTargetsForScope(form.scope, targetSelection),
  };
}

function checkTextsAndDates(form: PromotionForm, t: Translate): void {
  const wrong = (field: keyof PromotionForm, text: LabelKey) => {
    throw new FieldError(field, t(text));
  };
  // An empty text parses to NaN, just like an invalid one, so the checks below look at the text as
  // well.
  const [start, end] = [Date.parse(form.startsAt), Date.parse(form.endsAt)];
  if (!form.name.trim()) wrong("name", "promotions.validation.nameRequired");
  if (!form.discountValue.trim()) wrong("discountValue", "promotions.validation.valueRequired");
  if (!form.startsAt) wrong("startsAt", "promotions.validation.startRequired");
  if (Number.isNaN(start)) wrong("startsAt", "promotions.validation.startInvalid");
  if (form.endsAt && Number.isNaN(end)) wrong("endsAt", "promotions.validation.endInvalid");
  // With no end this compares NaN, which is false, so an open-ended promotion passes.
  if (end <= start) wrong("endsAt", "promotions.validation.endAfterStart");
  if (form.scope !== "CART" && form.targetSelection[form.scope].length === 0) {
    wrong("targetSelection", targetRequired[form.scope]);
  }
}

/** A condition that is left empty is none. The service takes amounts and percentages as decimal texts. */
function readNumbers(form: PromotionForm, t: Translate) {
  // Goes through whole cents to a text with two decimals: "10 000,5" becomes "10000.50".
  function amount(name: "discountValue" | "minCartSubtotal", label: LabelKey) {
    const invalid = t("validation.invalidMoney", { field: t(label) });
    return decimalFromCents(requireNumber(name, readAmount(form[name], { invalid })));
  }
  function percent() {
    const typed = readPercent(form.discountValue, { invalid: t("validation.percent") });
    return decimalFromCents(requireNumber("discountValue", typed));
  }
  // `empty` is the number that an empty text stands for. Priority "" gives 100 while "0" stays 0;
  // a minimum quantity of "0" fails its lower bound of 1.
  function count(name: "minQuantity" | "priority", bounds: { min?: number; max?: number; empty?: number }) {
    const invalid = t("validation.invalid", { field: t(`promotions.form.${name}`) });
    return requireNumber(name, readWholeNumber(form[name], { ...bounds, invalid }));
  }
  // The two conditions are tested for blank text first, because blank means null here and not a
  // wrong number. The discount value can't be blank any more, as `checkTextsAndDates` has refused
  // that.
  return {
    discountValue: form.discountType === "PERCENTAGE" ? percent() : amount("discountValue", "promotions.form.value"),
    minCartSubtotal: form.minCartSubtotal.trim() ? amount("minCartSubtotal", "promotions.form.minCart") : null,
    minQuantity: form.minQuantity.trim() ? count("minQuantity", { min: 1 }) : null,
    priority: count("priority", { max: maxPromotionPriority, empty: defaultPriority }),
  };
}

/** An offer that this form can't make, such as "3 pour 2", is kept until the user changes the discount. */
function offerOf(
  discountType: PromotionForm["discountType"],
  discountValue: string,
  stored: Promotion | null,
): Partial<PromotionInput> {
  // Compares the value as read, not as typed: a typed "0" arrives as "0.00" and so equals a stored
  // "0.00". For a new promotion the first comparison is with undefined and fails.
  const isUnchanged = stored?.discountType === discountType && stored.discountValue === discountValue;
  // The discount type becomes the offer type, and the details of the former offer are not passed
  // on.
  if (!isUnchanged) return { type: discountType };
  const { type, buyQuantity, getQuantity, specialPriceCents, percentageBps, amountCents } = stored;
  return { type, buyQuantity, getQuantity, specialPriceCents, percentageBps, amountCents };
}
