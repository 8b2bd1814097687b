// The ticket as the till sends it for a quote or a code check, and its lines as the catalog prices them.
import { z } from "zod";
import type { PricingLine } from "../../../shared/pricing/promotion.ts";
import { assertServicePrice } from "../../../shared/pricing/service-price.ts";
import { findProductsByIds, type Product, type ProductVariant } from "../../catalog/products/products.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { idSchema, moneySchema, optionalIdSchema, quantitySchema } from "../../runtime/schemas.ts";
import { ticketLineKey } from "./ticket-pricing.ts";

const itemSchema = z.object({
  productId: idSchema,
  variantId: optionalIdSchema,
  quantity: quantitySchema,
  /** Absent for the catalog price. */
  unitPriceCents: moneySchema.optional(),
  /** Taken off the whole line. */
  discountCents: moneySchema.default(0),
});
type Item = z.output<typeof itemSchema>;

export const ticketSchema = z.object({
  /** Only compared with the customer that a code is reserved for. */
  customerId: optionalIdSchema,
  globalDiscountCents: moneySchema.default(0),
  items: z.array(itemSchema).min(1),
});

export interface QuoteLine extends PricingLine {
  taxable: boolean;
  taxCategoryId: string | null;
}

/** Fails on the first bad item. Changed prices and line discounts ask for no permission here; the sale does. */
export function buildPricingLines(storeId: string, items: readonly Item[]): QuoteLine[] {
  const products = findProductsByIds(
    storeId,
    items.map(({ productId }) => productId),
  );
  const sellable = new Map(products.filter(({ active }) => active).map((product) => [product.id, product]));
  return items.map((item, position) => {
    const product = assertFound(sellable.get(item.productId), "Produit introuvable.");
    assertServicePrice(product, item.unitPriceCents);
    const variant = chooseVariant(product, item.variantId);
    return {
      lineKey: ticketLineKey(product.id, item.variantId, position),
      productId: product.id,
      variantId: item.variantId,
      categoryId: product.categoryId,
      quantity: item.quantity,
      unitPriceCents: item.unitPriceCents ?? variant?.priceCents ?? product.salePriceCents,
      manualDiscountCents: item.discountCents,
      taxable: product.taxable,
      taxCategoryId: product.taxCategoryId,
    };
  });
}

/** Unlike the sale, the quote answers an unknown variant of a product with variants as a missing choice. */
function chooseVariant(product: Product, variantId: string | null): ProductVariant | undefined {
  const variant = product.variants.find(({ id, active }) => id === variantId && active);
  if (!variant && product.hasVariants) {
    throw new AppError("VARIANT_REQUIRED", `Le produit ${product.name} nécessite une variante.`);
  }
  if (!variant && variantId) throw new AppError("VARIANT_NOT_FOUND", "Variante introuvable.");
  return variant;
}
