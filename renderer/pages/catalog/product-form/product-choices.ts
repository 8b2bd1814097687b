import { service } from "../../../shell/service.ts";
import type { CategoryRow, SupplierDetail } from "../records.ts";

/** Where a product may be filed and who may supply it. */
export interface ProductChoices {
  categories: readonly CategoryRow[];
  suppliers: readonly SupplierDetail[];
}

export const noChoices: ProductChoices = { categories: [], suppliers: [] };

export async function loadProductChoices(token: string): Promise<ProductChoices> {
  const [categories, suppliers] = await Promise.all([
    service.categories.list({ token }),
    // Who may not see suppliers is offered none.
    service.suppliers.list({ token, status: "ACTIVE", page: 1, pageSize: 100 }).then(
      ({ items }) => items,
      () => [],
    ),
  ]);
  return { categories, suppliers };
}
