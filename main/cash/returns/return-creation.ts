// A return is recorded once per request: its refunds, the goods, the customer's accounts and the sale's status together.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { returnPermissions } from "../../../shared/returns/return-permissions.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import {
  IDEMPOTENCY_REQUEST_HASH_METADATA_KEY,
  loadIdempotencyRequestHash,
} from "../../access/audit/stored-request-hash.ts";
import { requireAuth, requirePermission, type SessionContext } from "../../access/session/session.ts";
import { increaseStockForReturn } from "../../catalog/stock/stock-ledger.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import {
  assertIdempotencyRequestMatches,
  runIdempotentlyInProcess,
  throwIdempotencyPayloadMismatch,
} from "../../runtime/idempotency.ts";
import { idempotencyRequestHash } from "../../runtime/request-hash.ts";
import { optionalText, requiredText } from "../../runtime/schemas.ts";
import { applyCustomerReturnAdjustments } from "../../sales/customers/account-movements.ts";
import { accountRefunds } from "./refunds.ts";
import { type Approver, approveReturn } from "./return-approval.ts";
import { buildReturnPreview, previewSchema, type ReturnPreview } from "./return-preview.ts";
import { insertReturn, returnType, type WrittenReturn } from "./return-rows.ts";
import { loadReturnableSale, recalculateSaleRefundStatus } from "./returnable-sale.ts";

// No defaults here: an absent member and a null one are two different requests to the hash.
const createSchema = previewSchema.extend({
  reason: requiredText("La raison", 300),
  items: previewSchema.shape.items.min(1),
  refunds: previewSchema.shape.refunds.min(1),
  idempotencyKey: requiredText("La clé", 120),
  managerUsername: optionalText(80),
  managerPin: z.string().trim().max(120).optional(),
});
export type ReturnCreationInput = z.input<typeof createSchema>;
/**
 * The parsed form, after the schema has trimmed and checked it. Everything past createReturn works
 * with this one and not with the raw input.
 */
type Creation = z.output<typeof createSchema>;

export interface ReturnCreationResult {
  returnId: string;
  returnNumber: string;
  refundAmountCents: number;
  stockMovementsCreated: number;
  receiptPrintable: true;
}

/**
 * Runs in a fixed order: check the permission, parse, look for an earlier return with the same
 * key, preview, ask the manager, then write it all in one transaction. The steps before the
 * transaction may refuse the request without leaving a return behind.
 */
export async function createReturn(token: string, input: ReturnCreationInput): Promise<ReturnCreationResult> {
  const session = requireAuth(token, "returns.create");
  const creation = createSchema.parse(input);
  // The credentials and the key stay out of the hash. A retry that adds a manager's PIN, or types
  // it differently, is thus still the same request, while another quantity or refund is a
  // different one.
  const { idempotencyKey, managerUsername: _username, managerPin: _pin, ...request } = creation;
  const requestHash = idempotencyRequestHash(request);
  return runIdempotentlyInProcess(`return:${session.storeId}`, idempotencyKey, requestHash, async () => {
    // Looked up before the preview: once the return exists, its goods are no longer returnable,
    // and a plain retry would be refused instead of getting its first answer again.
    const earlier = findEarlierReturn(session.storeId, idempotencyKey, requestHash);
    if (earlier) return creationResult(earlier);
    // No manager is asked for a return that can't be made. Credentials that are given are checked, needed or not.
    const { managerApprovalRequired } = finalPreview(session.storeId, creation).preview;
    // Empty strings count as not given, so blank fields in the form don't trigger a check of the
    // PIN.
    const asksManager = managerApprovalRequired || creation.managerUsername || creation.managerPin;
    const approver = asksManager ? await approveReturn(session, creation, "return.create") : null;
    // The approval is awaited before the transaction starts; the callback itself runs without
    // awaiting anything.
    return creationResult(transaction(() => recordReturn(session, creation, { requestHash, approver })));
  });
}

/** A key stays bound to its return for good, also after a cancellation. */
function findEarlierReturn(storeId: string, idempotencyKey: string, requestHash: string): Row<"SaleReturn"> | null {
  // Searches by the key alone, not by store. A key already used in another store is therefore
  // found and refused as a mismatch, and the other store's return isn't disclosed.
  const earlier = getDatabaseClient().one("SaleReturn", { idempotencyKey }, { with: { sale: true } });
  if (!earlier) return null;
  if (earlier.sale.storeId !== storeId) throwIdempotencyPayloadMismatch();
  // The hash isn't on the return's own row but in its audit entry. Action, entity type and id must
  // stay the same as those auditCreation writes, or a retry no longer finds the hash to compare.
  const write = { storeId, action: "RETURN_CREATED", entityType: "SaleReturn", entityId: earlier.id };
  assertIdempotencyRequestMatches(loadIdempotencyRequestHash(write), requestHash);
  return earlier;
}

/**
 * Built from stored rows, so a first request and its retry get the same answer. Only RETURN
 * movements count: cancelling adds OUT movements with the same returnId, which would otherwise
 * raise the number after a cancellation.
 */
const creationResult = ({ id, reference, refundAmountCents }: Row<"SaleReturn">): ReturnCreationResult => ({
  returnId: id,
  returnNumber: reference,
  refundAmountCents,
  stockMovementsCreated: getDatabaseClient()
    .many("StockMovement", { returnId: id })
    .filter(({ type }) => type === "RETURN").length,
  receiptPrintable: true,
});

/**
 * Used twice, before the PIN check and again inside the transaction. Of several issues only the
 * first is thrown, so the cashier sees them one at a time.
 */
