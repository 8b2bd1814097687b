// What a coupon says, the same on the screen, on paper and in its image.
import type { Language, Translate } from "../../../../shared/translations/index.ts";
import { dateTime } from "../../../shell/format.ts";
import type { ReplyOf } from "../../../shell/service.ts";
import { isPastDate, minimumLabels, promotionTypeLabel, promotionValueLabel, scopeLabel } from "../labels.ts";
import type { Campaign, CodeLine, Generation, Promotion } from "../records.ts";

export interface CouponViewData {
  code: string;
  codeMasked: string;
  promotionName: string;
  batchName: string;
  offerLabel: string;
  conditions: string[];
  couponLabel: string;
}

/** A code in plain text, just generated or revealed. */
export type PlainCode = Omit<ReplyOf<"promotion-codes:reveal-code">, "id" | "batchId">;

/** The campaign is as it is now: its promotion may have got another end since the codes were generated. */
export function plainCodesOf(
  { generatedCodes }: Generation,
  { promotionId, promotionName, name: batchName, startsAt, expiresAt }: Campaign,
): PlainCode[] {
  return generatedCodes.map((code) => ({ ...code, promotionId, promotionName, batchName, startsAt, expiresAt }));
}

/** Without its promotion, a coupon tells only the terms of the code. */
export function couponViewData(
  plain: PlainCode,
  promotion: Promotion | undefined,
  t: Translate,
  currency: string,
): CouponViewData {
  const { code, codeMasked, promotionName, batchName, expiresAt, maxRedemptions } = plain;
  const startsAt = usableFrom(plain, promotion);
  const isTargeted = promotion !== undefined && promotion.scope !== "CART";
  return {
    code,
    codeMasked,
    promotionName,
    batchName,
    couponLabel: t("promotions.coupon.promotional"),
    offerLabel: promotion
      ? `${promotionTypeLabel(promotion, t)} · ${promotionValueLabel(promotion, currency)}`
      : t("promotions.coupon.genericCode"),
    conditions: [
      t("promotions.coupon.expires", { date: dateTime(expiresAt) }),
      maxRedemptions > 1 ? t("promotions.coupon.maxUses", { count: maxRedemptions }) : t("promotions.coupon.singleUse"),
      ...(startsAt ? [t("promotions.coupon.validFrom", { date: dateTime(startsAt) })] : []),
      ...(promotion ? minimumLabels(promotion, t, currency) : []),
      ...(isTargeted ? [t("promotions.coupon.target", { scope: scopeLabel(promotion.scope, t) })] : []),
      t("promotions.coupon.bestPrice"),
    ],
  };
}

/** A code works only while its promotion runs too. */
function usableFrom({ startsAt }: PlainCode, promotion: Promotion | undefined) {
  const promotionStart = promotion?.startsAt ?? null;
  // The start of a promotion that runs already tells a customer nothing.
  const starts = [startsAt, isPastDate(promotionStart) ? null : promotionStart].filter((start) => start !== null);
  return starts.sort().at(-1);
}

export const promotionCouponPrintJob = (coupons: readonly CouponViewData[], title: string, language: Language) => ({
  title,
  language,
  coupons: coupons.map(({ codeMasked, ...coupon }) => coupon),
});

/**
 * The position of each line among the generated codes, by the line's id. Two codes can share a mask. Both lists have
 * the same order, so the n-th line with a mask is the n-th code with that mask.
 */
export function matchLinesToCodes(
  lines: readonly Pick<CodeLine, "id" | "codeMasked">[],
  codes: readonly Pick<PlainCode, "codeMasked">[],
): Map<string, number> {
  const unmatched = Map.groupBy(codes.keys(), (index) => codes[index]?.codeMasked);
  const positions = new Map<string, number>();
  for (const { id, codeMasked } of lines) {
    const index = unmatched.get(codeMasked)?.shift();
    if (index !== undefined) positions.set(id, index);
  }
  return positions;
}
