import { randomUUID } from "node:crypto";
import { redactTechnicalText } from "./log-redaction.ts";

/**
 * Identifies one operation in the log and to the user. An id that redaction would mistake for a phone number is drawn
 * again.
 */
export function newCorrelationId(): string {
  let id: string;
  do id = randomUUID();
  while (redactTechnicalText(id) !== id);
  return id;
}
