/*
 * Turns catalog products into the flat entries that ticket lines hold, and tells what their stock
 * allows. sellableOf settles name, codes, price and stock once, so the other functions needn't
 * choose between product and variant. Services share the shape, but canUseQuantity lets them past
 * the stock limit.
 */
import { getStockStatus, type StockStatus } from "../../../../shared/catalog/stock-status.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { withColon } from "../../../shell/format.ts";
import type { ProductDetail, ProductVariantDetail } from "../../catalog/records.ts";

/** One thing that the till can sell: a product without variants, one variant, or a service. */
export interface Sellable {
  key: string;
  product: ProductDetail;
  variant: ProductVariantDetail | null;
  name: string;
  sku: string | null;
  barcode: string | null;
  priceCents: number;
  stockQuantity: number;
  lowStockThreshold: number;
}

/**
 * A product whose variants are all inactive yields nothing, not the bare product.
 */
export function flattenProducts(products: readonly ProductDetail[]): Sellable[] {
  return products.flatMap((product) =>
    product.variants.length === 0
      ? sellableOf(product, null)
      : product.variants.filter(({ active }) => active).map((variant) => sellableOf(product, variant)),
  );
}

/**
 * Codes and price fall back on the product only where the variant has none, so a variant priced at
 * 0 stays at 0. Stock never falls back.
 */
export const sellableOf = (product: ProductDetail, variant: ProductVariantDetail | null): Sellable => ({
  key: sellableKey(product.id, variant?.id),
  product,
  variant,
  name: variant ? `${product.name} - ${variant.name}` : product.name,
  sku: variant?.sku ?? product.sku,
  barcode: variant?.barcode ?? product.barcode,
  priceCents: variant?.priceCents ?? product.salePriceCents,
  stockQuantity: (variant ?? product).stockQuantity,
  lowStockThreshold: (variant ?? product).lowStockThreshold,
});

export const sellableKey = (productId: string, variantId: string | null | undefined): string =>
  variantId ? `${productId}:${variantId}` : productId;

export const isService = (sellable: Sellable): boolean => sellable.product.kind === "SERVICE";

/**
 * A negative stock counts as none: -2 gives 0.
 */
export const availableStockFor = (sellable: Sellable): number => Math.max(0, sellable.stockQuantity);

/**
 * Takes the line's whole quantity, not the units added: with 3 in stock and 3 on the line,
 * addSellable asks for 4 and is refused.
 */
export const canUseQuantity = (sellable: Sellable, quantity: number): boolean =>
  isService(sellable) || quantity <= availableStockFor(sellable);

export function stockLimitMessage(sellable: Sellable, t: Translate): string {
  const count = availableStockFor(sellable);
  return `${withColon(sellable.name)} ${count === 0 ? t("common.notAvailable") : t("sales.inStock", { count })}.`;
}

export const stockStatusOf = ({ stockQuantity, lowStockThreshold }: Sellable): StockStatus =>
  getStockStatus(stockQuantity, lowStockThreshold);
