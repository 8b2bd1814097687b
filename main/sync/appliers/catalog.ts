// Stock and images are not in a catalog chunk: a new product starts at 0, and its movements follow. Whether a product has
// variants is told by these, not by its own row, which another workstation may have sent before it knew them.
import type { ItemKind, Row } from "../../../schema/tables.ts";
import { productKindImmutableMessage } from "../../../shared/cloud/messages.ts";
import { syncProductAggregateStock } from "../../catalog/stock/stock-ledger.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import {
  hasConfirmedLegacyCategory,
  recordHistoricalServiceRestoration,
  verifiedHistoricalServiceRestorations,
} from "../catalog-repair/service-restoration.ts";
import { requiredMappedId } from "../identity/dependencies.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { optionalLinks } from "../identity/optional-links.ts";
import { applyCategories, categoryKindInvalid, isKindOrAbsent } from "./categories.ts";
import { placeCodes } from "./item-codes.ts";
import { codesOf, ItemFinder } from "./item-identity.ts";
import { type ItemTable, isServiceItem, withoutGoods } from "./items.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, rowsTagged } from "./received-event.ts";
import { fieldsOf, synced, writeRecord } from "./row-writing.ts";

/**
 * What the functions below share while one event is applied. Only legacySectionIds is filled along
 * the way, by isLegacySection.
 */
interface Chunk {
  storeId: string;
  cloudStoreId: string;
  categories: ReceivedRow[];
  /** The products that this chunk may turn back into services. */
  restoredIds: readonly string[];
  /** The sections that an earlier chunk was found to have carried without a kind. */
  legacySectionIds: Set<string>;
  items: ItemFinder;
}

/**
 * The order matters. Sections come first because products are checked against them, and products
 * come before variants, which need the local id of their product. Old codes are released from all
 * rows before the first new code is placed.
 */
export function applyCatalog(event: ReceivedEvent): void {
  const { storeId, cloudStoreId, rows } = openEnvelope(event, "CATALOG_SNAPSHOT_V1");
  const products = rowsTagged("PRODUCT", rows);
  const variants = rowsTagged("VARIANT", rows);
  const serviceIds = products.filter(({ kind }) => kind === "SERVICE").map(({ id }) => id);
  // Verified before any section or product of this chunk is written, and recorded only at the end,
  // once the products have been applied.
  const restoration = verifiedHistoricalServiceRestorations(event, serviceIds, storeId);
  const chunk: Chunk = {
    storeId,
    cloudStoreId,
    categories: rowsTagged("CATEGORY", rows),
    restoredIds: restoration?.productIds ?? [],
    legacySectionIds: new Set(),
    items: new ItemFinder(event, { storeId, cloudStoreId }),
  };
  applyCategories(chunk.categories, storeId);
  for (const row of products) releaseOldCodes("Product", row);
  for (const row of variants) releaseOldCodes("ProductVariant", row);
  for (const row of products) applyProduct(row, chunk);
  const productIds = variants.map((row) => applyVariant(row, chunk));
  // The set makes a product with five variants in the chunk have its stock summed once, not five
  // times.
  for (const productId of new Set(productIds)) syncProductAggregateStock(productId);
  if (restoration) recordHistoricalServiceRestoration(event, restoration);
}

/** A code can move to another row of the same chunk, and that row may come first. */
function releaseOldCodes(table: ItemTable, row: ReceivedRow): void {
  const id = mappedLocalId(table, row.id);
  // An item without a local id here has no old codes to release.
  if (!id) return;
  // An item that already has the received codes is left alone. Otherwise both are cleared, even if
  // one has changed, and applying the row sets them again. Say A moves from SKU "A1" to "A2" and B
  // takes "A1": B can get it even if its row comes before A's.
  getDatabaseClient().byName.update(table, { id, not: codesOf(row) }, { sku: null, barcode: null });
}

const serviceWithVariants = () =>
  new AppError("SYNC_SERVICE_VARIANTS_INVALID", "Un service ne peut pas comporter de variantes.");

