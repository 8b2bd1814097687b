// From what was typed or scanned off a receipt to the sales that it may name. This may run in a worker thread.
import { endOfDay, startOfDay } from "../../../shared/days.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { containingCode, type Sql, sql } from "../../database/layer/index.ts";

const shortestCandidate = 4;

/** The whole text first, then its words, then what looks like a reference inside them: a scan may bring a whole line. */
export function normalizeSearchCandidates(query: string): string[] {
  const normalized = query.trim().toUpperCase();
  const sanitized = normalized.replaceAll(/[\r\n\t]+/g, " ").replaceAll(/[^A-Z0-9/:|,; -]/g, " ");
  const words = sanitized.split(/[ |,;:/]+/);
  const references = sanitized.match(/[A-Z0-9]+(?:-[A-Z0-9]+){2,}/g) ?? [];
  const candidates = [normalized, sanitized, ...words, ...references]
    .map((text) => text.replaceAll(/^[^A-Z0-9]+|[^A-Z0-9]+$/g, ""))
    .filter((text) => text.length >= shortestCandidate);
  return candidates.length > 0 ? [...new Set(candidates)] : [normalized];
}

/** The sale of the first candidate that is its reference, or the reference of a payment that no other sale shares. */
export function findSaleIdByExactReference(storeId: string, candidates: readonly string[]): string | null {
  for (const candidate of candidates) {
    const test = sql`= ${candidate}`;
    const [bySale] = salesByReference(storeId, [test]);
    if (bySale) return bySale;
    const [byPayment, another] = salesByPaymentReference(storeId, [test]);
    if (byPayment && !another) return byPayment;
  }
  return null;
}

/**
 * The sales with this day and number, the end of a reference: each till numbers its own. This reads the sales of that day
 * alone, and not the references of all years.
 */
export function findSaleIdsByDayAndNumber(storeId: string, candidates: readonly string[]): string[] {
  for (const candidate of candidates) {
    const [, year, month, date] = /^(\d{4})(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])-\d{6}$/.exec(candidate) ?? [];
    if (!year) continue;
    const day = `${year}-${month}-${date}`;
    const sales = idsOf(sql`SELECT s.id FROM Sale s INDEXED BY Sale_storeId_createdAt_idx
      WHERE s.storeId = ${storeId} AND s.createdAt BETWEEN ${startOfDay(day)} AND ${endOfDay(day)}
        AND s.reference LIKE ${`%-${candidate}`}
      ORDER BY s.createdAt`);
    if (sales.length > 0) return sales;
  }
  return [];
}

/**
 * The other sales whose receipts carry the same number, as two shops can have that sold before they joined. Each till
 * keeps its own references, and gives the sales that arrive with one of them a suffix.
 */
export function findNamesakeIds(storeId: string, reference: string): string[] {
  const isSuffixed = (other: string) => /^-[0-9A-Z]{8}(-\d+)?$/.test(other.slice(reference.length));
  return getDatabaseClient()
    .query<{ id: string; reference: string }>(sql`
      SELECT id, reference FROM Sale INDEXED BY Sale_reference_key
      WHERE reference > ${`${reference}-`} AND reference < ${`${reference}.`} AND storeId = ${storeId}`)
    .flatMap((other) => (isSuffixed(other.reference) ? other.id : []));
}

/** No more than is needed to tell none from one and from several. Unless there are several, every reference is read. */
export function findSaleIdsByPartOfReference(storeId: string, candidates: readonly string[]): string[] {
  const tests = candidates.map(containingCode);
  const bySale = salesByReference(storeId, tests);
  return bySale.length > 1 ? bySale : [...new Set([...bySale, ...salesByPaymentReference(storeId, tests)])];
}

/** Whether the number of the sale or return with this id has this part. A return is also known by that of its sale. */
export const receiptNumberContains = (id: Sql, part: string): Sql =>
  sql`(EXISTS (SELECT 1 FROM Sale s WHERE s.id = ${id} AND s.reference ${containingCode(part)})
    OR EXISTS (SELECT 1 FROM SaleReturn r JOIN Sale s ON s.id = r.saleId
      WHERE r.id = ${id} AND (r.reference ${containingCode(part)} OR s.reference ${containingCode(part)})))`;

// Both read the index of references, which is far smaller than its table, and fetch a row only where it matches.
const salesByReference = (storeId: string, tests: readonly Sql[]) =>
  firstTwo(sql`SELECT s.id FROM Sale s INDEXED BY Sale_reference_key
    WHERE (${anyOf(sql`s.reference`, tests)}) AND s.storeId = ${storeId}`);

const salesByPaymentReference = (storeId: string, tests: readonly Sql[]) =>
  firstTwo(sql`SELECT DISTINCT s.id FROM Payment p INDEXED BY Payment_reference_idx CROSS JOIN Sale s ON s.id = p.saleId
    WHERE p.reference IS NOT NULL AND (${anyOf(sql`p.reference`, tests)}) AND +s.storeId = ${storeId}`);

const anyOf = (column: Sql, tests: readonly Sql[]): Sql =>
  tests.map((test) => sql`${column} ${test}`).reduce((all, next) => sql`${all} OR ${next}`);

const firstTwo = (statement: Sql): string[] => idsOf(sql`${statement} LIMIT 2`);

const idsOf = (statement: Sql): string[] =>
  getDatabaseClient()
    .query<{ id: string }>(statement)
    .map(({ id }) => id);
