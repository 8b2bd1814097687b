import { randomUUID } from "node:crypto";
import { redactTechnicalText } from "./log-redaction.ts";

/** Names one operation in the log and to the user; drawn again while the log would take its digits for a phone number. */
export function newCorrelationId(): string {
  let id: string;
  do id = randomUUID();
  while (redactTechnicalText(id) !== id);
  return id;
}
