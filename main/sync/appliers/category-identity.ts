// Which local category a received one is. An id that both workstations have stands for the same category, whatever its
// name. Only one that each has entered by itself is found by its name and parent.
import { type Row, tables } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { anything, is, sql } from "../../database/layer/index.ts";
import { eventTypes } from "../contract/event-types.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";
import { writeCloudData } from "../outgoing/cloud-writes.ts";
import { noteTypes, readNote } from "../outgoing/notes.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, rowsTagged } from "./received-event.ts";
import { date, fieldsOf, localIdOf, rowExists } from "./row-writing.ts";

const { aggregateType: catalogAggregateType } = eventTypes.CATALOG_SNAPSHOT_V1;

/** Call it with the whole event, before it is applied: all its rows tell which categories the sender has. */
export function settleCategoryIds(event: ReceivedEvent): void {
  if (event.changeType !== "CATALOG_SNAPSHOT_V1") return;
  const { storeId, rows } = openEnvelope(event, "CATALOG_SNAPSHOT_V1");
  const categories = rowsTagged("CATEGORY", rows);
  const sentIds = categories.map((row) => localIdOf("Category", row));
  if (!categories.some((row) => findTwin(row, storeId, sentIds))) return;
  sentIds.push(...idsInOtherChunks(event));
  // One that is found can be the parent of others.
  while (categories.filter((row) => joinTwin(row, storeId, sentIds)).length > 0);
}

/** The local category that has the name of an unknown one, and which the sender does not have. */
function findTwin(row: ReceivedRow, storeId: string, sentIds: readonly string[]): Row<"Category"> | null {
  if (rowExists("Category", localIdOf("Category", row))) return null;
  const { name, kind = "PRODUCT", deletedAt } = fieldsOf("Category", row, ["name", "kind", "deletedAt"]);
  const parentId = mappedLocalId("Category", row.parentId);
  // The name of a deleted root can be used again, so there it identifies living categories only. Below another category a
  // name is unique, and says nothing until that one is known.
  if (parentId === null && (row.parentId || deletedAt)) return null;
  const sameName = { storeId, kind, name, parentId, deletedAt: parentId ? anything : null };
  return getDatabaseClient().one("Category", { ...sameName, id: is({ notIn: sentIds }) });
}

function joinTwin(row: ReceivedRow, storeId: string, sentIds: readonly string[]): boolean {
  const twin = findTwin(row, storeId, sentIds);
  if (!twin) return false;
  if (isUnsent(twin.id)) writeCloudData(() => takeId(twin.id, row));
  // Earlier versions of the application kept their own id for a category that the cloud had under another.
  else rememberCloudEntityId("Category", row.id, twin.id);
  return true;
}

/**
 * The sender has these, too. All versions of the chunks count: a category can have moved to one that is still to come, or
 * since this event. It takes a moment in a large catalog, so it is asked once, and only where a name is the same.
 */
const idsInOtherChunks = ({ aggregateId }: ReceivedEvent): string[] =>
  getDatabaseClient()
    .query<{ id: string }>(sql`
      SELECT DISTINCT member.value AS id FROM SyncInbox, json_tree(payloadJson, '$.rows') AS member
      WHERE aggregateType = ${catalogAggregateType} AND aggregateId <> ${aggregateId}
        AND instr(payloadJson, '"entity":"CATEGORY"') > 0 AND member.key = 'id' AND member.type = 'text'`)
    .map(({ id }) => id);

const [unsentEdit, record] = [noteTypes.unsentEdit({ name: "Category" }), noteTypes.record({ name: "Category" })];

/** The cloud does not have it yet. */
const isUnsent = (id: string): boolean => !(readNote(unsentEdit, id) ?? readNote(record, id));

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
  for (const aggregateType of [unsentEdit, record]) {
    db.update("SyncProjectionState", { aggregateType, aggregateId: formerId }, { aggregateId: id });
  }
  db.update("CloudEntityMap", { entityType: "Category", localId: formerId }, { localId: id });
  // An open form still names the former id.
  for (const known of [id, formerId]) rememberCloudEntityId("Category", known, id);
  // What was queued names the former id.
  for (const type of ["CATALOG_SNAPSHOT_V1", "PROMOTIONS_SNAPSHOT_V1"]) oweCollection(type);
}
