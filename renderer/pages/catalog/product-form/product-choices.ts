import { service } from "../../../shell/service.ts";
import { loadActiveSuppliers } from "../../suppliers/active-suppliers.ts";
import type { CategoryRow, SupplierDetail } from "../records.ts";

/** The categories and suppliers that a product form offers. */
export interface ProductChoices {
  categories: readonly CategoryRow[];
  suppliers: readonly SupplierDetail[];
}

export const noChoices: ProductChoices = { categories: [], suppliers: [] };

export async function loadProductChoices(token: string): Promise<ProductChoices> {
  const [categories, suppliers] = await Promise.all([
    service.categories.list({ token }),
    // A user who may not read suppliers is offered none.
    loadActiveSuppliers(token).catch(() => []),
  ]);
  return { categories, suppliers };
}
