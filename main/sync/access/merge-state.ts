// One row per user or role of the cloud holds the state of its fields, as of a revision of the store's journal.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { positiveRevision } from "../contract/revisions.ts";
import { mappingInvalid } from "../identity/entity-map.ts";
import type { AccessEntityType } from "./payload.ts";
import {
  confirmFields,
  convergedAt,
  differingFields,
  emptyPlan,
  type FieldStates,
  fingerprint,
  isCredential,
  isProtected,
  isUnderReview,
  type MergePlan,
  mergeFields,
  type Values,
} from "./three-way-merge.ts";

export interface Revision {
  cloudStoreId: string;
  storeRevision: string | null;
}

export interface CloudRecord extends Revision {
  entityType: AccessEntityType;
  cloudId: string;
}

interface MergeIdentity extends CloudRecord {
  localId: string;
}

export interface MergeState extends MergeIdentity {
  fields: FieldStates;
}

export const mergeIdentity = (
  { cloudStoreId, storeRevision }: Revision,
  entityType: AccessEntityType,
  cloudId: string,
  localId: string,
): MergeIdentity => ({ cloudStoreId, storeRevision, entityType, cloudId, localId });

const hash = z.string().regex(/^[0-9a-f]{64}$/);
const stateSchema = z.object({
  format: z.literal(1),
  fields: z.record(z.string(), z.looseObject({ commonHash: hash.nullable(), remoteHash: hash, conflict: z.boolean() })),
});

const invalidBaseline = (message: string) => new AppError("SYNC_USERS_RBAC_BASELINE_INVALID", message);

function parseState(row: Row<"CloudRbacMergeState">): MergeState {
  const state = stateSchema.safeParse(readJson(row.stateJson)).data;
  if (!state) throw invalidBaseline("La preuve de convergence des accès est invalide. Les comptes sont conservés.");
  const revision = { cloudStoreId: row.cloudStoreId, storeRevision: row.lastStoreRevision };
  return {
    ...mergeIdentity(revision, row.entityType as AccessEntityType, row.cloudId, row.localId),
    fields: state.fields,
  };
}

export function findMergeState({ cloudStoreId, entityType, cloudId }: CloudRecord): MergeState | null {
  const row = getDatabaseClient().one("CloudRbacMergeState", { cloudStoreId, entityType, cloudId });
  return row && parseState(row);
}

export const mergeStatesOf = (cloudStoreId: string): MergeState[] =>
  getDatabaseClient()
    .many("CloudRbacMergeState", { cloudStoreId, entityType: is({ in: ["User", "Role"] }) })
    .map(parseState);

/** The cloud's users whose username belongs to another local account. Few runs find any, so SQLite picks them out. */
export const contestedStates = (cloudStoreId: string): MergeState[] =>
  getDatabaseClient()
    .query<Row<"CloudRbacMergeState">>(sql`
      SELECT * FROM CloudRbacMergeState WHERE cloudStoreId = ${cloudStoreId} AND entityType = 'User'
        AND (stateJson ->> '$.fields.identity.reason' = 'protected_or_unverified_field'
          OR stateJson ->> '$.fields.username.reason' = 'postponed')`)
    .map(parseState);

/** The users and roles of which both sides have changed a field, held different values from the beginning, or keep one. */
export const conflictingStates = (cloudStoreId: string): MergeState[] =>
  getDatabaseClient()
    .query<Row<"CloudRbacMergeState">>(sql`
      SELECT * FROM CloudRbacMergeState WHERE cloudStoreId = ${cloudStoreId} AND entityType IN ('User', 'Role')
        AND (stateJson GLOB '*"conflict":true*' OR stateJson GLOB '*"initial_divergence"*'
          OR stateJson GLOB '*"protected_or_unverified_field"*')`)
    .map(parseState);

/** The accounts whose role or activation waits for the review of a role. */
export const withheldStates = (cloudStoreId: string): MergeState[] =>
  getDatabaseClient()
    .query<Row<"CloudRbacMergeState">>(sql`
      SELECT * FROM CloudRbacMergeState WHERE cloudStoreId = ${cloudStoreId} AND entityType = 'User'
        AND 'protected_or_unverified_field' IN
          (stateJson ->> '$.fields.roleId.reason', stateJson ->> '$.fields.active.reason')`)
    .map(parseState);

function storeState({ storeRevision, ...identity }: MergeIdentity, fields: FieldStates): void {
  const values = { lastStoreRevision: String(storeRevision), stateJson: JSON.stringify({ format: 1, fields }) };
  const key = ["cloudStoreId", "entityType", "cloudId"] as const;
  getDatabaseClient().upsert("CloudRbacMergeState", key, { ...identity, ...values }, values);
}

