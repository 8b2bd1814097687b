// Within a store, each SKU and each barcode belongs to one item. When two workstations give the same one to two items,
// the earlier in the catalog keeps it. The other waits, and is still sent with it: every workstation then gives the same
// answer, and a code that only moves from one item to another arrives in whatever order the two are received.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { plainDigest } from "../contract/digests.ts";
import { itemCodes } from "../identity/optional-links.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { writeCloudData } from "../outgoing/cloud-writes.ts";
import { deleteNotes, noteTypes, readNotes, writeNote } from "../outgoing/notes.ts";
import type { ItemTable } from "./items.ts";

export type CodeKind = (typeof itemCodes)[number]["field"];
export type Codes = Record<CodeKind, string | null>;

export interface Item extends Pick<Row<"Product">, "id" | "storeId" | "name" | "deletedAt"> {
  table: ItemTable;
  /** Of a variant only. */
  productId?: string;
}

/** The codes to write for this item. */
export const placeCodes = (item: Item, { sku, barcode }: Codes): Codes => ({
  sku: placeCode(item, "sku", sku),
  barcode: placeCode(item, "barcode", barcode),
});

function placeCode(item: Item, kind: CodeKind, code: string | null): string | null {
  const holder = code && otherHolderOf(item, kind, code);
  if (holder && comesBefore(holder, item)) {
    writeNote(noteTypes.awaited(item.table, kind), item.id, code);
    return null;
  }
  if (holder) {
    getDatabaseClient().byName.update(holder.table, { id: holder.id }, { [kind]: null });
    writeNote(noteTypes.awaited(holder.table, kind), holder.id, code);
  }
  deleteNotes(noteTypes.awaited(item.table, kind), [item.id]);
  return code;
}

/** Call it at the end of each pass through the inbox: the item that held a code may have given it up. */
export function settleContestedCodes(): void {
  for (const { table, field } of itemCodes) {
    const noteType = noteTypes.awaited(table, field);
    for (const [id, code] of readNotes(noteType)) {
      const row = getDatabaseClient().byName.one(table, { id });
      if (row?.[field] !== null) deleteNotes(noteType, [id]);
      else settleCode({ ...(row as Row<"Product">), table }, field, code);
    }
  }
}

function settleCode(item: Item, kind: CodeKind, code: string): void {
  const holder = otherHolderOf(item, kind, code);
  if (holder && comesBefore(holder, item)) {
    const name = kind === "sku" ? "SKU" : "code-barres";
    createSyncLogOnce(
      `item-code-contested:${plainDigest([kind, code, holder.id, item.id])}`,
      "WARNING",
      `Le même ${name} a été donné à deux articles. Il reste à « ${holder.name} » et est retiré de « ${item.name} ».`,
      null,
    );
    return;
  }
  writeCloudData(() => {
    getDatabaseClient().byName.update(item.table, { id: item.id }, { [kind]: placeCode(item, kind, code) });
  });
}

function otherHolderOf({ storeId, ...item }: Item, kind: CodeKind, code: string): Item | null {
  for (const table of ["Product", "ProductVariant"] as const) {
    const row = getDatabaseClient().byName.one(table, { storeId, [kind]: code }) as Row<"Product"> | null;
    if (row && (table !== item.table || row.id !== item.id)) return { ...row, table };
  }
  return null;
}

const comesBefore = (one: Item, other: Item): boolean => placeOf(one) < placeOf(other);

/** Sorts as the catalog is sent: products by id, then variants by product and id. Deleted items come last. */
const placeOf = ({ table, id, productId, deletedAt }: Item): string =>
  [deletedAt ? 1 : 0, productId ? `1 ${sharedId("Product", productId)}` : 0, sharedId(table, id)].join(" ");

/** An item that was entered on two workstations has another id on each. */
function sharedId(entityType: ItemTable, localId: string): string {
  const mappings = getDatabaseClient().many("CloudEntityMap", { entityType, localId });
  return mappings.map(({ cloudId }) => cloudId).sort()[0] ?? localId;
}
