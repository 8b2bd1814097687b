// What this workstation published becomes the common value of the merge once the cloud has confirmed it.
import { safeJsonObject } from "../../../shared/untrusted.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { positiveRevision } from "../contract/revisions.ts";
import { mappedLocalId, mappingInvalid } from "../identity/entity-map.ts";
import { boundStoreId } from "../identity/local-store.ts";
import {
  cloudRbacReviewFields,
  findMergeState,
  mergeIdentity,
  type Revision,
  rememberConfirmedRbacValues,
} from "./merge-state.ts";
import {
  accessEventType,
  accessModule,
  invalidAccessData,
  type RoleRow,
  readRows,
  rolesOf,
  type UserRow,
  usersOf,
} from "./payload.ts";
import { findLocalRole, findLocalUser, incomingUserValues, localUserValues, roleValues } from "./values.ts";

/** Events of other types, and those of another cloud store than the connected one, are ignored. */
export function rememberLocalCloudAccessReceipt(
  eventType: string,
  storeRevision: string | null,
  payloadJson: string,
): void {
  // An event without a usable revision is dropped before its payload is parsed, because the
  // revision goes into each merge identity built below.
  if (eventType !== accessEventType || !positiveRevision(storeRevision)) return;
  const { storeId: cloudStoreId } = ensureLocalSettings();
  const payload = safeJsonObject(payloadJson);
  // When safeJsonObject yields nothing, the comparison with the non-empty cloudStoreId already
  // fails, so payload.module can be read without another check. Mismatches here return quietly,
  // but once store and module fit, a wrong schemaVersion throws.
  if (!cloudStoreId || payload?.cloudStoreId !== cloudStoreId || payload.module !== accessModule) return;
  const storeId = boundStoreId(cloudStoreId);
  if (!storeId) return;
  const rows = readRows(payload.rows, "La confirmation des accès Cloud est invalide.");
  if (payload.schemaVersion !== payloadSchemaVersion) {
    throw invalidAccessData("La preuve Cloud ne correspond pas aux accès confirmés.");
  }
  const revision = { cloudStoreId, storeRevision };
  for (const row of rolesOf(rows)) confirmRole(revision, row);
  for (const row of usersOf(rows)) confirmUser(revision, storeId, row);
}

function confirmRole(revision: Revision, row: RoleRow): void {
  // The mapping is preferred and the cloud's own id is the fallback, also when the mapped role no
  // longer exists. If both lead to a role it must be the same one, or values would be confirmed
  // for the wrong role.
  const mapped = findLocalRole(mappedLocalId("Role", row.id));
  const direct = findLocalRole(row.id);
  if (mapped && direct && mapped.id !== direct.id) {
    throw mappingInvalid("La confirmation Cloud contient deux identités de rôle contradictoires.");
  }
  const role = mapped ?? direct;
  if (!role) return;
  rememberConfirmedRbacValues(mergeIdentity(revision, "Role", row.id, role.id), roleValues(role), roleValues(row));
}

function confirmUser(revision: Revision, storeId: string, row: UserRow): void {
  const mappedId = mappedLocalId("User", row.id);
  const direct = findLocalUser(row.id);
  // The username is consulted only if the row's id matches no local account and has no mapping. A
  // mapping to an account that is gone rules it out too, and the row is then skipped by the store
  // check.
  const namesakeId = direct || mappedId ? null : namesakeOf(revision, row);
  const user = direct ?? findLocalUser(mappedId ?? namesakeId);
  // This also covers a user that was not found, since undefined never equals storeId.
  if (user?.storeId !== storeId) return;
  if (mappedId && mappedId !== user.id) {
    throw mappingInvalid("La confirmation Cloud contient deux identités utilisateur contradictoires.");
  }
  const identity = mergeIdentity(revision, "User", row.id, user.id);
  // A namesake is described under its own local id, as in keepNamesake, and a matched account
  // under the cloud's id, as in mergeUser. The two places must agree, because they describe the
  // same account to the same merge state.
  rememberConfirmedRbacValues(identity, localUserValues(user, namesakeId ?? row.id), incomingUserValues(row));
}

/** The local account in whose place this row of the cloud was published, because the two share a username. */
function namesakeOf(revision: Revision, row: UserRow): string | null {
  const record = { ...revision, entityType: "User", cloudId: row.id } as const;
  return cloudRbacReviewFields(record).includes("identity") ? (findMergeState(record)?.localId ?? null) : null;
}
