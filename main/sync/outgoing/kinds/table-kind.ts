// Most records are the row of a table with all its fields and, for an aggregate, its child rows.
import type { Relation } from "../../../../schema/columns.ts";
import { schema, type TableName } from "../../../../schema/tables.ts";
import type { JsonObject } from "../../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../../database/client.ts";
import { is } from "../../../database/layer/index.ts";
import { restoreAwaitedIds } from "../../identity/optional-links.ts";
import type { Marking, RecordKind } from "../record-kind.ts";

/** The relations whose rows travel inside their parent, in the order of the payload's members. */
interface Children {
  [relation: string]: Children;
}

interface TableKindOptions extends Pick<RecordKind, "entity" | "comparedPart" | "addedLater"> {
  /** Defaults to the table's name. */
  name?: string;
  children?: Children;
  /** Further conditions. A table with a `storeId` needs none for its store. */
  where?(storeId: string): JsonObject;
  /** Makes the payload row. Null leaves the row out. */
  shape?(row: JsonObject): JsonObject | null;
}

export function tableKind(table: TableName, options: TableKindOptions = {}): RecordKind {
  const { name = table, children = {}, where, shape = (row) => row, entity, comparedPart, addedLater } = options;
  return {
    name,
    table,
    entity,
    comparedPart,
    addedLater,
    markings: [{ table, id: "ROW.id" }, ...childMarkings(table, children, (id) => id)],
    read: (ids, storeId) =>
      readRows(table, { id: is({ in: ids }), ...where?.(storeId) }, children).flatMap((stored) => {
        // The store is compared here: as a condition, it could make SQLite walk all rows of the store.
        const row = (stored.storeId ?? storeId) === storeId ? shape(stored) : null;
        return row ? [{ id: stored.id as string, row: entity ? { ...row, entity } : row }] : [];
      }),
  };
}

export const picked = (row: JsonObject, names: readonly string[]): JsonObject =>
  Object.fromEntries(names.map((name) => [name, row[name]]));

/** Rows as JSON values. Every list is ordered by id, so that all workstations build the same payload. */
export function readRows(table: string, where: JsonObject, children: Children = {}): JsonObject[] {
  const rows = getDatabaseClient().byName.many(table, where, { orderBy: { id: "asc" } });
  if (rows.length === 0) return rows;
  for (const row of rows) {
    for (const name in row) if (row[name] instanceof Date) row[name] = row[name].toISOString();
  }
  restoreAwaitedIds(table, rows);
  const parents = is({ in: rows.map((row) => row.id as string) });
  for (const [name, grandchildren] of Object.entries(children)) {
    const { to, field } = relationOf(table, name);
    const lists = Map.groupBy(readRows(to, { [field]: parents }, grandchildren), (child) => child[field]);
    for (const row of rows) row[name] = lists.get(row.id) ?? [];
  }
  return rows;
}

/** A child marks its root. `rootOf` turns the SQL for the id of a row of `table` into that for the root's id. */
function childMarkings(table: string, children: Children, rootOf: (id: string) => string): Marking[] {
  return Object.entries(children).flatMap(([name, grandchildren]) => {
    const { to, field } = relationOf(table, name);
    const rootOfChild = (id: string) => rootOf(`(SELECT "${field}" FROM "${to}" WHERE id = ${id})`);
    return [{ table: to, id: rootOf(`ROW."${field}"`) }, ...childMarkings(to, grandchildren, rootOfChild)];
  });
}

function relationOf(table: string, name: string): Relation<boolean, TableName> {
  const relations: Record<string, Record<string, Relation<boolean, TableName>>> = schema.relations;
  const relation = relations[table]?.[name];
  if (!relation) throw new TypeError(`${table} has no relation ${name}`);
  return relation;
}
