// The filters that both lists of the cash control page have.
import { getDatabaseClient } from "../database/client.ts";
import { containing, type Searched, type Sql, sql } from "../database/layer/index.ts";
import { idSchema, instantSchema, pageWindow, paging, searchTextSchema } from "../runtime/schemas.ts";

export const controlFilters = {
  from: instantSchema.optional(),
  to: instantSchema.optional(),
  userId: idSchema.optional(),
  cashSessionId: idSchema.optional(),
  search: searchTextSchema.optional(),
  ...paging(24, 100),
};

export const sessionsMatching = (search: Searched): Sql =>
  sql`(SELECT id FROM CashSession WHERE ${containing(search, sql`reference`)})`;

export const usersMatching = (search: Searched): Sql =>
  sql`(SELECT id FROM User WHERE ${containing(search, sql`fullName`)})`;

/** The ids of one page, newest first. `table` is the name that the listed table has in `matching`. */
export function findPageIds(table: Sql, matching: Sql, filters: { page: number; pageSize: number }): string[] {
  const { take, skip } = pageWindow(filters);
  const rows = getDatabaseClient().query<{ id: string }>(sql`
    SELECT ${table}.id FROM ${matching} ORDER BY ${table}.createdAt DESC, ${table}.id DESC LIMIT ${take} OFFSET ${skip}`);
  return rows.map(({ id }) => id);
}
