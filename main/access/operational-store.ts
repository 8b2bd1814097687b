// Finds the store that this workstation serves.
import type { Row } from "../../schema/tables.ts";
import { getDatabaseClient } from "../database/client.ts";
import { AppError } from "../runtime/errors.ts";

/**
 * Prefers the store mapped to the enrolled cloud store, then the only active store, then the only one with a root user.
 */
export function resolveOperationalStore() {
  const cloudStoreId = readCloudStoreId();
  const mapped = cloudStoreId ? findMappedStore(cloudStoreId) : null;
  if (mapped) return mapped;

  // Reached when the workstation is not enrolled, or when no store carries its cloud id yet. A
  // fallback store without a cloud id is accepted, but one mapped to "c2" while the workstation is
  // enrolled for "c1" is a conflict.
  const candidate = findOnlyLocalStore();
  if (cloudStoreId && candidate.cloudExternalId && candidate.cloudExternalId !== cloudStoreId) {
    throw new AppError(
      "CLOUD_STORE_MAPPING_CONFLICT",
      "Le magasin de ce poste est déjà rattaché à un autre magasin Cloud.",
    );
  }
  return candidate;
}

function readCloudStoreId(): string | null {
  // A missing row, a null store id and a blank one all become null, which means not enrolled.
  return getDatabaseClient().one("CloudConnectionSettings", { id: "local" })?.storeId?.trim() || null;
}

function findMappedStore(cloudExternalId: string) {
  const db = getDatabaseClient();
  // Two rows are enough to tell a unique match from a conflict. The active flag is not filtered,
  // so that an inactive match raises an error below instead of being passed over.
  const [store, another] = db.many("Store", { cloudExternalId, deletedAt: null }, { take: 2 });
  if (another) {
    throw new AppError(
      "CLOUD_STORE_MAPPING_CONFLICT",
      "Plusieurs magasins locaux correspondent au magasin Cloud de ce poste.",
    );
  }
  // Without a live match, counting again without the deletedAt filter finds deleted stores. A
  // count of 0 means that no store was ever found for this id, and the caller may fall back.
  const isInactive = store ? !store.active : db.count("Store", { cloudExternalId }) > 0;
  if (isInactive) throw new AppError("STORE_INACTIVE", "Le magasin de ce poste est inactif.");
  return store;
}

function findOnlyLocalStore() {
  const db = getDatabaseClient();
  const live = { active: true, deletedAt: null };
  const stores = db.many("Store", live, { take: 2 });
  if (stores.length === 0) {
    throw new AppError("LOCAL_STORE_NOT_FOUND", "Aucun magasin actif n’est rattaché à ce poste.");
  }
  // Among several active stores, only those with an active, undeleted root user remain. None left
  // is as ambiguous as two.
  const [store, another] =
    stores.length === 1
      ? stores
      : db.many("Store", { ...live, users: { isRootSuperAdmin: true, ...live } }, { take: 2 });
  if (!store || another) {
    throw new AppError(
      "LOCAL_STORE_AMBIGUOUS",
      "Le magasin de ce poste ne peut pas être identifié avec certitude. Vérifiez son rattachement.",
    );
  }
  return store;
}

export function assertOperationalUserStore(storeId: string): void {
  if (resolveOperationalStore().id !== storeId) {
    throw new AppError("USER_STORE_MISMATCH", "Cet utilisateur appartient à un autre magasin que celui de ce poste.");
  }
}

/** Null unless the workstation is enrolled for this store. Whether synchronisation is switched on plays no part. */
export function enrolledDeviceId({ cloudExternalId }: Row<"Store">): string | null {
  const connection = getDatabaseClient().one("CloudConnectionSettings", { id: "local" });
  const cloudStoreId = connection?.storeId?.trim();
  if (!connection?.organizationId?.trim() || !cloudStoreId) return null;
  // A store that has no cloud id yet counts as belonging to the enrolled one.
  return !cloudExternalId || cloudExternalId === cloudStoreId ? connection.deviceId : null;
}
