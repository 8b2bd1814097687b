import { getDatabaseClient } from "../../database/client.ts";
import { requiredMappedId } from "../identity/dependencies.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { optionalLink, optionalLinks } from "../identity/optional-links.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, receivedRows, rowsTagged } from "./received-event.ts";
import { date, fieldsOf, localIdOf, synced, writeRecord } from "./row-writing.ts";

export function applyTaxes(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "TAXES_SNAPSHOT_V1");
  for (const row of rowsTagged("TAX_CATEGORY", rows)) applyTaxCategory(row, storeId);
  for (const row of rowsTagged("TAX_RATE", rows)) applyTaxRate(row, storeId);
  for (const row of rowsTagged("TAX_CATEGORY_LINKS", rows)) replaceRateLinks(row, storeId);
  for (const row of rowsTagged("PRODUCT_TAX_CATEGORY", rows)) applyProductTaxCategory(row);
  for (const row of rowsTagged("DEFAULT_TAX_CATEGORY", rows)) applyDefaultTaxCategory(row, storeId);
}

function applyTaxCategory(row: ReceivedRow, storeId: string): void {
  const id = localIdOf("TaxCategory", row, { storeId, code: row.code });
  const fields = fieldsOf("TaxCategory", row, ["name", "code", "description", "active"]);
  writeRecord("TaxCategory", row, id, { ...fields, ...synced }, { storeId });
}

function applyTaxRate(row: ReceivedRow, storeId: string): void {
  const id = localIdOf("TaxRate", row, row.code ? { storeId, code: row.code } : null);
  const fields = fieldsOf("TaxRate", row, ["name", "code", "rateBps", "active"]);
  const links = optionalLinks("TaxRate", id, row, { storeId });
  writeRecord("TaxRate", row, id, { ...fields, ...links, ...synced }, { storeId });
}

function replaceRateLinks(row: ReceivedRow, storeId: string): void {
  const db = getDatabaseClient();
  const taxCategoryId = requiredMappedId("TaxCategory", row.id, { storeId });
  db.delete("TaxCategoryRate", { taxCategoryId });
  for (const link of receivedRows(row.rateLinks)) {
    const taxRateId = requiredMappedId("TaxRate", link.taxRateId, { storeId });
    db.insert("TaxCategoryRate", { id: link.id, taxCategoryId, taxRateId, createdAt: date(link.createdAt) });
  }
}

/** A product that has not arrived is passed over: its catalog row brings the same tax category. */
function applyProductTaxCategory(row: ReceivedRow): void {
  const id = mappedLocalId("Product", row.id);
  const taxCategoryId = mappedLocalId("TaxCategory", row.taxCategoryId);
  if (id && taxCategoryId) getDatabaseClient().update("Product", { id, not: { taxCategoryId } }, { taxCategoryId });
}

function applyDefaultTaxCategory(row: ReceivedRow, storeId: string): void {
  const db = getDatabaseClient();
  const { id } = db.get("CompanySettings", { storeId });
  const linked = optionalLink("CompanySettings", "defaultTaxCategoryId", id, row.taxCategoryId, { storeId });
  db.update("CompanySettings", { id }, { defaultTaxCategoryId: linked });
}
