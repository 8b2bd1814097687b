/*
 * Builds a database in memory from the migration files and holds it against the typed table
 * definitions, column by column, index by index and reference by reference. `declared` and
 * `migrated` bring both sides into one shape, so that a single comparison shows a difference. The
 * later tests use the same connection through the data layer to check defaults, deletions and the
 * change counter, and rows of one test remain for the next.
 */
import { readdirSync, readFileSync } from "node:fs";
import Sqlite from "better-sqlite3";
import { afterAll, expect, test } from "vitest";
import { deletionRule, type Kind, type Table } from "../../schema/columns.ts";
import { schema, type TableName, tables } from "../../schema/tables.ts";
import { openTables } from "./layer/index.ts";

const connection = new Sqlite(":memory:");
// SQLite enforces foreign keys per connection, and the refusals and cascades tested below depend
// on it.
connection.pragma("foreign_keys = ON");
const migrations = new URL("../../schema/migrations/", import.meta.url);
// A folder listing promises no order, and a migration may build on the ones before it. The names
// sort in the order in which they must run.
for (const name of readdirSync(migrations).sort()) {
  connection.exec(readFileSync(new URL(`${name}/migration.sql`, migrations), "utf8"));
}
/**
 * Shares the connection, so what the triggers and raw statements do is visible through the data
 * layer at once.
 */
const db = openTables(connection, schema);
afterAll(() => db.close());

const names = Object.keys(tables) as TableName[];
const rows = <R>(pragma: string, of: string) => connection.pragma(`${pragma}(${of})`) as R[];
const sorted = (texts: Iterable<string>) => [...texts].sort();

const declaredTypes: Record<Kind, string> = {
  text: "TEXT",
  int: "INTEGER",
  bigint: "BIGINT",
  boolean: "BOOLEAN",
  time: "DATETIME",
};

/** The table definition, in the terms that SQLite reports. */
function declared(name: string, { columns, keys }: Table) {
  // A field may be stored under another column name; without one, both are the same.
  const column = (field: string) => columns[field]?.traits.column ?? field;
  const primary = keys.primary ?? ["id"];
  // Fields a and b of table T give "T_a_b_key: a,b", which holds the index's name and its columns
  // in order.
  const named = (fields: readonly string[], end: string) =>
    `${name}_${fields.map(column).join("_")}_${end}: ${fields.map(column)}`;
  // `pk` is the place in the primary key, counted from one as SQLite does. With the key a, b, the
  // field b gets 2, and a field outside the key gets -1 + 1 = 0.
  return {
    columns: Object.entries(columns).map(([field, { traits }]) => ({
      name: column(field),
      type: declaredTypes[traits.kind],
      notnull: traits.nullable ? 0 : 1,
      pk: primary.indexOf(field) + 1,
      default: traits.default ?? null,
    })),
    unique: sorted((keys.unique ?? []).map((fields) => named(fields, "key"))),
    indexes: sorted((keys.indexes ?? []).map((fields) => named(fields, "idx"))),
    references: sorted([
      ...Object.entries(columns).flatMap(([field, { traits }]) =>
        traits.reference ? [`${column(field)} -> ${traits.reference.table} id ${deletionRule(traits)}`] : [],
      ),
      ...(keys.references ?? []).map(({ fields, table, to }) => `${fields} -> ${table} ${to} CASCADE`),
    ]),
  };
}

/** The same description, read from the migrated file. */
function migrated(name: string) {
  type Index = { name: string; unique: number; origin: string };
  // The index that SQLite makes for a primary key is left out, because `pk` of the columns already
  // covers it.
  const indexes = rows<Index>("index_list", name).filter((index) => index.origin !== "pk");
  const covering = (unique: number) =>
    sorted(
      indexes
        .filter((index) => index.unique === unique)
        .map(
          (index) =>
            // An expression has no name of its own. The only one is the name as lists sort it.
            `${index.name}: ${rows<{ name: string | null }>("index_info", index.name).map((part) => part.name ?? "name")}`,
        ),
    );
  type Reference = { id: number; table: string; from: string; to: string; on_delete: string };
  // A reference over several columns comes as one row for each column, all with the same id.
  // Grouped, they become one text such as "a,b -> T x,y CASCADE".
  const references = Map.groupBy(rows<Reference>("foreign_key_list", name), (reference) => reference.id);
  // A time's default is reported as null here, so a declared default on such a column would fail
  // the comparison. The test of an insert without times covers the file's own value.
  return {
    columns: rows<{ name: string; type: string; notnull: number; pk: number; dflt_value: string | null }>(
      "table_info",
      name,
    ).map(({ dflt_value, type, ...column }) => ({
      name: column.name,
      type,
      notnull: column.notnull,
      pk: column.pk,
      default: type === "DATETIME" || dflt_value === null ? null : defaultOf(type, dflt_value),
    })),
    unique: covering(1),
    indexes: covering(0),
    references: sorted(
      [...references.values()].map(
        (parts) =>
          `${parts.map((part) => part.from)} -> ${parts[0]?.table} ${parts.map((part) => part.to)} ${parts[0]?.on_delete}`,
      ),
    ),
  };
}

/**
 * SQLite reports a default as the text of an expression, quotes included, so it is evaluated by a
 * SELECT. The result then takes the type of the declared value: 1 becomes true for a BOOLEAN, and
 * 0 becomes 0n for a BIGINT.
 */
function defaultOf(type: string, expression: string) {
  const value = connection.prepare(`SELECT ${expression}`).pluck().get();
  if (type === "BOOLEAN") return value === 1;
  return type === "BIGINT" ? BigInt(value as number) : value;
}

