/*
 * Runs the table layer against a real in-memory SQLite database with two small tables, shops and
 * items, where items can also be parts of other items. Before each test a new database is opened
 * with one shop, whose id `addItem` uses for its rows. The tests go from reading and conditions to
 * changes, refusals, transactions, raw SQL and ids. The last one matters mostly to the type
 * checker: its calls must fail to compile, and they must throw when run as well.
 */
import Sqlite from "better-sqlite3";
import { beforeEach, expect, test, vi } from "vitest";
import {
  bigint,
  boolean,
  id,
  insertedAt,
  int,
  many,
  one,
  type Schema,
  table,
  text,
  time,
  writtenAt,
} from "../../../schema/columns.ts";
import { setClock } from "../../runtime/clock.ts";
import {
  among,
  anything,
  containing,
  type Database,
  DatabaseError,
  ifGiven,
  increment,
  is,
  isTaken,
  newId,
  openTables,
  sql,
} from "./index.ts";
import type { Where } from "./types.ts";

/**
 * `opensAt` may be null, and `revision` is a bigint, so that both survive a round trip can be
 * checked.
 */
const Shop = table({ id: id(), code: text(), opensAt: time().optional(), revision: bigint().default(0n), size: int() });
/**
 * The field `isActive` is stored in a column called `active`: conditions and rows use the first
 * name, raw SQL the second.
 */
const Item = table({
  id: id(),
  shopId: text().references("Shop"),
  parentId: text().optional().references("Item"),
  name: text(),
  stock: int().default(0),
  isActive: boolean().default(true).column("active"),
  createdAt: insertedAt(),
  updatedAt: writtenAt(),
});
/**
 * `many` names the field of the other table that points here, `one` the field of this table that
 * points there.
 */
const schema = {
  tables: { Shop, Item },
  relations: {
    Shop: { items: many("Item", "shopId") },
    Item: { shop: one("Shop", "shopId"), parent: one("Item", "parentId"), parts: many("Item", "parentId") },
  },
} satisfies Schema;

let db: Database<typeof schema>;
let shopId: string;

beforeEach(() => {
  const connection = new Sqlite(":memory:");
  // The "reference" refusals below depend on SQLite enforcing foreign keys on this connection.
  connection.pragma("foreign_keys = ON");
  // Written by hand, so it must agree with the declarations above. The columns have no SQL
  // defaults: a stock of 0 or a revision of 0n has to come from the layer.
  connection.exec(`
    CREATE TABLE Shop (id TEXT NOT NULL PRIMARY KEY, code TEXT NOT NULL UNIQUE, opensAt DATETIME,
      revision BIGINT NOT NULL, size INTEGER NOT NULL);
    CREATE TABLE Item (id TEXT NOT NULL PRIMARY KEY, shopId TEXT NOT NULL REFERENCES Shop ON DELETE RESTRICT,
      parentId TEXT REFERENCES Item ON DELETE SET NULL, name TEXT NOT NULL, stock INTEGER NOT NULL,
      active BOOLEAN NOT NULL, createdAt DATETIME NOT NULL, updatedAt DATETIME NOT NULL, UNIQUE (shopId, name))`);
  db = openTables(connection, schema);
  shopId = db.insert("Shop", { code: "MAIN", size: 1 }).id;
  // Vitest runs a function returned by `beforeEach` after the test. Resetting the clock keeps a
  // fixed time from reaching the next test.
  return () => {
    db.close();
    setClock(null);
  };
});

const addItem = (name: string, rest: { parentId?: string; stock?: number; isActive?: boolean } = {}) =>
  db.insert("Item", { shopId, name, ...rest });
const names = (rows: { name: string }[]) => rows.map((row) => row.name);

test("a row comes back as it was written, in the order of its columns", () => {
  const opensAt = new Date("2026-03-01T08:30:00.123Z");
  // Far above 2^53, so the final 1 would be lost if the value passed through a number.
  const revision = 2n ** 62n + 1n;
  // The fields are given out of order on purpose; the keys read back must follow the declaration.
  const written = db.insert("Shop", { size: Number.MAX_SAFE_INTEGER, opensAt, code: "PORT", revision });
  const read = db.get("Shop", { code: "PORT" });
  expect(read).toEqual(written);
  expect(read).toMatchObject({ opensAt, revision, size: Number.MAX_SAFE_INTEGER });
  expect(Object.keys(read)).toEqual(["id", "code", "opensAt", "revision", "size"]);

  const item = addItem("Café", { isActive: false });
  expect(db.get("Item", { id: item.id })).toEqual(item);
  expect(item).toMatchObject({ stock: 0, isActive: false, parentId: null, createdAt: expect.any(Date) });
});

