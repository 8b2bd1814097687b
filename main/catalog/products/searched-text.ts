// What a search for articles looks at: the names and codes, one a line. A variant is found by its full name too.
import { containing, type Sql, sql } from "../../database/layer/index.ts";

/** The condition on a product `p`. */
export const productContaining = (text: string): Sql =>
  sql`concat_ws(char(10), p.name, p.sku, p.barcode) ${containing(text)}`;

/** The condition on a variant `v` of the product `p`. */
export const variantContaining = (text: string): Sql =>
  sql`concat_ws(char(10), p.name || ' ' || v.name, v.sku, v.barcode, p.sku, p.barcode) ${containing(text)}`;
