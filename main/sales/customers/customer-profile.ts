// A customer's profile as a form sends it and as it is stored. No two customers of a store share a phone or an e-mail.
import { z } from "zod";
import { salutationFor, shownCustomerName } from "../../../shared/sales/customer-names.ts";
import { interpolate } from "../../../shared/translations/index.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { clearedText, moneySchema, requiredText } from "../../runtime/schemas.ts";
import type { Customer } from "./customer-record.ts";

/**
 * Creation and update both build on it, so the defaults work on updates too: a form that omits the
 * salutation sets it back to NONE. An e-mail that is cleared to null passes without the address
 * check.
 */
export const profileSchema = z.object({
  fullName: requiredText("Nom", 160),
  salutation: z.enum(["NONE", "MR", "MRS", "MS", "COMPANY"]).default("NONE"),
  customerType: z.enum(["INDIVIDUAL", "BUSINESS"]).default("INDIVIDUAL"),
  companyName: clearedText(160),
  phone: clearedText(80),
  email: clearedText(160).pipe(z.email().toLowerCase().nullable()),
  address: clearedText(500),
  city: clearedText(120),
  district: clearedText(160),
  country: clearedText(120),
  landmark: clearedText(240),
  notes: clearedText(1500),
  creditLimitCents: moneySchema.optional(),
});
type Profile = Omit<z.output<typeof profileSchema>, "creditLimitCents">;

/**
 * Makes the salutation agree with the type: a BUSINESS sent as MR is stored as COMPANY, and an
 * INDIVIDUAL sent as COMPANY as NONE. A missing phone is stored as "", which mapCustomer turns
 * back into null.
 */
export function customerWriteData({ fullName, salutation, phone, ...profile }: Profile) {
  return {
    ...profile,
    name: fullName,
    salutation: salutationFor(profile.customerType, salutation),
    phone: phone ?? "",
  } as const;
}

type Contact = Pick<Customer, "email" | "phone">;

/**
 * Blank gives null, so that customers without an e-mail don't collide.
 */
const emailKey = ({ email }: Contact): string | null => email?.trim().toLowerCase() || null;

/** Without its punctuation. A leading + and a leading 00 stay two different numbers. */
function phoneKey({ phone }: Contact): string | null {
  // "+229 (01) 97.00-12" becomes "+22901970012". A lone "+" has nothing left once its sign is gone
  // and counts as no phone.
  const compact = phone.replaceAll(/[\s().-]/g, "").toLowerCase();
  const number = compact.replaceAll("+", "");
  if (!number) return null;
  return compact.startsWith("+") ? `+${number}` : number;
}

/** Only what changes is tested, so that customers who already share a contact stay editable. */
export function assertCustomerContactIsNotDuplicate(storeId: string, contact: Contact, current?: Contact): void {
  const changed = (key: typeof emailKey) => (current && key(current) === key(contact) ? null : key(contact));
  const [email, phone] = [changed(emailKey), changed(phoneKey)];
  if (!email && !phone) return;
  // Keys are computed here and not in SQL, so the contacts of the whole store are read, inactive
  // customers included. An edited customer is among them but can't match itself, since a key is
  // tested only if it differs from the stored one.
  const others = getDatabaseClient().query<Contact & { id: string }>(
    sql`SELECT id, email, phone FROM Customer WHERE storeId = ${storeId} AND deletedAt IS NULL`,
  );
  // Without the null test, an absent contact would match the first customer who has none either.
  const holder = (key: typeof emailKey, value: string | null) =>
    value === null ? undefined : others.find((other) => key(other) === value);
  // The e-mail goes first, so it is the one reported when both are taken.
  refuseIfTaken(holder(emailKey, email), "CUSTOMER_EMAIL_DUPLICATE", emailTaken);
  refuseIfTaken(holder(phoneKey, phone), "CUSTOMER_PHONE_DUPLICATE", phoneTaken);
}

interface TakenSentences {
  active: string;
  inactive: string;
}

const emailTaken: TakenSentences = {
  active: "Un client avec cet email existe déjà. Il s’agit de {name}.",
  inactive: "Un client avec cet email existe déjà, mais il est inactif. Il s’agit de {name}.",
};
const phoneTaken: TakenSentences = {
  active: "Un client avec ce téléphone existe déjà. Il s’agit de {name}.",
  inactive: "Un client avec ce téléphone existe déjà, mais il est inactif. Il s’agit de {name}.",
};

/** Names the customer, since the till's search leaves out inactive ones. */
function refuseIfTaken(holder: { id: string } | undefined, code: string, sentences: TakenSentences): void {
  if (!holder) return;
  const customer = getDatabaseClient().get("Customer", { id: holder.id });
  const sentence = customer.active ? sentences.active : sentences.inactive;
  throw new AppError(code, interpolate(sentence, { name: shownCustomerName(customer, customer.name) }));
}