test("related rows are read along, at any depth", () => {
  const box = addItem("Coffret");
  addItem("Thé", { parentId: box.id });
  addItem("Café", { parentId: box.id });
  addItem("Sucre", { parentId: box.id, isActive: false });
  const [shop] = db.many(
    "Shop",
    {},
    {
      with: {
        items: { where: { parentId: null }, with: { parts: { where: { isActive: true }, orderBy: { name: "asc" } } } },
      },
    },
  );
  // Sucre is missing because it is inactive, and Café precedes Thé although it was added later.
  // The parts don't appear beside Coffret, since the outer list takes only items without a parent.
  expect(shop?.items.map((item) => [item.name, names(item.parts)])).toEqual([["Coffret", ["Café", "Thé"]]]);
  // Relations come after the row's own columns.
  expect(Object.keys(shop ?? {}).at(-1)).toBe("items");

  const all = db.many("Item", {}, { with: { parent: true, parts: true, shop: true }, orderBy: { name: "asc" } });
  // Coffret has no parent, so `?.` gives undefined. An item without parts still has a list, of
  // length 0.
  expect(all.map((item) => [item.name, item.parent?.name, item.parts.length, item.shop.code])).toEqual([
    ["Café", "Coffret", 0, "MAIN"],
    ["Coffret", undefined, 3, "MAIN"],
    ["Sucre", "Coffret", 0, "MAIN"],
    ["Thé", "Coffret", 0, "MAIN"],
  ]);
});

test("conditions", () => {
  // The `%` and `_` in these names are wildcards to LIKE, so a prefix that isn't taken literally
  // would show up as a wrong match.
  const box = addItem("Coffret 100%", { stock: 5 });
  addItem("Coffret_1", { stock: 2, isActive: false });
  addItem("thé", { parentId: box.id });
  // Ids grow with each insert, so this order is the order of adding: Coffret 100%, Coffret_1, thé.
  const found = (where: Where<typeof schema, "Item">) => names(db.many("Item", where, { orderBy: { id: "asc" } }));
  // The stocks are 5, 2 and 0, only Coffret_1 is inactive and only thé has a parent. In the case
  // with `or` beside a stock of 0, the choices let through Coffret_1 and thé, and the stock then
  // leaves thé. Negating "active with stock 5" excludes just the first item. Rows with a null
  // parent must pass `not` and `notIn`, which plain SQL would drop.
  for (const [where, expected] of [
    [{ name: is({ startsWith: "COFF" }) }, ["Coffret 100%", "Coffret_1"]],
    [{ parentId: is({ startsWith: "x" }) }, []],
    [{ name: is({ startsWith: "coffret_" }) }, ["Coffret_1"]],
    [{ stock: is({ gte: 2, lt: 5 }) }, ["Coffret_1"]],
    [{ stock: is({ in: [0, 5] }) }, ["Coffret 100%", "thé"]],
    [{ stock: is({ notIn: [0, 5] }) }, ["Coffret_1"]],
    [{ stock: is({ in: [] }) }, []],
    [{ parentId: null }, ["Coffret 100%", "Coffret_1"]],
    [{ parentId: is({ not: null }) }, ["thé"]],
    [{ parentId: is({ not: box.id }) }, ["Coffret 100%", "Coffret_1"]],
    [{ parentId: is({ notIn: [box.id] }) }, ["Coffret 100%", "Coffret_1"]],
    [{ not: { parentId: box.id } }, ["Coffret 100%", "Coffret_1"]],
    [{ or: [{ isActive: false }, { name: "thé" }], stock: 0 }, ["thé"]],
    [{ or: [] }, []],
    [{ not: { isActive: true, stock: 5 } }, ["Coffret_1", "thé"]],
    [{ parent: { stock: 5, shop: { code: "MAIN" } } }, ["thé"]],
    [{ parts: {} }, ["Coffret 100%"]],
    [{ name: ifGiven(undefined), or: anything, stock: is({ gte: ifGiven(undefined), lt: 5 }) }, ["Coffret_1", "thé"]],
    [{ parentId: ifGiven(null), createdAt: is({ gte: new Date(0) }) }, ["Coffret 100%", "Coffret_1"]],
  ] as const) {
    // The second argument names the failing condition in the report.
    expect(found(where), JSON.stringify(where)).toEqual(expected);
  }
  expect(db.count("Item", { stock: is({ gt: 0 }) })).toBe(2);
  // Backwards the order is thé, Coffret_1, Coffret 100%; skipping one and taking one leaves the
  // middle.
  expect(names(db.many("Item", {}, { orderBy: { id: "desc" }, take: 1, skip: 1 }))).toEqual(["Coffret_1"]);
});

