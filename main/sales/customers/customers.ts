// Finding customers: the list of the back office, the search of the till, and one customer's record.
import { z } from "zod";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, anything, is, nameOrder, sql } from "../../database/layer/index.ts";
import { contactContaining } from "../../database/phone-search.ts";
import { assertFound } from "../../runtime/errors.ts";
import { choiceFilter, idSchema, pageWindow, paging, searchTextSchema } from "../../runtime/schemas.ts";
import {
  activeCustomerSaleStatuses,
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
  customersWithOpenCredit: number | null;
  totalLoyaltyPoints: number | null;
}

export interface CustomerPage {
  items: CustomerRecord[];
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
  totalSpentCents: number;
  lastSaleAt: Date | null;
}

const listSchema = z.object({
  query: searchTextSchema.default(""),
  status: choiceFilter(["ACTIVE", "INACTIVE"]),
  ...paging(10, 100),
});
export type CustomerFilters = z.input<typeof listSchema>;

const searchSchema = z.object({ query: searchTextSchema, limit: z.int().min(1).max(25).default(12) });
export type CustomerSearch = z.input<typeof searchSchema>;

/** By what `shownCustomerName` answers. */
const byShownName = nameOrder("name", {
  when: "customerType = 'BUSINESS' AND companyName <> ''",
  column: "companyName",
});

/** Active customers first, each part by name. */
export function listCustomers(token: string, filters: CustomerFilters): CustomerPage {
  const session = requireAuth(token, "customers.read");
  const { query, status, page, pageSize } = listSchema.parse(filters);
  const visibility = customerVisibility(session);
  const { take, skip } = pageWindow({ page, pageSize });
  const db = getDatabaseClient();
  // This index has the names in their order.
  const listed = sql`Customer INDEXED BY Customer_name_id_storeId_deletedAt_active_idx
    WHERE storeId = ${session.storeId} AND deletedAt IS NULL ${status === "ALL" ? sql`` : sql`AND active = ${status === "ACTIVE"}`}
      ${query ? sql`AND id ${among(idsMentioning(query, session.storeId))}` : sql``}`;
  const found = db.query<{ id: string }>(
    sql`SELECT id FROM ${listed} ORDER BY active DESC, ${byShownName}, id LIMIT ${take} OFFSET ${skip}`,
  );
  const customers = new Map(
    db.many("Customer", { id: is({ in: found.map(({ id }) => id) }) }).map((customer) => [customer.id, customer]),
  );
  return {
    items: found.flatMap(({ id }) => customers.get(id) ?? []).map((customer) => mapCustomer(customer, visibility)),
    total: db.countFrom(listed),
    page,
    pageSize,
    metrics: readMetrics(session.storeId, visibility),
  };
}

/** Active customers only, those changed last first. */
export function searchCustomers(token: string, search: CustomerSearch): CustomerRecord[] {
  const session = requireAuth(token, "customers.read");
  const { query, limit } = searchSchema.parse(search);
  const visibility = customerVisibility(session);
  return getDatabaseClient()
    .many(
      "Customer",
      {
        storeId: session.storeId,
        deletedAt: null,
        active: true,
        id: query ? is({ in: idsMentioning(query, session.storeId) }) : anything,
      },
      { orderBy: { updatedAt: "desc", id: "desc" }, take: limit },
    )
    .map((customer) => mapCustomer(customer, visibility));
}

export function getCustomerById(token: string, customerId: string): CustomerRecord {
  const session = requireAuth(token, "customers.read");
  return mapCustomer(loadCustomerById(session.storeId, idSchema.parse(customerId)), customerVisibility(session));
}

export function getCustomerByCode(token: string, code: string): CustomerRecord {
  const session = requireAuth(token, "customers.read");
  const customerCode = z.string().trim().min(1).max(64).parse(code).toUpperCase();
  const customer = getDatabaseClient().one("Customer", { customerCode, storeId: session.storeId, deletedAt: null });
  return mapCustomer(assertFound(customer, "Client introuvable."), customerVisibility(session));
}

export function getCustomerSummary(token: string, customerId: string): CustomerSummary {
  const session = requireAuth(token, "customers.read");
  const customer = loadCustomerById(session.storeId, idSchema.parse(customerId));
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

/** Address and notes are not searched. */
function idsMentioning(query: string, storeId: string): string[] {
  const columns = sql`${shownNames(storeId)}, email, city, district, country, landmark`;
  return getDatabaseClient()
    .query<{ id: string }>(sql`SELECT id FROM Customer WHERE ${contactContaining(query, columns)}`)
    .map(({ id }) => id);
}

function readMetrics(storeId: string, { canViewCredit, canViewLoyalty }: CustomerVisibility): CustomerMetrics {
  const [sums] = getDatabaseClient().query<Record<"total" | "active" | "owing" | "points", number | null>>(
    sql`SELECT count(*) AS total, sum(active) AS active, sum(balanceDueCents > 0) AS owing, sum(loyaltyPoints) AS points
      FROM Customer WHERE +storeId = ${storeId} AND deletedAt IS NULL`,
  );
  return {
    totalCustomers: sums?.total ?? 0,
    activeCustomers: sums?.active ?? 0,
    customersWithOpenCredit: canViewCredit ? (sums?.owing ?? 0) : null,
    totalLoyaltyPoints: canViewLoyalty ? (sums?.points ?? 0) : null,
  };
}
