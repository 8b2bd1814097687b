// Loads products and services with their related rows.
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";

/** The relations loaded with every product. Inactive variants are included, deleted ones are not. */
const productInclude = {
  category: true,
  taxCategory: true,
  supplier: true,
  variants: { where: { deletedAt: null }, orderBy: { name: "asc", id: "asc" } },
} as const;

const readProducts = (storeId: string, ids: readonly string[]) =>
  getDatabaseClient().many("Product", { id: is({ in: ids }), storeId, deletedAt: null }, { with: productInclude });

/** A product or service with its category, tax category, supplier and live variants. */
export type Product = ReturnType<typeof readProducts>[number];
export type ProductVariant = Product["variants"][number];

/** Active or not. */
export const findProductById = (storeId: string, id: string): Product | null =>
  getDatabaseClient().one("Product", { id, storeId, deletedAt: null }, { with: productInclude });

/** The order of the result is unspecified. */
export const findProductsByIds = (storeId: string, ids: readonly string[]): Product[] =>
  ids.length === 0 ? [] : readProducts(storeId, ids);

/** Finds the product only if it may be put on a ticket. */
export const findSellableProduct = (storeId: string, id: string): Product | null =>
  getDatabaseClient().one("Product", { id, storeId, active: true, deletedAt: null }, { with: productInclude });
