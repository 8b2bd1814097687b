/*
 * Turns whatever was thrown into one line of code and text, going from the most specific kind of
 * error to the most general.
 */
import { ZodError } from "zod";
import { AppError, UserValidationError } from "./errors.ts";
import { storageTroubleOf } from "./storage-trouble.ts";

/** Formats the single line of text that the page receives when a request fails. */
export function errorReplyText(error: unknown, correlationId?: string): string {
  // Must come before the `AppError` check: this class extends it, and the page would get the
  // general message without the issues.
  if (error instanceof UserValidationError) {
    return `USER_VALIDATION_ERROR: ${JSON.stringify({ version: 1, issues: error.issues })}`;
  }
  if (error instanceof AppError) return `${error.code}: ${error.message}`;
  if (error instanceof ZodError) return "VALIDATION_ERROR: Données invalides.";
  const trouble = storageTroubleOf(error);
  if (trouble) return `INTERNAL_ERROR: ${trouble}`;
  // Only unexpected errors carry the reference, which leads to their log entry.
  const reference = correlationId ? ` Référence support : ${correlationId}.` : "";
  return `INTERNAL_ERROR: Une erreur technique inattendue est survenue.${reference}`;
}
