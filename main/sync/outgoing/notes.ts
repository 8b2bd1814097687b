// A note is a small fact that synchronisation keeps about a record, such as the hash that was last sent or received.
// Notes are the rows of `SyncProjectionState`, and commit or roll back with what they describe.
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";

export const readNote = (type: string, id: string): string | null =>
  getDatabaseClient().one("SyncProjectionState", { aggregateType: type, aggregateId: id })?.fingerprint ?? null;

/** The notes of one type by id: those of the given ids, or all. */
export function readNotes(type: string, ids?: readonly string[]): Map<string, string> {
  const notes = getDatabaseClient().query<{ aggregateId: string; fingerprint: string }>(sql`
    SELECT aggregateId, fingerprint FROM SyncProjectionState
    WHERE aggregateType = ${type} ${ids ? sql`AND aggregateId ${among(ids)}` : sql``}`);
  return new Map(notes.map(({ aggregateId, fingerprint }) => [aggregateId, fingerprint]));
}

export function writeNote(type: string, id: string, fingerprint: string): void {
  const note = { aggregateType: type, aggregateId: id, fingerprint };
  getDatabaseClient().upsert("SyncProjectionState", ["aggregateType", "aggregateId"], note, { fingerprint });
}

export function deleteNotes(type: string, ids: readonly string[]): void {
  getDatabaseClient().run(
    sql`DELETE FROM SyncProjectionState WHERE aggregateType = ${type} AND aggregateId ${among(ids)}`,
  );
}
