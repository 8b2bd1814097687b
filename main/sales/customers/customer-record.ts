// A customer as the table holds it, and as each caller may see it.
import type { Row } from "../../../schema/tables.ts";
import { loyaltyPointsToAmountCents } from "../../../shared/sales/loyalty.ts";
import { translate } from "../../../shared/translations/index.ts";
import { can, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, type Searched, type Sql, sql } from "../../database/layer/index.ts";
import { contactContaining } from "../../database/phone-search.ts";
import { shopLanguage } from "../../database/shown-words.ts";
import { assertFound } from "../../runtime/errors.ts";

export type Customer = Row<"Customer">;

/** A value that the caller may not see is null, never absent and never 0. */
export interface CustomerAccounts {
  loyaltyPoints: number | null;
  creditLimitCents: number | null;
  /** What the customer owes. */
  creditBalanceCents: number | null;
  availableCreditCents: number | null;
}

export interface CustomerRecord extends CustomerAccounts {
  id: string;
  customerCode: string;
  fullName: string;
  salutation: Customer["salutation"];
  customerType: Customer["customerType"];
  companyName: string | null;
  phone: string | null;
  email: string | null;
  address: string | null;
  city: string | null;
  district: string | null;
  country: string | null;
  landmark: string | null;
  notes: string | null;
  active: boolean;
  createdAt: Date;
  updatedAt: Date;
  /** The time of the latest sale that counts. */
  lastActivityAt: Date | null;
}

export interface CustomerVisibility {
  canViewCredit: boolean;
  canViewLoyalty: boolean;
}

/** Cancelled and wholly refunded sales don't count as a customer's purchases. */
export const activeCustomerSaleStatuses = ["PAID", "PARTIAL", "UNPAID", "PARTIALLY_REFUNDED"] as const;

export const customerVisibility = (session: SessionContext): CustomerVisibility => ({
  canViewCredit: can(session, "customers.credit.view"),
  canViewLoyalty: can(session, "customers.loyalty.view"),
});

/** Active or not. */
export const findCustomer = (storeId: string, id: string): Customer | null =>
  getDatabaseClient().one("Customer", { id, storeId, deletedAt: null });

export const loadCustomerById = (storeId: string, id: string): Customer =>
  assertFound(findCustomer(storeId, id), "Client introuvable.");

/** The columns by which a customer is known, with what the screen writes before the name of a person. */
export function shownNames(storeId: string): Sql {
  const language = shopLanguage(storeId);
  const shown = (code: "MR" | "MRS" | "MS") =>
    sql`WHEN ${code} THEN ${translate(language, `customers.salutation.${code}`)}`;
  return sql`concat_ws(' ', CASE salutation ${shown("MR")} ${shown("MRS")} ${shown("MS")} END, name), companyName, customerCode`;
}

/** The ids of the customers who have this name, code or phone number. */
export const customersMentioning = (query: Searched, storeId: string): Sql =>
  sql`SELECT id FROM Customer WHERE ${contactContaining(query, shownNames(storeId))}`;

export const creditLimitOf = (customer: Customer): number => customer.creditLimitCents ?? 0;

/** Never below 0, although a lowered limit or a cancelled return can leave the debt above the limit. */
export const availableCreditOf = (customer: Customer): number =>
  Math.max(0, creditLimitOf(customer) - customer.balanceDueCents);

/** Never below 0, although two tills that spent the same points while offline leave a negative balance. */
export const availableLoyaltyCentsOf = (customer: Customer): number =>
  loyaltyPointsToAmountCents(Math.max(0, customer.loyaltyPoints));

export const mapCustomerAccounts = (
  customer: Customer,
  { canViewCredit, canViewLoyalty }: CustomerVisibility,
): CustomerAccounts => ({
  loyaltyPoints: canViewLoyalty ? customer.loyaltyPoints : null,
  creditLimitCents: canViewCredit ? creditLimitOf(customer) : null,
  creditBalanceCents: canViewCredit ? customer.balanceDueCents : null,
  availableCreditCents: canViewCredit ? availableCreditOf(customer) : null,
});

export const mapCustomer = (customer: Customer, visibility: CustomerVisibility): CustomerRecord => ({
  id: customer.id,
  customerCode: customer.customerCode,
  fullName: customer.name,
  salutation: customer.salutation,
  customerType: customer.customerType,
  companyName: customer.companyName,
  phone: customer.phone || null,
  email: customer.email,
  address: customer.address,
  city: customer.city,
  district: customer.district,
  country: customer.country,
  landmark: customer.landmark,
  notes: customer.notes,
  ...mapCustomerAccounts(customer, visibility),
  active: customer.active,
  createdAt: customer.createdAt,
  updatedAt: customer.updatedAt,
  lastActivityAt: latestCountedSaleAt(customer),
});

export const latestCountedSaleAt = ({ id, storeId }: Customer): Date | null =>
  getDatabaseClient().one(
    "Sale",
    { customerId: id, storeId, status: is({ in: activeCustomerSaleStatuses }) },
    { orderBy: { createdAt: "desc" } },
  )?.createdAt ?? null;
