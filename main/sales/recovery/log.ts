// What the technical log keeps of a ticket: never its content, and its ids only as fingerprints.
import { AppError } from "../../runtime/errors.ts";
import { fingerprintSensitiveValue, technicalLogger } from "../../runtime/technical-log.ts";
import type { CartRecoveryRecord } from "./record.ts";

interface LogDetails {
  record?: CartRecoveryRecord;
  correlationId?: string;
  error?: unknown;
  /**
   * Wins over the number of lines in the record's draft, even when it is 0. The quarantine after a
   * restore passes it without a record.
   */
  itemCount?: number;
  code?: string;
}

export function logRecovery(event: string, message: string, details: LogDetails): void {
  const { record, correlationId, error, itemCount, code } = details;
  // Not awaited, so the caller goes on before the entry is written. Revision, state, count and
  // code are null when nothing supplies them.
  void technicalLogger.info({
    category: "cart_recovery",
    event: `cart_recovery.${event}`,
    message,
    correlationId,
    error,
    data: {
      draftFingerprint: fingerprintSensitiveValue(record?.draftId),
      requestFingerprint: fingerprintSensitiveValue(record?.clientRequestId),
      revision: record?.revision ?? null,
      state: record?.state ?? null,
      itemCount: itemCount ?? record?.draft.items.length ?? null,
      code: code ?? null,
    },
  });
}

/**
 * Null for a thrown value that is not an AppError.
 */
export const refusalCode = (error: unknown): string | null => (error instanceof AppError ? error.code : null);
