// Rewrites an outgoing chunk of users and roles so that it overwrites nothing in the cloud without proof: a row goes
// out under the id that the cloud knows, and a field under review carries the cloud's own value.
import type { Row } from "../../../schema/tables.ts";
import { readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { usersRbacBusinessEquivalent } from "../contract/projections.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { onlyFields } from "./import-context.ts";
import { guardedFields, type MergeState, mergeIdentity, mergeStatesOf } from "./merge-state.ts";
import {
  type AccessEntityType,
  type AccessPayload,
  type AccessRow,
  entityTypeOf,
  readAccessPayload,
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

/** A row on its way to the cloud, and what the later steps must know of it. */
interface OutgoingRow {
  row: AccessRow;
  /** The state that proved the row's id, if the cloud knows the row under another id than the local one. */
  alias?: MergeState;
  /** The row is the cloud's user, in place of a local account with the same username. */
  isStandIn?: boolean;
  /** The username is the cloud's, and not the one that the user has here. */
  isNamedByCloud?: boolean;
}

/** Returns a new payload. Where a proof is missing or ambiguous, the whole chunk is refused. */
export function overlayUsersRbacPublication(outgoing: unknown): AccessPayload {
  const payload = readAccessPayload(outgoing) ?? refuse();
  const states = mergeStatesOf(payload.cloudStoreId);
  const renamed = withCloudIds(payload.rows, states);
  const guarded = withCloudValues(renamed, guardsOf(payload.cloudStoreId, states));
  const rows = withoutNamesakes(guarded).map(({ row }) => row);
  return readAccessPayload({ ...payload, rows }) ?? refuse();
}

/** A queued chunk may be sent only if the overlay would change nothing in it now. */
export function assertUsersRbacPublicationSafe(payloadJson: string): void {
  const payload = readJson(payloadJson);
  if (!usersRbacBusinessEquivalent(payload, overlayUsersRbacPublication(payload))) refuse();
}

/** What the cloud holds under the proven alias of a local row. */
interface KnownRow {
  alias: MergeState;
  cloudRow: AccessRow;
}

function withCloudIds(rows: readonly AccessRow[], states: readonly MergeState[]): OutgoingRow[] {
  const roleIds = new Set(rows.flatMap((row) => (row.entity === "ROLE" ? row.id : (row.roleId ?? []))));
  const roles = new Map([...roleIds].map((id) => [id, cloudRoleOf(states, id)]));
  return rows.map((row) => {
    if (row.entity === "ROLE") return rename(row, roles.get(row.id));
    const roleId = row.roleId && (roles.get(row.roleId)?.cloudRow.id ?? row.roleId);
    return rename({ ...row, roleId }, cloudUserOf(states, row.id));
  });
}

function rename(row: AccessRow, known?: KnownRow | null): OutgoingRow {
  if (!known) return { row };
  const { alias, cloudRow } = known;
  const { id, createdAt } = cloudRow;
  const isSameAccount = id === alias.localId || mappedLocalId(entityTypeOf(row), id) === alias.localId;
  if (isSameAccount) return { row: { ...row, id, createdAt }, alias };
  return { row: cloudRow, alias, isStandIn: true, isNamedByCloud: true };
}

function cloudRoleOf(states: readonly MergeState[], id: string): KnownRow | null {
  const found = aliasesOf(states, "Role", id);
  if (!found) return null;
  const { localId } = found;
  const aliases = found.aliases.filter(
    ({ cloudId }) => cloudId === localId || mappedLocalId("Role", cloudId) === localId,
  );
  if (aliases.some(({ cloudId }) => cloudId !== localId && findLocalRole(cloudId))) refuse();
  const known = provenRow(aliases);
  assertRightsMayBePublished(known);
  return known;
}

function cloudUserOf(states: readonly MergeState[], id: string): KnownRow | null {
  const found = aliasesOf(states, "User", id);
  if (!found) return null;
  const known = provenRow(found.aliases);
  const cloudId = known.cloudRow.id;
  if (cloudId !== found.localId && findLocalUser(cloudId)) refuse();
  return known;
}

/** Every cloud id of the local row that `id` names. Null when the cloud knows the row only under its local id. */
function aliasesOf(states: readonly MergeState[], entityType: AccessEntityType, id: string) {
  const ofType = states.filter((state) => state.entityType === entityType);
  const related = ofType.filter((state) => state.localId === id || state.cloudId === id);
  const [localId = id, other] = new Set(related.map((state) => state.localId));
  if (other) refuse();
  const aliases = ofType.filter((state) => state.localId === localId);
  return aliases.some(({ cloudId }) => cloudId !== localId) ? { localId, aliases } : null;
}

/** Exactly one of the aliases must be the present one, or else that of a role which was deleted elsewhere. */
function provenRow(aliases: readonly MergeState[]): KnownRow {
  const provenBy = (prove: typeof proofFor) =>
    aliases.flatMap((alias) => {
      const proof = prove(alias);
      return proof ? [{ alias, cloudRow: proof.row }] : [];
    });
  const current = provenBy(proofFor);
  const [proven, other] = current.length > 0 ? current : provenBy(proofOfDroppedRole);
  return proven && !other ? proven : refuse();
}

/** Rights may differ from the cloud's only by a local change made after both sides agreed on the cloud's. */
function assertRightsMayBePublished({ alias, cloudRow }: KnownRow): void {
  const { cloudStoreId, cloudId, localId, fields } = alias;
  const role = findLocalRole(localId) ?? refuse();
  for (const field of rightsFields) {
    const cloudHash = fingerprint(mergedValues(cloudRow)[field]);
    if (fingerprint(role[field]) === cloudHash) continue;
    const state = fields[field];
    const wasAgreed = state?.remoteHash === cloudHash && isConverged(state);
    if (!wasAgreed || isSystemRole(role) || hasOpenRoleReview(cloudStoreId, cloudId)) refuse();
  }
}

interface Guard {
  state: MergeState;
  /** The fields that must carry the cloud's value. */
  guarded: string[];
}

/** An open review guards the rights of its role, even of one that has no merge state. */
function guardsOf(cloudStoreId: string, states: readonly MergeState[]): Guard[] {
  const guards = states.map((state) => ({ state, guarded: guardedFields(state) }));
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

/** Gives the fields under review the cloud's values. */
const withCloudValues = (rows: readonly OutgoingRow[], guards: readonly Guard[]): OutgoingRow[] =>
  rows.map((outgoing) => guards.filter((guard) => concerns(guard, outgoing)).reduce(restoreCloudValues, outgoing));

/** The cloud can know a row under several ids, each with a state of its own. Only that of the proven id counts. */
const concerns = ({ state }: Guard, { row, alias }: OutgoingRow): boolean =>
  alias ? state === alias : state.entityType === entityTypeOf(row) && state.localId === row.id;

function restoreCloudValues(outgoing: OutgoingRow, { state, guarded }: Guard): OutgoingRow {
  const { row, isStandIn } = outgoing;
  if (row.id !== state.cloudId || (guarded.includes("identity") && !isStandIn)) refuse();
  const cloudRow = (proofFor(state) ?? proofOfDroppedRole(state))?.row ?? refuse();
  const values = mergedValues(cloudRow);
  for (const field of guarded) {
    const expectedHash = state.fields[field]?.remoteHash;
    if (values[field] === undefined || (expectedHash && fingerprint(values[field]) !== expectedHash)) refuse();
  }
  const restored = { ...row, ...onlyFields(cloudRow, guarded) } as AccessRow;
  return { ...outgoing, row: restored, isNamedByCloud: outgoing.isNamedByCloud || guarded.includes("username") };
}

/** The cloud's values in the form in which the merge hashed them. */
const mergedValues = (row: AccessRow): Values => (row.entity === "ROLE" ? roleValues(row) : incomingUserValues(row));

/** A username can't be sent twice. The local account that the cloud does not know by it waits until one is renamed. */
function withoutNamesakes(rows: readonly OutgoingRow[]): OutgoingRow[] {
  const namedByCloud = rows.filter(({ isNamedByCloud }) => isNamedByCloud).map(({ row }) => row);
  const taken = new Set(usersOf(namedByCloud).map(({ username }) => username));
  return rows.filter(({ row, isNamedByCloud }) => isNamedByCloud || row.entity === "ROLE" || !taken.has(row.username));
}
