// People and companies are found by their telephone number too.
import { phoneSign } from "../../shared/searchable.ts";
import { everyWord, type Searched, type Sql, sql } from "./layer/index.ts";

/** The condition on a row that has these columns and a `phone`. */
export const contactContaining = (search: Searched, columns: Sql): Sql =>
  // Nearly every address has an accent, and a telephone number is grouped, so that LIKE would be of no use.
  everyWord(search, ({ pattern }) => sql`concat_ws(char(10), ${columns}, ${phoneSign} || phone) MATCH ${pattern}`);
