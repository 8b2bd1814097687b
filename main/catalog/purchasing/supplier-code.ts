import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";

/** F001, F042, F1000. */
export const formatSupplierCode = (number: number): string => `F${String(Math.max(1, number)).padStart(3, "0")}`;

/** The first free code after the highest one in use. Deleted suppliers keep theirs. */
export function generateNextSupplierCode(storeId: string): string {
  const suppliers = getDatabaseClient().many("Supplier", { storeId, supplierCode: is({ startsWith: "F" }) });
  const taken = new Set(suppliers.map(({ supplierCode }) => supplierCode));
  let next = 1;
  for (const { supplierCode, deletedAt } of suppliers) {
    const [, digits] = /^F(\d+)$/i.exec(supplierCode.trim()) ?? [];
    if (digits && !deletedAt) next = Math.max(next, Number(digits) + 1);
  }
  while (taken.has(formatSupplierCode(next))) next++;
  return formatSupplierCode(next);
}
