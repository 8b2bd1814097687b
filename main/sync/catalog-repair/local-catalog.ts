// Compares rows of a cloud version with the local catalog. Only the rows in question are read.

import { catalogBusinessEquivalent } from "../contract/projections.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { catalogKinds } from "../outgoing/kinds/master-data.ts";
import type { CatalogPayload, CatalogRow } from "./catalog-versions.ts";

const tables = { CATEGORY: "Category", PRODUCT: "Product", VARIANT: "ProductVariant" } as const;
const references = {
  parentId: "Category",
  categoryId: "Category",
  taxCategoryId: "TaxCategory",
  supplierId: "Supplier",
  productId: "Product",
};

/** The rows carry local ids. The local catalog may hold more than these. */
export function equalsLocalRows(payload: CatalogPayload, storeId: string): boolean {
  const local = catalogKinds.flatMap((kind) => {
    const ids = payload.rows.filter(({ entity }) => tables[entity] === kind.table).map(({ id }) => id);
    return kind.read(ids, storeId).map(({ row }) => row);
  });
  return catalogBusinessEquivalent(payload, { ...payload, rows: local });
}

/** The same for rows that carry cloud ids. */
export const matchesLocal = (payload: CatalogPayload, storeId: string): boolean =>
  equalsLocalRows({ ...payload, rows: payload.rows.map(withLocalIds) }, storeId);

function withLocalIds(row: CatalogRow): CatalogRow {
  const translated = { ...row };
  for (const [member, table] of Object.entries({ ...references, id: tables[row.entity] })) {
    if (member in row) translated[member] = mappedLocalId(table, row[member]) ?? row[member];
  }
  return translated;
}
