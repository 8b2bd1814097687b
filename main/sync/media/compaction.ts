// The queues keep finished events for months, but not the files inside them.
import { isRecord, type JsonObject } from "../../../shared/settings/fields.ts";
import { safeJsonObject } from "../transport/reply.ts";
import { backupEventType } from "./backup-transfer.ts";
import { isImageEventType, onlyRowOf, parseCloudImageAsset } from "./image-payload.ts";

/** The payload that is kept of an event which is applied, or confirmed by the cloud. The members keep their order. */
export function compactPayload(eventType: string, payloadJson: string): string {
  const compact = isImageEventType(eventType) ? withoutImage : eventType === backupEventType ? withoutChunk : null;
  const payload = compact && safeJsonObject(payloadJson);
  const row = onlyRowOf(payload);
  const compacted = row && compact?.(row);
  return compacted ? JSON.stringify({ ...payload, rows: [compacted] }) : payloadJson;
}

/** Only an image that can be downloaded again is dropped. */
const withoutImage = ({ imageData, ...row }: JsonObject) =>
  typeof imageData === "string" && parseCloudImageAsset(row.asset) ? row : null;

/** The queues are part of the database. If they kept the chunks, each backup would contain all earlier ones. */
const withoutChunk = ({ content: _, ...row }: JsonObject) =>
  isRecord(row.transfer) ? { ...row, transfer: { backupId: row.transfer.backupId } } : null;
