// Finding customers: the list of the back office, the search of the till, and one customer's record.
import { z } from "zod";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, anything, is, nameOrder, sql } from "../../database/layer/index.ts";
import { assertFound } from "../../runtime/errors.ts";
import { choiceFilter, idSchema, pageWindow, paging } from "../../runtime/schemas.ts";
import {
  activeCustomerSaleStatuses,
  type CustomerAccounts,
  type CustomerRecord,
  type CustomerVisibility,
  customersMentioning,
  customerVisibility,
  latestCountedSaleAt,
  loadCustomerById,
  mapCustomer,
  mapCustomerAccounts,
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

const querySchema = z.string().trim().max(120);

const listSchema = z.object({
  query: querySchema.default(""),
  status: choiceFilter(["ACTIVE", "INACTIVE"]),
  ...paging(10, 100),
});
export type CustomerFilters = z.input<typeof listSchema>;

const searchSchema = z.object({ query: querySchema, limit: z.int().min(1).max(25).default(12) });
export type CustomerSearch = z.input<typeof searchSchema>;

/** In SQL, what `shownCustomerName` answers. */
const shownName = "iif(customerType = 'BUSINESS' AND companyName <> '', companyName, name)";
const byShownName = sql`active DESC, ${nameOrder(shownName)}, id`;

/** Active customers first, each part by name. */
export function listCustomers(token: string, filters: CustomerFilters): CustomerPage {
  const session = requireAuth(token, "customers.read");
  const { query, status, page, pageSize } = listSchema.parse(filters);
  const db = getDatabaseClient();
  const visibility = customerVisibility(session);
  const where = { ...matching(session.storeId, query), active: status === "ALL" ? anything : status === "ACTIVE" };
  const customers = db.many("Customer", where, {
    orderBy: byShownName,
    ...pageWindow({ page, pageSize }),
  });
  return {
    items: customers.map((customer) => mapCustomer(customer, visibility)),
    total: db.count("Customer", where),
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
      { ...matching(session.storeId, query), active: true },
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

const matching = (storeId: string, query: string) => ({
  storeId,
  deletedAt: null,
  or: query ? mentioning(query) : anything,
});

/** Address and notes are not searched. */
function mentioning(query: string) {
  const part = is({ contains: query });
  const known = getDatabaseClient().query<{ id: string }>(customersMentioning(query));
  const ids = known.map(({ id }) => id);
  return [
    { id: is({ in: ids }) },
    { email: part },
    { city: part },
    { district: part },
    { country: part },
    { landmark: part },
  ];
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
