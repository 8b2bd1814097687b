// How promotions, campaigns and codes read in lists and on coupons.
import { storedKey, type Translate } from "../../../shared/translations/index.ts";
import { centsFromDecimal, formatNumber, money } from "../../shell/format.ts";
import type { Promotion } from "./records.ts";

export const triggerLabel = (trigger: string, t: Translate) => t(storedKey("promotions.trigger", trigger, "CODE"));

export const scopeLabel = (scope: string, t: Translate) => t(storedKey("promotions.scope", scope, "CART"));

const typesWithOwnName = ["SPECIAL_PRICE", "BUY_X_GET_Y", "QUANTITY_DISCOUNT", "CATEGORY_DISCOUNT"];

export function promotionTypeLabel({ type, discountType }: Promotion, t: Translate): string {
  return t(storedKey("promotions.type", typesWithOwnName.includes(type) ? type : discountType, "FIXED_AMOUNT"));
}

export function promotionValueLabel({ discountType, discountValue }: Promotion, currency: string): string {
  const value = centsFromDecimal(discountValue);
  return discountType === "PERCENTAGE" ? shortPercent(value) : money(value, currency);
}

/** A percentage without trailing zeros, such as "12,5 %". */
export const shortPercent = (bps: number) => formatNumber(bps / 10_000, { style: "percent", maximumFractionDigits: 2 });

/** The least that a ticket must hold for the promotion to apply, or that one line must where it is not for the cart. */
export function minimumLabels(
  { scope, minCartSubtotal, minQuantity }: Promotion,
  t: Translate,
  currency: string,
): string[] {
  const amount = minCartSubtotal && money(centsFromDecimal(minCartSubtotal), currency);
  const [ofAmount, ofQuantity] =
    scope === "CART" ? (["minCart", "minQuantity"] as const) : (["minLine", "minLineQuantity"] as const);
  return [
    ...(amount ? [t(`promotions.coupon.${ofAmount}`, { amount })] : []),
    ...(minQuantity ? [t(`promotions.coupon.${ofQuantity}`, { count: minQuantity })] : []),
  ];
}

/** The SKU and the barcode of an item, as far as it has them. */
export function itemCodeLabels({ sku, barcode }: { sku?: string | null; barcode?: string | null }, t: Translate) {
  return [...(sku ? [`SKU: ${sku}`] : []), ...(barcode ? [`${t("products.fields.barcode")}: ${barcode}`] : [])];
}

export const isPastDate = (instant: string | null) => instant !== null && Date.parse(instant) < Date.now();
