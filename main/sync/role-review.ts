// The review of a role ends when the role has the rights that the cloud holds for it.
import { getDatabaseClient } from "../database/client.ts";
import { ifGiven } from "../database/layer/index.ts";
import { acknowledgeCloudRbacRoleFields, findMergeState, mergeIdentity } from "./access/merge-state.ts";
import { accessEventType } from "./access/payload.ts";
import { proofFor, proofOfDroppedRole } from "./access/proof.ts";
import { differingFields } from "./access/three-way-merge.ts";
import { findLocalRole, type LocalRole, rightsFields, rightsOf } from "./access/values.ts";
import { stablePayloadHash } from "./contract/digests.ts";
import { mappedLocalId } from "./identity/entity-map.ts";
import { createSyncLogOnce } from "./log/sync-log.ts";
import { oweCollection } from "./outgoing/owed.ts";

/** Call it in a transaction. Without a role it looks at all of them. */
export function endRoleReviews(cloudStoreId: string, localRoleId?: string): void {
  const reviews = getDatabaseClient().many("CloudRbacRoleReview", { cloudStoreId, localRoleId: ifGiven(localRoleId) });
  for (const review of reviews) {
    const role = findLocalRole(review.localRoleId);
    if (role) endIfEqual(cloudStoreId, review.cloudRoleId, role);
  }
}

function endIfEqual(cloudStoreId: string, cloudId: string, role: LocalRole): void {
  if (cloudId !== role.id && mappedLocalId("Role", cloudId) !== role.id) return;
  const record = mergeIdentity({ cloudStoreId, storeRevision: null }, "Role", cloudId, role.id);
  const state = findMergeState(record);
  const subject = state?.localId === role.id ? state : record;
  const proof = proofFor(subject) ?? proofOfDroppedRole(subject);
  // A role holds only permissions of this workstation, so equal rights also prove that it knows all of the cloud's.
  if (proof?.row.entity !== "ROLE" || differingFields(rightsOf(role), rightsOf(proof.row)).length > 0) return;

  const { storeRevision } = proof;
  acknowledgeCloudRbacRoleFields({ ...record, storeRevision }, rightsOf(role));
  getDatabaseClient().delete("CloudRbacRoleReview", { cloudStoreId, cloudRoleId: cloudId });
  // During the review the cloud's rights were sent in place of the local ones, so the role's note proves nothing.
  oweCollection(accessEventType);
  createSyncLogOnce(
    `rbac-role-reviewed:${stablePayloadHash([cloudStoreId, cloudId, storeRevision])}`,
    "INFO",
    `Rôle ${cloudId} : droits locaux vérifiés et identiques à la preuve Cloud actuelle.`,
    {
      phase: "USERS_RBAC_REVIEW_RESOLVED",
      entityType: "Role",
      cloudId,
      sourceStoreId: cloudStoreId,
      storeRevision,
      changedFields: rightsFields,
    },
  );
}
