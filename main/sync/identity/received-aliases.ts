// The aliases of another workstation are kept under its device id, and count only while one of its operations is
// applied.
import { readJson, stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import type { ReceivedEvent } from "../appliers/received-event.ts";
import { type Alias, aliasPayloadSchema, isRedundantAlias, type ReferenceType } from "../contract/alias-payload.ts";
import { payloadRows } from "../contract/envelope.ts";
import { eventTypes } from "../contract/event-types.ts";
import { referenceAliasEntityType } from "../contract/source-device.ts";
import type { InboxRow } from "../queue/rows.ts";
import { inboxRowsOfEvent } from "../queue/stored-events.ts";
import { type AliasScope, appliedEvents, proofInvalid, provenTarget, scopedStoreId } from "./alias-proof.ts";
import { type AwaitedDependency, resolveSyncDependencyId, unlessRefused } from "./dependencies.ts";
import { addMapping, mappedLocalId, mappingInvalid } from "./entity-map.ts";
import { boundStoreId } from "./local-store.ts";

/** What the publisher's id means here at present. */
const currentTarget = ({ entityType, id }: Alias, { storeId, publisherId }: AliasScope) =>
  resolveSyncDependencyId(entityType, id, { storeId, sourceDeviceId: publisherId }, false);

export function applyReferenceAliases(event: ReceivedEvent): void {
  const { cloudStoreId, sourceDeviceId: publisherId, rows } = readAliases(event);
  const scope = { cloudStoreId, storeId: scopedStoreId(cloudStoreId), publisherId };
  const proven = rows.flatMap((alias, index) => {
    if (isRedundantAlias(alias, index, rows)) {
      throw proofInvalid("Une correspondance est redondante ou ambiguë dans cet événement.");
    }
    // The proof was pruned, or is older than this workstation's copy of the journal. It will never come.
    if (inboxRowsOfEvent(alias.sourceEventId).length === 0) return [];
    const target = provenTarget(alias, scope);
    if ((currentTarget(alias, scope) ?? target) === target) return { ...alias, target };
    throw mappingInvalid(`La correspondance ${alias.entityType}/${alias.id} désigne déjà une autre entité locale.`);
  });
  for (const { entityType, id, target } of proven) {
    addMapping(referenceAliasEntityType(publisherId, entityType), id, target);
  }
}

/** Whether the proof of an alias is here, but not applied yet. A conflict can hold it back for days. */
export function awaitsProof({ changeType, payloadJson }: Pick<InboxRow, "changeType" | "payloadJson">): boolean {
  if (changeType !== "REFERENCE_ALIASES_V1") return false;
  const proofIds = new Set(payloadRows(payloadJson).map(({ sourceEventId }) => stringValue(sourceEventId)));
  return [...proofIds]
    .flatMap(inboxRowsOfEvent)
    .some(({ status, failureClass }) => status === "PENDING" || status === "FAILED" || failureClass === "DEPENDENCY");
}

function readAliases({ payloadJson, sourceStoreId, sourceDeviceId }: ReceivedEvent) {
  const json = readJson(payloadJson);
  if (json === undefined) throw proofInvalid("Les correspondances reçues sont illisibles.");
  const payload = aliasPayloadSchema.safeParse(json).data;
  if (!payload) throw proofInvalid("Le format des correspondances reçues est invalide.");
  if (payload.cloudStoreId === sourceStoreId && payload.sourceDeviceId === sourceDeviceId) return payload;
  throw proofInvalid("Le magasin ou l’appareil des correspondances ne correspond pas à l’événement Cloud.");
}

/**
 * What the sender's id means here: its alias, or one that has arrived but is not applied yet. A workstation sends its
 * first change of the catalog and the aliases for it together.
 */
export function aliasTarget(entityType: ReferenceType, id: string, { publisherId, ...scope }: AliasScope) {
  const applied = mappedLocalId(referenceAliasEntityType(publisherId, entityType), id);
  if (applied) return applied;
  const waiting = { changeType: "REFERENCE_ALIASES_V1", sourceDeviceId: publisherId, status: is({ in: unapplied }) };
  for (const event of getDatabaseClient().many("SyncInbox", waiting)) {
    const rows = unlessRefused(() => readAliases(event).rows) ?? [];
    const alias = rows.find((row) => row.entityType === entityType && row.id === id);
    const target = alias && unlessRefused(() => provenTarget(alias, { ...scope, publisherId }));
    if (target) return target;
  }
  return null;
}

const unapplied = ["PENDING", "FAILED"] as const;

/** Whether the sender's id has an alias here whose event and proof are both still in the inbox. */
export function hasAppliedReferenceAlias(dependency: AwaitedDependency): boolean {
  const { cloudStoreId, entityType, cloudId, sourceDeviceId: publisherId } = dependency;
  const storeId = boundStoreId(cloudStoreId);
  const stored = publisherId && mappedLocalId(referenceAliasEntityType(publisherId, entityType), cloudId);
  if (!storeId || !stored) return false;
  const scope = { cloudStoreId, storeId, publisherId };
  return [...appliedEvents(cloudStoreId, "REFERENCE_ALIASES_V1")].some((event) => {
    if (event.sourceDeviceId !== publisherId) return false;
    if (event.aggregateType !== eventTypes.REFERENCE_ALIASES_V1.aggregateType) return false;
    return unlessRefused(() => {
      const [alias, second] = readAliases(event).rows.filter(
        (row) => row.entityType === entityType && row.id === cloudId,
      );
      if (!alias || second || alias.cloudId === cloudId) return false;
      return provenTarget(alias, scope) === stored && currentTarget(alias, scope) === stored;
    });
  });
}
