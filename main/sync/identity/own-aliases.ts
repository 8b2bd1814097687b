// A register, user or product that was here before its cloud copy keeps its local id, and this workstation's sales name
// it by that id. Aliases tell the other workstations which record is meant.
import type { Row } from "../../../schema/tables.ts";
import { compareCollated } from "../../../shared/canonical-json.ts";
import { type DatabaseClient, getDatabaseClient, transaction } from "../../database/client.ts";
import { among, type Sql, sql } from "../../database/layer/index.ts";
import type { CloudSettings } from "../connection/settings.ts";
import {
  type Alias,
  aliasPayloadSchema,
  aliasSchema,
  type ReferenceType,
  referenceTypeNames,
  referenceTypes,
} from "../contract/alias-payload.ts";
import { plainDigest } from "../contract/digests.ts";
import { type LocalSyncEvent, payloadHead, payloadRows, rowChunks } from "../contract/envelope.ts";
import { eventTypes } from "../contract/event-types.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { enqueueLocalEvent } from "../queue/outbox.ts";
import type { InboxRow } from "../queue/rows.ts";
import { type AliasScope, appliedEvents, type Proof, provenTarget, readProof, scopedStoreId } from "./alias-proof.ts";
import { resolveSyncDependencyId, unlessRefused } from "./dependencies.ts";

type Mapping = Pick<Row<"CloudEntityMap">, "localId" | "cloudId">;

const eventType = "REFERENCE_ALIASES_V1";

/** What the aliases were last built from. Building them reads every mapping, which is too much after each sale. */
const lastSources = new WeakMap<DatabaseClient, string>();

/** A run that a user asked for always builds them. */
export async function queueReferenceAliases(
  settings: CloudSettings,
  user: { storeId: string; userId: string } | null,
): Promise<void> {
  const sources = aliasSources(settings);
  if (!user && sources === lastSources.get(getDatabaseClient())) return;
  const events = await inSlices(buildReferenceAliasEvents(settings, user?.storeId));
  transaction(() => {
    for (const event of events) enqueueLocalEvent({ ...event, actorUserId: user?.userId });
  });
  lastSources.set(getDatabaseClient(), sources);
}

/** A new alias or proof comes only with a version of the registers, the users or the catalog. */
function aliasSources({ storeId, deviceId }: CloudSettings): string {
  const aggregateTypes = Object.values(referenceTypes).map(({ proofType }) => eventTypes[proofType].aggregateType);
  const versions = getDatabaseClient().query(sql`
    SELECT total(cloudVersion) FROM SyncAggregateCheckpoint WHERE aggregateType ${among(aggregateTypes)}`);
  return JSON.stringify([storeId, deviceId, versions]);
}

/** The same aliases always give the same keys. One that can't be proven yet is left out. */
export function* buildReferenceAliasEvents(
  { storeId: cloudStoreId, deviceId }: CloudSettings,
  localStoreId?: string | null,
): Steps<LocalSyncEvent[]> {
  if (!cloudStoreId || !deviceId) return [];
  aliasPayloadSchema.shape.cloudStoreId.parse(cloudStoreId);
  aliasPayloadSchema.shape.sourceDeviceId.parse(deviceId);
  const scope = { cloudStoreId, storeId: scopedStoreId(cloudStoreId, localStoreId), publisherId: deviceId };
  const registers = newestRegisters();
  const order = proofOrder(registers?.id ?? "");
  const aliases: Alias[] = [];
  for (const entityType of referenceTypeNames) aliases.push(...(yield* provenAliases(entityType, scope, order)));
  aliases.sort((one, other) => compareCollated(one.entityType, other.entityType) || compareCollated(one.id, other.id));
  return aliases.length === 0 ? [] : rowChunks(aliases).map((rows) => aliasEvent(rows, scope, registers?.remoteId));
}

function aliasEvent(
  rows: Alias[],
  { cloudStoreId, publisherId }: AliasScope,
  registersId: InboxRow["remoteId"] | undefined,
): LocalSyncEvent {
  const { aggregateType } = eventTypes[eventType];
  const payload = { ...payloadHead(eventType, cloudStoreId), sourceDeviceId: publisherId, rows };
  const digest = plainDigest([payload, registersId]);
  const key = `reference-aliases:v1:${digest}`;
  return {
    eventType,
    aggregateType,
    aggregateId: `reference-aliases:${digest}`,
    operationId: key,
    idempotencyKey: key,
    payload,
  };
}

/**
 * A workstation that joins has only the newest version of each record, and none of the aliases that were sent before. But
 * each activation code changes the registers and devices, and all aliases are then sent again with the newest proofs.
 */
const newestRegisters = () =>
  getDatabaseClient().query<Pick<InboxRow, "id" | "remoteId">>(sql`
    SELECT id, remoteId FROM SyncInbox
    WHERE changeType = 'REGISTERS_DEVICES_SNAPSHOT_V1' AND status = 'APPLIED' ORDER BY +id DESC LIMIT 1`)[0];

/** Versions that came since are tried last, or every change of the catalog would send its aliases again. */
function proofOrder(registersRowId: string): Sql {
  const isLater = sql`+id > ${registersRowId}`;
  return sql`${isLater}, iif(${isLater}, id, NULL), +id DESC`;
}

/** One alias per local id. */
function* provenAliases(entityType: ReferenceType, scope: AliasScope, order: Sql): Steps<Alias[]> {
  const mappings = getDatabaseClient().query<Mapping>(
    sql`SELECT cloudId, localId FROM CloudEntityMap WHERE entityType = ${entityType} AND localId <> cloudId`,
  );
  if (mappings.length === 0) return [];
  const localIds = new Map<unknown, string>(mappings.map(({ cloudId, localId }) => [cloudId, localId]));
  const unproven = new Set(localIds.values());
  const { proofType, entity } = referenceTypes[entityType];
  const aliases: Alias[] = [];
  for (const event of appliedEvents(scope.cloudStoreId, proofType, order)) {
    yield;
    const proof = event.sourceDeviceId === scope.publisherId ? null : unlessRefused(() => readProof(event.remoteId));
    if (!proof) continue;
    for (const row of payloadRows(proof.payloadJson)) {
      const id = row.entity === entity && localIds.get(row.id);
      const alias =
        id && unproven.has(id) && aliasSchema.safeParse({ id, entityType, cloudId: row.id, ...originOf(proof) }).data;
      if (!alias || !isProven(alias, scope, proof)) continue;
      aliases.push(alias);
      unproven.delete(alias.id);
    }
    if (unproven.size === 0) break;
  }
  return aliases;
}

const originOf = ({ remoteId, storeRevision, changeType }: InboxRow) => ({
  sourceEventId: remoteId,
  sourceRevision: storeRevision,
  sourceEventType: changeType,
});

/** Makes the checks that a receiver makes, so that no alias is sent that it would refuse. */
function isProven(alias: Alias, scope: AliasScope, proof: Proof): boolean {
  const ownId = () =>
    resolveSyncDependencyId(alias.entityType, alias.id, { storeId: scope.storeId, sourceDeviceId: null }, false);
  return unlessRefused(() => provenTarget(alias, scope, proof) === alias.id && ownId() === alias.id) ?? false;
}