const revisionOf = (record: Revision | null): bigint => positiveRevision(record?.storeRevision) ?? 0n;

/** Merges received values and stores the new state. A revision that is not newer than the state changes nothing. */
export function planCloudRbacMerge(
  identity: MergeIdentity,
  local: Values,
  remote: Values,
  denied: readonly string[] = [],
  postponed: readonly string[] = [],
  resetHere: readonly string[] = [],
): MergePlan {
  if (!revisionOf(identity)) {
    const differing = differingFields(local, remote);
    return { ...emptyPlan(), preserved: differing, requiresReview: differing };
  }
  const known = findMergeState(identity);
  if (known && known.localId !== identity.localId) {
    const { entityType, cloudId } = identity;
    throw mappingInvalid(`La preuve d’identité ${entityType}/${cloudId} désigne un autre compte local.`);
  }
  if (known && revisionOf(identity) <= revisionOf(known)) {
    if (revisionOf(identity) === revisionOf(known)) assertSameValues(known, remote);
    return emptyPlan();
  }
  const { plan, fields } = mergeFields(known?.fields ?? {}, local, remote, denied, postponed, resetHere);
  storeState(identity, fields);
  return plan;
}

function assertSameValues({ fields }: MergeState, remote: Values): void {
  if (Object.entries(remote).every(([field, value]) => fields[field]?.remoteHash === fingerprint(value))) return;
  throw new AppError(
    "SYNC_USERS_RBAC_REVISION_INVALID",
    "Une même révision Cloud contient deux versions différentes des accès.",
  );
}

export function rememberConfirmedRbacValues(identity: MergeIdentity, local: Values, confirmed: Values): void {
  if (!revisionOf(identity)) return;
  const known = findMergeState(identity);
  if (known && known.localId !== identity.localId) {
    throw mappingInvalid("La confirmation Cloud désigne une autre identité locale.");
  }
  if (revisionOf(identity) > revisionOf(known)) {
    storeState(identity, confirmFields(known?.fields ?? {}, local, confirmed));
  }
}

/** An administrator has given these fields of a role the cloud's values. */
export function acknowledgeCloudRbacRoleFields(identity: MergeIdentity, values: Values): void {
  if (!revisionOf(identity) || identity.entityType !== "Role") {
    throw invalidBaseline("Preuve de révision des droits invalide.");
  }
  const known = findMergeState(identity);
  if (known && (known.localId !== identity.localId || known.storeRevision !== identity.storeRevision)) {
    throw invalidBaseline("La preuve des droits a changé pendant leur vérification.");
  }
  const fields = { ...known?.fields };
  for (const [field, value] of Object.entries(values)) {
    const localHash = fingerprint(value);
    if ((fields[field]?.remoteHash ?? localHash) !== localHash) {
      throw invalidBaseline("Les droits locaux ne correspondent pas à la preuve Cloud.");
    }
    fields[field] = convergedAt(localHash);
  }
  storeState(identity, fields);
}

/** The cloud's values are applied, or a later local change has made them obsolete. */
export function settleFields({ fields, ...identity }: MergeState, names: readonly string[]): void {
  const settled = names.flatMap((name) => (fields[name] ? [[name, convergedAt(fields[name].remoteHash)]] : []));
  storeState(identity, { ...fields, ...Object.fromEntries(settled) });
}

/**
 * The fields that go out with the cloud's value, and not with the one that they have here. Earlier versions of the
 * application left two resets of a credential in conflict. The next reset ends that.
 */
export const guardedFields = ({ fields }: MergeState): string[] =>
  Object.entries(fields).flatMap(([field, state]) =>
    isUnderReview(state) && !(state.conflict && isCredential(field)) ? [field] : [],
  );

/**
 * Those that an administrator can make equal. The first user keeps the password and PIN of the first till there, whatever
 * other tills give that user.
 */
export const fieldsUnderReview = (state: MergeState): string[] =>
  guardedFields(state).filter((field) => !(isCredential(field) && isProtected(state.fields[field])));

/** The state ties the cloud's user to another local account, which had the same username. */
export const isCollision = (state: MergeState): boolean => fieldsUnderReview(state).includes("identity");

export function forgetMergeState({ cloudStoreId, entityType, cloudId }: CloudRecord): void {
  getDatabaseClient().delete("CloudRbacMergeState", { cloudStoreId, entityType, cloudId });
}

/** Empty when the state is newer than the revision that is asked about. */
export function cloudRbacReviewFields(record: CloudRecord): string[] {
  const known = findMergeState(record);
  if (!known || (revisionOf(record) && revisionOf(known) > revisionOf(record))) return [];
  return fieldsUnderReview(known).sort();
}
