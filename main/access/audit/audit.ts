import { getDatabaseClient } from "../../database/client.ts";
import { redactAuditValue, redactJsonText } from "./audit-redaction.ts";

export interface AuditEntry {
  /** Only for a row that may exist once: a second row with the same id is refused. */
  id?: string | undefined;
  storeId: string;
  /** The acting user; absent when nobody is signed in. */
  userId?: string | null;
  action: string;
  entityType: string;
  entityId?: string | null;
  /** Any JSON value or date. Secrets are redacted by property name. */
  before?: unknown;
  after?: unknown;
  metadata?: unknown;
}

/** Appends to the audit log. Call it in the transaction of the change, so that both commit or roll back together. */
export function writeAuditLog({ before, after, metadata, ...entry }: AuditEntry): void {
  getDatabaseClient().insert("AuditLog", {
    ...entry,
    before: serialize(before),
    after: serialize(after),
    metadata: serialize(metadata),
  });
}

function serialize(value: unknown): string | null {
  if (value === undefined || value === null) return null;
  return typeof value === "string" ? redactJsonText(value) : JSON.stringify(redactAuditValue(value));
}
