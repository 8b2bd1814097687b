// Images and backup chunks bring files. These are written before the transaction that applies their event.
// The queues keep a finished event for months, but not the file inside it.
import { isRecord, type JsonObject, safeJsonObject } from "../../../shared/untrusted.ts";
import type { EventFiles, ReceivedEvent } from "../appliers/received-event.ts";
import { withReceivedChunk } from "./backup-reception.ts";
import { backupEventType } from "./backup-transfer.ts";
import { isImageEventType, onlyRowOf, parseCloudImageAsset } from "./image-payload.ts";
import { withReceivedImage } from "./image-reception.ts";

export const carriesFiles = (type: string): boolean => isImageEventType(type) || type === backupEventType;

/** `apply` must throw unless it has applied the event: when it returns, what the event replaces is deleted. */
export async function withEventFiles<T>(event: ReceivedEvent, apply: (files: EventFiles) => T): Promise<T> {
  const type = event.changeType;
  if (isImageEventType(type)) return withReceivedImage(event, type, apply);
  return type === backupEventType ? withReceivedChunk(event, apply) : apply([]);
}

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
  isRecord(row.transfer)
    ? { ...row, transfer: { backupId: row.transfer.backupId, sizeBytes: row.transfer.sizeBytes } }
    : null;
