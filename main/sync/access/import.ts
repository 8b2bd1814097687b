// Merges a received chunk of users and roles into the local tables. What the chunk lacks is left alone.
import { safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { parsedEnvelope, type ReceivedEvent } from "../appliers/received-event.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { resolveLocalCloudStore } from "../identity/local-store.ts";
import type { InboxRow } from "../queue/rows.ts";
import { importRoles } from "./import-roles.ts";
import { identifyUsers, importUsers } from "./import-users.ts";
import { cloudRbacReviewFields, type Revision } from "./merge-state.ts";
import { type AccessRow, accessEventType, entityTypeOf, readRows, rolesOf, usersOf } from "./payload.ts";
import { findLocalUser, hasOpenRoleReview } from "./values.ts";

/**
 * Matches users to local accounts before any role or user is imported, and passes that result on
 * to the last step. Roles go in before users because user rows refer to them by roleId.
 */
export function applyUsersRbac(event: ReceivedEvent): void {
  const { cloudStoreId, rows: received } = parsedEnvelope(event, accessEventType);
  // Without a storeRevision, planCloudRbacMerge stores no state and reports each differing field
  // for review.
  const { sourceDeviceId = null, storeRevision = null, payloadJson } = event;
  const storeId = resolveLocalCloudStore(cloudStoreId).id;
  const context = { storeId, cloudStoreId, sourceDeviceId, storeRevision, payloadJson };
  // One malformed row rejects the whole chunk here, before the import steps run.
  const rows = readRows(received, "Le référentiel utilisateurs reçu est incomplet ou invalide.");
  const users = identifyUsers(context, usersOf(rows));
  importRoles(context, rolesOf(rows));
  importUsers(context, users);
}

/** How many users and roles of an applied event wait for an administrator. Events of other types have none. */
export function inboxAccessReview({ changeType, sourceStoreId, storeRevision, payloadJson }: InboxRow) {
  const payload = changeType === accessEventType ? safeJsonObject(payloadJson) : null;
  if (!payload || !sourceStoreId) return { reviewCount: 0, message: null };
  const rows = readRows(payload.rows, "Le résumé de contrôle des accès Cloud est invalide.");
  // Counts rows, not fields: a user with three contested fields adds 1. The count reflects the
  // present state, so it can fall once reviews are closed.
  const reviewCount = rows.filter((row) => needsReview({ cloudStoreId: sourceStoreId, storeRevision }, row)).length;
  const message = `${reviewCount} utilisateur(s) ou rôle(s) nécessitent une vérification dans Accès & sécurité. Les champs divergents ont été conservés; consultez le journal de synchronisation.`;
  return { reviewCount, message: reviewCount > 0 ? message : null };
}

function needsReview(revision: Revision, row: AccessRow): boolean {
  // Yields nothing if the stored state is newer, for example state at revision 9 and event at 7.
  // The checks below still run then.
  if (cloudRbacReviewFields({ ...revision, entityType: entityTypeOf(row), cloudId: row.id }).length > 0) return true;
  if (row.entity === "ROLE") return hasOpenRoleReview(revision.cloudStoreId, row.id);
  const isUnknown = !mappedLocalId("User", row.id) && !findLocalUser(row.id);
  // The username is looked up only for a user with no local counterpart, since a known user would
  // match their own account.
  const hasNamesake = isUnknown && getDatabaseClient().count("User", { username: row.username }) > 0;
  // An open review of a role also counts its users: the role and three users in one chunk give 4.
  return hasNamesake || hasOpenRoleReview(revision.cloudStoreId, row.roleId);
}
