// How a customer is named and addressed, here and at the till.
import type { Translate } from "../../../shared/translations/index.ts";
import type { CustomerRecord } from "./records.ts";

export type CustomerKind = Pick<CustomerRecord, "customerType" | "salutation">;

export const companyNameOf = (customer: CustomerRecord) =>
  customer.customerType === "BUSINESS" ? customer.companyName : null;

export const customerShortName = (customer: CustomerRecord): string => companyNameOf(customer) || customer.fullName;

export function customerDisplayName(customer: CustomerRecord, t: Translate): string {
  // "Non renseigné" is the label of a choice in a form, not a way to address somebody.
  const hasSalutation = customer.customerType !== "BUSINESS" && customer.salutation !== "NONE";
  const name = customerShortName(customer);
  return hasSalutation ? `${t(`customers.salutation.${customer.salutation}`)} ${name}` : name;
}

export function withCustomerType<Form extends CustomerKind>(
  form: Form,
  customerType: CustomerKind["customerType"],
): Form {
  const personal = form.salutation === "COMPANY" ? "NONE" : form.salutation;
  return { ...form, customerType, salutation: customerType === "BUSINESS" ? "COMPANY" : personal };
}

/** One name is stored; forms edit it as three parts. */
export function splitCustomerName(fullName: string) {
  const [lastName = "", postName = "", ...others] = fullName.trim().split(/\s+/);
  return { lastName, postName, otherName: others.join(" ") };
}

export function composeCustomerName({ lastName, postName, otherName }: ReturnType<typeof splitCustomerName>): string {
  return [lastName, postName, otherName]
    .map((name) => name.trim())
    .filter(Boolean)
    .join(" ");
}
