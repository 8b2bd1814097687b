// How a customer's name is shown and typed, here and at the till.
import { salutationFor, shownCustomerName } from "../../../shared/sales/customer-names.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import type { CustomerRecord } from "./records.ts";

export type CustomerKind = Pick<CustomerRecord, "customerType" | "salutation">;

export const customerShortName = (customer: CustomerRecord): string => shownCustomerName(customer, customer.fullName);

export function customerDisplayName(customer: CustomerRecord, t: Translate): string {
  // "Non renseigné" is the label of a choice in a form, not a way to address somebody.
  const hasSalutation = customer.customerType !== "BUSINESS" && customer.salutation !== "NONE";
  const name = customerShortName(customer);
  return hasSalutation ? `${t(`customers.salutation.${customer.salutation}`)} ${name}` : name;
}

export const withCustomerType = <Form extends CustomerKind>(
  form: Form,
  customerType: CustomerKind["customerType"],
) => ({
  ...form,
  customerType,
  salutation: salutationFor(customerType, form.salutation),
});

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
