// Reads the audit log of a store, with filters and paging. A text filter scans the whole log, so it runs in a worker.
import type { SearchedWord } from "../../../shared/searchable.ts";
import { isRecord, readJson } from "../../../shared/untrusted.ts";
import { receiptNumberContains } from "../../cash/returns/sale-references.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { allOf, containing, containingCode, everyWord, type Sql, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { redactJsonText } from "./audit-redaction.ts";

/** Filters as the page sends them. A null, absent or empty filter is ignored. */
export interface AuditLogFilters {
  /**
   * Both limits are inclusive and accept a text that `Date` can parse; another text is refused
   * with a validation error.
   */
  from?: string | null;
  to?: string | null;
  userId?: string | null;
  action?: string | null;
  entityType?: string | null;
  result?: string | null;
  search?: string | null;
  /** Only entries about accounts, roles, sign-ins and approvals. */
  securityOnly?: boolean;
  page?: number;
  pageSize?: number;
  /** Used when `pageSize` is absent. */
  limit?: number;
}

const defaultPageSize = 100;
/** Far beyond any real log, and small enough for the offset to stay an exact integer. */
const maxPage = 1_000_000_000;

interface AuditLogRow {
  id: string;
  action: string;
  entityType: string;
  entityId: string | null;
  userId: string | null;
  userName: string | null;
  before: string | null;
  after: string | null;
  metadata: string | null;
  createdAt: Date;
}

/** Newest first. */
export function findAuditLogPage(storeId: string, filters: AuditLogFilters, largestPage: number) {
  // A page that isn't a finite number becomes 1, a fraction is cut off, and the rest is clamped:
  // -3 gives 1 and 2.7 gives 2.
  const page = Math.min(Math.max(1, wholeNumber(filters.page) ?? 1), maxPage);
  // `limit` is consulted only when `pageSize` is null or absent. A `pageSize` of the wrong type,
  // such as "50", gives the default and not `limit`.
  const asked = wholeNumber(filters.pageSize ?? filters.limit) ?? defaultPageSize;
  const pageSize = Math.min(Math.max(1, asked), largestPage);
  // The page and the total share this fragment, so they can't disagree about the filters. The left
  // join keeps entries without a user, whose `userName` is then null.
  const matching = sql`AuditLog AS log LEFT JOIN User AS person ON person.id = log.userId
    WHERE ${writeConditions(storeId, filters)}`;
  const db = getDatabaseClient();
  // The id breaks ties between entries of the same instant; without it a row could show up on two
  // pages or on none.
  const logs = db.query<AuditLogRow>(
    sql`SELECT log.id, log.action, log.entityType, log.entityId, log.userId, person.fullName AS userName,
          log.before, log.after, log.metadata, log.createdAt
        FROM ${matching} ORDER BY log.createdAt DESC, log.id DESC LIMIT ${pageSize} OFFSET ${(page - 1) * pageSize}`,
  );
  return { items: logs.map(mapAuditLog), total: db.countFrom(matching), page, pageSize };
}

const wholeNumber = (value: unknown) => (Number.isFinite(value) ? Math.trunc(value as number) : undefined);

function writeConditions(storeId: string, filters: AuditLogFilters): Sql {
  const from = readTime(filters.from);
  const to = readTime(filters.to);
  // An empty text yields "" and so adds no condition. The parentheses matter because some
  // conditions contain OR: unbracketed, one alternative would escape the AND with the store and
  // match entries of other stores.
  const given = (text: string, condition: (text: string) => Sql) => text && sql`(${condition(text)})`;
  return allOf(
    sql`log.storeId = ${storeId}`,
    from && sql`log.createdAt >= ${from}`,
    to && sql`log.createdAt <= ${to}`,
    given(readText(filters.userId), (id) => sql`log.userId = ${id}`),
    given(readText(filters.action).trim(), (part) => sql`log.action ${containingCode(part)}`),
    given(readText(filters.entityType).trim(), (part) => sql`log.entityType ${containingCode(part)}`),
    given(readText(filters.result).trim(), withResult),
    given(readText(filters.search).trim(), (search) => everyWord(search, mentions)),
    filters.securityOnly === true && aboutSecurity,
  );
}

