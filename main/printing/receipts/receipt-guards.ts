// Keeps one receipt from being printed twice at the same time.

import { runIdempotentlyInProcess } from "../../runtime/idempotency.ts";
import { idempotencyRequestHash } from "../../runtime/request-hash.ts";
import { printerError } from "../jobs/job-errors.ts";

const runningOperations = new Map<string, Promise<unknown>>();

/**
 * Runs the operation as the only one of that document, which is a sale's id or `return:<id>`. While another runs, it
 * waits for its turn or is refused.
 */
export async function withReceiptOperation<T>(
  storeId: string,
  documentId: string,
  waitForCurrent: boolean,
  operation: () => Promise<T>,
): Promise<T> {
  const key = `${storeId}:${documentId}`;
  while (runningOperations.has(key)) {
    if (!waitForCurrent) {
      throw printerError(
        "PRINTER_RECEIPT_BUSY",
        "Une impression de ce reçu est déjà en cours. Attendez son résultat avant de demander une autre copie.",
      );
    }
    await runningOperations.get(key)?.catch(() => {});
  }
  const outcome = Promise.resolve()
    .then(operation)
    .finally(() => runningOperations.delete(key));
  runningOperations.set(key, outcome);
  return outcome;
}

/** A double press prints once: the same session asking again for `sale:<id>` or `return:<id>` shares the first outcome. */
export function runManualPrintRequest<T>(token: string, documentId: string, operation: () => Promise<T>): Promise<T> {
  const requestHash = idempotencyRequestHash({ token, documentId });
  return runIdempotentlyInProcess("manual-print-request", requestHash, requestHash, operation);
}
