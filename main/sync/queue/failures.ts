// What a failure means for the event that met it: whether to try again, when, and what to tell the user.

import { ZodError } from "zod";
import { noReplyMessages } from "../../../shared/cloud/messages.ts";
import { DatabaseError, isBusy } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { storageTroubleOf } from "../../runtime/storage-trouble.ts";
import { NoReplyError } from "../transport/http.ts";

/** The first match decides: "CLOUD_API_TOKEN_INVALID" is a validation failure, not one of authentication. */
const classesByCode = [
  [/^SYNC_LOCAL_CHANGES_PENDING$/, "LOCAL_CHANGES"],
  [/^CLOUD_R2_DOWNLOAD/, "NETWORK"],
  [/SCHEMA_UNSUPPORTED|PROTOCOL_UNSUPPORTED|EVENT_UNSUPPORTED|MODULE_MISMATCH/, "PROTOCOL"],
  [/STORE_SCOPE|INVALID|MISMATCH/, "VALIDATION"],
  [/DEPENDENCY|MAPPING/, "DEPENDENCY"],
  [/IMAGE|ASSET|BACKUP|FILESYSTEM/, "STORAGE"],
  [/TOKEN|AUTH|FORBIDDEN/, "AUTH"],
] as const;

type FailureClass = (typeof classesByCode)[number][1] | "UNKNOWN";

export function classifySyncFailure(error: unknown): { failureClass: FailureClass; permanent: boolean } {
  const failureClass = classOf(error);
  return { failureClass, permanent: failureClass === "PROTOCOL" || failureClass === "VALIDATION" };
}

function classOf(error: unknown): FailureClass {
  if (error instanceof AppError) return classesByCode.find(([code]) => code.test(error.code))?.[1] ?? "UNKNOWN";
  if (error instanceof NoReplyError) return "NETWORK";
  return error instanceof DatabaseError || isBusy(error) ? "DEPENDENCY" : "UNKNOWN";
}

/** A received id can stand in the message. One that the inbox has to read back is shorter. */
const maxMessageLength = 500;

export function syncFailureMessage(error: unknown): string {
  if (error instanceof NoReplyError && error.isTimeout) return noReplyMessages.runTimedOut;
  if (error instanceof ZodError) return `Données de synchronisation invalides: ${refusedMembers(error)}.`;
  const trouble = storageTroubleOf(error);
  if (trouble) return trouble;
  if (error instanceof Error && error.message) return error.message.slice(0, maxMessageLength);
  return "Synchronisation API Cloud impossible. Les événements restent dans la file locale.";
}

/** The error's own message is a page of JSON, which the console would show as it is. */
const refusedMembers = ({ issues }: ZodError): string =>
  issues
    .slice(0, 3)
    .map(({ path, code }) => `${path.join(".") || "payload"} (${code})`)
    .join(", ");

/** Keeps the workstations of a shop from retrying together, but not the images that one outage has held up. */
const spread = 0.75 + Math.random() * 0.5;

/** 30 s after the first failure, doubling up to 30 min. */
export function exponentialRetryDelayMs(retryCount: number): number {
  const baseMs = Math.min(30 * 60_000, 15_000 * 2 ** retryCount);
  return Math.round(baseMs * spread);
}
