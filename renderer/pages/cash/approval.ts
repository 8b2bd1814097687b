import { FieldError } from "../../shell/errors.ts";

/** What a manager types to approve an operation. */
export interface Approval {
  managerUsername: string;
  managerPin: string;
}

export const noApproval: Approval = { managerUsername: "", managerPin: "" };

export const trimApproval = ({ managerUsername, managerPin }: Approval): Approval => ({
  managerUsername: managerUsername.trim(),
  managerPin: managerPin.trim(),
});

/** Refuses with `missingText`, at the first of the two fields that is blank. */
export function requireApproval(form: Approval, missingText: string): Approval {
  const approval = trimApproval(form);
  if (!approval.managerUsername) throw new FieldError("managerUsername", missingText);
  if (!approval.managerPin) throw new FieldError("managerPin", missingText);
  return approval;
}

/** A PIN is typed again after every failed attempt. */
export const withoutPin = <Form extends Approval>(form: Form): Form => ({ ...form, managerPin: "" });
