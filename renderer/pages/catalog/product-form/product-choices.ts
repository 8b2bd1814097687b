import { service } from "../../../shell/service.ts";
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
    service.suppliers.list({ token, status: "ACTIVE", page: 1, pageSize: 100 }).then(
      ({ items }) => items,
      () => [],
    ),
  ]);
  return { categories, suppliers };
}
