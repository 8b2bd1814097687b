// Stores received events. One that this workstation can't apply is kept too, so that the cursor can move past it.
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { stringValue, wholeNumber } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { enabledIncomingEventTypes, isSupportedEventType } from "../contract/event-types.ts";
import { canonicalRevision, parseRevision } from "../contract/revisions.ts";
import { compactPayload } from "../media/event-files.ts";
import type { CloudJournalItem } from "../transport/journal-page.ts";

export const skipped = {
  status: "SKIPPED",
  lastError: "Événement conservé sans application: module désactivé sur ce poste.",
} as const;

/**
 * All or nothing. The items are read one by one, so they need not be in memory together. With `strict`, which a snapshot
 * needs, an event that is not understood refuses them all. Returns how many events are new.
 */
export function persistCloudEvents(
  settings: CloudSettings,
  items: Iterable<CloudJournalItem>,
  { strict = false } = {},
): number {
  const enabledTypes: string[] = enabledIncomingEventTypes(settings.modulesJson);
  let insertedCount = 0;
  transaction(() => {
    for (const item of items) {
      const event = inboxColumnsOf(item);
      const contract = `${event.changeType} v${event.schemaVersion}`;
      const isSupported = event.schemaVersion === payloadSchemaVersion && isSupportedEventType(event.changeType);
      if (strict && !isSupported) {
        const message = `Le poste ne comprend pas le contrat obligatoire ${contract}.`;
        throw new AppError("CLOUD_BOOTSTRAP_PROTOCOL_UNSUPPORTED", message);
      }
      const state = !isSupported
        ? blocked(contract)
        : enabledTypes.includes(event.changeType)
          ? {}
          : withoutFile(event);
      if (getDatabaseClient().insertOrKeep("SyncInbox", { ...event, ...state })) insertedCount++;
    }
  });
  return insertedCount;
}

/** The backups of other workstations would fill this database. They stay in the cloud. */
const withoutFile = ({ changeType, payloadJson }: { changeType: string; payloadJson: string }) => ({
  ...skipped,
  payloadJson: compactPayload(changeType, payloadJson),
});

const blocked = (contract: string) =>
  ({
    status: "BLOCKED_PROTOCOL",
    blockedAt: now(),
    failureClass: "PROTOCOL",
    lastError: `Événement Cloud conservé en attente: contrat ${contract} non supporté.`,
  }) as const;

function inboxColumnsOf(item: CloudJournalItem) {
  const storeRevision = stringValue(item.storeRevision);
  const revision = parseRevision(storeRevision);
  const schemaVersion = wholeNumber(item.schemaVersion) ?? payloadSchemaVersion;
  return {
    changeType: item.eventType.trim(),
    aggregateType: stringValue(item.aggregateType),
    aggregateId: stringValue(item.aggregateId),
    operationId: stringValue(item.operationId),
    actorUserId: stringValue(item.actorUserId),
    sourceStoreId: stringValue(item.storeId),
    sourceDeviceId: stringValue(item.deviceId),
    // A number too large for its column must not refuse the page, or the journal would stop at it for ever.
    schemaVersion: Number.isSafeInteger(schemaVersion) ? schemaVersion : Number.MAX_SAFE_INTEGER,
    storeRevision,
    storeRevisionNumber: revision !== null && revision < 2n ** 63n ? revision : null,
    aggregateVersion: canonicalRevision(stringValue(item.aggregateVersion)),
    payloadJson: canonicalJson(item.payload),
    remoteId: item.cloudEventId.trim(),
    idempotencyKey: item.idempotencyKey.trim(),
  };
}
