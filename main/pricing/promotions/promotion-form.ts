// What the promotion form sends, and what is stored for it.
import { z } from "zod";
import { wholeBps } from "../../../shared/pricing/amounts.ts";
import {
  maxPromotionPriority,
  type PromotionScope,
  type PromotionTargetRecord,
} from "../../../shared/pricing/promotion.ts";
import { assertSupportedStackPolicy } from "../../../shared/pricing/promotion-rules.ts";
import { categoryIdSchema } from "../../catalog/categories/categories.ts";
import { AppError } from "../../runtime/errors.ts";
import {
  instantSchema,
  maxAmountCents,
  moneySchema,
  optionalIdSchema,
  optionalText,
  requiredText,
} from "../../runtime/schemas.ts";

/**
 * A count left out becomes null, meaning none was given; zero is refused.
 */
const countSchema = z.int().positive().nullable().default(null);

const targetSchema = z.object({
  productId: optionalIdSchema,
  variantId: optionalIdSchema,
  categoryId: categoryIdSchema.nullable().default(null),
});

const promotionSchema = z.object({
  name: requiredText("Nom"),
  description: optionalText().default(null),
  type: z
    .enum(["PERCENTAGE", "FIXED_AMOUNT", "SPECIAL_PRICE", "BUY_X_GET_Y", "CATEGORY_DISCOUNT", "QUANTITY_DISCOUNT"])
    .optional(),
  triggerType: z.enum(["AUTOMATIC", "CODE"]),
  status: z.enum(["DRAFT", "ACTIVE", "PAUSED", "ARCHIVED"]).default("DRAFT"),
  scope: z.enum(["CART", "PRODUCT", "VARIANT", "CATEGORY"]),
  discountType: z.enum(["PERCENTAGE", "FIXED_AMOUNT"]),
  /** A percentage or an amount in currency units, as typed. */
  discountValue: z.string().trim().min(1),
  startsAt: instantSchema.nullable().default(null),
  endsAt: instantSchema.nullable().default(null),
  minCartSubtotal: z.string().trim().nullish(),
  minQuantity: countSchema,
  priority: z.int().min(0).max(maxPromotionPriority).default(100),
  stackPolicy: z.enum(["EXCLUSIVE", "STACKABLE", "BEST_PRICE"]).default("BEST_PRICE"),
  requiresManager: z.boolean().default(false),
  targets: z.array(targetSchema).default([]),
  percentageBps: z.int().min(0).max(100_000).nullable().default(null),
  amountCents: moneySchema.nullable().default(null),
  specialPriceCents: moneySchema.nullable().default(null),
  buyQuantity: countSchema,
  getQuantity: countSchema,
});
/**
 * The type before parsing: fields with a default may be left out, and amounts are still text.
 */
export type PromotionInput = z.input<typeof promotionSchema>;
/**
 * Has no id, because each save writes its target rows anew.
 */
export type TargetChoice = Omit<PromotionTargetRecord, "id">;

/** Every column that the form decides: a field that it leaves out takes its default again. */
export function buildPromotionPersistedData(input: PromotionInput) {
  // The minimum and the targets are taken out of `form` because they are not stored as sent: the
  // text becomes cents, and the targets go to their own table.
  const { minCartSubtotal, targets: chosen, ...form } = promotionSchema.parse(input);
  assertSupportedStackPolicy(form);
  assertDates(form.startsAt, form.endsAt);
  const isPercentage = form.discountType === "PERCENTAGE";
  // Read as an amount first, so that a text which is no number is not called a percentage out of range.
  const amountCents = parseMoneyStringToCents(form.discountValue);
  // Both readings are hundredths, in one column: "12,5" percent is stored as 1250, an amount of
  // "5" as 500. The discount type tells which is meant.
  const discountValue = isPercentage ? parsePercentStringToBps(form.discountValue) : amountCents;
  const targets = normalizeTargets(form.scope, chosen);
  // An empty text means no minimum and gives null, whereas "0" is a text with content and gives 0
  // cents.
  const minCartSubtotalCents = minCartSubtotal ? parseMoneyStringToCents(minCartSubtotal) : null;
  // Counted after normalizing, so a list of empty targets is refused like an empty list.
  if (form.scope !== "CART" && targets.length === 0) {
    throw new AppError("PROMOTION_TARGET_REQUIRED", "Sélectionnez une cible pour cette promotion.");
  }
  // The promotion's own productId and categoryId are filled when exactly one target remains. With
  // two targets, even the same product twice, both are null, and so they are for a single variant.
  const onlyTarget = targets.length === 1 ? targets[0] : undefined;
  // Keys after the spread win: the typed discountValue gives way to the number, which is also
  // copied to percentageBps or amountCents, whichever fits the discount type. The other of the two
  // keeps what the form sent.
  const values = {
    ...form,
    type: form.type ?? form.discountType,
    active: form.status === "ACTIVE",
    discountValue,
    minCartSubtotalCents,
    percentageBps: isPercentage ? discountValue : form.percentageBps,
    amountCents: isPercentage ? form.amountCents : discountValue,
    productId: onlyTarget?.productId ?? null,
    categoryId: onlyTarget?.categoryId ?? null,
  };
  return { values, targets };
}

