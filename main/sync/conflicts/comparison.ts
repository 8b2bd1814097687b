// Compares the two sides of a conflict row by row, for the person who has to choose between them.
import { isDeepStrictEqual } from "node:util";
import type { TableName } from "../../../schema/tables.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import {
  type ComparedMember,
  type ComparedPair,
  type ComparedValue,
  comparedMembers,
} from "../../../shared/cloud/compared-members.ts";
import { compareNames } from "../../../shared/name-order.ts";
import { isRecord, type JsonObject, recordOrEmpty, safeJsonObject, stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { catalogBusinessProjection, withoutLocalMembers } from "../contract/projections.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { itemTableOf } from "../media/image-owners.ts";

/**
 * Limits the list but not the counts: twelve differences give a differenceCount of 12 and five
 * entries.
 */
const maxConflictDifferences = 5;

interface Difference {
  kind: "LOCAL_ONLY" | "CHANGED" | "REMOTE_ONLY";
  entityType: string;
  entityId: string;
  name: string | null;
  /** What a record that both sides have holds on each. */
  values?: ComparedPair[];
}

/**
 * A row prepared for comparison. `content` decides whether two rows are equal; `row` supplies the
 * values to show, with sums and names added that `content` doesn't hold.
 */
interface ComparedRow extends Omit<Difference, "kind"> {
  content: string;
  row: JsonObject;
}

/** `isOneRecord` says that both sides hold the same record, which can have an id of its own on each. */
export function buildConflictComparison(
  localPayloadJson: string,
  remotePayloadJson: string | null,
  eventType: string,
  { isOneRecord = false } = {},
) {
  const [local, remote] = [safeJsonObject(localPayloadJson), safeJsonObject(remotePayloadJson)];
  const localRows = rowsOf(local);
  // Only the first local row lends its id, and it does so to each remote row. The two then meet
  // under one key, provided that their entity types agree as well.
  const [record] = (isOneRecord && localRows) || [];
  const remoteRows = rowsOf(remote)?.map((row) => (record ? { ...row, id: record.id } : row)) ?? null;
  const areComparable = eventType !== "CATALOG_SNAPSHOT_V1" || areChunksOfOneCatalog(local, remote);
  // Null means that no comparison was possible, an empty list that nothing differs. The counts are
  // 0 in both cases, so `available` has to tell them apart.
  const differences = localRows && remoteRows && areComparable ? differencesOf(localRows, remoteRows) : null;
  const count = (kind: Difference["kind"]) => differences?.filter((entry) => entry.kind === kind).length ?? 0;
  return {
    available: differences !== null,
    localItemCount: localRows?.length ?? null,
    remoteItemCount: remoteRows?.length ?? null,
    differenceCount: differences?.length ?? 0,
    localOnlyCount: count("LOCAL_ONLY"),
    remoteOnlyCount: count("REMOTE_ONLY"),
    changedCount: count("CHANGED"),
    differences: differences?.slice(0, maxConflictDifferences) ?? [],
  };
}

/**
 * Entries of `rows` that are not objects are dropped. Store settings come without rows: their two
 * objects are joined into one row, in which a setting wins over a store member of the same name,
 * and the fixed id makes both sides meet. Any other payload gives null.
 */
function rowsOf(payload: JsonObject | null): JsonObject[] | null {
  if (Array.isArray(payload?.rows)) return payload.rows.filter(isRecord);
  const { store, settings } = payload ?? {};
  return isRecord(store) && isRecord(settings) ? [{ ...store, ...settings, id: "settings" }] : null;
}

/**
 * Both payloads must yield a business projection, and their envelopes must be equal once the rows
 * are emptied. Otherwise rows that belong to another store or chunk would be reported as missing.
 */
const areChunksOfOneCatalog = (local: JsonObject | null, remote: JsonObject | null): boolean =>
  Boolean(catalogBusinessProjection(local) && catalogBusinessProjection(remote)) &&
  canonicalJson({ ...local, rows: [] }) === canonicalJson({ ...remote, rows: [] });

/**
 * Changed rows stand among the local ones, in local order, and rows that only the cloud has come
 * last. The caller cuts the list from the end, so these are the first to go.
 */
function differencesOf(localRows: JsonObject[], remoteRows: JsonObject[]): Difference[] {
  const [local, remote] = [indexed(localRows), indexed(remoteRows)];
  const differences: Difference[] = [];
  for (const [key, { content, row, ...entry }] of local) {
    const other = remote.get(key);
    if (!other) differences.push({ kind: "LOCAL_ONLY", ...entry });
    else if (other.content !== content) {
      const values = differingValues(row, other.row);
      // `values` can be empty here: `content` also covers members that are not compared, so a row
      // that differs only in one of those still counts as changed.
      differences.push({ kind: "CHANGED", ...entry, name: entry.name ?? other.name, values });
    }
  }
  for (const [key, { content: _, row: __, ...entry }] of remote) {
    if (!local.has(key)) differences.push({ kind: "REMOTE_ONLY", ...entry });
  }
  return differences;
}

function differingValues(local: JsonObject, remote: JsonObject): ComparedPair[] {
  const members = Object.keys(comparedMembers) as ComparedMember[];
  // Equality is judged by meaning, display by `readable`. A supplier with another id on each side
  // is no difference when both ids lead to the same local record.
  const pairs = members
    .filter((member) => !isDeepStrictEqual(meaningOf(member, local[member]), meaningOf(member, remote[member])))
    .map((member) => ({ member, here: readable(member, local[member]), cloud: readable(member, remote[member]) }));
  // Where one side has deleted the record, its other values don't count.
  const deletion = pairs.filter(({ member }) => member === "deletedAt");
  return deletion.length > 0 ? deletion : pairs;
}

/** How much of an order has arrived stands in its items, and which rates a tax category groups in its links. */
function withListedValues(row: JsonObject): JsonObject {
  if (Array.isArray(row.rateLinks)) {
    const names = row.rateLinks.map((link) => nameOf("TaxRate", recordOrEmpty(link).taxRateId) ?? "?");
    // Sorting makes the order of the links irrelevant: the same rates linked in another order give
    // the same text.
    return { ...row, rates: names.sort(compareNames).join(", ") };
  }
  if (!Array.isArray(row.items)) return row;
  // An item without the member adds 0, so rows whose items all lack it get equal sums and show no
  // difference.
  const quantities = row.items.map((item) => Number(recordOrEmpty(item).quantityReceived ?? 0));
  return { ...row, quantityReceived: quantities.reduce((sum, quantity) => sum + quantity, 0) };
}

/**
 * The ids under these members are mapped before they are compared, and shown as names. A reference
 * that is missing here would be shown as its bare id.
 */
const referredTables = {
  categoryId: "Category",
  parentId: "Category",
  taxCategoryId: "TaxCategory",
  supplierId: "Supplier",
} as const;

const referredTable = (member: ComparedMember) =>
  member in referredTables ? referredTables[member as keyof typeof referredTables] : null;

/** Each save of a promotion gives its targets new ids. */
function goodsOf(target: unknown): string {
  const { productId, variantId, categoryId } = recordOrEmpty(target);
  const idOf = (table: TableName, id: unknown) => mappedLocalId(table, id) ?? id;
  // `join` writes an absent id as empty text, so each id keeps its place: a target with only the
  // category c1 gives `,,c1` and can't pass for a product.
  return [idOf("Product", productId), idOf("ProductVariant", variantId), idOf("Category", categoryId)].join();
}

/** A record that is referred to can also have another id on each side. */
function meaningOf(member: ComparedMember, value: unknown): unknown {
  // Targets are compared as a sorted list of goods, so neither their own ids nor their order make
  // a difference.
  if (member === "targets" && Array.isArray(value)) return value.map(goodsOf).sort();
  const table = referredTable(member);
  // An id without a mapping stands for itself. An absent member equals null, so leaving a value
  // out is the same as sending null.
  return (table && mappedLocalId(table, value)) ?? value ?? null;
}

/**
 * Documents, lists and objects become null, so such a pair tells that the member differs but not
 * how. A reference whose record isn't found here shows as "?".
 */
function readable(member: ComparedMember, value: unknown): ComparedValue {
  if (comparedMembers[member] === "document") return null;
  const table = referredTable(member);
  if (table && typeof value === "string") {
    return nameOf(table, value) ?? "?";
  }
  return typeof value === "string" || typeof value === "number" || typeof value === "boolean" ? value : null;
}

function nameOf(table: "Category" | "Product" | "Supplier" | "TaxCategory" | "TaxRate", id: unknown): string | null {
  return getDatabaseClient().one(table, { id: mappedLocalId(table, id) ?? String(id) })?.name ?? null;
}

/** An image, the tax of a product and the rates of a tax category have no name of their own. */
function ownerName({ entity, entityId, id: recordId }: JsonObject): string | null {
  // These two entities have their owner's id as their own id; the ones below name the owner in
  // `entityId`.
  if (entity === "PRODUCT_TAX_CATEGORY") return nameOf("Product", recordId);
  if (entity === "TAX_CATEGORY_LINKS") return nameOf("TaxCategory", recordId);
  const table = itemTableOf(entity);
  if (!table || typeof entityId !== "string") return null;
  const id = mappedLocalId(table, entityId) ?? entityId;
  // nameOf maps the id itself, so it gets the one that was received.
  if (table === "Product") return nameOf(table, entityId);
  const variant = getDatabaseClient().one(table, { id }, { with: { product: true } });
  return variant && `${variant.product.name} ${variant.name}`;
}

/** The name of a variant is often only a size, which several products have. */
function withProductName({ entity, productId }: JsonObject, name: string): string {
  const productName = entity === "VARIANT" && productId ? nameOf("Product", productId) : null;
  return productName ? `${productName} ${name}` : name;
}

/** A row without an id is left out. */
function indexed(rows: readonly JsonObject[]): Map<string, ComparedRow> {
  // When two rows share a key, the later one replaces the earlier, so the differences can cover
  // fewer rows than the item counts.
  const byKey = new Map<string, ComparedRow>();
  for (const row of rows) {
    // The entity is part of the key, which keeps two kinds of record with the same id apart.
    const entityType = stringValue(row.entity) ?? "ITEM";
    const entityId = stringValue(row.id);
    if (!entityId) continue;
    const ownName = [row.name, row.code, row.sku, row.reference].map(stringValue).find(Boolean);
    const name = ownName ? withProductName(row, ownName) : ownerName(row);
    // Built from the row as received, before sums and names are added, and without local members
    // such as `updatedAt`, which would otherwise make untouched rows look changed.
    const content = canonicalJson(withoutLocalMembers(row));
    byKey.set(`${entityType}:${entityId}`, {
      entityType,
      entityId,
      name,
      content,
      row: { ...withListedValues(row), deletedAt: Boolean(row.deletedAt) },
    });
  }
  return byKey;
}
