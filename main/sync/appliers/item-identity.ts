// Which local item a received one is.
import type { Row } from "../../../schema/tables.ts";
import { cleanProductIdentifier } from "../../catalog/products/product-identifiers.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { payloadRows } from "../contract/envelope.ts";
import { appliedEvents } from "../identity/alias-proof.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { aliasTarget } from "../identity/received-aliases.ts";
import type { CodeKind, Codes } from "./item-codes.ts";
import type { ItemTable } from "./items.ts";
import { type ReceivedEvent, type ReceivedRow, receivedRows, rowsTagged } from "./received-event.ts";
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
  #variants: ReceivedRow[] | undefined;

  constructor(event: ReceivedEvent, scope: { storeId: string; cloudStoreId: string }) {
    this.#event = event;
    this.#scope = scope;
  }

  localProductId(row: ReceivedRow): string {
    const known = mappedLocalId("Product", row.id) ?? this.#aliasOf("Product", row);
    return known ?? this.#twinOf("Product", row)?.id ?? this.#productOfTwinVariants(row) ?? row.id;
  }

  /** A variant is no twin of one that belongs to another product: sales name both, and would be refused. */
  localVariantId(row: ReceivedRow, productId: string): string {
    const known = mappedLocalId("ProductVariant", row.id) ?? this.#aliasOf("ProductVariant", row);
    if (known) return known;
    const twin = this.#twinOf("ProductVariant", row);
    return twin?.productId === productId ? twin.id : row.id;
  }

  #aliasOf(table: ItemTable, row: ReceivedRow): string | null {
    const publisherId = this.#event.sourceDeviceId;
    return publisherId ? aliasTarget(table, row.id, { ...this.#scope, publisherId }) : null;
  }

  /** An item that was entered on two workstations is recognised by its SKU, or by its barcode unless the SKUs differ. */
  #twinOf(table: ItemTable, row: ReceivedRow): Twin | undefined {
    const codes = codesOf(row);
    for (const kind of ["sku", "barcode"] as const) {
      const code = codes[kind];
      const holder =
        code && (getDatabaseClient().byName.one(table, { storeId: this.#scope.storeId, [kind]: code }) as Twin);
      if (!holder || (kind === "barcode" && codes.sku && holder.sku)) continue;
      const isSameState = Boolean(holder.deletedAt) === Boolean(row.deletedAt);
      if (isSameState && !this.#isKnownToSender(table, holder.id, kind, code)) return holder;
    }
    return undefined;
  }

  /** A product can have its codes on its variants alone. */
  #productOfTwinVariants({ id, hasVariants, sku }: ReceivedRow): string | undefined {
    const { storeId } = this.#scope;
    if (!hasVariants || !getDatabaseClient().one("ProductVariant", { storeId })) return undefined;
    this.#variants ??= this.#readVariants();
    const variants = this.#variants.filter(({ productId }) => productId === id);
    const twins = variants.flatMap((row) => this.#twinOf("ProductVariant", row) ?? []);
    const [productId, second] = new Set(twins.map((twin) => twin.productId));
    const product = second ? null : productId && getDatabaseClient().one("Product", { id: productId });
    return product && !(sku && product.sku) ? product.id : undefined;
  }

  /** The variants of a long catalog come after its products, in events that still wait. */
  #readVariants(): ReceivedRow[] {
    const { changeType, sourceDeviceId = null } = this.#event;
    const waiting = getDatabaseClient().many("SyncInbox", { changeType, sourceDeviceId, status: "PENDING" });
    return [this.#event, ...waiting].flatMap(({ payloadJson }) =>
      rowsTagged("VARIANT", receivedRows(payloadRows(payloadJson))),
    );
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

  #readPublications(): Map<unknown, Publication[]> {
    const publications = new Map<unknown, Publication[]>();
    for (const { payloadJson, leftOutRows = [], sourceDeviceId = null } of this.#versions()) {
      for (const { id, sku = null, barcode = null } of [...payloadRows(payloadJson), ...leftOutRows]) {
        const earlier = publications.get(id) ?? [];
        publications.set(id, earlier);
        earlier.push({ senderId: sourceDeviceId, sku, barcode });
      }
    }
    return publications;
  }

  /** The received event counts as well. */
  *#versions(): Generator<ReceivedEvent> {
    yield this.#event;
    yield* appliedEvents(this.#scope.cloudStoreId, "CATALOG_SNAPSHOT_V1");
  }
}

/** Only a variant has a product. */
type Twin = Row<"Product"> & Partial<Pick<Row<"ProductVariant">, "productId">>;

interface Publication extends Record<CodeKind, unknown> {
  senderId: string | null;
}
