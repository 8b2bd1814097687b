/*
 * Checks the rules of the cash forms without rendering anything: how typed text becomes an
 * operation, when a withdrawal may be prepared, and which status follows a failed attempt. The
 * cases call the plain functions directly and match the French texts they throw, so rewording a
 * translation can break them.
 */
import { describe, expect, test } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import { emptyOperationForm, readOperation } from "./operation-input.ts";
import { prepareWithdrawal, statusAfterFailure, type WithdrawalStatus } from "./withdrawal.ts";

const t: Translate = (key, ...params) => translate("fr", key, ...params);
/**
 * The padded reason lets the reading test show that it is trimmed to "Banque".
 */
const form = { ...emptyOperationForm, amount: "10", reason: " Banque " };

describe("the form of an operation", () => {
  test.each([
    ["1 012,5", 101_250],
    ["0.29", 29],
    ["21474836.47", 2 ** 31 - 1],
  ])("reads %j", (amount, amountCents) => {
    // The PIN is typed on a deposit on purpose: the exact comparison below proves that it does not
    // reach the payload.
    const operation = readOperation("DEPOSIT", { ...form, amount, managerPin: "1357" }, t);
    expect(operation).toEqual({ type: "DEPOSIT", amountCents, reason: "Banque", note: null });
  });

  // Each change spoils a form of type correction, the type that also needs an approval. The "0,00"
  // case has an empty reason too, which shows that the amount is checked first.
  test.each([
    [{ amount: "30 000 000" }, "Au plus 21474836 à la fois."],
    ...["12.", ".5", "1.2345", "-5", "1e3"].map((amount) => [{ amount }, "montant valide"]),
    [{ amount: "0,00", reason: "" }, "strictement positif"],
    [{ reason: " " }, "La raison est obligatoire."],
    [{ managerUsername: "awa", managerPin: " " }, "obligatoires pour une correction"],
  ] as [object, string][])("refuses %j", (change, text) => {
    expect(() => readOperation("CORRECTION", { ...form, ...change }, t)).toThrow(text);
  });
});

describe("a withdrawal", () => {
  const input = readOperation("WITHDRAWAL", form, t);
  const session = { id: "day", reference: "Z-1", expectedCashCents: 1000 };

  test("may empty the drawer, and each preparation is a request of its own", () => {
    // The typed "10" becomes 1000 cents, exactly the expected cash, so this covers the upper
    // bound. The 999 case below is one cent short and is refused.
    const [first, second] = [1, 2].map(() => prepareWithdrawal(input, session, "day", t).operation);
    expect(first).toMatchObject({ cashSessionId: "day", expectedCashCents: 1000, amountCents: 1000 });
    expect(first?.clientRequestId).not.toBe(second?.clientRequestId);
  });

  test.each([
    [null, "Ouvrez une journée caisse"],
    [{ ...session, id: "next day" }, "La session de caisse a changé."],
    [{ ...session, expectedCashCents: 999 }, "dépasse les espèces attendues"],
  ])("is not prepared against %j", (found, text) => {
    expect(() => prepareWithdrawal(input, found, "day", t)).toThrow(text);
  });

  // Read each row as status before, failure, status after. A plain rejection leaves "uncertain" as
  // it is, since it tells nothing about an earlier attempt, while a changed balance brings it back
  // to "pending".
  test.each<[WithdrawalStatus, string, WithdrawalStatus]>([
    ["pending", "MANAGER_APPROVAL_REQUIRED: Refusé.", "pending"],
    ["pending", "MANAGER_PERMISSION_MISSING: Refusé.", "pending"],
    ["pending", "CASH_SESSION_CHANGED: Changée.", "pending"],
    ["pending", "INTERNAL_ERROR: Erreur.", "uncertain"],
    ["pending", "The pipe has closed", "uncertain"],
    ["uncertain", "MANAGER_APPROVAL_REQUIRED: Refusé.", "uncertain"],
    ["uncertain", "CASH_SESSION_CLOSED: Fermée.", "uncertain"],
    ["uncertain", "CASH_OPERATION_BALANCE_CHANGED: Changé.", "pending"],
    ["uncertain", "CASH_OPERATION_REPLAY_UNAVAILABLE: Existe déjà.", "untraceable"],
    ["untraceable", "INTERNAL_ERROR: Erreur.", "untraceable"],
  ])("that is %s and fails with %j is %s", (before, failure, after) => {
    expect(statusAfterFailure(before, new Error(failure))).toBe(after);
  });
});
