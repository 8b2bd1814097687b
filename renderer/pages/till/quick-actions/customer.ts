// How the till names a customer, and what it sends to create one.

import { companyNameOf } from "../../../../shared/sales/customer-names.ts";
import { composeCustomerName } from "../../customers/customer-identity.ts";
import type { CustomerRecord } from "../../customers/records.ts";
import type { TillState } from "../store/state.ts";

/** The browser cuts its end, where the code is. */
export function customerOptionLabel(customer: CustomerRecord): string {
  const { customerCode, fullName, phone, email, district } = customer;
  return [companyNameOf(customer), fullName, phone, email, district, customerCode].filter(Boolean).join(" · ");
}

const shortestPhone = 6;

/** The result that the search text names exactly: a suggestion that was chosen, or a customer code. */
export const customerNamedBy = (text: string, results: readonly CustomerRecord[]): CustomerRecord | undefined =>
  results.find((one) => customerOptionLabel(one) === text || one.customerCode === text.trim().toUpperCase());

/** A short number may also be the code of an article, so it has to end the customer's telephone number. */
export function onlyCustomerNamedBy(text: string, found: readonly CustomerRecord[]): CustomerRecord | undefined {
  const [only] = found;
  if (!only || found.length > 1) return;
  const digits = text.replaceAll(/[\s+().-]/g, "");
  const isNumber = /^\d+$/.test(digits);
  const isPhone = digits.length >= shortestPhone && only.phone?.replaceAll(/\D/g, "").endsWith(digits);
  return !isNumber || isPhone ? only : undefined;
}

/** The first letters of the first and of the last word. */
export function customerInitials(name: string, locale: string): string {
  const [first = "", ...others] = name.trim().split(/\s+/);
  return [first, others.at(-1) ?? ""].map((word) => [...word][0]?.toLocaleUpperCase(locale) ?? "").join("");
}

/** Null is a balance that this user may not see. Once the summary has answered, its null wins over the record. */
export function accountBalances(customer: TillState["customer"]) {
  const source = customer?.summary ?? customer?.record;
  return { creditCents: source?.availableCreditCents ?? null, points: source?.loyaltyPoints ?? null };
}

export const emptyQuickCustomerForm = {
  customerType: "INDIVIDUAL" as CustomerRecord["customerType"],
  salutation: "NONE" as CustomerRecord["salutation"],
  lastName: "",
  postName: "",
  otherName: "",
  companyName: "",
  phone: "",
  email: "",
  district: "",
  landmark: "",
};
export type QuickCustomerForm = typeof emptyQuickCustomerForm;

export const quickCustomerInput = (form: QuickCustomerForm) => ({
  fullName: composeCustomerName(form),
  salutation: form.salutation,
  customerType: form.customerType,
  companyName: form.companyName || null,
  phone: form.phone || null,
  email: form.email || null,
  district: form.district || null,
  landmark: form.landmark || null,
  quickCreate: true,
});
