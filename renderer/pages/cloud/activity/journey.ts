// How far an event has come, and what the operator should do about it.
import { alikeMessages, decidedMessages } from "../../../../shared/cloud/messages.ts";
import type { InboxEvent } from "../records.ts";

interface Progress {
  status: string;
  failureClass: string | null;
}

/** The first rule that names the event's status or its class of failure decides. */
const guidanceRules = [
  { key: "review", failureClass: "REVIEW", statuses: [] },
  { key: "conflict", failureClass: "CONFLICT", statuses: ["CONFLICT"] },
  { key: "auth", failureClass: "AUTH", statuses: [] },
  { key: "dependency", failureClass: "DEPENDENCY", statuses: [] },
  { key: "protocol", failureClass: "PROTOCOL", statuses: ["BLOCKED_PROTOCOL"] },
  { key: "transient", failureClass: "TRANSIENT", statuses: [] },
  { key: "skipped", statuses: ["SKIPPED"] },
  { key: "superseded", statuses: ["SUPERSEDED"] },
  { key: "complete", statuses: ["SYNCED", "APPLIED"] },
  { key: "waiting", statuses: ["PENDING", "SYNCING"] },
] as const;

/**
 * `awaitsRight` is optional, and leaving it out counts as false.
 */
interface GuidedEvent extends Progress {
  lastError: string | null;
  awaitsRight?: boolean;
}

/**
 * The order goes from special to general: a missing right, then known messages, then the rules. A
 * SKIPPED event whose last error is the merged message therefore gives "merged", not "skipped".
 * Status FAILED without a failure class matches no rule and ends as "inspect".
 */
export function guidance({ status, failureClass, lastError, awaitsRight }: GuidedEvent) {
  if (awaitsRight) return "auth";
  if (lastError === decidedMessages.merged) return "merged";
  if (lastError === decidedMessages.dropped) return "decided";
  if (Object.values(alikeMessages).includes(lastError ?? "")) return "alike";
  // Rules without a failure class yield undefined, which isn't equal to the null of an event
  // without one, so they match by status alone.
  const applies = (rule: { failureClass?: string; statuses: readonly string[] }) =>
    rule.failureClass === failureClass || rule.statuses.includes(status);
  return guidanceRules.find(applies)?.key ?? "inspect";
}

/**
 * Both ids are needed; an event that lacks either counts as unconfirmed.
 */
export const isConfirmedByCloud = ({ remoteId, sourceStoreId }: InboxEvent): boolean =>
  Boolean(remoteId && sourceStoreId);

/**
 * REVIEW outranks even APPLIED. Statuses not named here, such as FAILED or CONFLICT, read as
 * pending.
 */
export function outcomeOnThisDevice({ status, failureClass }: Progress) {
  if (failureClass === "REVIEW") return "review";
  if (status === "APPLIED") return "integrated";
  return status === "SKIPPED" ? "skipped" : "pending";
}
