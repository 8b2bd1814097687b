// Creates purchase orders, and cancels those with nothing received yet.
import { z } from "zod";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { forbidden } from "../../access/identity.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { idSchema, maxAmountCents, optionalText, parseForm } from "../../runtime/schemas.ts";
import { purchaseReference } from "../references.ts";
import { validateStockTarget } from "../stock/stock-target.ts";
import { canViewPurchaseCosts, loadPurchase, mapPurchase, type Purchase, type PurchaseDetail } from "./purchases.ts";

const supplierRequired = "Un fournisseur actif est obligatoire pour créer un achat.";
/**
 * The message is given twice so that a missing supplier and a blank one read the same.
 */
const supplierIdSchema = z.string(supplierRequired).trim().min(1, supplierRequired);

/**
 * An order needs at least one line, of at least one unit; a unit cost of 0 is allowed.
 */
const purchaseSchema = z.object({
  supplierId: supplierIdSchema,
  invoiceReference: optionalText(120),
  note: optionalText(500),
  items: z
    .array(
      z.object({
        productId: idSchema,
        variantId: z.string().nullish(),
        quantityOrdered: z.int32().positive(),
        // On receipt it becomes the product's purchase price, so it has the same cap.
        unitCostCents: z.int32().min(0),
      }),
    )
    .min(1),
});
export type PurchaseInput = z.input<typeof purchaseSchema>;
type OrderedLine = z.output<typeof purchaseSchema>["items"][number];

const cancelSchema = z.object({ purchaseId: idSchema });

/**
 * Needs the permission to see costs besides purchases.create, which is why mapPurchase gets no
 * cost flag here, unlike in cancelPurchase.
 */
export function createPurchase(token: string, purchase: PurchaseInput): PurchaseDetail {
  const session = requireAuth(token, "purchases.create");
  if (!canViewPurchaseCosts(session)) {
    throw forbidden("Vous devez avoir la permission de voir les coûts pour créer un achat.");
  }
  const { storeId, userId } = session;
  // Parsed ahead of the rest so that a missing supplier has an error code of its own, even when
  // other fields are wrong too. The `?.` lets an absent payload end in that same error.
  const supplierId = parseForm(supplierIdSchema, purchase?.supplierId, "PURCHASE_SUPPLIER_REQUIRED", supplierRequired);
  const { items, ...order } = parseForm(purchaseSchema, purchase, "PURCHASE_VALIDATION_ERROR", "Achat invalide.");
  // Computed before the transaction, so an order over the cap is refused before anything is read
  // or written.
  const subtotalCents = subtotal(items);
  return transaction(() => {
    const db = getDatabaseClient();
    // A supplier that is inactive, deleted or of another store gives the same error as an unknown
    // one.
    if (!db.one("Supplier", { id: supplierId, storeId, isActive: true, deletedAt: null })) {
      throw new AppError("PURCHASE_SUPPLIER_INVALID", "Fournisseur invalide pour cette commande.");
    }
    // All lines are checked before the first insert.
    for (const { productId, variantId } of items) {
      validateStockTarget({ storeId, productId, variantId, requireWritableTarget: true });
    }

    const { id } = db.insert("PurchaseOrder", { ...order, reference: unusedReference(), storeId, subtotalCents });
    // `||` rather than `??`, so that an empty variantId is stored as null too, like an absent one.
    for (const line of items) db.insert("PurchaseItem", { ...line, variantId: line.variantId || null, purchaseId: id });
    // Loaded again because the audit entry and the answer need the lines with their ids.
    const created = loadPurchase(storeId, id);
    // The `items` listed here are added to the snapshot, which has only their number.
    writeAuditLog({
      storeId,
      userId,
      action: "purchases.created",
      entityType: "PurchaseOrder",
      entityId: id,
      after: {
        ...purchaseSnapshot(created),
        items: created.items.map((line) => ({
          purchaseItemId: line.id,
          productId: line.productId,
          variantId: line.variantId,
          quantityOrdered: line.quantityOrdered,
          unitCostCents: line.unitCostCents,
          lineTotalCents: line.quantityOrdered * line.unitCostCents,
        })),
      },
    });
    return mapPurchase(created);
  });
}

/**
 * Allowed only while no line has received anything. The order stays as a row with the status
 * CANCELLED and the time.
 */
export function cancelPurchase(token: string, purchase: z.input<typeof cancelSchema>): PurchaseDetail {
  const session = requireAuth(token, "purchases.cancel");
  const { storeId, userId } = session;
  const { purchaseId } = parseForm(
    cancelSchema,
    purchase,
    "PURCHASE_CANCEL_VALIDATION_ERROR",
    "Annulation achat invalide.",
  );
  return transaction(() => {
    // Loaded inside the transaction, so that the checks and the update see the same state.
    const before = loadPurchase(storeId, purchaseId);
    if (before.status === "CANCELLED") {
      throw new AppError("PURCHASE_ALREADY_CANCELLED", "Cette commande est déjà annulée.");
    }
    // A single received unit on one line is enough to refuse.
    if (before.items.some(({ quantityReceived }) => quantityReceived > 0)) {
      throw new AppError("PURCHASE_CANCEL_RECEIVED", "Un achat déjà réceptionné ne peut pas être annulé simplement.");
    }
    const changes = { status: "CANCELLED", cancelledAt: now() } as const;
    // Lays the updated columns over a copy: `before` stays intact for the audit entry, and `after`
    // keeps the lines, which the update doesn't change.
    const after = { ...before, ...getDatabaseClient().updateOne("PurchaseOrder", { id: purchaseId }, changes) };
    writeAuditLog({
      storeId,
      userId,
      action: "purchases.cancelled",
      entityType: "PurchaseOrder",
      entityId: purchaseId,
      before: purchaseSnapshot(before),
      after: { ...purchaseSnapshot(after), cancelledAt: after.cancelledAt },
    });
    // Cancelling doesn't require seeing costs, so the answer depends on that permission.
    return mapPurchase(after, canViewPurchaseCosts(session));
  });
}

/** References of the same second differ only in four random digits, which can come up twice. */
function unusedReference(): string {
  const reference = purchaseReference();
  // Counts across all stores, and draws again until a reference is free.
  return getDatabaseClient().count("PurchaseOrder", { reference }) === 0 ? reference : unusedReference();
}

/**
 * Lines of 3 at 250 and 2 at 100 give 750 + 200 = 950 cents. Quantity and cost each fit 32 bits,
 * but their product may not, hence the cap on the sum; a total equal to the cap still passes.
 */
function subtotal(lines: readonly OrderedLine[]): number {
  const cents = lines.reduce((sum, line) => sum + line.quantityOrdered * line.unitCostCents, 0);
  if (cents > maxAmountCents) throw new AppError("PURCHASE_VALIDATION_ERROR", "Achat invalide.");
  return cents;
}

/** What the audit log keeps of an order. */
export const purchaseSnapshot = ({ id, reference, supplierId, status, subtotalCents, items }: Purchase) => ({
  purchaseId: id,
  reference,
  supplierId,
  status,
  subtotalCents,
  itemCount: items.length,
});
