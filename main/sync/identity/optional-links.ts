// An optional reference can arrive before its record. It is then stored as null, and a note keeps the received id: this
// workstation goes on sending that id, so it never erases the link on the others, and fills it in when the record
// arrives.
import type { TableName } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { deleteNotes, noteTypes, readNotes, writeNote } from "../outgoing/notes.ts";
import { type DependencyScope, type DependencyType, optionalDependencyId, type ParentKey } from "./dependencies.ts";
import { mappedLocalId } from "./entity-map.ts";

interface Link {
  entityType: TableName;
  /** `owner` holds the local store and the fields of the referring row. */
  resolve(cloudId: unknown, owner: DependencyScope): string | null;
}

/**
 * An id without a mapping can still be a local one: a row whose module is off is never sent, but the rows that refer to
 * it are. The row must exist, since a mapping outlives a deleted role.
 */
const byMapping = (entityType: TableName): Link => ({
  entityType,
  resolve(cloudId, { storeId }) {
    if (!cloudId || typeof cloudId !== "string") return null;
    const id = mappedLocalId(entityType, cloudId) ?? cloudId;
    const row = getDatabaseClient().byName.one(entityType, { id });
    return row && (row.storeId ?? storeId) === storeId ? id : null;
  },
});

/** The target must be of the local store, and share those of the named parents that the referring row has. */
const asDependency = (entityType: DependencyType, ...sharedParents: ParentKey[]): Link => ({
  entityType,
  resolve(cloudId, owner) {
    const parents = Object.fromEntries(sharedParents.map((key) => [key, owner[key] ?? undefined]));
    return optionalDependencyId(entityType, cloudId, { storeId: owner.storeId, ...parents });
  },
});

const ledgerLinks = { saleId: asDependency("Sale"), createdById: asDependency("User") };

const links = {
  CompanySettings: { defaultTaxCategoryId: byMapping("TaxCategory") },
  AuditLog: { userId: byMapping("User") },
  StoreDevice: { roleId: byMapping("Role"), userId: byMapping("User") },
  Product: {
    categoryId: byMapping("Category"),
    taxCategoryId: byMapping("TaxCategory"),
    supplierId: byMapping("Supplier"),
  },
  TaxRate: { productId: byMapping("Product"), categoryId: byMapping("Category") },
  Promotion: { productId: byMapping("Product"), categoryId: byMapping("Category") },
  PromotionTarget: {
    productId: byMapping("Product"),
    variantId: byMapping("ProductVariant"),
    categoryId: byMapping("Category"),
  },
  PromotionCode: { assignedCustomerId: byMapping("Customer") },
  CashSession: { closedById: asDependency("User") },
  CashDrawerEvent: { approvedByUserId: asDependency("User") },
  Sale: { cashSessionId: asDependency("CashSession", "registerId"), customerId: asDependency("Customer") },
  Payment: { customerId: asDependency("Customer") },
  SalePromotionSnapshot: { saleItemId: asDependency("SaleItem", "saleId") },
  PromotionCodeRedemption: { customerId: asDependency("Customer") },
  SaleReturn: { customerId: asDependency("Customer"), cashSessionId: asDependency("CashSession") },
  PurchaseOrder: { supplierId: asDependency("Supplier") },
  StockMovement: {
    saleId: asDependency("Sale"),
    saleItemId: asDependency("SaleItem", "productId", "saleId"),
    purchaseId: asDependency("PurchaseOrder"),
    returnId: asDependency("SaleReturn", "saleId"),
    returnItemId: asDependency("ReturnItem", "productId", "returnId"),
    createdById: asDependency("User"),
  },
  CustomerCreditMovement: ledgerLinks,
  CustomerLoyaltyMovement: ledgerLinks,
} satisfies Partial<Record<TableName, Record<string, Link>>>;

type LinkingTable = keyof typeof links;
type LinkField<Table extends LinkingTable> = keyof (typeof links)[Table] & string;

export const allLinks = Object.entries(links).flatMap(([table, fields]) =>
  Object.entries<Link>(fields).map(([field, link]) => ({ table, field, ...link })),
);

/** A code that another item holds waits in the same way (`appliers/item-codes.ts`). */
export const itemCodes = (["Product", "ProductVariant"] as const).flatMap((table) =>
  (["sku", "barcode"] as const).map((field) => ({ table, field })),
);

const awaitedByTable = Map.groupBy([...allLinks, ...itemCodes], ({ table }): string => table);

/** The local id to store in the field of that row: null if the reference is empty or its record has not arrived. */
export function optionalLink<Table extends LinkingTable>(
  table: Table,
  field: LinkField<Table>,
  rowId: string,
  receivedId: unknown,
  owner: DependencyScope,
): string | null {
  const localId = (links[table][field] as Link).resolve(receivedId, owner);
  if (!localId && receivedId && typeof receivedId === "string")
    writeNote(noteTypes.awaited(table, field), rowId, receivedId);
  else deleteNotes(noteTypes.awaited(table, field), [rowId]);
  return localId;
}

/** Every optional reference of a received row. One that resolves can be the parent of a later one. */
export function optionalLinks<Table extends LinkingTable>(
  table: Table,
  rowId: string,
  received: Record<string, unknown>,
  owner: DependencyScope,
) {
  const resolved = {} as Record<LinkField<Table>, string | null>;
  for (const field of Object.keys(links[table]) as LinkField<Table>[]) {
    resolved[field] = optionalLink(table, field, rowId, received[field], { ...owner, ...resolved });
  }
  return resolved;
}

/** The received id that the field of that row still waits for. */
export const awaitedId = <Table extends LinkingTable>(table: Table, field: LinkField<Table>, rowId: string) =>
  readNotes(noteTypes.awaited(table, field), [rowId]).get(rowId) ?? null;

/** Puts the awaited ids and codes into rows that are about to be sent. A field that was set meanwhile waits no longer. */
export function restoreAwaitedIds(table: string, rows: readonly Record<string, unknown>[]): void {
  const ids = rows.map((row) => row.id as string);
  for (const { field } of awaitedByTable.get(table) ?? []) {
    const noteType = noteTypes.awaited(table, field);
    for (const [id, receivedId] of readNotes(noteType, ids)) {
      const row = rows[ids.indexOf(id)];
      if (row?.[field] === null) row[field] = receivedId;
      else deleteNotes(noteType, [id]);
    }
  }
}
