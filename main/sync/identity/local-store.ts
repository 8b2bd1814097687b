// One local store stands for the cloud's store. It is claimed once; only the connection settings release it.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { ifGiven } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";

const required = (message: string) => new AppError("CLOUD_STORE_MAPPING_REQUIRED", message);
const conflict = (message: string) => new AppError("CLOUD_STORE_MAPPING_CONFLICT", message);

const boundStores = (cloudStoreId: string) =>
  getDatabaseClient().many("Store", { cloudExternalId: cloudStoreId, deletedAt: null }, { take: 2 });

/** Null unless exactly one store is bound. It never claims one. */
export function boundStoreId(cloudStoreId: string): string | null {
  const [store, second] = boundStores(cloudStoreId);
  return store && !second ? store.id : null;
}

/** Refuses, with the caller's sentences, unless exactly one store is bound: the expected one, if that is given. */
export function requireBoundStoreId(
  cloudStoreId: string,
  refusals: { unbound: string; ambiguous: string },
  expectedStoreId?: string,
): string {
  const [store, second] = boundStores(cloudStoreId);
  if (!store) throw required(refusals.unbound);
  if (second || store.id !== (expectedStoreId ?? store.id)) throw conflict(refusals.ambiguous);
  return store.id;
}

/** The store that is bound to the cloud store. With none bound yet, it claims the only active one. */
export function resolveLocalCloudStore(cloudStoreId: string, preferredStoreId?: string | null): Row<"Store"> {
  if (!cloudStoreId.trim()) throw required("Le magasin Cloud à rattacher est absent.");
  return transaction(() => {
    const [bound, second] = boundStores(cloudStoreId);
    if (!bound) return claimStore(cloudStoreId, preferredStoreId ?? undefined);
    if (second || (preferredStoreId && bound.id !== preferredStoreId)) {
      throw conflict("Ce magasin Cloud possède un rattachement local ambigu ou différent du magasin sélectionné.");
    }
    return bound;
  });
}

function claimStore(cloudStoreId: string, preferredStoreId: string | undefined): Row<"Store"> {
  const db = getDatabaseClient();
  const [store, second] = db.many(
    "Store",
    { id: ifGiven(preferredStoreId), active: true, deletedAt: null },
    { take: 2 },
  );
  if (!store || second) throw required("Impossible d’identifier un magasin local actif unique pour ce magasin Cloud.");
  if (store.cloudExternalId) throw conflict("Le magasin local est déjà rattaché à un autre magasin Cloud.");
  return db.updateOne("Store", { id: store.id }, { cloudExternalId: cloudStoreId });
}
