// A phone number is found however it is written: "9700-12" finds "97 00 12".
import { containing, type Sql, sql } from "./layer/index.ts";

export const withoutPhoneSeparators = (phone: string): string => phone.replaceAll(/[\s().-]/g, "");

const barePhone = [" ", "\u00a0", "\u202f", "\t", "(", ")", ".", "-"].reduce(
  (phone, separator) => sql`replace(${phone}, ${separator}, '')`,
  sql`phone`,
);

/** The condition on the `phone` of a row. */
export const phoneContaining = (part: string): Sql =>
  sql`${barePhone} ${containing(withoutPhoneSeparators(part) || part)}`;
