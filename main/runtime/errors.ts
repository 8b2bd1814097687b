import { ZodError } from "zod";
import type { UserIssue } from "../../shared/access/user-issues.ts";
import { AppError } from "../../shared/app-error.ts";

export { AppError };

/** The user form has invalid fields. */
export class UserValidationError extends AppError {
  readonly issues: readonly UserIssue[];
  constructor(issues: readonly UserIssue[]) {
    super("USER_VALIDATION_ERROR", "Données utilisateur invalides.");
    this.name = "UserValidationError";
    this.issues = issues;
  }
}

/** Returns the value, or throws NOT_FOUND with the given French message. */
export function assertFound<T>(value: T, message: string): NonNullable<T> {
  if (!value) throw new AppError("NOT_FOUND", message);
  return value;
}

/** Refusals and schema violations are expected: they are sent to the page but not logged. */
export function isExpectedApplicationError(error: unknown): error is AppError | ZodError {
  return error instanceof AppError || error instanceof ZodError;
}