test("a condition on a row's children looks only at those children, whatever else is indexed", () => {
  // The second index is the temptation: searching by `active` would visit inactive items of every
  // parent.
  db.connection.exec("CREATE INDEX byParent ON Item (parentId); CREATE INDEX byActive ON Item (active)");
  const box = addItem("Coffret");
  addItem("Thé", { parentId: box.id, isActive: false });
  // The spy still calls the real method, and records the SQL that the layer builds.
  const prepare = vi.spyOn(db.connection, "prepare");
  expect(names(db.many("Item", { parts: { isActive: false } }))).toEqual(["Coffret"]);
  // The recorded text is read before this call to `prepare` is itself recorded. The 0 takes the
  // place of the stored `false`.
  const plan = db.connection.prepare(`EXPLAIN QUERY PLAN ${prepare.mock.lastCall?.[0]}`).all(0);
  expect(JSON.stringify(plan)).toContain("byParent");
});

test("changes say what they did", () => {
  // Fixed times make the two timestamps exact: the insert happens at 1000, the updates at 2000.
  setClock(() => new Date(1000));
  const item = addItem("Café", { stock: 5 });
  setClock(() => new Date(2000));
  // A stock of 5 fails the bound of 6, so nothing is taken. This is how a sale can be refused
  // without reading the stock first.
  expect(db.update("Item", { id: item.id, stock: is({ gte: 6 }) }, { stock: increment(-6) })).toBe(0);
  // 5 - 5 leaves 0. An undefined change leaves its field alone, unlike an undefined condition,
  // which is refused.
  expect(db.update("Item", { id: item.id, stock: is({ gte: 5 }) }, { stock: increment(-5), name: undefined })).toBe(1);
  expect(db.get("Item", { id: item.id })).toMatchObject({
    stock: 0,
    name: "Café",
    createdAt: new Date(1000),
    updatedAt: new Date(2000),
  });
  expect(db.updateOne("Item", { id: item.id }, { isActive: false })).toMatchObject({ isActive: false, name: "Café" });

  expect(db.insertOrKeep("Shop", { code: "MAIN", size: 9 })).toBe(false);
  expect(db.insertOrKeep("Shop", { code: "PORT", size: 9 })).toBe(true);
  // The first call inserts size 1 with the default revision 0n and ignores the changes. The second
  // finds NORD and applies them: 1 + 1 = 2, and revision 7n.
  const next = () => db.upsert("Shop", ["code"], { code: "NORD", size: 1 }, { size: increment(), revision: 7n });
  expect([next(), next()].map(({ size, revision }) => [size, revision])).toEqual([
    [1, 0n],
    [2, 7n],
  ]);
  // With nothing to change, the existing row is still returned, with the size 2 from before.
  expect(db.upsert("Shop", ["code"], { code: "NORD", size: 1 }, {}).size).toBe(2);
  // The count is of matching rows, even if no field gets a new value.
  expect(db.update("Shop", { code: "NORD" }, { size: undefined })).toBe(1);
  const revision = 2n ** 62n;
  db.update("Shop", { code: "NORD" }, { revision });
  // The addition must stay exact beyond 2^53.
  expect(db.updateOne("Shop", { code: "NORD" }, { revision: increment() }).revision).toBe(revision + 1n);
  expect(db.delete("Item", { shop: { code: "MAIN" } })).toBe(1);
});

test("updateOne changes nothing when several rows fit", () => {
  addItem("Café");
  addItem("Thé");
  const changeAll = () => db.updateOne("Item", { shopId }, { stock: 9 });
  expect(changeAll).toThrow("Item.shopId: more than one row fits");
  // Once more within a transaction that goes on to commit, because the caught error must not leave
  // the partial update behind.
  db.transaction(() => expect(changeAll).toThrow(DatabaseError));
  expect(db.count("Item", { stock: 9 })).toBe(0);
});

