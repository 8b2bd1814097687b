// The tables of the shop's database. The migrations beside this file build them.
import type { RowOf, Schema } from "./columns.ts";
import { relations } from "./relations.ts";
import * as access from "./tables/access.ts";
import * as cash from "./tables/cash.ts";
import * as catalog from "./tables/catalog.ts";
import * as pricing from "./tables/pricing.ts";
import * as sales from "./tables/sales.ts";
import * as store from "./tables/store.ts";
import * as sync from "./tables/sync.ts";

export const tables = { ...store, ...access, ...catalog, ...pricing, ...sales, ...cash, ...sync };
export const schema = { tables, relations } satisfies Schema;

export type { ItemKind } from "./tables/catalog.ts";
export type TableName = keyof typeof tables;

/** A row as the data layer gives it: Row<"Product">. */
export type Row<N extends TableName> = RowOf<(typeof tables)[N]["columns"]>;
