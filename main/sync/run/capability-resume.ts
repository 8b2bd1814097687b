// An event that the cloud refused for a missing capability is sent again once the cloud confirms that capability.
import { safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { ifGiven, is, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { sha256, stablePayloadHash } from "../contract/digests.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { mayPush, writeCapabilityForEvent } from "../contract/event-types.ts";
import { validSyncPayload } from "../contract/payload-shape.ts";
import { capabilityLogPrefix } from "../kept-changes.ts";
import { sanitizeCloudDiagnosticMetadata } from "../log/metadata-redaction.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { capabilityRefusals } from "../queue/due-rows.ts";
import { createQuarantineScan } from "../queue/quarantine-scan.ts";
import { type OutboxRow, previousQuarantine } from "../queue/rows.ts";
import type { JournalPullResult } from "./journal-pull.ts";

const nextParkedRows = createQuarantineScan((afterId) =>
  getDatabaseClient().many(
    "SyncOutbox",
    {
      status: "QUARANTINED",
      failureClass: "AUTH",
      lastError: is({ in: capabilityRefusals }),
      id: is({ gt: ifGiven(afterId) }),
    },
    { orderBy: { id: "asc" }, take: 100 },
  ),
);

/** Returns how many rows are back in the queue. */
export const resumeAuthorizedCloudOutbox = (cloudStoreId: string, capabilities: readonly string[]): number =>
  transaction(() => {
    const allowed = nextParkedRows(cloudStoreId).filter((row) => mayPush(row.eventType, capabilities));
    return allowed.filter((row) => belongsToStore(row, cloudStoreId) && resumeOnce(row, cloudStoreId)).length;
  });

function belongsToStore({ eventType, payloadJson }: OutboxRow, cloudStoreId: string): boolean {
  const payload = safeJsonObject(payloadJson);
  return (
    payload?.schemaVersion === payloadSchemaVersion &&
    payload.cloudStoreId === cloudStoreId &&
    validSyncPayload(eventType, payload)
  );
}

/** A cloud that confirms a capability and still refuses the event would otherwise get it at every run. */
function resumeOnce(row: OutboxRow, cloudStoreId: string): boolean {
  const { id, eventType, aggregateType, aggregateId } = row;
  const requiredCapability = writeCapabilityForEvent(eventType);
  const isFirstTime = createSyncLogOnce(
    `outbox-capability-recovery:${sha256([id, row.lastError, requiredCapability].join("\0"))}`,
    "INFO",
    "Événement remis en attente après confirmation de son autorisation Cloud.",
    {
      phase: "OUTBOX_CAPABILITY_RECOVERY",
      outboxId: id,
      eventType,
      aggregateType,
      aggregateId,
      cloudStoreId,
      requiredCapability,
      ...previousQuarantine(row),
    },
  );
  if (isFirstTime) getDatabaseClient().update("SyncOutbox", { id }, { status: "PENDING", nextRetryAt: null });
  return isFirstTime;
}

/** Logs once what the cloud allows this device, and resumes the rows that waited for it. */
export function recordCapabilities(settings: CloudSettings, page: JournalPullResult): void {
  const { storeId, deviceId, organizationId, apiUrl } = settings;
  if (!storeId || !page.capabilities) return;
  const capabilities = [...new Set(page.capabilities)].sort();
  const referenceAliasesVersion = page.referenceAliasesVersion ?? 0;
  const evidence = { phase: "CLOUD_CAPABILITIES", storeId, deviceId, capabilities, referenceAliasesVersion };
  const id = `${capabilityLogPrefix}${stablePayloadHash({ ...evidence, organizationId, apiUrl })}`;
  const message = "Autorisations de synchronisation confirmées par le Cloud.";
  transaction(() => {
    const isNew = createSyncLogOnce(id, "INFO", message, sanitizeCloudDiagnosticMetadata(evidence));
    if (!isNew) makeNewest(id);
    resumeAuthorizedCloudOutbox(storeId, capabilities);
  });
}

/** What was allowed before may be allowed again, after something else. */
function makeNewest(id: string): void {
  getDatabaseClient().run(sql`
    UPDATE SyncLog SET createdAt = ${now()} WHERE id = ${id} AND EXISTS (
      SELECT 1 FROM SyncLog AS later WHERE later.id GLOB ${`${capabilityLogPrefix}*`} AND later.createdAt > SyncLog.createdAt
    )`);
}