test("a refusal names the table and the fields", () => {
  const { id } = addItem("Café");
  // Gives the kind, table and fields as one string. An action that doesn't throw returns its own
  // result, which then fails the comparison; an unexpected error is passed on.
  const refusal = (action: () => unknown) => {
    try {
      return action();
    } catch (error) {
      if (!(error instanceof DatabaseError)) throw error;
      return [error.kind, error.table, ...error.fields].join(" ");
    }
  };
  // Takes names as plain strings, so wrong names and types get past the compiler to the checks at
  // run time.
  const loose = db.byName;
  // The cases share one database, and each must leave it unchanged: if a refused Thé were stored,
  // the later "missing" cases would find it. 2^53 is the first whole number past the safe range.
  // `active` is refused because it is the column's name, not the field's. The objects with `not`
  // or `tests` stand for JSON input that imitates a comparison, and must not become a condition.
  for (const [action, expected] of [
    [() => addItem("Café"), "unique Item shopId name"],
    [() => addItem("Thé", { parentId: "none" }), "reference Item parentId"],
    [() => db.update("Item", { id }, { shopId: "none" }), "reference Item shopId"],
    [() => db.delete("Shop", { id: shopId }), "reference Shop"],
    [() => db.get("Item", { name: "Thé" }), "missing Item name"],
    [() => db.updateOne("Item", { name: "Thé" }, { stock: 1 }), "missing Item name"],
    [() => db.run(sql`INSERT INTO Shop (id) VALUES ('x')`), "required Shop code"],
    [() => loose.insert("Item", { shopId }), "required Item name"],
    [() => loose.insert("Item", { shopId, name: 5 }), "value Item name"],
    [() => addItem("Thé", { stock: 2 ** 53 }), "value Item stock"],
    [() => addItem("Thé", { stock: 0.5 }), "value Item stock"],
    [() => loose.insert("Shop", { code: "PORT", size: 1, revision: 1 }), "value Shop revision"],
    [() => db.insert("Shop", { code: "PORT", size: 1, opensAt: new Date("nonsense") }), "value Shop opensAt"],
    [() => loose.insert("Item", { shopId, name: "Thé", active: true }), "value Item active"],
    [() => loose.update("Item", { id }, { name: increment() }), "value Item name"],
    [() => db.update("Item", { id }, { stock: increment(0.5) }), "value Item stock"],
    [() => loose.many("Item; DROP TABLE Item"), "value Item; DROP TABLE Item"],
    [() => loose.many("Item", { 'x" OR 1': 1 }), 'value Item x" OR 1'],
    [() => loose.many("Item", { id: undefined }), "value Item id"],
    [() => loose.count("Item", { shop: { id: undefined } }), "value Shop id"],
    [() => loose.delete("Item", { id: is({ not: undefined as never }) }), "value Item id"],
    [() => loose.update("Item", { id: {} }, { stock: 1 }), "value Item id"],
    [() => loose.delete("Item", { id: { not: null } }), "value Item id"],
    [() => loose.delete("Item", { id: { tests: { not: null } } }), "value Item id"],
    [() => loose.update("Item", { id }, { stock: { by: 1 } }), "value Item stock"],
  ] as const) {
    expect(refusal(action), action.toString()).toBe(expected);
  }

  try {
    addItem("Café");
  } catch (error) {
    // The violated key is shopId with name. Asking for `name` alone is enough, but `id` isn't part
    // of it.
    expect([isTaken(error), isTaken(error, "Item", "name"), isTaken(error, "Item", "id")]).toEqual([true, true, false]);
  }
});

test("a transaction keeps all or nothing, and an inner one undoes only its own part", () => {
  db.transaction(() => {
    addItem("Café");
    expect(db.inTransaction).toBe(true);
    // The error is caught inside the outer transaction, which therefore commits Café without Thé.
    expect(() =>
      db.transaction(() => {
        addItem("Thé");
        throw new Error("inner");
      }),
    ).toThrow("inner");
  });
  expect(() =>
    db.transaction(() => {
      // This inner transaction succeeds, yet its row goes when the outer one fails.
      db.transaction(() => addItem("Sucre"));
      throw new Error("outer");
    }),
  ).toThrow("outer");
  // @ts-expect-error: other requests would write between its awaits.
  expect(() => db.transaction(async () => addItem("Lait"))).toThrow(TypeError);
  // Lait is absent too: an async function runs up to its first await at once, so its insert had
  // happened and had to be undone.
  expect(names(db.many("Item"))).toEqual(["Café"]);
  expect(db.inTransaction).toBe(false);
});

