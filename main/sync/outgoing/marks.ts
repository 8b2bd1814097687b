// Temporary triggers mark the id of every record that this connection writes, so that a run looks at those alone.
// The marks end with the connection and miss what other connections write. A full pass makes up for both.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import { watchedBy } from "./module.ts";
import { outgoingModules } from "./modules.ts";
import type { Marking, Watched } from "./record-kind.ts";
import { watchedStock } from "./stock-baseline.ts";

/** The marked ids by the name of what is watched. */
export type Marks = Map<string, string[]>;

/** Call it early: what changes between the opening of the database and this call costs a full pass. */
export function watchLocalChanges(): void {
  const db = getDatabaseClient();
  if (db.countFrom(sql`temp.sqlite_schema WHERE name = 'SyncMark'`) > 0) return;
  transaction(() => {
    // `dataVersion` is the file's version, as far as other connections move it, up to which no change lacks its mark.
    db.connection.exec(`
      CREATE TEMP TABLE SyncMark (kind TEXT NOT NULL, id TEXT NOT NULL, UNIQUE (kind, id));
      CREATE TEMP TABLE SyncWatch (dataVersion INTEGER);
      INSERT INTO SyncWatch VALUES (NULL);
      ${[...outgoingModules.flatMap(watchedBy), watchedStock].flatMap(triggersOf).join("\n")}`);
    if (!hasPendingLocalChanges()) trustMarks();
  });
}

const writes = [
  ["INSERT", "NEW"],
  ["UPDATE", "NEW"],
  ["DELETE", "OLD"],
] as const;

function triggersOf({ name, markings }: Watched): string[] {
  // INSERT OR IGNORE would not do: inside an upsert, the outer statement's conflict rule replaces it.
  const trigger = ({ table, id, column }: Marking, write: string, row: string) => `
    CREATE TEMP TRIGGER "${table}_marks_${name}_on_${write}" AFTER ${write} ON main."${table}"
    ${column && write === "UPDATE" ? `WHEN NEW."${column}" IS NOT OLD."${column}"` : ""}
    BEGIN
      INSERT INTO SyncMark SELECT '${name}', id FROM (SELECT ${id.replaceAll("ROW.", `${row}.`)} AS id)
      WHERE id IS NOT NULL ON CONFLICT DO NOTHING;
    END;`;
  return markings.flatMap((marking) => writes.map(([write, row]) => trigger(marking, write, row)));
}

const dataVersion = sql`(SELECT data_version FROM pragma_data_version)`;

export const areMarksComplete = (): boolean =>
  getDatabaseClient().countFrom(sql`SyncWatch WHERE dataVersion = ${dataVersion}`) > 0;

/** From now on the marks tell every change. */
export function trustMarks(): void {
  getDatabaseClient().run(sql`UPDATE SyncWatch SET dataVersion = ${dataVersion}`);
}

export function distrustMarks(): void {
  getDatabaseClient().run(sql`UPDATE SyncWatch SET dataVersion = NULL`);
}

function take(condition: Sql): Marks {
  const taken = getDatabaseClient().query<{ kind: string; id: string }>(
    sql`DELETE FROM SyncMark WHERE ${condition} RETURNING kind, id`,
  );
  const byKind = Map.groupBy(taken, ({ kind }) => kind);
  return new Map([...byKind].map(([kind, marks]) => [kind, marks.map(({ id }) => id)]));
}

export const takeStockMarks = (): Marks => take(sql`kind = ${watchedStock.name}`);
export const takeRecordMarks = (): Marks => take(sql`kind <> ${watchedStock.name}`);

/** Takes the marks that the work makes. A record that was marked before keeps its mark, and so its local change. */
export function takeMarksOf(work: () => void): Marks {
  const [before] = getDatabaseClient().query<{ last: number | null }>(sql`SELECT max(rowid) AS last FROM SyncMark`);
  work();
  return take(sql`rowid > ${before?.last ?? 0}`);
}
