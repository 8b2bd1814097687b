// Which local item a received one is.
import { cleanProductIdentifier } from "../../catalog/products/product-identifiers.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { payloadRows } from "../contract/envelope.ts";
import { appliedEvents } from "../identity/alias-proof.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { aliasTarget } from "../identity/received-aliases.ts";
import type { CodeKind, Codes } from "./item-codes.ts";
import type { ItemTable } from "./items.ts";
import type { ReceivedEvent, ReceivedRow } from "./received-event.ts";
import { fieldsOf } from "./row-writing.ts";

export const codesOf = (row: ReceivedRow): Codes => {
  const { sku, barcode } = fieldsOf("Product", row, ["sku", "barcode"]);
  return { sku: cleanProductIdentifier(sku), barcode: cleanProductIdentifier(barcode) };
};

/** Finds the local ids of the items in one event. */
export class ItemFinder {
  readonly #event: ReceivedEvent;
  readonly #scope: { storeId: string; cloudStoreId: string };
  #publications: Map<unknown, Publication[]> | undefined;

  constructor(event: ReceivedEvent, scope: { storeId: string; cloudStoreId: string }) {
    this.#event = event;
    this.#scope = scope;
  }

  localIdOf(table: ItemTable, row: ReceivedRow): string {
    return mappedLocalId(table, row.id) ?? this.#aliasOf(table, row) ?? this.#twinOf(table, row) ?? row.id;
  }

  #aliasOf(table: ItemTable, row: ReceivedRow): string | null {
    const publisherId = this.#event.sourceDeviceId;
    return publisherId ? aliasTarget(table, row.id, { ...this.#scope, publisherId }) : null;
  }

  /** An item that was entered on two workstations is recognised by its SKU, or by its barcode unless the SKUs differ. */
  #twinOf(table: ItemTable, row: ReceivedRow): string | undefined {
    const codes = codesOf(row);
    for (const kind of ["sku", "barcode"] as const) {
      const code = codes[kind];
      const holder = code && getDatabaseClient().one(table, { storeId: this.#scope.storeId, [kind]: code });
      if (!holder || (kind === "barcode" && codes.sku && holder.sku)) continue;
      const isSameState = Boolean(holder.deletedAt) === Boolean(row.deletedAt);
      if (isSameState && !this.#isKnownToSender(table, holder.id, kind, code)) return holder.id;
    }
    return undefined;
  }

  /**
   * The sender then has the local item too, beside the received one. It does if it has sent that item, or if the item was
   * published before it got this code.
   */
  #isKnownToSender(entityType: ItemTable, localId: string, kind: CodeKind, code: string): boolean {
    this.#publications ??= this.#readPublications();
    const mappings = getDatabaseClient().many("CloudEntityMap", { entityType, localId });
    const senderId = this.#event.sourceDeviceId ?? null;
    const ids = new Set([localId, ...mappings.map(({ cloudId }) => cloudId)]);
    return [...ids]
      .flatMap((id) => this.#publications?.get(id) ?? [])
      .some((earlier) => earlier.senderId === senderId || earlier[kind] !== code);
  }

  /** The received event counts as well. */
  #readPublications(): Map<unknown, Publication[]> {
    const publications = new Map<unknown, Publication[]>();
    for (const event of [this.#event, ...appliedEvents(this.#scope.cloudStoreId, "CATALOG_SNAPSHOT_V1")]) {
      for (const { id, sku = null, barcode = null } of payloadRows(event.payloadJson)) {
        const earlier = publications.get(id) ?? [];
        publications.set(id, earlier);
        earlier.push({ senderId: event.sourceDeviceId ?? null, sku, barcode });
      }
    }
    return publications;
  }
}

interface Publication extends Record<CodeKind, unknown> {
  senderId: string | null;
}
