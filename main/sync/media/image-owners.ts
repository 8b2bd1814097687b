// An image belongs to a product, a variant or the store's settings.
import { getDatabaseClient } from "../../database/client.ts";
import { assertFound } from "../../runtime/errors.ts";
import type { ItemTable } from "../appliers/items.ts";
import type { ReceivedRow } from "../appliers/received-event.ts";
import { missingDependency, requiredMappedId } from "../identity/dependencies.ts";
import { addMapping, cloudEntityId, mappedLocalId } from "../identity/entity-map.ts";
import type { ImageEventType } from "./image-payload.ts";

const items = {
  Product: { scope: "product", entity: "PRODUCT" },
  ProductVariant: { scope: "variant", entity: "VARIANT" },
} as const;

/** The table of a received row's `entity`. */
export const itemTableOf = (entity: unknown): ItemTable | null =>
  entity === "PRODUCT" ? "Product" : entity === "VARIANT" ? "ProductVariant" : null;

const aggregateIdOf = (table: ItemTable, cloudId: string) => `${items[table].scope}:${cloudId}`;

/** The members by which this workstation names the image of a product or variant. */
export function itemImageIdentity(table: ItemTable, localId: string) {
  const entityId = cloudEntityId(table, localId);
  return { id: aggregateIdOf(table, entityId), entity: items[table].entity, entityId };
}

export interface ImageOwner {
  scope: "product" | "variant" | "logo";
  currentPath: string | null;
  /** A product that two workstations created has two cloud ids, and so its one image has two aggregates. */
  aggregateIds: string[];
  setImage(path: string | null, updatedAt: Date | undefined): void;
}

interface Origin {
  storeId: string;
  cloudStoreId: string;
  /** Its aliases count, since another workstation can have the product under another id. */
  sourceDeviceId?: string | null | undefined;
}

/** Null for a kind of row that this workstation does not know. Throws while the product has not arrived. */
export function ownerOfReceivedImage(type: ImageEventType, row: ReceivedRow, origin: Origin): ImageOwner | null {
  if (type === "STORE_LOGO_ASSET_V1") return logoOwner(origin);
  const table = itemTableOf(row.entity);
  return table && itemOwner(table, row, origin);
}

function logoOwner({ storeId, cloudStoreId }: Origin): ImageOwner {
  const db = getDatabaseClient();
  const settings = db.one("CompanySettings", { storeId });
  return {
    scope: "logo",
    currentPath: assertFound(settings, "Paramètres magasin introuvables pour la synchronisation.").logoPath,
    aggregateIds: [cloudStoreId],
    setImage: (logoPath, updatedAt) => db.update("CompanySettings", { storeId }, { logoPath, updatedAt }),
  };
}

function itemOwner(table: ItemTable, row: ReceivedRow, { storeId, sourceDeviceId = null }: Origin): ImageOwner {
  const db = getDatabaseClient();
  const id = mappedLocalId(table, row.entityId) ?? requiredMappedId(table, row.entityId, { storeId, sourceDeviceId });
  // Kept for the cloud's list of images, which names no sender.
  addMapping(table, String(row.entityId), id);
  const item = db.one(table, { id });
  if (!item) throw missingDependency(table, String(row.entityId));
  const mappings = db.many("CloudEntityMap", { entityType: table, localId: id });
  return {
    scope: items[table].scope,
    currentPath: item.imagePath,
    aggregateIds: [...new Set([row.id, ...mappings.map(({ cloudId }) => aggregateIdOf(table, cloudId))])],
    setImage: (imagePath, updatedAt) => db.update(table, { id }, { imagePath, updatedAt }),
  };
}
