// An applier writes one received event into the shop's tables. It runs inside the caller's transaction, and refuses the
// whole event by throwing.
import { z } from "zod";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";
import { envelopeSchema, identifiedRowSchema } from "../contract/envelope.ts";
import { type EnvelopedEventType, eventTypes } from "../contract/event-types.ts";
import { resolveLocalCloudStore } from "../identity/local-store.ts";
import type { InboxRow } from "../queue/rows.ts";

/** An inbox row, or a local event that is presented as one. */
export type ReceivedEvent = Pick<InboxRow, "changeType" | "payloadJson" | "sourceStoreId"> &
  Partial<
    Pick<
      InboxRow,
      "sourceDeviceId" | "storeRevision" | "aggregateType" | "aggregateId" | "aggregateVersion" | "remoteId"
    >
  > & {
    /** The rows that are left out, since their records stay as they are here. They still tell which ones the sender has. */
    leftOutRows?: readonly JsonObject[];
  };

/** The paths of what was written for an event before its transaction: an image, or a backup package. */
export type EventFiles = readonly (string | null | undefined)[];

export type Applier = (event: ReceivedEvent, files: EventFiles) => void;

const rowsSchema = z.array(identifiedRowSchema);

/** Only the id of a row is checked. The data layer refuses a member that its column can't hold. */
export type ReceivedRow = z.infer<typeof rowsSchema>[number];

/** The rows of a child list. An absent list is empty. */
export const receivedRows = (list: unknown): ReceivedRow[] => rowsSchema.parse(list ?? []);

export const rowsTagged = (entity: string, rows: readonly ReceivedRow[]): ReceivedRow[] =>
  rows.filter((row) => row.entity === entity);

export function assertSameStore(event: ReceivedEvent, cloudStoreId: string, message: string): void {
  if (event.sourceStoreId && event.sourceStoreId !== cloudStoreId) {
    throw new AppError("SYNC_STORE_SCOPE_MISMATCH", message);
  }
}

export function parsedEnvelope(event: ReceivedEvent, type: EnvelopedEventType) {
  const envelope = envelopeSchema.parse(JSON.parse(event.payloadJson));
  if (envelope.module !== eventTypes[type].module) {
    throw new AppError("SYNC_MODULE_MISMATCH", `Module Cloud inattendu: ${envelope.module}.`);
  }
  assertSameStore(event, envelope.cloudStoreId, "L’événement reçu ne correspond pas au magasin Cloud configuré.");
  return envelope;
}

/** Reads the envelope and finds the local store. A store id inside a row is the sender's, and is never written. */
export function openEnvelope(event: ReceivedEvent, type: EnvelopedEventType) {
  const { cloudStoreId, rows } = parsedEnvelope(event, type);
  return { cloudStoreId, rows: rowsSchema.parse(rows), storeId: resolveLocalCloudStore(cloudStoreId).id };
}