function applyProduct(row: ReceivedRow, chunk: Chunk): void {
  const { storeId } = chunk;
  const id = chunk.items.localProductId(row);
  const existing = getDatabaseClient().one("Product", { id });
  if (existing && existing.storeId !== storeId) {
    throw new AppError("SYNC_DEPENDENCY_STORE_SCOPE", "Le produit ou service reçu appartient à un autre magasin.");
  }
  if (!isKindOrAbsent(row.kind)) {
    throw new AppError("SYNC_PRODUCT_KIND_INVALID", "Le type de produit ou service reçu est invalide.");
  }
  // A row without a kind leaves a stored service a service. Only an unknown item falls back to
  // PRODUCT.
  const kind = row.kind ?? existing?.kind ?? "PRODUCT";
  // The kind may change only for a verified product stored under the very id it was sent with. One
  // that was matched to another local id stays refused.
  const isRestored = id === row.id && chunk.restoredIds.includes(id);
  if (existing && existing.kind !== kind && !isRestored) throw kindImmutable(row, kind, existing);
  const isService = kind === "SERVICE";
  if (isService && row.hasVariants) throw serviceWithVariants();

  // A service has no supplier, so the received one is dropped before the links are resolved.
  const links = optionalLinks("Product", id, isService ? { ...row, supplierId: null } : row, { storeId });
  // Without a local section id there is nothing to check, and the empty value is stored as it is.
  const categoryId = links.categoryId && sectionFor(kind, links.categoryId, row, existing, chunk);
  const fields = fieldsOf("Product", row, [
    "name",
    "description",
    "purchasePriceCents",
    "salePriceCents",
    "lowStockThreshold",
    "active",
    "taxable",
    "deletedAt",
  ]);
  // Can return null for a code that an earlier item keeps, so the result is written and not the
  // received codes. The fields are passed along because deletedAt takes part in deciding who comes
  // first.
  const codes = placeCodes({ ...fields, table: "Product", id, storeId }, codesOf(row));
  // Later spreads win: withoutGoods overrides the fields, codes and links of a service, and
  // categoryId replaces the one in the links. For goods, spreading false adds nothing.
  const always = { ...fields, ...codes, ...links, ...(isService && withoutGoods), kind, categoryId, ...synced };
  writeRecord("Product", row, id, always, { storeId });
}

/** The message tells support how the two rows came to be taken for one. */
function kindImmutable(row: ReceivedRow, kind: ItemKind, existing: Row<"Product">): AppError {
  const received = codesOf(row);
  const shared = (["sku", "barcode"] as const).filter((name) => received[name] && received[name] === existing[name]);
  // MAPPING if the received id was already tied to a local product, otherwise the codes both rows
  // have, as in "SKU+BARCODE", and ID if they have none in common.
  const association = mappedLocalId("Product", row.id) ? "MAPPING" : shared.join("+").toUpperCase() || "ID";
  const facts = Object.entries({
    remoteProductId: row.id,
    localProductId: existing.id,
    receivedKind: kind,
    existingKind: existing.kind,
  }).map(([name, value]) => `${name}=${JSON.stringify(value)}`);
  return new AppError(
    "SYNC_PRODUCT_KIND_IMMUTABLE",
    `${productKindImmutableMessage} (${facts.join("; ")}; association=${association}).`,
  );
}

/** The section to store. It must be of the item's kind, and a deleted one holds no services. */
function sectionFor(
  kind: ItemKind,
  categoryId: string,
  row: ReceivedRow,
  existing: Row<"Product"> | null,
  chunk: Chunk,
): string | null {
  // Searched with the store, so a section of another store counts as missing and is refused.
  const section = getDatabaseClient().one("Category", { id: categoryId, storeId: chunk.storeId });
  const isService = kind === "SERVICE";
  // The exception works one way: a service may stand in a section of goods, but a product is never
  // accepted in a section of services.
  if (!section || (section.kind !== kind && !(isService && isLegacySection(categoryId, row, existing, chunk)))) {
    throw categoryKindInvalid("La section ne correspond pas au type d’article.");
  }
  return isService && section.deletedAt ? null : categoryId;
}

/** Before sections had kinds, services stood in those of the goods. */
function isLegacySection(categoryId: string, row: ReceivedRow, existing: Row<"Product"> | null, chunk: Chunk): boolean {
  // Compares ids as the sender gave them, while categoryId is the local one.
  const sent = chunk.categories.find(({ id }) => id === row.categoryId);
  if ((sent && sent.kind === undefined) || existing?.categoryId === categoryId) return true;
  // This chunk names a kind for the section, which settles it. Earlier chunks are asked only about
  // a section that is not in this one.
  if (sent) return false;
  const sentId = String(row.categoryId);
  // Only a yes is remembered. A no needs no memory, since sectionFor then throws.
  if (!chunk.legacySectionIds.has(sentId) && !hasConfirmedLegacyCategory(chunk.cloudStoreId, sentId)) return false;
  chunk.legacySectionIds.add(sentId);
  return true;
}

/** Returns the id of its product. */
function applyVariant(row: ReceivedRow, { storeId, items }: Chunk): string {
  const productId = requiredMappedId("Product", row.productId, { storeId });
  // The product's own row may have come in an earlier chunk, so its stored kind is asked here as
  // well.
  if (isServiceItem(productId)) throw serviceWithVariants();
  const id = items.localVariantId(row, productId);
  const fields = fieldsOf("ProductVariant", row, [
    "name",
    "size",
    "color",
    "format",
    "shoeSize",
    "model",
    "attributes",
    "priceCents",
    "lowStockThreshold",
    "active",
    "deletedAt",
  ]);
  // The productId is needed to rank variants, which are ordered by product first and then by their
  // own id.
  const codes = placeCodes({ ...fields, table: "ProductVariant", id, storeId, productId }, codesOf(row));
  writeRecord("ProductVariant", row, id, { ...fields, ...codes, productId, storeId, ...synced });
  return productId;
}
