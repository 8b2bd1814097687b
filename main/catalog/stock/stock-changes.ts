// Stock received without a purchase order, and manual stock adjustments.
import { z } from "zod";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth } from "../../access/session/session.ts";
import { transaction } from "../../database/client.ts";
import { optionalText, requiredText } from "../../runtime/schemas.ts";
import { adjustStockInternal, supplyStockInternal } from "./stock-ledger.ts";
import type { StockMovementDetail } from "./stock-movement.ts";
import { stockTargetSchema } from "./stock-target.ts";

const supplySchema = stockTargetSchema.extend({
  quantity: z.int32().positive(),
  reason: optionalText(300),
  reference: optionalText(120),
  supplierId: z.string().nullish(),
});
export type SupplyInput = z.input<typeof supplySchema>;

/**
 * Shared by both names of the difference. Zero is refused here because it would record a movement
 * that changes nothing.
 */
const deltaSchema = z.int32().refine((delta) => delta !== 0, "La quantité ne peut pas être zéro.");

/**
 * A difference may arrive as delta or quantityDelta. The transform merges them, and delta wins if
 * both are given: { quantityDelta: 2 } becomes { delta: 2 }. The two checks come after it, so they
 * see the merged value and let through exactly one of countedStock and delta.
 */
const adjustmentSchema = stockTargetSchema
  .extend({
    countedStock: z.int32().min(0).optional(),
    delta: deltaSchema.optional(),
    quantityDelta: deltaSchema.optional(),
    reason: requiredText("Raison", 300),
    reference: optionalText(120),
  })
  .transform(({ quantityDelta, delta = quantityDelta, ...adjustment }) => ({ ...adjustment, delta }))
  .refine(
    ({ countedStock, delta }) => countedStock !== undefined || delta !== undefined,
    "Un stock compté ou un delta est obligatoire.",
  )
  .refine(
    ({ countedStock, delta }) => countedStock === undefined || delta === undefined,
    "Choisissez soit un stock compté, soit un delta.",
  );
export type AdjustmentInput = z.input<typeof adjustmentSchema>;

/**
 * The supplier is recorded as the movement's sourceId. The ledger refuses to work outside a
 * transaction, so one is opened here.
 */
export function supplyStock(token: string, supply: SupplyInput): StockMovementDetail {
  const { storeId, userId } = requireAuth(token, "stock.receive");
  const { supplierId, ...supplied } = supplySchema.parse(supply);
  return transaction(() =>
    supplyStockInternal({ ...supplied, storeId, sourceType: "MANUAL", sourceId: supplierId, createdById: userId }),
  );
}

export function adjustStock(token: string, adjustment: AdjustmentInput): StockMovementDetail {
  const session = requireAuth(token, "stock.adjust");
  const adjusted = adjustmentSchema.parse(adjustment);
  // A difference needs only stock.adjust, but setting the stock to a counted value needs a second
  // permission. This can be checked only once the input is parsed, and it is done before the
  // transaction, so a refusal writes nothing.
  if (adjusted.countedStock !== undefined && !can(session, "stock.correct_inventory")) throw forbidden();
  const { storeId, userId: createdById } = session;
  return transaction(() => adjustStockInternal({ ...adjusted, storeId, createdById }));
}