test("statements of one's own", () => {
  const { id, createdAt } = addItem("Café");
  addItem("Thé", { isActive: false });
  // `only` is a fragment placed inside the statement, and its values must fall between those
  // before and after it.
  const rows = (only: ReturnType<typeof sql>) =>
    db.query<Record<string, unknown>>(
      sql`SELECT name, active, createdAt, max(createdAt) AS lastAt, count(*) AS soldAt FROM Item
      WHERE createdAt >= ${createdAt} AND active = ${true} ${only} GROUP BY name`,
      { times: ["lastAt"] },
    );
  // `createdAt` and `active` are converted by their declarations, `lastAt` because `times` lists
  // it. `soldAt` stays a number despite its ending.
  const expected = [{ name: "Café", active: true, createdAt, lastAt: createdAt, soldAt: 1 }];
  expect(rows(sql``)).toEqual(expected);
  expect(rows(sql`AND id ${among([id])} AND ${containing("af", sql`name`)}`)).toEqual(expected);
  // The search ignores case and accents, and finds the words in any order: "5 cafe" fits "Café 5
  // kg".
  expect(rows(sql`AND ${containing("CAFÉ", sql`name`)} AND ${containing("5 cafe", sql`name || ' 5 kg'`)}`)).toEqual(
    expected,
  );
  // An underscore is looked for as itself; as a wildcard it would match every name.
  expect(rows(sql`AND ${containing("_", sql`name`)}`)).toEqual([]);
  expect(db.query(sql`SELECT revision, size FROM Shop`)).toEqual([{ revision: 0n, size: 1 }]);
  expect(db.countFrom(sql`Item JOIN Shop ON Shop.id = shopId WHERE active = ${true}`)).toBe(1);
  expect(db.run(sql`UPDATE Item SET stock = ${3}`)).toBe(2);
  // A whole number must be bound as an integer to get 3; as a float it would give 3.5.
  expect(db.query(sql`SELECT 7 / ${2} AS whole, 7 / ${2.5} AS part`)).toEqual([{ whole: 3, part: 2.8 }]);
});

test("ids grow, also when the clock is set back", () => {
  let ms = 2_000_000_000_000;
  setClock(() => new Date(ms));
  // The clock stands still, so all 5000 ids fall in the same millisecond and time alone can't
  // order them.
  const ids = Array.from({ length: 5000 }, newId);
  // Back by one minute: the next id must still sort after the others.
  ms -= 60_000;
  ids.push(newId());
  expect(ids.toSorted()).toEqual(ids);
  // Sorting alone would let duplicates through.
  expect(new Set(ids).size).toBe(ids.length);
  // The layout of a version 7 UUID, whose text sorts by time.
  expect(ids[0]).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
});

test("what the tables don't know doesn't compile", () => {
  const wrong = [
    // @ts-expect-error: no such field.
    () => db.insert("Item", { shopId, name: "Thé", colour: "green" }),
    // @ts-expect-error: the name is required.
    () => db.insert("Item", { shopId }),
    // @ts-expect-error: no such relation.
    () => db.many("Item", {}, { with: { colours: true } }),
    // @ts-expect-error: no such relation, one level down.
    () => db.many("Shop", {}, { with: { items: { with: { shop: true, colours: true } } } }),
    // @ts-expect-error: no such field in a nested condition.
    () => db.many("Shop", {}, { with: { items: { where: { stock: 0, colour: "green" } } } }),
    // @ts-expect-error: no such field in a nested order.
    () => db.many("Shop", {}, { with: { items: { orderBy: { name: "asc", colour: "asc" } } } }),
    // @ts-expect-error: no such field in the condition on a relation.
    () => db.many("Item", { shop: { code: "MAIN", colour: "green" } }),
    // @ts-expect-error: a filter that may be absent needs `ifGiven`.
    (name?: string) => db.many("Item", { or: [{ shopId, name }] }),
    // @ts-expect-error: so does a bound.
    (gte?: number) => db.many("Item", { stock: is({ gte }) }),
    // @ts-expect-error: a comparison needs `is`.
    () => db.many("Item", { stock: { gte: 1 } }),
    // @ts-expect-error: the stock is no text.
    () => db.many("Item", { stock: is({ in: ["1"] }) }),
    // @ts-expect-error: a number is no text.
    () => db.update("Item", { id: "x" }, { name: 5 }),
    // @ts-expect-error: the customer may be missing.
    () => db.get("Item", { shopId }, { with: { parent: true } }).parent.name,
  ];
  // The last case needs a row to find: its parent is null, so reading the name throws.
  addItem("Café");
  // Called without arguments, so the optional `name` and `gte` are undefined and are refused as
  // conditions.
  for (const action of wrong) expect(action).toThrow();
});
