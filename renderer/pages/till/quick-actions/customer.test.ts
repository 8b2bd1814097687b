/*
 * Checks how the till names a customer, which texts select one, which balances it shows and what
 * it sends to create one. Most cases vary one shared record, and the names are expected in French.
 */
import { expect, test } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import { customerDisplayName, withCustomerType } from "../../customers/customer-identity.ts";
import type { CustomerRecord } from "../../customers/records.ts";
import type { CustomerSummary } from "../store/records.ts";
import {
  accountBalances,
  customerNamedBy,
  emptyQuickCustomerForm,
  onlyCustomerNamedBy,
  quickCustomerInput,
} from "./customer.ts";

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);
/**
 * The cast allows a record with only the fields that these tests read.
 */
const awa = {
  customerCode: "CUST-7",
  customerType: "INDIVIDUAL",
  salutation: "MRS",
  fullName: "Awa Kossou",
  companyName: "Chez Awa",
  phone: "97 00",
  availableCreditCents: 500,
  loyaltyPoints: 3,
} as CustomerRecord;

// A business goes by its company name. Without one it falls back to the full name, but without the
// salutation that an individual gets.
test.each<[Partial<CustomerRecord>, string]>([
  [{}, "Mme Awa Kossou"],
  [{ salutation: "NONE" }, "Awa Kossou"],
  [{ customerType: "BUSINESS" }, "Chez Awa"],
  [{ customerType: "BUSINESS", companyName: null }, "Awa Kossou"],
])("a customer with %j is called %s", (changes, name) => {
  expect(customerDisplayName({ ...awa, ...changes }, t)).toBe(name);
});

test("a suggestion or a code in lower case selects its customer; a part of a name does not", () => {
  // A label has to match exactly, while a code may have spaces around it and lower case. The
  // company name is not part of this label, because the customer is an individual.
  const found = ["Awa Kossou · 97 00 · CUST-7", " cust-7 ", "Awa"].map((text) => customerNamedBy(text, [awa]));
  expect(found).toEqual([awa, awa, undefined]);
});

test("Enter chooses the only customer of a name or a telephone number, and nobody for the code of an article", () => {
  const kossou = { ...awa, phone: "+229 97 00 12 36" };
  // "97-001236" is reduced to 97001236, which ends the telephone number. "1236" ends it too, but
  // has fewer than the six digits required.
  const chosen = ["kossou", "97-001236", "1236", "0012"].map((text) => onlyCustomerNamedBy(text, [kossou]));
  expect(chosen).toEqual([kossou, kossou, undefined, undefined]);
  expect(onlyCustomerNamedBy("awa", [awa, kossou])).toBeUndefined();
});

test("a balance that the summary withholds is not taken from the record", () => {
  const summary = { availableCreditCents: null, loyaltyPoints: 0 } as CustomerSummary;
  expect(accountBalances({ record: awa })).toEqual({ creditCents: 500, points: 3 });
  // The summary replaces the record as a whole, so its null is not filled up with the 500 of the
  // record, and 0 points stay 0.
  expect(accountBalances({ record: awa, summary })).toEqual({ creditCents: null, points: 0 });
});

test("a quick customer gets one full name, and the salutation of its type", () => {
  const typed = { ...emptyQuickCustomerForm, salutation: "MR", lastName: " Dossou ", otherName: "Paul" } as const;
  const business = withCustomerType(typed, "BUSINESS");
  expect(quickCustomerInput(business)).toMatchObject({ fullName: "Dossou Paul", salutation: "COMPANY", phone: null });
  // Going back to an individual doesn't restore the "MR" that was chosen first.
  expect(withCustomerType(business, "INDIVIDUAL").salutation).toBe("NONE");
});
