// A stock target is a product without variants, or one variant of a product.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import {
  getStockStatus,
  getVariantsStatus,
  type StockStatus,
  shownStatus,
  totalStock,
} from "../../../shared/catalog/stock-status.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { idSchema } from "../../runtime/schemas.ts";

/**
 * Tells whose stock the figures are. `AGGREGATED_VARIANTS` stands for a product with variants when
 * none was chosen, so its quantity is a total that no single row holds.
 */
export type StockTrackingMode = "PRODUCT" | "VARIANT" | "AGGREGATED_VARIANTS";
type Variant = Row<"ProductVariant">;
type ProductWithVariants = Row<"Product"> & { variants: Variant[] };

export interface StockTarget {
  /** With its live variants, by name. */
  product: ProductWithVariants;
  /**
   * Null for a product without variants, and also when the target is the total over a product's
   * variants.
   */
  variant: Variant | null;
  stockQuantity: number;
  /**
   * For a total over variants this is still the product's own threshold, although `stockStatus` is
   * then worked out from the variants.
   */
  lowStockThreshold: number;
  stockTrackingMode: StockTrackingMode;
  stockStatus: StockStatus;
  /** Also true when it is out of stock. */
  isLowStock: boolean;
  isOutOfStock: boolean;
  /**
   * A variant counts as active only if its product is active too.
   */
  active: boolean;
  displayName: string;
}

/**
 * Checks only the two ids. The store and the two flags of a `TargetChoice` are read from the
 * argument as the caller gave them.
 */
export const stockTargetSchema = z.object({ productId: idSchema, variantId: z.string().nullish() });

interface TargetChoice {
  storeId: string;
  productId: string;
  variantId?: string | null;
  allowInactive?: boolean;
  /** Refuses a product with variants, which has a total but no stock of its own. */
  requireWritableTarget?: boolean;
}

/**
 * Loads the product within the store, then throws at the first rule broken: product missing or
 * deleted, service, unknown variant, inactive target, variant not chosen. Callers that go on to
 * write stock should set `requireWritableTarget`, because without it a total over variants is a
 * valid answer.
 */
export function validateStockTarget(choice: TargetChoice): StockTarget {
  const { productId, variantId } = stockTargetSchema.parse(choice);
  const product = assertFound(
    getDatabaseClient().one(
      "Product",
      { id: productId, storeId: choice.storeId, deletedAt: null },
      { with: { variants: { where: { deletedAt: null }, orderBy: { name: "asc", id: "asc" } } } },
    ),
    "Produit introuvable.",
  );
  if (product.kind === "SERVICE") {
    throw new AppError(
      "SERVICE_HAS_NO_STOCK",
      "Les services ne disposent pas de stock et ne peuvent pas être approvisionnés.",
    );
  }
  // An empty id passes the schema but is treated like null, meaning that no variant was chosen.
  const variant = variantId ? findVariant(product, variantId) : null;
  if (!choice.allowInactive) assertActive(product, variant);
  if (choice.requireWritableTarget && product.hasVariants && !variant) {
    throw new AppError(
      "PRODUCT_HAS_VARIANTS_SELECT_VARIANT",
      `Le produit ${product.name} utilise des variantes. Sélectionnez une variante pour modifier son stock.`,
    );
  }
  return describeTarget(product, variant);
}

/**
 * `product.variants` holds just the live variants of this product, so a hit there needs no further
 * check.
 */
function findVariant(product: ProductWithVariants, variantId: string): Variant {
  const variant = product.variants.find(({ id }) => id === variantId);
  if (variant) return variant;
  // This second lookup serves only to pick the error: a live variant found here belongs to another
  // product, while a deleted or unknown id ends in `VARIANT_NOT_FOUND`.
  if (getDatabaseClient().one("ProductVariant", { id: variantId, deletedAt: null })) {
    throw new AppError("VARIANT_DOES_NOT_BELONG_TO_PRODUCT", "La variante sélectionnée n’appartient pas au produit.");
  }
  throw new AppError("VARIANT_NOT_FOUND", "Variante introuvable.");
}

/**
 * The product is checked first, so an inactive variant of an inactive product is reported under
 * the product's name. Both cases share one error code.
 */
function assertActive(product: ProductWithVariants, variant: Variant | null): void {
  if (!product.active) throw new AppError("PRODUCT_INACTIVE", `Le produit ${product.name} est inactif.`);
  if (variant && !variant.active) {
    throw new AppError("PRODUCT_INACTIVE", `La variante ${variant.name} est inactive.`);
  }
}

function describeTarget(product: ProductWithVariants, variant: Variant | null): StockTarget {
  if (!variant && product.hasVariants) {
    return {
      product,
      variant,
      stockQuantity: totalStock(product.variants),
      lowStockThreshold: product.lowStockThreshold,
      stockTrackingMode: "AGGREGATED_VARIANTS",
      ...buildAggregateVariantStatus(product),
      active: product.active,
      displayName: product.name,
    };
  }
  // From here on the stock lies in a single row: the variant's if there is one, otherwise the
  // product's.
  const { stockQuantity, lowStockThreshold } = variant ?? product;
  return {
    product,
    variant,
    stockQuantity,
    lowStockThreshold,
    stockTrackingMode: variant ? "VARIANT" : "PRODUCT",
    ...shownStatus(getStockStatus(stockQuantity, lowStockThreshold)),
    active: product.active && (variant?.active ?? true),
    displayName: variant ? `${product.name} - ${variant.name}` : product.name,
  };
}

/** Includes inactive variants. The product's own threshold is ignored while it has any variant. */
function buildAggregateVariantStatus(product: ProductWithVariants) {
  const { variants } = product;
  // `hasVariants` can be set while no live variant is loaded. The status then comes from the
  // product's own quantity and threshold.
  if (variants.length === 0) return shownStatus(getStockStatus(product.stockQuantity, product.lowStockThreshold));
  return shownStatus(getVariantsStatus(variants));
}
