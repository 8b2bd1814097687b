import { getDatabaseClient } from "../../main/database/client.ts";
import { among, sql } from "../../main/database/layer/index.ts";
import type { TableName } from "../../schema/tables.ts";

/**
 * Drops the triggers and the non-unique indexes of the tables, and returns the function that creates them again.
 * Building an index once is much quicker than keeping it in order through millions of inserts.
 */
export function suspendIndexes(tables: readonly TableName[]): () => void {
  const db = getDatabaseClient();
  const suspended = db.query<{ type: string; name: string; sql: string }>(sql`
    SELECT type, name, sql FROM sqlite_schema
    WHERE tbl_name ${among(tables)} AND (type = 'trigger' OR sql LIKE 'CREATE INDEX%') ORDER BY rowid`);
  for (const { type, name } of suspended) db.connection.exec(`DROP ${type} "${name}"`);
  return () => {
    db.connection.pragma("threads = 4");
    for (const definition of suspended) db.connection.exec(definition.sql);
  };
}
