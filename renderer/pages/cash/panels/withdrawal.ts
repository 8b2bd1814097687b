// A withdrawal is prepared once and then sent unchanged at every attempt, so that the service records it at most once.
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { applicationErrorCode, FieldError, TranslatedError } from "../../../shell/errors.ts";
import type { CashOperationInput, SessionOperations } from "../records.ts";

/**
 * pending: nothing is recorded yet.
 * uncertain: an attempt may have been recorded, and only a retry can tell.
 * untraceable: the service has an operation under this request's id but can't compare it, so no retry will ever tell.
 */
export type WithdrawalStatus = "pending" | "uncertain" | "untraceable";

export interface Withdrawal {
  status: WithdrawalStatus;
  operation: CashOperationInput & { expectedCashCents: number };
  sessionReference: string;
}

/** `session` has just been read again; `shownSessionId` is the one that the cashier saw when filling in the form. */
export function prepareWithdrawal(
  input: CashOperationInput,
  session: Pick<NonNullable<SessionOperations["cashSession"]>, "id" | "reference" | "expectedCashCents"> | null,
  shownSessionId: string | undefined,
  t: Translate,
): Withdrawal {
  if (!session) throw new TranslatedError(t("cashOperations.empty.description"));
  const { id: cashSessionId, reference: sessionReference, expectedCashCents } = session;
  if (cashSessionId !== shownSessionId) throw new TranslatedError(t("cashOperations.validation.sessionChanged"));
  if (input.amountCents > expectedCashCents) {
    throw new FieldError("amount", t("cashOperations.validation.insufficientCash"));
  }
  const operation = { ...input, clientRequestId: crypto.randomUUID(), cashSessionId, expectedCashCents };
  return { status: "pending", operation, sessionReference };
}

/** The service raises these only after it has looked for an earlier attempt and found none. */
const resolvedWithdrawalCodes = new Set([
  "CASH_OPERATION_INSUFFICIENT_CASH",
  "CASH_OPERATION_BALANCE_CHANGED",
  "CASH_SESSION_CHANGED",
  "CASH_SESSION_REQUIRED",
]);

/** These prove that this attempt recorded nothing, but say nothing about earlier ones. */
const rejectedWithdrawalCodes = new Set([
  "CASH_OPERATION_CONFIRMATION_REQUIRED",
  "CASH_SESSION_CLOSED",
  "MANAGER_APPROVAL_REQUIRED",
  "MANAGER_PERMISSION_MISSING",
  "FORBIDDEN",
  "VALIDATION_ERROR",
  "AUTH_REQUIRED",
  "SESSION_EXPIRED",
  "SESSION_LOCKED",
  "PIN_LOCKED",
]);

export function statusAfterFailure(status: WithdrawalStatus, error: unknown): WithdrawalStatus {
  const code = applicationErrorCode(error) ?? "";
  if (resolvedWithdrawalCodes.has(code)) return "pending";
  if (code === "CASH_OPERATION_REPLAY_UNAVAILABLE") return "untraceable";
  return status === "pending" && !rejectedWithdrawalCodes.has(code) ? "uncertain" : status;
}

const refusalTexts: Readonly<Record<string, LabelKey>> = {
  CASH_SESSION_CHANGED: "cashOperations.validation.sessionChanged",
  IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD: "cashOperations.validation.requestConflict",
};

/** Some refusals have words of their own when they concern a withdrawal. */
export function withdrawalError(error: unknown, hasPin: boolean, t: Translate): unknown {
  const code = applicationErrorCode(error) ?? "";
  const key = code === "MANAGER_APPROVAL_REQUIRED" ? approvalText(hasPin) : refusalTexts[code];
  return key ? new TranslatedError(t(key)) : error;
}

const approvalText = (hasPin: boolean): LabelKey =>
  hasPin ? "returns.messages.invalidManager" : "cashOperations.validation.approvalRequired";
