// The filters that both lists of the cash control page have.
import { z } from "zod";
import { containing, type Sql, sql } from "../database/layer/index.ts";
import { idSchema, instantSchema, paging } from "../runtime/schemas.ts";

export const controlFilters = {
  from: instantSchema.optional(),
  to: instantSchema.optional(),
  userId: idSchema.optional(),
  cashSessionId: idSchema.optional(),
  search: z.string().trim().max(180).optional(),
  ...paging(24, 100),
};

/** One of these values, or "ALL". */
export const choiceFilter = <const Values extends readonly [string, ...string[]]>(values: Values) =>
  z.enum([...values, "ALL"]).default("ALL");

/** `AND <test> <value>`, or nothing when the filter is left out. */
export const andGiven = (test: Sql, value: string | number | Date | undefined): Sql =>
  value === undefined ? sql`` : sql`AND ${test} ${value}`;

export const andChosen = (column: Sql, choice: string): Sql =>
  choice === "ALL" ? sql`` : sql`AND ${column} = ${choice}`;

export const sessionsMatching = (search: string): Sql =>
  sql`(SELECT id FROM CashSession WHERE reference ${containing(search)})`;

export const usersMatching = (search: string): Sql => sql`(SELECT id FROM User WHERE fullName ${containing(search)})`;