function finalPreview(storeId: string, creation: Creation) {
  const sale = loadReturnableSale(storeId, creation.saleId);
  const preview = buildReturnPreview(sale, creation, { isFinal: true });
  const [issue] = preview.issues;
  if (issue) throw new AppError("RETURN_INVALID", issue);
  return { sale, preview };
}

/**
 * What only the audit log needs to know of the request. The approver is null when no manager was
 * asked and no credentials were given.
 */
interface Trail {
  requestHash: string;
  approver: Approver | null;
}

/** Call it inside a transaction. */
export function recordReturn(session: SessionContext, creation: Creation, trail: Trail): WrittenReturn {
  const { storeId, userId } = session;
  // Preview again: another return of this sale may have been made while the PIN was checked.
  const { sale, preview } = finalPreview(storeId, creation);
  // The type follows from the preview, so its permissions can't be checked any earlier than this.
  // A missing one throws before the first row is written.
  const type = returnType(preview);
  for (const key of returnPermissions[type]) requirePermission(userId, key);

  const { idempotencyKey, reason, note } = creation;
  // An empty note is stored as null, like one that was left out.
  const written = insertReturn(sale, preview, { idempotencyKey, type, reason, note: note || null, userId });
  // Without a customer there are no accounts to change. Otherwise the amounts are summed from the
  // rows just written: refunds of 700 in cash and 300 in credit move the credit account by 300 and
  // the points by 0.
  if (sale.customerId) {
    const cause = { returnId: written.id, returnReference: written.reference, createdById: userId };
    applyCustomerReturnAdjustments(
      { ...cause, customerId: sale.customerId, ...accountRefunds(written.refunds) },
      session,
    );
  }
  // Goods that can't be sold again are refunded but get no stock movement. A cancellation goes by
  // the same flag, so it takes off the shelf only what was put there.
  for (const item of written.items) if (item.restockable) restock(session, written, item);
  // Comes after the insertion, as the sale's new status has to take this return into account.
  recalculateSaleRefundStatus(storeId, sale.id);
  auditCreation(session, written, preview, trail);
  return written;
}

/**
 * Brings one returned item back into stock and logs it under the id of the movement. The item's
 * own reason wins; the general text with the return's reference is used only when that reason is
 * null or absent.
 */
function restock({ storeId, userId }: SessionContext, written: WrittenReturn, item: Row<"ReturnItem">): void {
  const { id: returnItemId, returnId, saleItemId, productId, variantId, quantity } = item;
  const movement = increaseStockForReturn({
    storeId,
    productId,
    variantId,
    quantity,
    reason: item.reason ?? `Retour ${written.reference}`,
    reference: written.reference,
    saleId: written.saleId,
    saleItemId,
    returnId,
    returnItemId,
    createdById: userId,
  });
  writeAuditLog({
    storeId,
    userId,
    action: "RETURN_ITEM_RESTOCKED",
    entityType: "StockMovement",
    entityId: movement.id,
    metadata: { returnId, returnItemId, productId, quantity },
  });
}

/**
 * Writes one entry for the return as a whole and one for each refund. It runs in the same
 * transaction as the rows it describes, after they are inserted, because it needs their ids.
 */
function auditCreation(
  { storeId, userId }: SessionContext,
  written: WrittenReturn,
  preview: ReturnPreview,
  { requestHash, approver }: Trail,
): void {
  const { id: returnId, saleId, cashSessionId, customerId, type, idempotencyKey, items, refunds } = written;
  const references = { returnReference: written.reference, saleReference: preview.sale.saleNumber };
  writeAuditLog({
    storeId,
    userId,
    action: "RETURN_CREATED",
    entityType: "SaleReturn",
    entityId: returnId,
    after: {
      returnId,
      saleId,
      ...references,
      cashSessionId,
      userId,
      customerId,
      type,
      items: items.map(describeItem),
      refunds: refunds.map(({ id, method, amountCents }) => ({ refundId: id, method, amountCents })),
      totalRefundCents: written.refundAmountCents,
      totalReturnedQuantity: preview.restockedItemsCount + preview.nonRestockedItemsCount,
      managerApprovalRequired: preview.managerApprovalRequired,
      managerApprovalReasons: preview.managerApprovalReasons,
      managerApprovedBy: approver,
    },
    metadata: { ...references, idempotencyKey, [IDEMPOTENCY_REQUEST_HASH_METADATA_KEY]: requestHash },
  });
  // The reference of each refund is logged only here; the summary above keeps just its id, method
  // and amount.
  for (const { id, method, amountCents, reference } of refunds) {
    const after = { returnId, method, amountCents, reference };
    writeAuditLog({ storeId, userId, action: "REFUND_REGISTERED", entityType: "RefundPayment", entityId: id, after });
  }
}

/**
 * Copies the amounts as they were written and renames some for the log: refundAmountCents becomes
 * totalCents, taxAmountCents becomes taxCents and restockable becomes restock. Anything that reads
 * the log must use these names.
 */
const describeItem = (item: Row<"ReturnItem">) => ({
  returnItemId: item.id,
  saleItemId: item.saleItemId,
  productId: item.productId,
  variantId: item.variantId,
  quantity: item.quantity,
  unitPriceCents: item.unitPriceCents,
  subtotalCents: item.subtotalCents,
  taxCents: item.taxAmountCents,
  discountCents: item.discountCents,
  totalCents: item.refundAmountCents,
  restock: item.restockable,
  reason: item.reason,
});
