import type { LabelKey, Translate } from "../../../shared/translations/index.ts";
import { isRecord } from "../../../shared/untrusted.ts";
import type { ReplyOf } from "../../shell/service.ts";

export type AuditLogItem = ReplyOf<"audit:list">["items"][number];

/** The results that have a name. An entry may also carry any other word. */
export const resultLabels = new Map<string, LabelKey>([
  ["success", "common.status.success"],
  ["failed", "common.status.error"],
  ["denied", "audit.results.denied"],
]);

export function resultText({ result }: AuditLogItem, t: Translate): string {
  if (result === null) return "-";
  const label = resultLabels.get(result);
  return label ? t(label) : result;
}

export const entityText = ({ entityType, entityId }: AuditLogItem): string =>
  entityId ? `${entityType} / ${entityId}` : entityType;

/** A stored value, indented and without secrets. A text that is not JSON stays as it is. */
export function prettyJson(text: string): string {
  try {
    return JSON.stringify(sanitize(JSON.parse(text)), null, 2);
  } catch {
    return text;
  }
}

// The service has redacted the values already. This pass hides more: every name that merely contains one of the words.
const secretName = /password|pin|hash|token|secret/i;

function sanitize(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sanitize);
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, secretName.test(name) ? "[REDACTED]" : sanitize(member)]),
  );
}