/**
 * The schema lets a missing start through as null, and it is refused here with a message of its
 * own. A missing end is allowed; an end equal to the start is not.
 */
function assertDates(startsAt: Date | null, endsAt: Date | null): void {
  if (!startsAt) {
    throw new AppError("PROMOTION_START_REQUIRED", "La date de début est obligatoire pour enregistrer une promotion.");
  }
  if (endsAt && endsAt <= startsAt) {
    throw new AppError("PROMOTION_DATE_RANGE_INVALID", "La date de fin doit être après la date de début.");
  }
}

function parseMoneyStringToCents(text: string): number {
  const cents = Math.round(hundredths(text));
  // The test names the good case because NaN fails every comparison. Turned round to `cents >
  // maxAmountCents`, it would let a text such as "1 000" through as NaN. No lower bound is needed,
  // since `hundredths` accepts no minus sign.
  if (cents <= maxAmountCents) return cents;
  throw new AppError("PROMOTION_VALUE_INVALID", "Montant promotionnel invalide.");
}

function parsePercentStringToBps(text: string): number {
  const bps = hundredths(text);
  // Compared before rounding: "100.001" gives 10000.1 and is refused, while rounding first would
  // make it a valid 10000.
  if (bps <= wholeBps) return Math.round(bps);
  throw new AppError("PROMOTION_PERCENT_INVALID", "Le pourcentage doit être compris entre 0 et 100.");
}

/** A hundred times the decimal number, or NaN. The exponent keeps 1.005 from becoming 100.49999. */
const hundredths = (text: string): number =>
  /^\+?(\d+([.,]\d*)?|[.,]\d+)$/.test(text) ? Number(`${text.replace(",", ".")}e2`) : Number.NaN;

/**
 * For each scope, the one id its targets may carry and the message when they carry another. CART
 * has no entry, as normalizeTargets returns before looking here.
 */
const targetRules = {
  PRODUCT: ["productId", "Les promotions produit ne peuvent cibler que des produits."],
  VARIANT: ["variantId", "Les promotions variante ne peuvent cibler que des variantes."],
  CATEGORY: ["categoryId", "Les promotions catégorie ne peuvent cibler que des catégories."],
} as const;

/** Each target that remains names exactly one thing, of the scope's kind. */
function normalizeTargets(scope: PromotionScope, targets: readonly TargetChoice[]): TargetChoice[] {
  // A cart promotion drops whatever targets were sent, so their ids are not checked against the
  // store either.
  if (scope === "CART") return [];
  const [ownField, refusal] = targetRules[scope];
  const namesOtherKind = (target: TargetChoice) =>
    Object.entries(target).some(([field, id]) => id && field !== ownField);
  // Comes before the filter, so a target naming both a product and a variant is refused rather
  // than quietly trimmed.
  if (targets.some(namesOtherKind)) throw new AppError("PROMOTION_TARGET_INVALID", refusal);
  // Drops targets that name nothing. Duplicates stay.
  return targets.filter((target) => target[ownField]);
}
