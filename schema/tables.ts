import { boolean, id, insertedAt, int, many, one, type Schema, table, text, time, writtenAt } from "./columns.ts";

export const tables = {
  Store: table(
    { id: id(), code: text(), createdAt: insertedAt(), updatedAt: writtenAt(), deletedAt: time().optional() },
    { unique: [["code"]] },
  ),
  Product: table({
    id: id(),
    storeId: text().references("Store"),
    name: text(),
    stock: int().default(0),
    active: boolean().default(true),
    parentId: text().optional().references("Product"),
  }),
};
export const relations = {
  Store: { products: many("Product", "storeId") },
  Product: { store: one("Store", "storeId"), parent: one("Product", "parentId") },
};
export const schema = { tables, relations } satisfies Schema;
