/*
 * Checks the conversions behind the customer form, with French messages: typed credit limits into
 * cents, and a stored name into three parts and back.
 */
import { expect, test } from "vitest";
import { type Translate, translate } from "../../../shared/translations/index.ts";
import { buildUpdatePayload, toForm } from "./customer-form.ts";
import { composeCustomerName, splitCustomerName } from "./customer-identity.ts";

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);
/**
 * Starts from the form of a new customer and includes the limit, so that only the typed text
 * varies.
 */
const limitOf = (creditLimit: string) => buildUpdatePayload({ ...toForm(null), creditLimit }, true, t).creditLimitCents;

test.each([
  ["", 0],
  ["12,5", 1250],
  ["1 500", 150_000],
  ["30000000.00", 3_000_000_000],
])("a credit limit typed as %j is %i cents", (text, cents) => {
  expect(limitOf(text)).toBe(cents);
});

// The second value is only a piece of the message, which toThrow looks for inside the whole.
test.each([
  ["abc", "montant valide"],
  ["1.5000", "montant valide"],
  ["-5", "négatif"],
])("a credit limit typed as %j stops the save", (text, fault) => {
  expect(() => limitOf(text)).toThrow(fault);
});

// Words after the second gather in otherName, and a blank part leaves no double blank behind.
test("a name comes back from its three parts, with single blanks", () => {
  const parts = splitCustomerName(" Dossou  Afi Marie Claire  Ange");
  expect(parts).toEqual({ lastName: "Dossou", postName: "Afi", otherName: "Marie Claire Ange" });
  expect(composeCustomerName({ ...parts, postName: " " })).toBe("Dossou Marie Claire Ange");
});
