// What the promotion dialog holds, checks and sends. The service reads the amounts and enforces the limits.
import { instantOf, localDateTime } from "../../../../shared/days.ts";
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import { centsFromDecimal } from "../../../shell/format.ts";
import type { PayloadOf } from "../../../shell/service.ts";
import type { Promotion } from "../records.ts";
import { promotionTargetSelection, promotionTargetsForScope, type TargetSelection } from "./targets.ts";

type PromotionInput = PayloadOf<"promotions:create">["promotion"];

export interface PromotionForm extends Pick<Promotion, "triggerType" | "status" | "scope" | "discountType"> {
  name: string;
  description: string;
  discountValue: string;
  startsAt: string;
  endsAt: string;
  minCartSubtotal: string;
  minQuantity: string;
  priority: string;
  requiresManager: boolean;
  targetSelection: TargetSelection;
}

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

const targetRequired = {
  PRODUCT: "promotions.validation.productRequired",
  VARIANT: "promotions.validation.variantRequired",
  CATEGORY: "promotions.validation.categoryRequired",
} as const;

/** The first thing that is wrong with the form, or null. */
export function validatePromotionForm(form: PromotionForm, t: Translate): FieldError | null {
  const wrong = (field: keyof PromotionForm, text: LabelKey) => new FieldError(field, t(text));
  const [start, end] = [Date.parse(form.startsAt), Date.parse(form.endsAt)];
  if (!form.name.trim()) return wrong("name", "promotions.validation.nameRequired");
  if (!form.discountValue.trim()) return wrong("discountValue", "promotions.validation.valueRequired");
  if (!form.startsAt) return wrong("startsAt", "promotions.validation.startRequired");
  if (Number.isNaN(start)) return wrong("startsAt", "promotions.validation.startInvalid");
  if (form.endsAt && Number.isNaN(end)) return wrong("endsAt", "promotions.validation.endInvalid");
  if (end <= start) return wrong("endsAt", "promotions.validation.endAfterStart");
  if (form.scope !== "CART" && form.targetSelection[form.scope].length === 0) {
    return wrong("targetSelection", targetRequired[form.scope]);
  }
  // A text that is no number would reach the service as null, which means "none".
  const unreadable = (["minQuantity", "priority"] as const).find((field) => !Number.isFinite(Number(form[field])));
  if (!unreadable) return null;
  return new FieldError(unreadable, t("validation.invalid", { field: t(`promotions.form.${unreadable}`) }));
}

/** The field that each refusal of the service is about. */
export const refusedFields = ({ minCartSubtotal }: PromotionForm) => ({
  PROMOTION_PERCENT_INVALID: "discountValue",
  // The service does not say which of two amounts is wrong.
  PROMOTION_VALUE_INVALID: minCartSubtotal ? undefined : "discountValue",
});

export function toPromotionPayload(form: PromotionForm, stored: Promotion | null): PromotionInput {
  const { targetSelection, ...fields } = form;
  return {
    ...fields,
    ...offerOf(form, stored),
    description: form.description || null,
    startsAt: instantOf(form.startsAt),
    endsAt: instantOf(form.endsAt),
    minCartSubtotal: form.minCartSubtotal || null,
    minQuantity: form.minQuantity.trim() ? Number(form.minQuantity) : null,
    priority: form.priority.trim() ? Number(form.priority) : defaultPriority,
    stackPolicy: "BEST_PRICE",
    targets: promotionTargetsForScope(form.scope, targetSelection),
  };
}

/** An offer that this form can't make, such as "3 pour 2", is kept until the user changes the discount. */
function offerOf(form: PromotionForm, stored: Promotion | null): Partial<PromotionInput> {
  const isUnchanged =
    stored?.discountType === form.discountType &&
    centsFromDecimal(stored.discountValue) === centsFromDecimal(form.discountValue);
  if (!isUnchanged) return { type: form.discountType };
  const { type, buyQuantity, getQuantity, specialPriceCents, percentageBps, amountCents } = stored;
  return { type, buyQuantity, getQuantity, specialPriceCents, percentageBps, amountCents };
}
