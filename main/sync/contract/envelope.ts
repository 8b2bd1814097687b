// The form of an event and of its payload.
import { z } from "zod";
import { isRecord, type JsonObject, readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { type EnvelopedEventType, type EventType, eventTypes } from "./event-types.ts";

/** The `schemaVersion` of payloads and queue rows. The version of the HTTP exchange is another number. */
export const payloadSchemaVersion = 1;
/** A collection travels in chunks of this many rows, and no payload holds more. */
export const collectionChunkSize = 100;

/** An outgoing event before it is queued. */
export interface LocalSyncEvent<Payload = unknown> {
  eventType: EventType;
  aggregateType?: string | null | undefined;
  aggregateId?: string | null | undefined;
  operationId?: string | null | undefined;
  /** Identifies the content: the outbox holds one row per key. */
  idempotencyKey: string;
  payload: Payload;
  /** Tells whether an image has changed. It is kept on this workstation and never sent. */
  projectionFingerprint?: string | undefined;
}

/** All that the cloud asks of a row. */
export const identifiedRowSchema = z.looseObject({ id: z.string().min(1).max(300) });

export const envelopeSchema = z.strictObject({
  schemaVersion: z.literal(payloadSchemaVersion),
  module: z.string().min(1),
  cloudStoreId: z.string().min(1).max(120),
  rows: z.array(z.record(z.string(), z.unknown())).max(collectionChunkSize),
});

export interface Envelope<Row = Record<string, unknown>> {
  schemaVersion: typeof payloadSchemaVersion;
  module: string;
  cloudStoreId: string;
  rows: Row[];
}

/** The members with which every payload begins, but for the announcement of a sale. */
export const payloadHead = (type: EnvelopedEventType, cloudStoreId: string) =>
  ({ schemaVersion: payloadSchemaVersion, module: eventTypes[type].module, cloudStoreId }) as const;

export const envelopeOf = <Row>(type: EnvelopedEventType, cloudStoreId: string, rows: Row[]): Envelope<Row> => ({
  ...payloadHead(type, cloudStoreId),
  rows,
});

/** The rows of a stored payload, unchecked. A payload that can't be read has none. */
export function payloadRows(payloadJson: string): JsonObject[] {
  const { rows } = recordOrEmpty(readJson(payloadJson));
  return Array.isArray(rows) ? rows.filter(isRecord) : [];
}

/** An empty collection is one chunk without rows. */
export function rowChunks<Row>(rows: readonly Row[]): Row[][] {
  const length = Math.max(1, Math.ceil(rows.length / collectionChunkSize));
  return Array.from({ length }, (_, chunk) =>
    rows.slice(chunk * collectionChunkSize, (chunk + 1) * collectionChunkSize),
  );
}

/** The aggregate id of a chunk is the cloud store's id, a colon and the chunk's number. */
export const isChunkOf = (cloudStoreId: string, aggregateId: string | null | undefined): aggregateId is string =>
  /^(.*):(?:0|[1-9]\d*)$/s.exec(aggregateId ?? "")?.[1] === cloudStoreId;
