// The products, variants or categories that a promotion applies to, as its form holds them.
import { compareNames } from "../../../../shared/name-order.ts";
import { searchFor } from "../../../../shared/searchable.ts";
import { type CategoryTreeModel, categoryPathLabel } from "../../catalog/category-tree/category-tree.ts";
import type { ProductDetail } from "../../catalog/records.ts";
import { isVariantFound } from "../../catalog/variant-search.ts";
import type { Promotion, PromotionDetail } from "../records.ts";

export type TargetScope = Exclude<Promotion["scope"], "CART">;

export interface PromotionTargetOption {
  /** Of the product, variant or category itself. */
  id: string;
  name: string | null;
  /** For a variant, its product's. */
  productName?: string | null;
  sku?: string | null;
  barcode?: string | null;
  /** Absent while it is unknown. */
  active?: boolean;
}

/** Each scope keeps its list while the form shows another one. */
export type TargetSelection = Readonly<Record<TargetScope, readonly PromotionTargetOption[]>>;

/** The list of promotions has only the ids; the details come with one promotion. */
type StoredTarget = Promotion["targets"][number] & Partial<PromotionDetail["targets"][number]>;

const idFields = { PRODUCT: "productId", VARIANT: "variantId", CATEGORY: "categoryId" } as const;

const forEachScope = (listOf: (scope: TargetScope) => readonly PromotionTargetOption[]): TargetSelection => ({
  PRODUCT: listOf("PRODUCT"),
  VARIANT: listOf("VARIANT"),
  CATEGORY: listOf("CATEGORY"),
});

export function promotionTargetSelection(targets: readonly StoredTarget[] = []): TargetSelection {
  return forEachScope((scope) => {
    const options = new Map<string, PromotionTargetOption>();
    for (const { [idFields[scope]]: id, name = null, productName, sku, barcode, active } of targets) {
      if (id && !options.has(id)) options.set(id, { id, name, productName, sku, barcode, active });
    }
    return [...options.values()];
  });
}

export function promotionTargetsForScope(scope: Promotion["scope"], selection: TargetSelection) {
  return scope === "CART" ? [] : selection[scope].map(({ id }) => ({ [idFields[scope]]: id }));
}

export function togglePromotionTargetPage(
  selected: readonly PromotionTargetOption[],
  options: readonly PromotionTargetOption[],
  checked: boolean,
): PromotionTargetOption[] {
  return checked ? [...selected, ...without(options, selected)] : without(selected, options);
}

function without(options: readonly PromotionTargetOption[], others: readonly PromotionTargetOption[]) {
  const ids = new Set(others.map(({ id }) => id));
  return options.filter(({ id }) => !ids.has(id));
}

/** The service also finds a product by one of its variants; then only the variants that match are offered. */
export function promotionProductOptions(
  scope: TargetScope,
  products: readonly ProductDetail[],
  query: string,
): PromotionTargetOption[] {
  const toOption = ({ id, name, sku, barcode }: PromotionTargetOption) => ({ id, name, sku, barcode, active: true });
  const offered = products.filter(({ active }) => active);
  if (scope === "PRODUCT") return offered.map(toOption);
  return offered.flatMap((product) =>
    product.variants
      .filter((variant) => variant.active && isVariantFound(product, variant, query))
      .map((variant) => ({ ...toOption(variant), productName: product.name })),
  );
}

/** Every active category at any depth, named and found by its whole path. */
export function promotionCategoryOptions(tree: CategoryTreeModel, query: string): PromotionTargetOption[] {
  const isFound = searchFor(query);
  return [...tree.byId.values()]
    .filter(({ category }) => category.active)
    .map((node) => ({ id: node.category.id, name: categoryPathLabel(node), active: true }))
    .filter(({ name }) => isFound(name))
    .sort((one, other) => compareNames(one.name, other.name));
}
