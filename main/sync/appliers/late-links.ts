// Fills in the optional references whose record has arrived since they were received.
import { type DatabaseClient, getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { unlessRefused } from "../identity/dependencies.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { allLinks } from "../identity/optional-links.ts";
import { writeCloudData } from "../outgoing/cloud-writes.ts";
import { deleteNotes, noteTypes } from "../outgoing/notes.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";

type FieldLink = (typeof allLinks)[number];
interface AwaitedReference {
  rowId: string;
  cloudId: string;
}

const pageSize = 50;

/** The last mapping that was taken into account. A module that is off can leave many references waiting for ever. */
const lastSeenMapping = new WeakMap<DatabaseClient, number>();

/** Call it at the end of each pass through the inbox. It does nothing while local changes wait to be queued. */
export async function fillInLateLinks(): Promise<void> {
  const { storeId: cloudStoreId } = ensureLocalSettings();
  const storeId = cloudStoreId && boundStoreId(cloudStoreId);
  if (storeId) await inSlices(fillInAll(storeId));
}

function* fillInAll(storeId: string): Steps {
  const db = getDatabaseClient();
  const seen = lastSeenMapping.get(db) ?? 0;
  const [{ last } = { last: 0 }] = db.query<{ last: number }>(
    sql`SELECT coalesce(max(rowid), 0) AS last FROM CloudEntityMap`,
  );
  if (last === seen) return;
  for (const link of allLinks) {
    if (seen > 0 && !hasArrivals(link, seen)) continue;
    for (let page = awaitedAfter(link, ""); page.length > 0; page = awaitedAfter(link, page.at(-1)?.rowId ?? "")) {
      if (hasPendingLocalChanges()) return;
      const awaited = page;
      writeCloudData(() => {
        for (const reference of awaited) fillIn(link, reference, storeId);
      });
      yield;
    }
  }
  lastSeenMapping.set(db, last);
}

/** Unary + keeps SQLite on the new rows instead of all rows of the type. */
const hasArrivals = ({ entityType }: FieldLink, seen: number): boolean =>
  getDatabaseClient().countFrom(sql`CloudEntityMap WHERE rowid > ${seen} AND +entityType = ${entityType}`) > 0;

const awaitedAfter = ({ table, field }: FieldLink, afterRowId: string) =>
  getDatabaseClient().query<AwaitedReference>(sql`
    SELECT aggregateId AS rowId, fingerprint AS cloudId FROM SyncProjectionState
    WHERE aggregateType = ${noteTypes.awaited(table, field)} AND aggregateId > ${afterRowId}
    ORDER BY aggregateId LIMIT ${pageSize}`);

function fillIn({ table, field, resolve }: FieldLink, { rowId, cloudId }: AwaitedReference, storeId: string): void {
  const db = getDatabaseClient().byName;
  const row = db.one(table, { id: rowId });
  if (row?.[field] === null) {
    const localId = unlessRefused(() => resolve(cloudId, { ...row, storeId }));
    if (!localId || (table === "Product" && field === "categoryId" && !canHold(localId, row.kind))) return;
    db.update(table, { id: rowId }, { [field]: localId });
  }
  deleteNotes(noteTypes.awaited(table, field), [rowId]);
}

/** A section holds items of its own kind, and a deleted one holds no services. */
function canHold(categoryId: string, kind: unknown): boolean {
  const section = getDatabaseClient().get("Category", { id: categoryId });
  return section.kind === kind && !(kind === "SERVICE" && section.deletedAt);
}
