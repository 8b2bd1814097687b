// A row of a collection that two workstations have changed differently. All else goes on: until a person chooses, the row
// stays here as it is, and this workstation sends the cloud's row in its place.
import type { schema } from "../../../schema/tables.ts";
import { type JsonObject, safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { NewRow } from "../../database/layer/types.ts";
import { now } from "../../runtime/clock.ts";
import { type Envelope, payloadRows } from "../contract/envelope.ts";
import { fingerprintOf, type LocalRecord, type RecordKind } from "../outgoing/record-kind.ts";
import type { InboxRow } from "../queue/rows.ts";
import type { Conflict } from "./version-conflict.ts";

/** Stands in place of an aggregate's id. */
export const rowKey = ({ name }: RecordKind, id: string): string => `${name}:${id}`;

const open = { outboxId: null, status: "OPEN" } as const;

export const countRowConflicts = (): number => getDatabaseClient().count("SyncConflict", open);

const openConflict = (eventType: string, aggregateId: string) =>
  getDatabaseClient().one("SyncConflict", { eventType, aggregateId, ...open });

type Question = Omit<NewRow<typeof schema, "SyncConflict">, "id" | "status">;

/** Takes the place of an earlier question about the row, so that nobody answers one whose versions have changed. */
function ask(question: Question): void {
  closeRowConflict(question.eventType, question.aggregateId);
  getDatabaseClient().insert("SyncConflict", { ...question, detectedAt: now() });
}

/** The envelopes hold this one row as it is here and in the cloud. */
export function openRowConflict(version: InboxRow, key: string, local: Envelope, cloud: Envelope): void {
  ask({
    eventType: version.changeType,
    aggregateType: version.aggregateType ?? "",
    aggregateId: key,
    currentAggregateVersion: version.aggregateVersion,
    localPayloadJson: JSON.stringify(local),
    remotePayloadJson: JSON.stringify({ conflictReason: "AGGREGATE_VERSION", payload: cloud }),
    remoteEventId: version.remoteId,
  });
}

/** A row in conflict can be edited again. */
export function renewRowConflict(eventType: string, kind: RecordKind, { id, row }: LocalRecord): void {
  const known = openConflict(eventType, rowKey(kind, id));
  const [asked] = payloadRows(known?.localPayloadJson ?? "");
  if (!known || (asked && fingerprintOf(kind, asked) === fingerprintOf(kind, row))) return;
  const { id: _, ...question } = known;
  ask({ ...question, localPayloadJson: JSON.stringify({ ...safeJsonObject(known.localPayloadJson), rows: [row] }) });
}

export function closeRowConflict(eventType: string, key: string): void {
  const settled = { status: "RESOLVED", resolution: "ROWS_MERGED", resolvedAt: now() } as const;
  const known = openConflict(eventType, key);
  if (known) getDatabaseClient().update("SyncConflict", { id: known.id }, settled);
}

/** The cloud's side of a row conflict. Null for any other conflict. */
export function cloudPayloadOf({ remotePayloadJson }: Pick<Conflict, "remotePayloadJson">): string | null {
  const payload = safeJsonObject(remotePayloadJson)?.payload;
  return payload ? JSON.stringify(payload) : null;
}

/** The cloud's rows by their keys. */
export function rowsInConflict(eventType: string): Map<string, JsonObject> {
  const conflicts = getDatabaseClient().many("SyncConflict", { eventType, ...open });
  return new Map(
    conflicts.flatMap((conflict) =>
      payloadRows(cloudPayloadOf(conflict) ?? "").map((row): [string, JsonObject] => [conflict.aggregateId, row]),
    ),
  );
}
