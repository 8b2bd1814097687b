import { type CashOperationType, maxCashOperationCents } from "../../../../shared/cash/cash-operations.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { noApproval, requireApproval } from "../../../shell/approval.ts";
import { FieldError } from "../../../shell/errors.ts";
import { readCents } from "../../../shell/format.ts";
import type { CashOperationInput } from "../records.ts";

export const emptyOperationForm = { amount: "", direction: "INCREASE", reason: "", note: "", ...noApproval };

export function readOperation(
  type: CashOperationType,
  form: typeof emptyOperationForm,
  t: Translate,
): CashOperationInput {
  const amountCents = readAmount(form.amount, t);
  const reason = form.reason.trim();
  if (!reason) throw new FieldError("reason", t("cashOperations.validation.reasonRequired"));
  const operation = { type, amountCents, reason, note: form.note.trim() || null };
  if (type !== "CORRECTION") return operation;
  return {
    ...operation,
    direction: form.direction === "DECREASE" ? "DECREASE" : "INCREASE",
    ...requireApproval(form, t("cashOperations.validation.correctionManager")),
  };
}

function readAmount(text: string, t: Translate): number {
  const cents = readCents(text.trim());
  if (cents === null || cents > maxCashOperationCents) {
    throw new FieldError("amount", t("cashOperations.validation.invalidAmount"));
  }
  if (cents === 0) throw new FieldError("amount", t("cashOperations.validation.positiveAmount"));
  return cents;
}
