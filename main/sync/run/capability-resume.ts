// Every contact with the cloud tells what this workstation may send. What it may not leaves the queue, and an event that
// was refused for a missing capability is sent again once the cloud confirms that capability.
import { safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { ifGiven, is } from "../../database/layer/index.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { sha256, stablePayloadHash } from "../contract/digests.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { mayPush, writeCapabilityForEvent } from "../contract/event-types.ts";
import { validSyncPayload } from "../contract/payload-shape.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { noteCapabilities, refusals } from "../kept-changes.ts";
import { sanitizeCloudDiagnosticMetadata } from "../log/metadata-redaction.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { withdrawKeptChanges } from "../outgoing/withdrawal.ts";
import { createQuarantineScan } from "../queue/quarantine-scan.ts";
import { type OutboxRow, previousQuarantine } from "../queue/rows.ts";
import type { JournalPullResult } from "./journal-pull.ts";

const pageSize = 100;
const nextRefusedRows = createQuarantineScan(pageSize, (afterId) =>
  getDatabaseClient().many(
    "SyncOutbox",
    {
      status: "QUARANTINED",
      failureClass: "AUTH",
      lastError: is({ in: refusals }),
      id: is({ gt: ifGiven(afterId) }),
    },
    { orderBy: { id: "asc" }, take: pageSize },
  ),
);

const resumeAuthorizedCloudOutbox = (cloudStoreId: string, capabilities: readonly string[]): number =>
  transaction(() => {
    const sendable = nextRefusedRows(cloudStoreId).filter((row) => mayPush(row.eventType, capabilities));
    return sendable.filter((row) => belongsToStore(row, cloudStoreId) && resumeOnce(row, cloudStoreId)).length;
  });

function belongsToStore({ eventType, payloadJson }: OutboxRow, cloudStoreId: string): boolean {
  const payload = safeJsonObject(payloadJson);
  if (!payload || !validSyncPayload(eventType, payload)) return false;
  // The announcement of a sale names the store as this workstation does.
  if (eventType === "SALE_CREATED") return payload.storeId === boundStoreId(cloudStoreId);
  return payload.schemaVersion === payloadSchemaVersion && payload.cloudStoreId === cloudStoreId;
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

/** Returns how many refused events are back in the queue. */
export const takeCapabilities = ({ storeId, deviceId }: CloudSettings, capabilities: readonly string[]): number =>
  transaction(() => {
    if (!storeId || !deviceId) return 0;
    noteCapabilities(deviceId, capabilities);
    withdrawKeptChanges();
    return resumeAuthorizedCloudOutbox(storeId, capabilities);
  });

/** Also logs once what the cloud allows this device. */
export function recordCapabilities(settings: CloudSettings, page: JournalPullResult): void {
  const { storeId, deviceId, organizationId, apiUrl } = settings;
  if (!storeId || !page.capabilities) return;
  const capabilities = [...new Set(page.capabilities)].sort();
  const referenceAliasesVersion = page.referenceAliasesVersion ?? 0;
  const evidence = { phase: "CLOUD_CAPABILITIES", storeId, deviceId, capabilities, referenceAliasesVersion };
  const id = `cloud-capabilities:${stablePayloadHash({ ...evidence, organizationId, apiUrl })}`;
  const message = "Autorisations de synchronisation confirmées par le Cloud.";
  createSyncLogOnce(id, "INFO", message, sanitizeCloudDiagnosticMetadata(evidence));
  takeCapabilities(settings, capabilities);
}
