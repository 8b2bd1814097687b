// Finding customers: the list of the back office, the search of the till, and one customer's record.
import { z } from "zod";
import { shownCustomerName } from "../../../shared/sales/customer-names.ts";
import { withWholeName } from "../../../shared/searchable.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, is, nameOrder, type Sql, sql } from "../../database/layer/index.ts";
import { contactContaining } from "../../database/phone-search.ts";
import { assertFound } from "../../runtime/errors.ts";
import { choiceFilter, idSchema, pageWindow, paging, searchTextSchema } from "../../runtime/schemas.ts";
import {
  activeCustomerSaleStatuses,
  type Customer,
  type CustomerAccounts,
  type CustomerRecord,
  type CustomerVisibility,
  customerVisibility,
  latestCountedSaleAt,
  loadCustomerById,
  mapCustomer,
  mapCustomerAccounts,
  shownNames,
} from "./customer-record.ts";

/** Of the whole store, whatever the list is filtered by. */
export interface CustomerMetrics {
  totalCustomers: number;
  activeCustomers: number;
  /**
   * Null when the session may not see credit, which differs from 0, when nobody in the store owes
   * anything.
   */
  customersWithOpenCredit: number | null;
  totalLoyaltyPoints: number | null;
}

export interface CustomerPage {
  items: CustomerRecord[];
  /**
   * Counts what the filter matches before paging: 23 matches at 10 a page give 23 on each of the
   * three pages.
   */
  total: number;
  page: number;
  pageSize: number;
  metrics: CustomerMetrics;
}

export interface CustomerSummary extends CustomerAccounts {
  id: string;
  customerCode: string;
  fullName: string;
  active: boolean;
  salesCount: number;
  /**
   * Sums only sales whose status is among `activeCustomerSaleStatuses`, and is 0 rather than null
   * for a customer without such sales.
   */
  totalSpentCents: number;
  lastSaleAt: Date | null;
}

const listSchema = z.object({
  query: searchTextSchema.default(""),
  status: choiceFilter(["ACTIVE", "INACTIVE"]),
  ...paging(10, 100),
});
export type CustomerFilters = z.input<typeof listSchema>;

/**
 * A limit outside 1 to 25 is refused, not cut to the nearest bound.
 */
const searchSchema = z.object({ query: searchTextSchema, limit: z.int().min(1).max(25).default(12) });
export type CustomerSearch = z.input<typeof searchSchema>;

/** By what `shownCustomerName` answers. */
const byShownName = nameOrder("name", {
  when: "customerType = 'BUSINESS' AND companyName <> ''",
  column: "companyName",
});

/** Active customers first, each part by name, but whoever's whole name was searched before the others. */
export function listCustomers(token: string, filters: CustomerFilters): CustomerPage {
  // The right comes before the parsing, so a session without it is refused whatever filters it
  // sends.
  const session = requireAuth(token, "customers.read");
  const { query, status, page, pageSize } = listSchema.parse(filters);
  const visibility = customerVisibility(session);
  const { take, skip } = pageWindow({ page, pageSize });
  // The search runs here as a query of its own. What comes back are conditions on the ids it
  // found, to be placed in the statements below.
  const { isFound, namedFirst } = foundBy(query, session.storeId);
  // This index has the names in their order.
  const listed = sql`Customer INDEXED BY Customer_name_id_storeId_deletedAt_active_idx
    WHERE storeId = ${session.storeId} AND deletedAt IS NULL AND ${isFound}
      ${status === "ALL" ? sql`` : sql`AND active = ${status === "ACTIVE"}`}`;
  // The page and the total are built from the same `listed`, so a condition added there changes
  // both. Only the page gets the order and the limit. The final `id` settles equal names; without
  // it a customer could show up on two pages or on none.
  return {
    items: readCustomers(
      sql`${listed} ORDER BY active DESC, ${namedFirst}, ${byShownName}, id LIMIT ${take} OFFSET ${skip}`,
      visibility,
    ),
    total: getDatabaseClient().countFrom(listed),
    page,
    pageSize,
    metrics: readMetrics(session.storeId, visibility),
  };
}

/** Active customers only: whoever's whole name was searched, then those changed last. */
export function searchCustomers(token: string, search: CustomerSearch): CustomerRecord[] {
  const session = requireAuth(token, "customers.read");
  const { query, limit } = searchSchema.parse(search);
  const visibility = customerVisibility(session);
  const { isFound, namedFirst } = foundBy(query, session.storeId);
  // The store, deletion and active conditions must stay beside `isFound`, because the search
  // behind it does not state them itself. With an empty query `isFound` is true for everyone, and
  // the customers changed last fill the limit.
  return readCustomers(
    sql`Customer WHERE storeId = ${session.storeId} AND deletedAt IS NULL AND active AND ${isFound}
      ORDER BY ${namedFirst}, updatedAt DESC, id DESC LIMIT ${limit}`,
    visibility,
  );
}

