/*
 * Converts between a stored customer and the texts of its form. toForm turns null into empty text,
 * and buildUpdatePayload goes the other way, with empty contact texts becoming null and the limit
 * becoming cents. Faulty input stops a save by throwing.
 */
import { z } from "zod";
import { decimalFromCents } from "../../../shared/pricing/amounts.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { FieldError } from "../../shell/errors.ts";
import type { PayloadOf, Whole } from "../../shell/service.ts";
import { readAmount, requireNumber } from "../../shell/typed-numbers.ts";
import { composeCustomerName, splitCustomerName } from "./customer-identity.ts";
import type { CustomerRecord } from "./records.ts";

const contactFields = [
  "companyName",
  "phone",
  "email",
  "address",
  "city",
  "district",
  "country",
  "landmark",
  "notes",
] as const;
type ContactField = (typeof contactFields)[number];

/**
 * Serves both directions, so a field added to the list enters the form and the payload together.
 * The cast restores the key types that Object.fromEntries loses.
 */
const mapContact = <Value>(read: (name: ContactField) => Value) =>
  Object.fromEntries(contactFields.map((name) => [name, read(name)])) as Record<ContactField, Value>;

export type CustomerForm = ReturnType<typeof toForm>;

/** Without a customer, the form of a new one. */
export function toForm(customer: CustomerRecord | null) {
  // Null stands for a masked limit and gives an empty text, so that it isn't mistaken for zero. A
  // new customer starts at 0.
  const limitCents = customer ? customer.creditLimitCents : 0;
  return {
    customerType: customer?.customerType ?? "INDIVIDUAL",
    salutation: customer?.salutation ?? "NONE",
    ...splitCustomerName(customer?.fullName ?? ""),
    ...mapContact((name) => customer?.[name] ?? ""),
    creditLimit: limitCents === null ? "" : decimalFromCents(limitCents),
  };
}

type CustomerInput = PayloadOf<"customers:update">["customer"];
/** Without these, the service keeps the stored ones. */
type KeptFields = "active" | "creditLimitCents";

/** As typed: the service trims and checks. */
export function buildUpdatePayload(
  form: CustomerForm,
  includesCreditLimit: boolean,
  t: Translate,
): Whole<Omit<CustomerInput, KeptFields>> & Pick<CustomerInput, "creditLimitCents"> {
  // When the limit is not included, false is spread and adds nothing, so the key is absent rather
  // than null.
  return {
    fullName: composeCustomerName(form),
    salutation: form.salutation,
    customerType: form.customerType,
    ...mapContact((name) => form[name] || null),
    ...(includesCreditLimit && { creditLimitCents: readCreditLimit(form.creditLimit, t) }),
  };
}

/** The service would refuse it too, but without naming the field. */
export function checkEmail(text: string, t: Translate): void {
  // An empty email passes, since the field is optional.
  const email = text.trim();
  if (email && !z.email().safeParse(email).success) throw new FieldError("email", t("users.validation.invalidEmail"));
}

/** Whoever can't see a customer's limit must not overwrite it. */
export const maySetCreditLimit = (customer: CustomerRecord | null, canManageCredit: boolean): boolean =>
  canManageCredit && customer?.creditLimitCents !== null;

/**
 * Clearing the field sets the limit to 0, and "12,5" gives 1250. For a negative or unreadable text
 * requireNumber throws, with the message chosen here.
 */
function readCreditLimit(text: string, t: Translate): number {
  const field = t("customers.detail.labels.creditLimit");
  const typed = readAmount(text, {
    empty: 0,
    tooLow: t("validation.nonNegative", { field }),
    invalid: t("validation.invalidMoney", { field }),
  });
  return requireNumber("creditLimit", typed);
}
