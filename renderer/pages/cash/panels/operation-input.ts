/*
 * Turns the text typed in an operation form into the payload for the service, or throws a
 * `FieldError` naming the field to correct. `readOperation` checks the amount first through
 * `amountOf`, then the reason, then a correction's approval, so the first fault found is the one
 * reported.
 */
import { type CashOperationType, maxCashOperationCents } from "../../../../shared/cash/cash-operations.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { noApproval, requireApproval } from "../../../shell/approval.ts";
import { FieldError } from "../../../shell/errors.ts";
import { readAmount, requireNumber } from "../../../shell/typed-numbers.ts";
import type { CashOperationInput } from "../records.ts";

export const emptyOperationForm = { amount: "", direction: "INCREASE", reason: "", note: "", ...noApproval };

export function readOperation(
  type: CashOperationType,
  form: typeof emptyOperationForm,
  t: Translate,
): CashOperationInput {
  const amountCents = amountOf(form.amount, t);
  const reason = form.reason.trim();
  if (!reason) throw new FieldError("reason", t("cashOperations.validation.reasonRequired"));
  const operation = { type, amountCents, reason, note: form.note.trim() || null };
  // Direction and approval go out with corrections alone; for other types, whatever the form holds
  // there is dropped.
  if (type !== "CORRECTION") return operation;
  return {
    ...operation,
    direction: form.direction === "DECREASE" ? "DECREASE" : "INCREASE",
    ...requireApproval(form, t("cashOperations.validation.correctionManager")),
  };
}

function amountOf(text: string, t: Translate): number {
  const invalid = t("cashOperations.validation.invalidAmount");
  // The limit is told in whole units, rounded down: 2147483647 cents reads as 21474836.
  const tooHigh = t("validation.amountAtOnce", { count: Math.floor(maxCashOperationCents / 100) });
  const cents = requireNumber("amount", readAmount(text, { max: maxCashOperationCents, invalid, tooHigh }));
  if (cents === 0) throw new FieldError("amount", t("cashOperations.validation.positiveAmount"));
  return cents;
}
