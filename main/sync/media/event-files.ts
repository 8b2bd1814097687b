// Images and backup chunks bring files. These are written before the transaction that applies their event.
import type { EventFiles, ReceivedEvent } from "../appliers/received-event.ts";
import { withReceivedChunk } from "./backup-reception.ts";
import { backupEventType } from "./backup-transfer.ts";
import { isImageEventType } from "./image-payload.ts";
import { withReceivedImage } from "./image-reception.ts";

export const carriesFiles = (type: string): boolean => isImageEventType(type) || type === backupEventType;

/** `apply` must throw unless it has applied the event: when it returns, what the event replaces is deleted. */
export async function withEventFiles<T>(event: ReceivedEvent, apply: (files: EventFiles) => T): Promise<T> {
  const type = event.changeType;
  if (isImageEventType(type)) return withReceivedImage(event, type, apply);
  return type === backupEventType ? withReceivedChunk(event, apply) : apply([]);
}
