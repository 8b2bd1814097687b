// An event names a record by its cloud id: the id that the sender has for it. `CloudEntityMap` translates these ids.
// Several cloud ids can stand for one local row. A "self row" says that a row travels under its own id.
import { getDatabaseClient } from "../../database/client.ts";
import { is, oldestFirst } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";

export const mappingInvalid = (message: string) => new AppError("SYNC_ENTITY_MAPPING_INVALID", message);

/** Takes the member of a received row as it is: anything but a text is not mapped. */
export function mappedLocalId(entityType: string, cloudId: unknown): string | null {
  if (!cloudId || typeof cloudId !== "string") return null;
  return getDatabaseClient().one("CloudEntityMap", { entityType, cloudId })?.localId ?? null;
}

/** Creates the translation, or replaces its local id. */
export function rememberCloudEntityId(entityType: string, cloudId: string, localId: string): void {
  if (mappedLocalId(entityType, cloudId) === localId) return;
  getDatabaseClient().upsert(
    "CloudEntityMap",
    ["entityType", "cloudId"],
    { entityType, cloudId, localId },
    { localId },
  );
}

/** Creates the translation unless one exists. Returns false if the existing one names another local row. */
export function addMapping(entityType: string, cloudId: string, localId: string): boolean {
  return (
    getDatabaseClient().insertOrKeep("CloudEntityMap", { entityType, cloudId, localId }) ||
    mappedLocalId(entityType, cloudId) === localId
  );
}

export function addSelfRows(entityType: string, localIds: readonly string[]): void {
  const mappings = getDatabaseClient().many("CloudEntityMap", { entityType, cloudId: is({ in: localIds }) });
  const known = new Set(mappings.map(({ cloudId }) => cloudId));
  for (const id of localIds) if (!known.has(id)) addMapping(entityType, id, id);
}

/** The id under which a local row is known in the cloud. Its earliest translation decides. */
export function cloudEntityId(entityType: string, localId: string): string {
  const earliest = getDatabaseClient().one("CloudEntityMap", { entityType, localId }, { orderBy: oldestFirst });
  if (earliest) return earliest.cloudId;
  if (addMapping(entityType, localId, localId)) return localId;
  throw mappingInvalid(`L’identifiant Cloud ${entityType}/${localId} appartient déjà à une autre entité locale.`);
}
