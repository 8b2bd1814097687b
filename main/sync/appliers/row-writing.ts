// How a received row becomes a local one.
import { z } from "zod";
import type { Columns } from "../../../schema/columns.ts";
import { type Row, type schema, type TableName, tables } from "../../../schema/tables.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { NewRow } from "../../database/layer/types.ts";
import { AppError } from "../../runtime/errors.ts";
import { sha256 } from "../contract/digests.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";

type Fields<Table extends TableName> = Partial<NewRow<typeof schema, Table>>;

export const synced = { syncStatus: "SYNCED" } as const;

/** Anything but the text of a time gives an invalid date, which the data layer refuses. */
export const date = (value: unknown): Date => new Date(typeof value === "string" ? value : Number.NaN);
const nullableDate = (value: unknown) => (value === undefined ? value : (value ?? "") === "" ? null : date(value));

/** The named members of a received row, with times as dates. An absent one leaves its column as it is. */
export function fieldsOf<Table extends TableName, const Name extends keyof Row<Table> & string>(
  table: Table,
  row: JsonObject,
  names: readonly Name[],
): Pick<Row<Table>, Name> {
  const columns: Columns = tables[table].columns;
  const fields: JsonObject = {};
  for (const name of names) {
    const traits = columns[name]?.traits;
    fields[name] = traits?.kind !== "time" ? row[name] : traits.nullable ? nullableDate(row[name]) : date(row[name]);
  }
  return fields as Pick<Row<Table>, Name>;
}

/** The times that a row takes from its sender when it is created. */
export function creationTimes(table: TableName, row: JsonObject): { createdAt: Date } {
  const updatedAt = "updatedAt" in tables[table].columns ? { updatedAt: date(row.updatedAt) } : {};
  return { createdAt: date(row.createdAt), ...updatedAt };
}

/** Creates the row with both parts, or updates it with the first. Both are checked either way. */
export function writeRow<Table extends TableName>(
  table: Table,
  id: string,
  always: Fields<Table>,
  atCreation: Fields<Table>,
): void {
  getDatabaseClient().byName.upsert(table, ["id"], { id, ...always, ...atCreation }, always);
}

/** Writes a record that has an identity of its own, and remembers which local row the received id stands for. */
export function writeRecord<Table extends TableName>(
  table: Table,
  received: JsonObject & { id: string },
  localId: string,
  always: Fields<Table>,
  atCreation: Fields<Table> = {},
): void {
  writeRow(table, localId, always, { ...creationTimes(table, received), ...atCreation });
  rememberCloudEntityId(table, received.id, localId);
}

/** The row that the id is mapped to; else the one with the same natural key; else the received id itself. */
export function localIdOf(table: TableName, received: { id: string }, naturalKey?: JsonObject | null): string {
  const byNaturalKey = () =>
    naturalKey && (getDatabaseClient().byName.one(table, naturalKey)?.id as string | undefined);
  return mappedLocalId(table, received.id) ?? byNaturalKey() ?? received.id;
}

export const rowExists = (table: TableName, id: string): boolean => getDatabaseClient().byName.count(table, { id }) > 0;

const idSuffix = (id: string): string =>
  (id.replaceAll(/[^A-Za-z0-9]/g, "").slice(-8) || sha256(id).slice(0, 8)).toUpperCase();

interface Coded {
  table: TableName;
  column: string;
  localId: string;
  code: string;
}

/**
 * The code to write beside the record that has the same one here, if there is one. Of two different records with one code,
 * the later id gets a suffix, even if it is the local one: every workstation then arrives at the same codes, in whatever
 * order it meets the two.
 */
export function codeBeside(holder: { id?: unknown } | null, { table, column, localId, code }: Coded): string {
  const holderId = String(holder?.id ?? localId);
  const withSuffix = (id: string) => `${code}-${idSuffix(id)}`;
  if (localId > holderId) return withSuffix(localId);
  if (localId < holderId)
    getDatabaseClient().byName.update(table, { id: holderId }, { [column]: withSuffix(holderId) });
  return code;
}

/** Two workstations can give out the same reference. The record that arrives second gets a suffix made from its id. */
export function disambiguatedReference(
  table: "CashSession" | "Sale" | "SaleReturn" | "PurchaseOrder",
  received: unknown,
  localId: string,
): string {
  const reference = z.string().parse(received);
  const holderOf = (candidate: string) => getDatabaseClient().byName.one(table, { reference: candidate })?.id;
  if ((holderOf(reference) ?? localId) === localId) return reference;
  const suffix = idSuffix(localId);
  for (let attempt = 0; attempt < 100; attempt++) {
    const candidate = `${reference}-${suffix}${attempt > 0 ? `-${attempt}` : ""}`;
    if (!holderOf(candidate)) return candidate;
  }
  throw new AppError("SYNC_REFERENCE_COLLISION", `Impossible de désambiguïser la référence ${reference}.`);
}