/**
 * GLOB respects case and matches from the start of the action, so "user_created" and
 * "CASH_SESSION_OPENED" stay out. Its underscore is a plain character, unlike in LIKE.
 */
const aboutSecurity = sql`(log.action GLOB 'USER_*' OR log.action GLOB 'ROLE_*' OR log.action GLOB 'LOGIN_*'
  OR log.action GLOB 'PIN_*' OR log.action GLOB 'SESSION_*' OR log.action GLOB 'MANAGER_APPROVAL_*'
  OR log.action GLOB 'SENSITIVE_PERMISSION_*')`;

/**
 * Looks in the stored JSON text itself, so it relies on the compact form that `JSON.stringify`
 * writes, with no space after the colon. The closing quote is left out on purpose: "part" also
 * finds `"result":"partial"`.
 */
const withResult = (result: string) =>
  sql`log.metadata ${containingCode(`"result":"${result}`)} OR log.metadata ${containingCode(`"status":"${result}`)}
    OR log.action ${containingCode(result.toUpperCase())}`;

/** Older entries of these actions don't carry the number by which people look for them. */
const lackedNumber = sql`log.action IN ('sales.cancelled', 'RETURN_CREATED')`;

/**
 * One word matches if any of these places holds it. The condition is built per word, so two words
 * of a search may be found in different columns.
 */
const mentions = (word: SearchedWord) => sql`log.action ${containingCode(word.text)}
  OR log.entityType ${containingCode(word.text)} OR log.entityId ${containingCode(word.text)}
  OR ${containing(word.text, sql`log.metadata`)}
  OR log.userId IN (SELECT id FROM User WHERE ${containing(word, sql`fullName`, sql`username`)})
  OR (${lackedNumber} AND ${receiptNumberContains(sql`log.entityId`, word.text)})`;

const invalidFilter = () => new AppError("VALIDATION_ERROR", "Données invalides.");

/**
 * A missing filter and an empty one both become "", which callers take as no filter. Another type
 * throws, so a malformed filter can't silently widen the result.
 */
function readText(value: unknown): string {
  if (value === undefined || value === null) return "";
  if (typeof value !== "string") throw invalidFilter();
  return value;
}

function readTime(value: unknown): Date | null {
  const text = readText(value);
  if (!text) return null;
  // `Date` doesn't throw on a text such as "yesterday" but yields an invalid time, which must be
  // caught before it reaches the query.
  const time = new Date(text);
  if (Number.isNaN(time.getTime())) throw invalidFilter();
  return time;
}

/** Redacts secrets again, because some rows are inserted without `writeAuditLog`. */
function mapAuditLog({ before, after, metadata, createdAt, ...row }: AuditLogRow) {
  return {
    ...row,
    before: redactSerialized(before),
    after: redactSerialized(after),
    metadata: redactSerialized(metadata),
    ...auditResultFromLog(row.action, metadata),
    createdAt: createdAt.toISOString(),
  };
}

const redactSerialized = (text: string | null) => (text ? redactJsonText(text) : null);

/** Takes the result from the metadata, or else derives it from the name of the action. */
export function auditResultFromLog(action: string, metadata: string | null) {
  const facts = readJson(metadata);
  // Only a text with visible characters counts, so 5 and "  " are passed over. Metadata that isn't
  // an object holds no facts.
  const fact = (name: string) => {
    const value = isRecord(facts) ? facts[name] : null;
    return typeof value === "string" && value.trim() ? value : null;
  };
  return { result: fact("result") ?? fact("status") ?? resultOfAction(action), reason: fact("reason") };
}

/**
 * Upper case only, and the order decides when a name contains more than one of the words: "DENIED"
 * wins over "FAILED", and both win over success.
 */
function resultOfAction(action: string): string | null {
  if (action.includes("DENIED")) return "denied";
  if (action.includes("FAILED")) return "failed";
  return /SUCCESS|COMPLETED/.test(action) ? "success" : null;
}
