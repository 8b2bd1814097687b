// How a customer is named and addressed, by the service and on every page.

type CustomerType = "INDIVIDUAL" | "BUSINESS";
type Salutation = "NONE" | "MR" | "MRS" | "MS" | "COMPANY";

interface Company {
  customerType: CustomerType;
  companyName: string | null;
}

export const companyNameOf = ({ customerType, companyName }: Company): string | null =>
  customerType === "BUSINESS" ? companyName : null;

/** A company goes by its own name, not by that of the person who deals with the shop. */
export const shownCustomerName = (customer: Company, personName: string): string =>
  companyNameOf(customer) || personName;

/** A business is addressed as a company, and a person never is. */
export function salutationFor(customerType: CustomerType, chosen: Salutation): Salutation {
  if (customerType === "BUSINESS") return "COMPANY";
  return chosen === "COMPANY" ? "NONE" : chosen;
}
