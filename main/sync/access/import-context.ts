// What the import of users and roles knows of its event, and what it records about each row.
import { writeAuditLog } from "../../access/audit/audit.ts";
import { plainDigest } from "../contract/digests.ts";
import { addMapping, mappingInvalid } from "../identity/entity-map.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import type { Revision } from "./merge-state.ts";
import { type AccessRow, accessEventType, entityTypeOf } from "./payload.ts";

export interface ImportContext extends Revision {
  /** The local store. */
  storeId: string;
  /**
   * Null when the import does not come straight from an event, as when takeFreedUsernames replays
   * a proven row.
   */
  sourceDeviceId: string | null;
  /**
   * Goes into the log id in recordPreservation, so it must be the same text each time the same
   * event is applied.
   */
  payloadJson: string;
}

/** A user or role keeps the local id that it was first given. */
export function rememberIdentity(row: AccessRow, localId: string): void {
  const entityType = entityTypeOf(row);
  // The merges call this again for each version they receive, so an unchanged pair has to pass. A
  // refusal is taken to mean that the cloud id already belongs to another local record, and it
  // stops the import.
  if (!addMapping(entityType, row.id, localId)) {
    throw mappingInvalid(`La correspondance ${entityType}/${row.id} a changé.`);
  }
}

const checkByHand = "Vérification manuelle nécessaire dans Accès & sécurité.";
/**
 * The keys are the reasons that recordPreservation accepts, and they are part of its digest.
 * Renaming one gives an event that is applied again a new log id, and so a second warning; the
 * texts can change freely.
 */
const preservations = {
  concurrent_fields_preserved:
    "modifications simultanées détectées. Les champs locaux concernés sont conservés et nécessitent une décision dans Accès & sécurité.",
  existing_role_preserved: `les droits existants sont conservés. ${checkByHand}`,
  existing_user_preserved: `les données existantes sont conservées. ${checkByHand}`,
  first_user_credentials_kept: "le premier utilisateur garde sur ce poste son mot de passe et son PIN.",
  username_collision_requires_review: `les données existantes sont conservées. ${checkByHand}`,
  distinct_role_name_preserved: "rôle reçu ajouté séparément pour préserver le rôle local de même nom.",
  unknown_permissions_require_review: `des permissions reçues sont inconnues de ce poste. ${checkByHand}`,
  role_requires_review_login_disabled:
    "identité ajoutée pour les opérations, connexion désactivée tant que son rôle n’est pas vérifié dans Accès & sécurité.",
};

const about = ({ entity, id }: AccessRow, text: string) =>
  `${entity === "ROLE" ? "Rôle" : "Utilisateur"} ${id} : ${text}`;

/** Logged once per event, however often the event is applied. */
export function recordPreservation(
  { cloudStoreId, sourceDeviceId, payloadJson }: ImportContext,
  row: AccessRow,
  changedFields: readonly string[],
  reason: keyof typeof preservations,
): void {
  const entityType = entityTypeOf(row);
  // The reason is in the digest, so one row can get several warnings from one event, for example
  // for a distinct name and for unknown permissions. The changed fields are not, so applying the
  // event again with other fields still gives the same id.
  const id = `rbac-preserved:${plainDigest([cloudStoreId, sourceDeviceId, payloadJson, entityType, row.id, reason])}`;
  createSyncLogOnce(id, "WARNING", about(row, preservations[reason]), {
    phase: "USERS_RBAC_PRESERVED",
    eventType: accessEventType,
    sourceStoreId: cloudStoreId,
    sourceDeviceId,
    entityType,
    cloudId: row.id,
    changedFields,
    reason,
  });
}

/** The shop's own log tells who got an account or a right from another till. */
export function auditReceived(
  { storeId, sourceDeviceId }: Omit<ImportContext, "payloadJson">,
  row: AccessRow,
  localId: string,
  changedFields: readonly string[] = Object.keys(row),
): void {
  // The entry points to the local id, while the name in the metadata is the received one, even if
  // createRole stored the role under a longer name. Creations rely on the default and pass no
  // changedFields; merges pass just the fields they applied.
  writeAuditLog({
    storeId,
    action: row.entity === "ROLE" ? "ROLE_RECEIVED" : "USER_RECEIVED",
    entityType: entityTypeOf(row),
    entityId: localId,
    after: onlyFields(row, changedFields),
    metadata: { name: row.entity === "ROLE" ? row.name : row.username, sourceDeviceId },
  });
}

export function recordApplied(
  context: Omit<ImportContext, "payloadJson">,
  row: AccessRow,
  localId: string,
  changedFields: readonly string[],
): void {
  const { cloudStoreId, sourceDeviceId, storeRevision } = context;
  auditReceived(context, row, localId, changedFields);
  const entityType = entityTypeOf(row);
  // One entry per row and store revision: revisions 12 and 13 of a role give two ids, while
  // applying 12 twice gives the same one. The audit entry above has no such id and is written on
  // each call.
  const id = `rbac-merged:${plainDigest([cloudStoreId, entityType, row.id, storeRevision])}`;
  createSyncLogOnce(id, "INFO", about(row, "modification Cloud intégrée sur une version commune vérifiée."), {
    phase: "USERS_RBAC_MERGED",
    eventType: accessEventType,
    sourceStoreId: cloudStoreId,
    sourceDeviceId,
    storeRevision,
    entityType,
    cloudId: row.id,
    changedFields,
  });
}

/** The received values of the fields that a merge applies. */
export const onlyFields = <Values extends object>(values: Values, fields: readonly string[]) =>
  Object.fromEntries(Object.entries(values).filter(([field]) => fields.includes(field))) as Partial<Values>;
