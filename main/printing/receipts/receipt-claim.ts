// A sale's receipt prints by itself at most once, also across a crash. The first attempt, automatic or by hand, writes
// an audit row with a fixed id before it prints. That row is the claim, and it is never released.
import { writeAuditLog } from "../../access/audit/audit.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { isTaken } from "../../database/layer/index.ts";
import { runIdempotentlyInProcess } from "../../runtime/idempotency.ts";
import { idempotencyRequestHash } from "../../runtime/request-hash.ts";
import { isPrinterJobDefinitelyNotSent } from "../jobs/job-errors.ts";
import type { SentJob } from "../jobs/print-job.ts";
import { type PrintWarningCode, recordPrinterAudit } from "../print-audit.ts";
import { withReceiptOperation } from "./receipt-guards.ts";

export interface ReceiptAttemptContext {
  storeId: string;
  userId: string;
  saleId: string;
  saleReference: string;
}

export type AutomaticReceiptOutcome =
  | { print: "SENT"; printMessage: string; printWarningCode?: PrintWarningCode }
  | {
      print: "FAILED";
      printMessage: string;
      printErrorCode: "RECEIPT_AUTOMATIC_UNCONFIRMED" | "RECEIPT_AUTOMATIC_NOT_SENT";
    };

type ReceiptAction =
  | "receipt.automatic_print_started"
  | "receipt.manual_print_started"
  | "receipt.automatic_print_not_sent"
  | "receipt.automatically_printed"
  | "receipt.reprinted";

/** Prints only if nobody has tried before; otherwise tells what became of that attempt. */
export function sendAutomaticReceiptOnce(
  context: ReceiptAttemptContext,
  send: () => Promise<SentJob>,
): Promise<AutomaticReceiptOutcome> {
  const { storeId, saleId } = context;
  const requestHash = idempotencyRequestHash({ storeId, saleId });
  return runIdempotentlyInProcess("automatic-receipt", `${storeId}:${saleId}`, requestHash, () =>
    withReceiptOperation(storeId, saleId, true, () => sendUnlessClaimed(context, send)),
  );
}

async function sendUnlessClaimed(
  context: ReceiptAttemptContext,
  send: () => Promise<SentJob>,
): Promise<AutomaticReceiptOutcome> {
  const earlier = recordedActions(context);
  if (earlier.has("receipt.automatically_printed") || earlier.has("receipt.reprinted")) {
    return { print: "SENT", printMessage: "Reçu déjà transmis." };
  }
  if (!claim(context, "receipt.automatic_print_started")) {
    // After an attempt by hand, a row saying "not sent" no longer proves that there is no paper.
    const isNotSent = earlier.has("receipt.automatic_print_not_sent") && !earlier.has("receipt.manual_print_started");
    return isNotSent ? notSent : unconfirmed;
  }
  const { printerName } = await sendClaimed(context, send);
  const { saleReference } = context;
  const printWarningCode = recordReceiptOutcome(context, "receipt.automatically_printed", {
    saleReference,
    printerName,
  });
  return {
    print: "SENT",
    printMessage: `Reçu transmis à ${printerName ?? "l’imprimante système"}.`,
    ...(printWarningCode && { printWarningCode }),
  };
}

const notSent: AutomaticReceiptOutcome = {
  print: "FAILED",
  printMessage: "Le reçu automatique n’a pas été envoyé. Corrigez l’imprimante puis réimprimez le reçu.",
  printErrorCode: "RECEIPT_AUTOMATIC_NOT_SENT",
};
const unconfirmed: AutomaticReceiptOutcome = {
  print: "FAILED",
  printMessage: "L’impression automatique précédente n’a pas été confirmée. Vérifiez le reçu avant de le réimprimer.",
  printErrorCode: "RECEIPT_AUTOMATIC_UNCONFIRMED",
};

/** A print by hand always goes out. When it is the first attempt it takes the claim, and no automatic receipt follows. */
export function sendManualReceipt<T>(context: ReceiptAttemptContext, send: () => Promise<T>): Promise<T> {
  return withReceiptOperation(context.storeId, context.saleId, false, () => {
    if (claim(context, "receipt.manual_print_started")) return sendClaimed(context, send);
    auditReceipt(context, "receipt.manual_print_started", { saleReference: context.saleReference });
    return send();
  });
}

async function sendClaimed<T>(context: ReceiptAttemptContext, send: () => Promise<T>): Promise<T> {
  try {
    return await send();
  } catch (error) {
    if (isPrinterJobDefinitelyNotSent(error)) {
      const metadata = { errorCode: error.code, message: error.message };
      recordReceiptOutcome(context, "receipt.automatic_print_not_sent", metadata);
    }
    throw error;
  }
}

/** False when the sale is already claimed. */
function claim(context: ReceiptAttemptContext, action: ReceiptAction): boolean {
  const { storeId, saleId, saleReference } = context;
  try {
    auditReceipt(context, action, { saleReference }, `automatic-receipt:${storeId}:${saleId}`);
    return true;
  } catch (error) {
    if (isTaken(error, "AuditLog", "id")) return false;
    throw error;
  }
}

export function recordReceiptOutcome(context: ReceiptAttemptContext, action: ReceiptAction, metadata: object) {
  const { storeId, saleId } = context;
  return recordPrinterAudit(() => auditReceipt(context, action, metadata), { storeId, saleId });
}

function auditReceipt(context: ReceiptAttemptContext, action: ReceiptAction, metadata: object, id?: string): void {
  const { storeId, userId, saleId } = context;
  writeAuditLog({ id, storeId, userId, action, entityType: "Sale", entityId: saleId, metadata });
}

function recordedActions({ storeId, saleId }: ReceiptAttemptContext): { has(action: ReceiptAction): boolean } {
  const rows = getDatabaseClient().many("AuditLog", { storeId, entityType: "Sale", entityId: saleId });
  return new Set(rows.map(({ action }) => action));
}
