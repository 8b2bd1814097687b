/*
 * Applies a received tax snapshot: categories and rates first, then the links between them, then
 * the categories of products and the store's default. The order matters, because the later steps
 * look up local ids that the first two establish. A category or rate can be matched with a local
 * one by its code, so the sender's id and the local id may differ. The rate links of a category
 * are replaced as a whole, while the other rows are written one by one.
 */
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { requiredMappedId } from "../identity/dependencies.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { optionalLink, optionalLinks } from "../identity/optional-links.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, receivedRows, rowsTagged } from "./received-event.ts";
import { codeBeside, date, fieldsOf, localIdOf, synced, writeRecord } from "./row-writing.ts";

export function applyTaxes(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "TAXES_SNAPSHOT_V1");
  // Rows that the event left out still count as the sender's. If it has two rates with one code
  // and only one of them is in rows, the other must not be taken for its match.
  const sent = [...rows, ...receivedRows(event.leftOutRows)];
  const sentCategoryIds = rowsTagged("TAX_CATEGORY", sent).map((row) => localIdOf("TaxCategory", row));
  const sentRateIds = rowsTagged("TAX_RATE", sent).map((row) => localIdOf("TaxRate", row));
  for (const row of rowsTagged("TAX_CATEGORY", rows)) applyTaxCategory(row, storeId, sentCategoryIds);
  for (const row of rowsTagged("TAX_RATE", rows)) applyTaxRate(row, storeId, sentRateIds);
  for (const row of rowsTagged("TAX_CATEGORY_LINKS", rows)) replaceRateLinks(row, storeId);
  for (const row of rowsTagged("PRODUCT_TAX_CATEGORY", rows)) applyProductTaxCategory(row);
  for (const row of rowsTagged("DEFAULT_TAX_CATEGORY", rows)) applyDefaultTaxCategory(row, storeId);
}

/** One with the same code is the same, unless the sender has both. */
function placeTax(table: "TaxCategory" | "TaxRate", row: ReceivedRow, storeId: string, sentIds: readonly string[]) {
  const { code } = fieldsOf(table, row, ["code"]);
  // Without a code there is nothing to compare, so the record is found by its id alone.
  if (!code) return { id: localIdOf(table, row), code };
  // Offers a local record with the same code as a match, except one that the sender lists itself.
  // If the sender has A and B under one code and A is already here, B does not merge into A;
  // codeBeside then settles which code B gets.
  const id = localIdOf(table, row, { storeId, code, id: is({ notIn: sentIds }) });
  const holder = getDatabaseClient().byName.one(table, { storeId, code });
  return { id, code: codeBeside(holder, { table, column: "code", localId: id, code }) };
}

function applyTaxCategory(row: ReceivedRow, storeId: string, sentIds: readonly string[]): void {
  const { id, code } = placeTax("TaxCategory", row, storeId, sentIds);
  const fields = fieldsOf("TaxCategory", row, ["name", "description", "active"]);
  // A category without a code leaves the stored code unmentioned, whereas a rate hands its code on
  // in every case.
  writeRecord("TaxCategory", row, id, { ...fields, ...(code && { code }), ...synced }, { storeId });
}

function applyTaxRate(row: ReceivedRow, storeId: string, sentIds: readonly string[]): void {
  const { id, code } = placeTax("TaxRate", row, storeId, sentIds);
  const fields = fieldsOf("TaxRate", row, ["name", "rateBps", "active"]);
  const links = optionalLinks("TaxRate", id, row, { storeId });
  writeRecord("TaxRate", row, id, { ...fields, code, ...links, ...synced }, { storeId });
}

function replaceRateLinks(row: ReceivedRow, storeId: string): void {
  const db = getDatabaseClient();
  const taxCategoryId = requiredMappedId("TaxCategory", row.id, { storeId });
  // The received list is the full set of links, so one that it lacks disappears, and an empty list
  // leaves the category without rates.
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
  // The condition skips a product that already has this category, so its row is not written for
  // nothing. An unknown category is passed over just like an unknown product.
  if (id && taxCategoryId) getDatabaseClient().update("Product", { id, not: { taxCategoryId } }, { taxCategoryId });
}

function applyDefaultTaxCategory(row: ReceivedRow, storeId: string): void {
  const db = getDatabaseClient();
  const { id } = db.get("CompanySettings", { storeId });
  // The default may name a category that is unknown here, so it is resolved as an optional link
  // and does not fail the event.
  const linked = optionalLink("CompanySettings", "defaultTaxCategoryId", id, row.taxCategoryId, { storeId });
  db.update("CompanySettings", { id }, { defaultTaxCategoryId: linked });
}
