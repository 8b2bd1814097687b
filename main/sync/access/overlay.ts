// Rewrites an outgoing chunk of users and roles so that it overwrites nothing in the cloud without proof: a row goes
// out under the id that the cloud knows, and a field under review carries the cloud's own value.
import type { Row } from "../../../schema/tables.ts";
import { readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { usersRbacBusinessEquivalent } from "../contract/projections.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { fieldsUnderReview, type MergeState, mergeIdentity, mergeStatesOf } from "./merge-state.ts";
import {
  type AccessEntityType,
  type AccessPayload,
  type AccessRow,
  entityTypeOf,
  readAccessPayload,
  rolesOf,
  type UserRow,
  usersOf,
} from "./payload.ts";
import { proofFor, proofOfDroppedRole } from "./proof.ts";
import { fingerprint, isConverged, type Values } from "./three-way-merge.ts";
import {
  findLocalRole,
  findLocalUser,
  hasOpenRoleReview,
  incomingUserValues,
  isSystemRole,
  rightsFields,
  roleValues,
} from "./values.ts";

const reviewCode = "SYNC_USERS_RBAC_PUBLICATION_REVIEW";

export const isPublicationReview = (error: unknown): error is AppError =>
  error instanceof AppError && error.code === reviewCode;

function refuse(): never {
  throw new AppError(
    reviewCode,
    "Publication des accès suspendue : une divergence protégée ne peut pas remplacer les valeurs Cloud sans preuve vérifiée. Les autres modules peuvent continuer.",
  );
}

interface Overlay {
  rows: AccessRow[];
  states: MergeState[];
  /** The cloud id chosen for each local id that the cloud knows under another. */
  cloudIds: Record<AccessEntityType, Map<string, string>>;
  /** The cloud's users that are published in place of a local account with the same username. */
  standIns: Set<string>;
  /** The users whose username is the cloud's, and not the one that they have here. */
  namedByCloud: Set<AccessRow>;
}

/** Returns a new payload. Where a proof is missing or ambiguous, the whole chunk is refused. */
export function overlayUsersRbacPublication(outgoing: unknown): AccessPayload {
  const payload = readAccessPayload(outgoing) ?? refuse();
  const { cloudStoreId, rows } = payload;
  const cloudIds = { Role: new Map<string, string>(), User: new Map<string, string>() };
  const overlay = {
    rows,
    states: mergeStatesOf(cloudStoreId),
    cloudIds,
    standIns: new Set<string>(),
    namedByCloud: new Set<AccessRow>(),
  };
  const users = usersOf(rows);
  for (const id of rows.map((row) => (row.entity === "ROLE" ? row.id : row.roleId))) if (id) renameRole(overlay, id);
  for (const user of users) renameUser(overlay, user);
  for (const user of users) {
    if (user.roleId && !overlay.standIns.has(user.id)) user.roleId = cloudIds.Role.get(user.roleId) ?? user.roleId;
  }
  for (const guard of guardsOf(cloudStoreId, overlay.states)) restoreCloudValues(overlay, guard);
  payload.rows = withoutNamesakes(overlay);
  return readAccessPayload(payload) ?? refuse();
}

/** A username can't be sent twice. The local account that the cloud does not know by it waits until one is renamed. */
function withoutNamesakes({ rows, namedByCloud }: Overlay): AccessRow[] {
  const taken = new Set(usersOf([...namedByCloud]).map(({ username }) => username));
  return rows.filter((row) => row.entity === "ROLE" || namedByCloud.has(row) || !taken.has(row.username));
}

/** A queued chunk may be sent only if the overlay would change nothing in it now. */
export function assertUsersRbacPublicationSafe(payloadJson: string): void {
  const payload = readJson(payloadJson);
  if (!usersRbacBusinessEquivalent(payload, overlayUsersRbacPublication(payload))) refuse();
}

/** Every cloud id of the local row that `id` names. Null when the cloud knows the row only under its local id. */
function aliasesOf({ states }: Overlay, entityType: AccessEntityType, id: string) {
  const ofType = states.filter((state) => state.entityType === entityType);
  const related = ofType.filter((state) => state.localId === id || state.cloudId === id);
  const [localId = id, other] = new Set(related.map((state) => state.localId));
  if (other) refuse();
  const aliases = ofType.filter((state) => state.localId === localId);
  return aliases.some(({ cloudId }) => cloudId !== localId) ? { localId, aliases } : null;
}

/** The one alias under which the cloud holds the row at present, or held a role that was deleted elsewhere. */
function provenAlias(aliases: readonly MergeState[]) {
  const provenBy = (prove: typeof proofFor) =>
    aliases.flatMap((state) => {
      const proof = prove(state);
      return proof ? [{ state, cloudRow: proof.row }] : [];
    });
  const current = provenBy(proofFor);
  const [proven, other] = current.length > 0 ? current : provenBy(proofOfDroppedRole);
  return proven && !other ? proven : refuse();
}

function renameRole(overlay: Overlay, id: string): void {
  const found = aliasesOf(overlay, "Role", id);
  if (!found || overlay.cloudIds.Role.has(found.localId)) return;
  const { localId } = found;
  const aliases = found.aliases.filter(
    ({ cloudId }) => cloudId === localId || mappedLocalId("Role", cloudId) === localId,
  );
  if (aliases.some(({ cloudId }) => cloudId !== localId && findLocalRole(cloudId))) refuse();
  const { state, cloudRow } = provenAlias(aliases);
  assertRightsMayBePublished(state, cloudRow);
  overlay.cloudIds.Role.set(localId, cloudRow.id);
  const row = rolesOf(overlay.rows).find(({ id }) => id === localId || id === cloudRow.id);
  if (row) Object.assign(row, { id: cloudRow.id, createdAt: cloudRow.createdAt });
}

/** Rights may differ from the cloud's only by a local change made after both sides agreed on the cloud's. */
function assertRightsMayBePublished({ cloudStoreId, cloudId, localId, fields }: MergeState, cloudRow: AccessRow): void {
  const role = findLocalRole(localId) ?? refuse();
  for (const field of rightsFields) {
    const cloudHash = fingerprint(mergedValues(cloudRow)[field]);
    if (fingerprint(role[field]) === cloudHash) continue;
    const state = fields[field];
    const wasAgreed = state?.remoteHash === cloudHash && isConverged(state);
    if (!wasAgreed || isSystemRole(role) || hasOpenRoleReview(cloudStoreId, cloudId)) refuse();
  }
}

function renameUser(overlay: Overlay, row: UserRow): void {
  const found = aliasesOf(overlay, "User", row.id);
  if (!found) return;
  const { cloudRow } = provenAlias(found.aliases);
  const { id, createdAt } = cloudRow;
  if (id !== found.localId && findLocalUser(id)) refuse();
  overlay.cloudIds.User.set(found.localId, id);
  const isSameAccount = id === found.localId || mappedLocalId("User", id) === found.localId;
  Object.assign(row, isSameAccount ? { id, createdAt } : cloudRow);
  if (isSameAccount) return;
  overlay.standIns.add(id);
  overlay.namedByCloud.add(row);
}

interface Guard {
  state: MergeState;
  /** The fields that must carry the cloud's value. */
  guarded: string[];
}

/** An open review guards the rights of its role, even of one that has no merge state. */
function guardsOf(cloudStoreId: string, states: readonly MergeState[]): Guard[] {
  const guards = states.map((state) => ({ state, guarded: fieldsUnderReview(state) }));
  for (const review of getDatabaseClient().many("CloudRbacRoleReview", { cloudStoreId })) {
    const guard = guards.find(({ state }) => state.entityType === "Role" && state.cloudId === review.cloudRoleId);
    if (guard) guard.guarded.push(...rightsFields);
    else guards.push({ state: blankState(review), guarded: [...rightsFields] });
  }
  return guards.filter(({ guarded }) => guarded.length > 0);
}

const blankState = ({ cloudStoreId, cloudRoleId, localRoleId }: Row<"CloudRbacRoleReview">): MergeState => ({
  ...mergeIdentity({ cloudStoreId, storeRevision: null }, "Role", cloudRoleId, localRoleId),
  fields: {},
});

function restoreCloudValues({ rows, cloudIds, standIns, namedByCloud }: Overlay, { state, guarded }: Guard): void {
  const { entityType, cloudId, localId } = state;
  const chosenId = cloudIds[entityType].get(localId);
  if (chosenId && chosenId !== cloudId) return;
  const [row, other] = rows.filter((row) => entityTypeOf(row) === entityType && row.id === (chosenId ?? localId));
  if (!row) return;
  if (other || row.id !== cloudId) refuse();
  const cloudRow = (proofFor(state) ?? proofOfDroppedRole(state))?.row ?? refuse();
  for (const field of guarded) {
    if (field === "identity") {
      if (!standIns.has(cloudId)) refuse();
      continue;
    }
    const value = mergedValues(cloudRow)[field];
    const expectedHash = state.fields[field]?.remoteHash;
    if (value === undefined || (expectedHash && fingerprint(value) !== expectedHash)) refuse();
    Object.assign(row, { [field]: cloudRow[field as keyof AccessRow] });
    if (field === "username") namedByCloud.add(row);
  }
}

/** The cloud's values in the form in which the merge hashed them. */
const mergedValues = (row: AccessRow): Values => (row.entity === "ROLE" ? roleValues(row) : incomingUserValues(row));
