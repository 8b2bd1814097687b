export { anything, ifGiven, is } from "./comparison.ts";
export { type Database, openTables } from "./database.ts";
export { DatabaseError, type DatabaseErrorKind, isBusy, isTaken } from "./errors.ts";
export { nameOrder } from "./name-order.ts";
export { newestFirst, newId, oldestFirst } from "./new-id.ts";
export {
  allOf,
  among,
  containing,
  containingCode,
  everyWord,
  type Searched,
  type Sql,
  sql,
  startingWith,
} from "./sql.ts";
export { increment } from "./values.ts";
