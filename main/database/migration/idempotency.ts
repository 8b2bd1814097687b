// Every sale and return has an idempotency key that prevents it from being recorded twice. The migration named here
// derives the key of old rows from their id. These checks run before and after it.
import { lstatIfExists } from "../../runtime/files.ts";
import { type Connection, quoted, tableNames, withDatabase } from "../connection.ts";

export const idempotencyHardeningMigrationName = "20260713180000_harden_sale_return_idempotency_keys";

/**
 * Backfill rows are those whose key is null or blank. Collisions count such rows whose future key
 * another row already holds.
 */
export interface IdempotencyStatistics {
  readonly saleRows: number;
  readonly saleBackfillRows: number;
  readonly returnRows: number;
  readonly returnBackfillRows: number;
  readonly saleCollisions: number;
  readonly returnCollisions: number;
}

/**
 * The prefix followed by the row's id is the key that an old row is expected to get: sale "a" gets
 * "legacy-sale:a". The prefixes have to agree with the migration, or the collision check looks for
 * the wrong keys.
 */
const sales = { table: "Sale", key: "clientRequestId", prefix: "legacy-sale:" };
const returns = { table: "SaleReturn", key: "idempotencyKey", prefix: "legacy-return:" };
type Keyed = typeof sales;

const count = (connection: Connection, sql: string): number => connection.prepare<[], number>(sql).pluck().get() ?? 0;
/**
 * Both tests are needed, because trim of NULL is NULL and never equals an empty string. A key made
 * only of spaces counts as missing.
 */
const lacksKey = (key: string): string => `(${key} IS NULL OR trim(${key}) = '')`;

/**
 * Only reads, and is meant for the state before the migration. Finding collisions is no failure
 * here; the caller decides what to do with the counts.
 */
export function inspectIdempotencyHardening(databasePath: string): IdempotencyStatistics {
  const nothing = { rows: 0, backfill: 0, collisions: 0 };
  // The join pairs each row without a key with another row that holds the key it would get. With
  // sale "a" blank and sale "b" holding "legacy-sale:a", the count is 1. Table and column names go
  // straight into the SQL, so they must come from the constants above.
  const inspect = (connection: Connection, { table, key, prefix }: Keyed) => ({
    rows: count(connection, `SELECT count(*) FROM ${table}`),
    backfill: count(connection, `SELECT count(*) FROM ${table} WHERE ${lacksKey(key)}`),
    collisions: count(
      connection,
      `SELECT count(*) FROM ${table} bare JOIN ${table} taken ON taken.${key} = '${prefix}' || bare.id
       WHERE taken.id <> bare.id AND ${lacksKey(`bare.${key}`)}`,
    ),
  });
  const statistics = (sale: typeof nothing, saleReturn: typeof nothing): IdempotencyStatistics => ({
    saleRows: sale.rows,
    saleBackfillRows: sale.backfill,
    returnRows: saleReturn.rows,
    returnBackfillRows: saleReturn.backfill,
    saleCollisions: sale.collisions,
    returnCollisions: saleReturn.collisions,
  });

  // A file that is absent or empty has nothing to fill, so it yields zeros without being opened.
  if (!lstatIfExists(databasePath)?.size) return statistics(nothing, nothing);
  return withDatabase(databasePath, (connection) => {
    const tables = tableNames(connection);
    // Both tables must exist. If either is missing, all counts are zero, even for the one that is
    // there.
    if (![sales, returns].every(({ table }) => tables.includes(table))) return statistics(nothing, nothing);
    return statistics(inspect(connection, sales), inspect(connection, returns));
  });
}

/**
 * Goes from the column to its values to its index and throws at the first that fails, so the
 * message names the earliest problem only.
 */
export function assertIdempotencyHardening(databasePath: string): void {
  withDatabase(databasePath, (connection) => {
    const both = [sales, returns];
    if (!both.every((keyed) => isRequired(connection, keyed))) {
      throw new Error("Les colonnes d’idempotence finales ne sont pas NOT NULL.");
    }
    if (!both.every((keyed) => isSound(connection, keyed))) {
      throw new Error("La validation des clés d’idempotence finales a échoué.");
    }
    for (const keyed of both) assertUniqueIndex(connection, keyed);
  });
}

function isRequired(connection: Connection, { table, key }: Keyed): boolean {
  const columns = connection.pragma(`table_info(${table})`) as { name: string; notnull: number }[];
  return columns.some((column) => column.name === key && column.notnull === 1);
}

function isSound(connection: Connection, { table, key }: Keyed): boolean {
  const bare = count(connection, `SELECT count(*) FROM ${table} WHERE ${lacksKey(key)}`);
  // Five rows with four different keys give 1. The DISTINCT count leaves out NULL, so a null key
  // would raise the difference too.
  const repeated = count(connection, `SELECT count(*) - count(DISTINCT ${key}) FROM ${table}`);
  return bare === 0 && repeated === 0;
}

function assertUniqueIndex(connection: Connection, { table, key }: Keyed): void {
  // The index is looked up by name, for example Sale_clientRequestId_key, so one that does the
  // same under another name is refused.
  const name = `${table}_${key}_key`;
  const indexes = connection.pragma(`index_list(${table})`) as { name: string; unique: number }[];
  if (!indexes.some((index) => index.name === name && index.unique === 1)) {
    throw new Error(`Index unique d’idempotence absent: ${name}`);
  }
  // The name and the unique flag are not enough: a unique index over the key and a second column
  // would still let the same key occur twice.
  const columns = connection.pragma(`index_info(${quoted(name)})`) as { name: string }[];
  if (columns.length !== 1 || columns[0]?.name !== key) {
    throw new Error(`Index unique d’idempotence divergent: ${name}`);
  }
}
