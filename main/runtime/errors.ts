import { ZodError } from "zod";
import type { UserIssue } from "../../shared/access/user-issues.ts";
import { AppError } from "../../shared/app-error.ts";

export { AppError };

/** A user form with fields to correct. */
export class UserValidationError extends AppError {
  readonly issues: readonly UserIssue[];
  constructor(issues: readonly UserIssue[]) {
    super("USER_VALIDATION_ERROR", "Données utilisateur invalides.");
    this.name = "UserValidationError";
    this.issues = issues;
  }
}

/** The value, or a refusal with the given French message when there is none. */
export function assertFound<T>(value: T, message: string): NonNullable<T> {
  if (!value) throw new AppError("NOT_FOUND", message);
  return value;
}

/** Refusals and payloads that break their schema are answered, not logged. */
export function isExpectedApplicationError(error: unknown): error is AppError | ZodError {
  return error instanceof AppError || error instanceof ZodError;
}
