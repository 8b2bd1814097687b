// Which local category a received one is. An id that both workstations have stands for the same category, whatever its
// name. Only one that each has entered by itself is found by its name and parent.
import { tables } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { anything, is, sql } from "../../database/layer/index.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";
import { writeCloudData } from "../outgoing/cloud-writes.ts";
import { noteTypes, readNote } from "../outgoing/notes.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, rowsTagged } from "./received-event.ts";
import { date, fieldsOf, localIdOf, rowExists } from "./row-writing.ts";

/** Call it with the whole event, before it is applied: all its rows tell which categories the sender has. */
export function settleCategoryIds(event: ReceivedEvent): void {
  if (event.changeType !== "CATALOG_SNAPSHOT_V1") return;
  const { storeId, rows } = openEnvelope(event, "CATALOG_SNAPSHOT_V1");
  const categories = rowsTagged("CATEGORY", rows);
  const sentIds = categories.map((row) => localIdOf("Category", row));
  // One that is found can be the parent of others.
  while (categories.some((row) => findTwin(row, event, storeId, sentIds)));
}

function findTwin(row: ReceivedRow, event: ReceivedEvent, storeId: string, sentIds: readonly string[]): boolean {
  if (rowExists("Category", localIdOf("Category", row))) return false;
  const { name, kind = "PRODUCT", deletedAt } = fieldsOf("Category", row, ["name", "kind", "deletedAt"]);
  const parentId = mappedLocalId("Category", row.parentId);
  // The name of a deleted root can be used again, so there it identifies living categories only. Below another category a
  // name is unique, and says nothing until that one is known.
  if (parentId === null && (row.parentId || deletedAt)) return false;
  const sameName = { storeId, kind, name, parentId, deletedAt: parentId ? anything : null };
  const twin = getDatabaseClient().one("Category", { ...sameName, id: is({ notIn: sentIds }) });
  if (!twin || isInOtherChunk(twin.id, event)) return false;
  if (isUnsent(twin.id)) writeCloudData(() => takeId(twin.id, row));
  // Earlier versions of the application kept their own id for a category that the cloud had under another.
  else rememberCloudEntityId("Category", row.id, twin.id);
  return true;
}

/** The sender then has it as well. More than a hundred categories fill several chunks. */
const isInOtherChunk = (id: string, { aggregateId }: ReceivedEvent): boolean =>
  getDatabaseClient().query(sql`
    SELECT 1 FROM SyncInbox WHERE changeType = 'CATALOG_SNAPSHOT_V1' AND aggregateId <> ${aggregateId}
      AND instr(payloadJson, ${`"id":"${id}"`}) > 0 LIMIT 1`).length > 0;

/** The cloud does not have it yet. */
function isUnsent(id: string): boolean {
  const kind = { name: "Category" };
  return !(readNote(noteTypes.unsentEdit(kind), id) ?? readNote(noteTypes.record(kind), id));
}

/** All workstations then know the category by one id, also after one of them has renamed it. */
function takeId(formerId: string, { id, createdAt }: ReceivedRow): void {
  const db = getDatabaseClient();
  db.run(sql`PRAGMA defer_foreign_keys = ON`);
  db.update("Category", { id: formerId }, { id, createdAt: date(createdAt) });
  for (const [table, { columns }] of Object.entries(tables)) {
    for (const [field, { traits }] of Object.entries(columns)) {
      if (traits.reference?.table === "Category") db.byName.update(table, { [field]: formerId }, { [field]: id });
    }
  }
  db.update("SyncProjectionState", { aggregateId: formerId }, { aggregateId: id });
  db.update("CloudEntityMap", { entityType: "Category", localId: formerId }, { localId: id });
  rememberCloudEntityId("Category", id, id);
  // What was queued names the former id.
  for (const type of ["CATALOG_SNAPSHOT_V1", "PROMOTIONS_SNAPSHOT_V1"]) oweCollection(type);
}