test("the migrations build the tables that the typed data describe", () => {
  const inFile = connection.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all() as string[];
  // Compared in both directions: a table that is missing from either side fails here.
  expect(sorted(inFile)).toEqual(sorted(names));
  for (const name of names) expect(migrated(name), name).toEqual(declared(name, tables[name]));
});

test("relations run over fields that hold ids", () => {
  for (const [name, relations] of Object.entries(schema.relations)) {
    for (const { many, to, field } of Object.values(relations)) {
      // For a "many" relation the field is in the other table, so holder and target change places.
      const [holder, target] = many ? [to, name] : [name, to];
      const reference = (tables[holder as TableName] as Table).columns[field]?.traits.reference;
      // A variant names its product together with the product's store.
      if (holder !== "ProductVariant") expect(reference?.table, `${name}: ${field}`).toBe(target);
    }
  }
});

test("an insert without times gets the same form of time from the file as from the data layer", () => {
  // Plain SQL bypasses the data layer, which leaves `createdAt` to the default in the file.
  connection.exec("INSERT INTO SyncLog (id, level, message) VALUES ('log', 'INFO', '')");
  const { createdAt } = db.get("SyncLog", { id: "log" });
  // A minute of tolerance allows for a slow run, while a wrong unit or time zone would be off by
  // far more.
  expect(Math.abs(createdAt.getTime() - Date.now())).toBeLessThan(60_000);
});

test("rows that belong together go together, and no sale loses what it names", () => {
  const store = db.insert("Store", { code: "MAIN", name: "Chez Ana" });
  const other = db.insert("Store", { code: "PORT", name: "Au port" });
  const register = db.insert("Register", { storeId: store.id, code: "REG-001", name: "Caisse" });
  const user = db.insert("User", { storeId: store.id, username: "ana", fullName: "Ana" });
  const settings = db.insert("CompanySettings", { storeId: store.id, companyName: "Chez Ana" });
  // Neither this column nor the next was given a value, so both texts are defaults and must parse
  // as JSON.
  expect(JSON.parse(settings.enabledPaymentMethods)).toHaveLength(6);
  expect(JSON.parse(settings.receiptConfig).identity.thankYouMessage).toBe("Merci de votre achat.");

  const product = db.insert("Product", { storeId: store.id, name: "Café", salePriceCents: 450 });
  const variant = { productId: product.id, name: "250 g" };
  db.insert("ProductVariant", { ...variant, storeId: store.id });
  // The product belongs to the first store. A variant that names it together with another store
  // matches no product and is refused.
  expect(() => db.insert("ProductVariant", { ...variant, storeId: other.id })).toThrow("ProductVariant");
  const sale = db.insert("Sale", {
    reference: "TV-1",
    clientRequestId: "request",
    storeId: store.id,
    registerId: register.id,
    userId: user.id,
    subtotalCents: 450,
    totalCents: 450,
    status: "PAID",
  });
  const line = { productNameSnapshot: "Café", quantity: 1, unitPriceCents: 450, totalCents: 450 };
  db.insert("SaleItem", { ...line, saleId: sale.id, productId: product.id });
  // The sale still names both the product and the user, so neither can be deleted.
  expect(() => db.delete("Product", { id: product.id })).toThrow("Product");
  expect(() => db.delete("User", { id: user.id })).toThrow("User");
  // The order matters: the sale takes its items along, which frees the product, and the product
  // then takes its variant along.
  db.delete("Sale", { id: sale.id });
  db.delete("Product", { id: product.id });
  expect([db.count("SaleItem"), db.count("ProductVariant")]).toEqual([0, 0]);
});

test("every change that the cloud may want moves the clock, and the exchange's own writes don't", () => {
  const triggers = connection.prepare("SELECT tbl_name FROM sqlite_schema WHERE type = 'trigger'").pluck().all();
  // 120 triggers over 40 tables make three for each on average, in line with the insert, update
  // and delete counted below.
  expect(triggers).toHaveLength(120);
  expect(new Set(triggers).size).toBe(40);

  // The counter is a row that must exist before there is anything to count up.
  db.insert("SyncChangeState", { id: "local" });
  const version = () => db.get("SyncChangeState", { id: "local" }).version;
  const { id } = db.insert("Role", { name: "Vendeur" });
  db.update("Role", { id }, { name: "Vendeuse" });
  db.delete("Role", { id });
  // One step each for the insert, the update and the delete.
  expect(version()).toBe(3n);
  db.insert("SyncLog", { level: "INFO", message: "" });
  expect(version()).toBe(3n);
  // The counter is raised within the transaction, so undoing the change also undoes its step.
  expect(() =>
    db.transaction(() => {
      db.insert("Role", { name: "Gérante" });
      throw new Error("undone");
    }),
  ).toThrow();
  expect(version()).toBe(3n);
});

test("old sales and returns without a key get one from their id", () => {
  const hardening = readFileSync(
    new URL("20260713180000_harden_sale_return_idempotency_keys/migration.sql", migrations),
    "utf8",
  );
  // A separate database with just the two columns that matter here, because the shared one has
  // this migration behind it already.
  const old = new Sqlite(":memory:");
  old.exec(`CREATE TABLE Sale (id TEXT, clientRequestId TEXT); CREATE TABLE SaleReturn (id TEXT, idempotencyKey TEXT);
    INSERT INTO Sale VALUES ('a', NULL), ('b', ' '), ('c', 'kept'); INSERT INTO SaleReturn VALUES ('d', NULL)`);
  old.exec(hardening);
  const keys = old.prepare(
    "SELECT clientRequestId FROM Sale UNION ALL SELECT idempotencyKey FROM SaleReturn ORDER BY 1",
  );
  // A key of spaces counts as none, as row b shows, and an existing key stays as it was.
  expect(keys.pluck().all()).toEqual(["kept", "legacy-return:d", "legacy-sale:a", "legacy-sale:b"]);
  old.close();
});
