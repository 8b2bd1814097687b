/*
 * Sets up the shop's tax rate and categories and assigns them to the products already in the
 * database, so the products have to be inserted first. Tax is added on top of prices.
 */
import { getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import type { Filling } from "./filling.ts";

const untaxed = ["Frais", "Boulangerie"];

/** One rate for nearly everything; fresh food and bread are exempt. */
export function fillTaxes({ store }: Filling): void {
  const db = getDatabaseClient();
  const storeId = store.id;
  const vat = db.insert("TaxRate", { storeId, name: "TVA", code: "TVA-18", rateBps: 1800 });
  const normal = db.insert("TaxCategory", { storeId, name: "TVA 18 %", code: "NORMAL" });
  db.insert("TaxCategoryRate", { taxCategoryId: normal.id, taxRateId: vat.id });
  db.insert("TaxCategory", { storeId, name: "Exonéré", code: "EXONERE" });
  db.insert("TaxCategory", { storeId, name: "Taux 2023", code: "ANCIEN", active: false });
  db.update("Product", { storeId }, { taxable: true, taxCategoryId: normal.id });
  // Must follow the update of all products, which would make these taxable again. They get no tax
  // category at all, not the exempt one.
  db.update(
    "Product",
    { storeId, category: { name: is({ in: [...untaxed] }) } },
    { taxable: false, taxCategoryId: null },
  );
  db.update("CompanySettings", { storeId }, { taxMode: "ADDED", defaultTaxCategoryId: normal.id });
}