export function getCustomerById(token: string, customerId: string): CustomerRecord {
  const session = requireAuth(token, "customers.read");
  return mapCustomer(loadCustomerById(session.storeId, idSchema.parse(customerId)), customerVisibility(session));
}

export function getCustomerByCode(token: string, code: string): CustomerRecord {
  const session = requireAuth(token, "customers.read");
  // Upper case is applied after trimming and the length check, accents included: " cust-été " is
  // looked up as "CUST-ÉTÉ".
  const customerCode = z.string().trim().min(1).max(64).parse(code).toUpperCase();
  // A deleted customer counts as not found, but an inactive one is still returned.
  const customer = getDatabaseClient().one("Customer", { customerCode, storeId: session.storeId, deletedAt: null });
  return mapCustomer(assertFound(customer, "Client introuvable."), customerVisibility(session));
}

export function getCustomerSummary(token: string, customerId: string): CustomerSummary {
  const session = requireAuth(token, "customers.read");
  const customer = loadCustomerById(session.storeId, idSchema.parse(customerId));
  // A sum over no rows is NULL in SQL while the count is 0, so the total is typed as nullable and
  // falls back to 0 below.
  const [sales] = getDatabaseClient().query<{ count: number; totalCents: number | null }>(
    sql`SELECT count(*) AS count, sum(totalCents) AS totalCents FROM Sale
      WHERE customerId = ${customer.id} AND storeId = ${customer.storeId} AND status ${among(activeCustomerSaleStatuses)}`,
  );
  return {
    id: customer.id,
    customerCode: customer.customerCode,
    fullName: customer.name,
    active: customer.active,
    ...mapCustomerAccounts(customer, customerVisibility(session)),
    salesCount: sales?.count ?? 0,
    totalSpentCents: sales?.totalCents ?? 0,
    lastSaleAt: latestCountedSaleAt(customer),
  };
}

/** The condition on whom a search finds, and the order that begins with whoever has it as their whole name. */
function foundBy(query: string, storeId: string): { isFound: Sql; namedFirst: Sql } {
  // Address and notes are not searched.
  const columns = sql`${shownNames(storeId)}, email, city, district, country, landmark`;
  // Ids of other stores or of deleted customers are not ruled out by a condition written here; the
  // callers add those conditions around `isFound`.
  const found = query
    ? getDatabaseClient().query<Pick<Customer, "id" | "name" | "customerType" | "companyName">>(
        sql`SELECT id, name, customerType, companyName FROM Customer WHERE ${contactContaining(query, columns)}`,
      )
    : [];
  // The whole name is compared with the name that is shown, which for a business can be its
  // company name.
  const named = withWholeName(found, query, (customer) => shownCustomerName(customer, customer.name));
  const isAmong = (customers: typeof found) => sql`id ${among(customers.map(({ id }) => id))}`;
  // As a sort key the condition is 1 or 0, and DESC puts the 1 first: if a and b are found and
  // only a is named, a gets 1 and leads.
  return { isFound: query ? isAmong(found) : sql`TRUE`, namedFirst: sql`${isAmong(named)} DESC` };
}

/** The customers whose ids this gives, in its order. */
function readCustomers(listed: Sql, visibility: CustomerVisibility): CustomerRecord[] {
  const db = getDatabaseClient();
  // Order and limit are settled on ids alone; the full records are fetched afterwards.
  const ids = db.query<{ id: string }>(sql`SELECT id FROM ${listed}`).map(({ id }) => id);
  // Fetching by a set of ids promises no order, so the records go into a map and are picked again
  // by id. For ids c, a, b the result is c, a, b however the rows arrive.
  const customers = new Map(db.many("Customer", { id: is({ in: ids }) }).map((customer) => [customer.id, customer]));
  // An id without a record adds nothing to the list instead of an undefined entry.
  return ids.flatMap((id) => customers.get(id) ?? []).map((customer) => mapCustomer(customer, visibility));
}

function readMetrics(storeId: string, { canViewCredit, canViewLoyalty }: CustomerVisibility): CustomerMetrics {
  // Conditions are 0 or 1 in SQLite, so summing them counts rows: balances of 500, 0 and 20 give
  // an `owing` of 2. The plus before `storeId` keeps SQLite from using an index for that
  // condition. Without any rows the sums are NULL, hence the zeros below.
  const [sums] = getDatabaseClient().query<Record<"total" | "active" | "owing" | "points", number | null>>(
    sql`SELECT count(*) AS total, sum(active) AS active, sum(balanceDueCents > 0) AS owing, sum(loyaltyPoints) AS points
      FROM Customer WHERE +storeId = ${storeId} AND deletedAt IS NULL`,
  );
  // The sums are read in any case, and a figure the session may not see is replaced by null here.
  return {
    totalCustomers: sums?.total ?? 0,
    activeCustomers: sums?.active ?? 0,
    customersWithOpenCredit: canViewCredit ? (sums?.owing ?? 0) : null,
    totalLoyaltyPoints: canViewLoyalty ? (sums?.points ?? 0) : null,
  };
}
