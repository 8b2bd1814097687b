// A product as screens, receipts and other subsystems see it.
import type { ItemKind } from "../../../schema/tables.ts";
import {
  getStockStatus,
  getVariantsStatus,
  type StockStatus,
  shownStatus,
  totalStock,
} from "../../../shared/catalog/stock-status.ts";
import { resolveCatalogImagePath } from "../images/image-files.ts";
import type { Product, ProductVariant } from "./products.ts";

export interface ProductVariantDetail {
  id: string;
  productId: string;
  name: string;
  /**
   * The resolved path of the file, not the path as stored; null without an image.
   */
  imagePath: string | null;
  sku: string | null;
  barcode: string | null;
  size: string | null;
  color: string | null;
  format: string | null;
  shoeSize: string | null;
  model: string | null;
  /** Null: the product's price. */
  priceCents: number | null;
  stockQuantity: number;
  lowStockThreshold: number;
  /**
   * This and the two flags below come together from shownStatus, so they are derived from one
   * status.
   */
  stockStatus: StockStatus;
  isLowStock: boolean;
  isOutOfStock: boolean;
  active: boolean;
}

export interface ProductDetail {
  id: string;
  kind: ItemKind;
  /**
   * Null also where the category has been deleted, even if the product's row still names it.
   */
  categoryId: string | null;
  taxCategoryId: string | null;
  supplierId: string | null;
  name: string;
  description: string | null;
  imagePath: string | null;
  sku: string | null;
  barcode: string | null;
  /** 0 for users who may not see costs. */
  purchasePriceCents: number;
  salePriceCents: number;
  /**
   * For a product with variants, the total of the active ones; for a service, 0.
   */
  stockQuantity: number;
  /**
   * The product's own value. With variants it plays no part in stockStatus, which is then worked
   * out from the variants.
   */
  lowStockThreshold: number;
  stockTrackingMode: "NONE" | "PRODUCT" | "AGGREGATED_VARIANTS";
  /**
   * NOT_TRACKED stands for services alone, and leaves both flags below false.
   */
  stockStatus: StockStatus | "NOT_TRACKED";
  /** Also true when it is out of stock. */
  isLowStock: boolean;
  isOutOfStock: boolean;
  active: boolean;
  taxable: boolean;
  hasVariants: boolean;
  categoryName: string | null;
  taxCategoryName: string | null;
  supplierName: string | null;
  /**
   * Holds inactive variants too, so adding up their stock can give more than stockQuantity.
   */
  variants: ProductVariantDetail[];
}

/**
 * Expects the category, tax category, supplier and variants to be loaded with the product. Costs
 * are included unless the caller passes false, so code that serves users without that right must
 * do so. The 0 they get looks the same as a real cost of 0.
 */
export function mapProduct(product: Product, includeCost = true): ProductDetail {
  const { stockQuantity, stockStatus } = shownStock(product);
  // Another till can put a product into a category that has just been deleted here.
  const category = product.category?.deletedAt ? null : product.category;
  // Name and id of the category are taken from the same checked value, so a deleted category loses
  // both together.
  return {
    id: product.id,
    kind: product.kind,
    categoryId: category?.id ?? null,
    taxCategoryId: product.taxCategoryId,
    supplierId: product.supplierId,
    name: product.name,
    description: product.description,
    imagePath: resolveCatalogImagePath(product.imagePath),
    sku: product.sku,
    barcode: product.barcode,
    purchasePriceCents: includeCost ? product.purchasePriceCents : 0,
    salePriceCents: product.salePriceCents,
    stockQuantity,
    lowStockThreshold: product.lowStockThreshold,
    stockTrackingMode: trackingMode(product),
    stockStatus,
    isLowStock: stockStatus === "LOW_STOCK" || stockStatus === "OUT_OF_STOCK",
    isOutOfStock: stockStatus === "OUT_OF_STOCK",
    active: product.active,
    taxable: product.taxable,
    hasVariants: product.hasVariants,
    categoryName: category?.name ?? null,
    taxCategoryName: product.taxCategory?.name ?? null,
    supplierName: product.supplier?.name ?? null,
    variants: product.variants.map(mapVariant),
  };
}

/**
 * Passes a null price on instead of filling in the product's, so callers have to fall back
 * themselves. The status compares the variant's own stock with its own threshold, whether or not
 * it is active.
 */
const mapVariant = (variant: ProductVariant): ProductVariantDetail => ({
  id: variant.id,
  productId: variant.productId,
  name: variant.name,
  imagePath: resolveCatalogImagePath(variant.imagePath),
  sku: variant.sku,
  barcode: variant.barcode,
  size: variant.size,
  color: variant.color,
  format: variant.format,
  shoeSize: variant.shoeSize,
  model: variant.model,
  priceCents: variant.priceCents,
  stockQuantity: variant.stockQuantity,
  lowStockThreshold: variant.lowStockThreshold,
  ...shownStatus(getStockStatus(variant.stockQuantity, variant.lowStockThreshold)),
  active: variant.active,
});

/**
 * The kind is tested before hasVariants, as in shownStock. The two must keep the same order, or a
 * service marked as having variants would get a mode that contradicts its status.
 */
function trackingMode(product: Product): ProductDetail["stockTrackingMode"] {
  if (product.kind === "SERVICE") return "NONE";
  return product.hasVariants ? "AGGREGATED_VARIANTS" : "PRODUCT";
}

function shownStock(product: Product): Pick<ProductDetail, "stockQuantity" | "stockStatus"> {
  // Whatever quantity the row of a service holds is ignored.
  if (product.kind === "SERVICE") return { stockQuantity: 0, stockStatus: "NOT_TRACKED" };
  if (!product.hasVariants) {
    const { stockQuantity, lowStockThreshold } = product;
    return { stockQuantity, stockStatus: getStockStatus(stockQuantity, lowStockThreshold) };
  }
  // The stored sum includes inactive variants, which cannot be sold, so the total is computed here.
  const active = product.variants.filter((variant) => variant.active);
  // With active variants of 3 and 2 and an inactive one of 10, the 10 is left out here, while the
  // stored sum would be 15. The status is worked out from the same filtered list, so an inactive
  // variant without stock can't affect it.
  return { stockQuantity: totalStock(active), stockStatus: getVariantsStatus(active) };
}
