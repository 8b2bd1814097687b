// An alias counts only if a snapshot from another workstation, which was applied here, holds its cloud id.
import { isRecord, type JsonObject, readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { type Alias, identifierSchema, referenceTypes } from "../contract/alias-payload.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { type EventType, eventTypes } from "../contract/event-types.ts";
import type { InboxRow } from "../queue/rows.ts";
import { inboxRowsOfEvent } from "../queue/stored-events.ts";
import { type DependencyScope, missingDependency, resolveSyncDependencyId } from "./dependencies.ts";
import { boundStoreId } from "./local-store.ts";

/**
 * cloudStoreId is compared with the proof, and storeId limits the search for local rows.
 */
export interface AliasScope {
  cloudStoreId: string;
  storeId: string;
  /** The device whose local ids the aliases explain. */
  publisherId: string;
}

/**
 * Stands for a proof that is missing, ambiguous or unfit. A record that is not here yet gets the
 * error of missingDependency instead.
 */
export const proofInvalid = (message: string) => new AppError("SYNC_REFERENCE_ALIAS_PROOF_INVALID", message);

/** Unlike the other events, aliases never claim a store. */
export function scopedStoreId(cloudStoreId: string, requestedStoreId?: string | null): string {
  // Without a requested store, the bound one is compared with itself and passes. A cloud store
  // that is not bound is refused, and so is a request for s2 when s1 is bound.
  const storeId = boundStoreId(cloudStoreId);
  if (storeId && storeId === (requestedStoreId ?? storeId)) return storeId;
  throw new AppError(
    "SYNC_REFERENCE_ALIAS_STORE_SCOPE",
    "La correspondance du magasin Cloud doit être établie et unique avant la reprise des identités.",
  );
}

/** The event that an alias names as its proof. A hundred aliases can name the same one. */
export function readProof(sourceEventId: string | null) {
  // The second row is read only to notice it: two events under one id prove as little as none.
  const [event, second] = inboxRowsOfEvent(sourceEventId);
  if (!event || second) throw proofInvalid("Le référentiel servant de preuve est absent ou ambigu.");
  // Parsed once here. A caller with many aliases of one event can hand the result to provenTarget,
  // which otherwise reads and parses it again for each alias.
  return { ...event, payload: readJson(event.payloadJson) };
}
export type Proof = ReturnType<typeof readProof>;

/** This workstation's id for the alias's record, after checking the proof. */
export function provenTarget(alias: Alias, scope: AliasScope, proof = readProof(alias.sourceEventId)): string {
  // Comes first because the rows mean something only once the event is known to have the right
  // type, store and sender.
  assertProofEvent(proof, alias, scope);
  return referenceTarget(alias, provenReference(proof, alias, scope), scope.storeId);
}

function assertProofEvent(proof: Proof, alias: Alias, { cloudStoreId, publisherId }: AliasScope): void {
  const { proofType } = referenceTypes[alias.entityType];
  // The sender must be known and must not be the publisher, who cannot vouch for its own ids.
  // Without the Boolean test a missing sender would pass as "another device". changeType is
  // compared twice: with what the alias claims and with what its entity type requires.
  const isThatEvent =
    proof.status === "APPLIED" &&
    proof.schemaVersion === payloadSchemaVersion &&
    proof.sourceStoreId === cloudStoreId &&
    Boolean(proof.sourceDeviceId) &&
    proof.sourceDeviceId !== publisherId &&
    proof.storeRevision === alias.sourceRevision &&
    proof.changeType === alias.sourceEventType &&
    proof.changeType === proofType &&
    proof.aggregateType === eventTypes[proofType].aggregateType;
  if (isThatEvent) return;
  throw proofInvalid(
    `La preuve de correspondance ${alias.entityType}/${alias.id} ne correspond pas à un référentiel reçu et appliqué.`,
  );
}

/** The one row of the proof that has the alias's cloud id. */
function provenReference({ payload }: Proof, { entityType, cloudId }: Alias, scope: AliasScope): JsonObject {
  if (payload === undefined) throw proofInvalid("Le référentiel servant de preuve est illisible.");
  if (!isRecord(payload)) throw proofInvalid("Le référentiel servant de preuve est invalide.");
  const { proofType, entity } = referenceTypes[entityType];
  // The checks so far saw only the columns of the inbox row. The payload states its version,
  // module and store itself, and these have to agree too.
  if (
    payload.schemaVersion !== payloadSchemaVersion ||
    payload.module !== eventTypes[proofType].module ||
    payload.cloudStoreId !== scope.cloudStoreId ||
    !Array.isArray(payload.rows)
  ) {
    throw proofInvalid("Le périmètre du référentiel servant de preuve est invalide.");
  }
  // Rows that are not records are skipped, not refused. The entity is part of the match because a
  // category and a product can share an id.
  const [reference, second] = payload.rows
    .filter(isRecord)
    .filter((row) => row.entity === entity && row.id === cloudId);
  if (reference && !second) return reference;
  throw proofInvalid(`Le référentiel ne prouve pas une identité unique ${entityType}/${cloudId}.`);
}

function referenceTarget({ entityType, cloudId }: Alias, reference: JsonObject, storeId: string): string {
  // The null is deliberate: left out, sourceDeviceId would mean the sender of the event being
  // applied, and its aliases would take part in their own proof.
  const scope: DependencyScope = { storeId, sourceDeviceId: null };
  // A variant is looked up within its product. The parent is translated first, while the scope has
  // no productId yet. If the local variant then belongs to another product, the lookup throws.
  if (entityType === "ProductVariant") {
    const parentId = identifierSchema.safeParse(reference.productId).data;
    if (!parentId) throw proofInvalid("La preuve de variante ne contient pas un produit parent valide.");
    scope.productId = translated("Product", parentId, scope);
  }
  const target = translated(entityType, cloudId, scope);
  if (entityType === "Product") assertSameKind(target, cloudId, reference.kind ?? null);
  return target;
}

function translated(entityType: string, cloudId: string, scope: DependencyScope): string {
  // With false, no self row is written: checking a proof leaves the mappings as they were.
  const localId = resolveSyncDependencyId(entityType, cloudId, scope, false);
  if (!localId) throw missingDependency(entityType, cloudId);
  return localId;
}

function assertSameKind(productId: string, cloudId: string, kind: unknown): void {
  // A reference without a kind proves nothing about it, so the local product is accepted as it is.
  if (kind === null) return;
  if (kind !== "PRODUCT" && kind !== "SERVICE") {
    throw proofInvalid("Le type du produit servant de preuve est invalide.");
  }
  // The row exists, since the lookup has just found this id.
  if (getDatabaseClient().get("Product", { id: productId }).kind === kind) return;
  throw new AppError(
    "SYNC_REFERENCE_ALIAS_PRODUCT_KIND_MISMATCH",
    `Le type du produit ${cloudId} ne correspond pas au référentiel servant de preuve.`,
  );
}

/** The applied events of a type, one at a time: their payloads are large. Ids grow with time. */
export function* appliedEvents(cloudStoreId: string, changeType: EventType, order = sql`+id`): Generator<InboxRow> {
  const db = getDatabaseClient();
  // Only the ids are held in memory. The list is read when the first event is asked for, so an
  // event applied during the loop is not in it. The plus in the default order leaves the value as
  // it is, but keeps SQLite from using an index on id for the sort.
  const candidates = db.query<{ id: string }>(
    sql`SELECT id FROM SyncInbox WHERE changeType = ${changeType} AND status = 'APPLIED' ORDER BY ${order}`,
  );
  for (const { id } of candidates) {
    const event = db.get("SyncInbox", { id });
    // Events of another schema version or store are passed over without an error.
    if (event.schemaVersion === payloadSchemaVersion && event.sourceStoreId === cloudStoreId) yield event;
  }
}
