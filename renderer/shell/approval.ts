// What a manager types to approve a cash operation or a return.
import type { Translate } from "../../shared/translations/index.ts";
import { applicationErrorCode, FieldError, TranslatedError } from "./errors.ts";

export interface Approval {
  managerUsername: string;
  managerPin: string;
}

export const noApproval: Approval = { managerUsername: "", managerPin: "" };

export const trimApproval = ({ managerUsername, managerPin }: Approval): Approval => ({
  managerUsername: managerUsername.trim(),
  managerPin: managerPin.trim(),
});

/** Both entries or neither: the service checks whatever it is sent, and would refuse a name that was left behind. */
export function wholeApproval(form: Approval): Approval | null {
  const approval = trimApproval(form);
  return approval.managerUsername && approval.managerPin ? approval : null;
}

/** Refuses with `missingText`, at the first of the two fields that is blank. */
export function requireApproval(form: Approval, missingText: string): Approval {
  const approval = wholeApproval(form);
  if (!approval) throw new FieldError(form.managerUsername.trim() ? "managerPin" : "managerUsername", missingText);
  return approval;
}

/** For a request that carries an approval: the service answers a wrong PIN like a missing one. */
export function explainRefusedApproval(t: Translate): (error: unknown) => never {
  return (error) => {
    if (applicationErrorCode(error) !== "MANAGER_APPROVAL_REQUIRED") throw error;
    throw new TranslatedError(t("returns.messages.invalidManager"), { cause: error });
  };
}

export const withoutPin = <Form extends Approval>(form: Form): Form => ({ ...form, managerPin: "" });
