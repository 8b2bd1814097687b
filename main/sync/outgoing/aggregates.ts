// Modules that send one event per changed record.
import { plainDigest, sha256 } from "../contract/digests.ts";
import { envelopeOf } from "../contract/envelope.ts";
import { type EnvelopedEventType, eventTypes } from "../contract/event-types.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { findCheckpoint } from "../queue/checkpoints.ts";
import type { OutgoingEvent } from "../queue/outbox.ts";
import { isInvalidOperation } from "./intentions.ts";
import type { OutgoingModule, Round } from "./module.ts";
import { owedIds, setOwed } from "./owed.ts";
import { compareWithNotes, type LocalRecord, noteRecord, type RecordKind, readAndTidy } from "./record-kind.ts";
import type { Steps } from "./slices.ts";

/**
 * A module can pass its own builder to `aggregateModule` and still share its paging, notes and
 * owed marks.
 */
export type EventBuilder = (type: EnvelopedEventType, cloudStoreId: string, record: LocalRecord) => OutgoingEvent;

/**
 * Both ids end in the digest of the row: an unchanged row gets the same ids again, a changed one
 * gets new ones. A row that goes from X to Y and back to X returns to the ids of X.
 */
export const aggregateEvent: EventBuilder = (eventType, cloudStoreId, { id, row }) => {
  const { module, aggregateType } = eventTypes[eventType];
  const digest = plainDigest(row);
  return {
    eventType,
    aggregateType,
    aggregateId: id,
    operationId: `${module.toLowerCase()}:${id}:${digest}`,
    idempotencyKey: `${module.toLowerCase()}:${cloudStoreId}:${id}:${digest}`,
    payload: envelopeOf(eventType, cloudStoreId, [row]),
  };
};

export function aggregateModule(
  eventType: EnvelopedEventType,
  kinds: readonly RecordKind[],
  eventOf = aggregateEvent,
): OutgoingModule {
  function* sendKind(kind: RecordKind, round: Round): Steps {
    // Read once per pass. A record that becomes owed later is not in this set, so its mark stays
    // for the next pass.
    const owed = new Set(owedIds(kind));
    for (const ids of round.idPages(kind)) {
      const records = readAndTidy(kind, ids, round.storeId);
      yield;
      for (const record of compareWithNotes(kind, records)) {
        // An outline is held back from a forced pass alone. If it has changed or is owed, it still
        // goes out.
        const isForced = round.isForced && !isSaleOutline(eventType, record);
        if (!record.isChanged && !owed.has(record.id) && !isForced) continue;
        // The note follows the queueing, so a record that could not be queued is not taken for
        // sent.
        if (queueIfValid(eventOf(eventType, round.cloudStoreId, record), round)) noteRecord(kind, record);
        yield;
      }
      // The marks go after the whole page. If the steps stop halfway, its owed records are still
      // owed and are tried again.
      for (const id of ids) if (owed.has(id)) setOwed(kind, id, false);
      yield;
    }
  }
  return {
    eventType,
    kinds,
    *sendRecords(round) {
      for (const kind of kinds) yield* sendKind(kind, round);
    },
  };
}

/**
 * A damaged sale or cash session must not keep the other records back. Without a note, each full pass tries it again.
 */
function queueIfValid(event: OutgoingEvent, round: Round): boolean {
  try {
    round.queue(event);
    return true;
  } catch (error) {
    // Any other error ends the pass, as it says nothing about this one record.
    if (!isInvalidOperation(error)) throw error;
    const { eventType, aggregateType, aggregateId, idempotencyKey } = event;
    const metadata = { phase: "MATERIALIZATION", eventType, aggregateType, aggregateId, errorCode: error.code };
    // The key contains the row's digest, so the same damaged state is logged once, and again after
    // the row has changed.
    createSyncLogOnce(`invalid-operation:${sha256(idempotencyKey)}`, "ERROR", error.message, metadata);
    return false;
  }
}

/** A sale that was only announced lacks its taxes and promotions. Publishing it would replace the whole one. */
const isSaleOutline = (eventType: EnvelopedEventType, { id, row }: LocalRecord): boolean =>
  eventType === "SALE_AGGREGATE_V1" &&
  row.syncStatus === "SYNCED" &&
  row.taxModeSnapshot === null &&
  !findCheckpoint({ aggregateType: eventTypes[eventType].aggregateType, aggregateId: id });
