/*
 * Checks what a client sends to record or cancel a cash operation. The schemas test and tidy each
 * field on its own; parseCashOperation then applies the rules that tie fields to the operation
 * type. Whether a type needs a manager is not decided here, so absent manager fields pass.
 */
import { z } from "zod";
import {
  cashOperationDirections,
  cashOperationTypes,
  maxCashOperationCents,
} from "../../../shared/cash/cash-operations.ts";
import { AppError } from "../../runtime/errors.ts";
import { clearedText, idSchema } from "../../runtime/schemas.ts";

/**
 * Trimmed before the length is tested, so a reason of spaces alone is refused.
 */
const reasonSchema = z.string().trim().min(1).max(300);
const managerFields = { managerUsername: clearedText(80), managerPin: clearedText(32) };

const createCashOperationSchema = z.object({
  /** Makes the request safe to send again. */
  clientRequestId: z.guid().optional(),
  /** The cash day and the balance that the user saw when confirming a withdrawal. */
  cashSessionId: z.string().trim().min(1).max(120).optional(),
  expectedCashCents: z.int().optional(),
  type: z.enum(cashOperationTypes),
  amountCents: z.int().min(1).max(maxCashOperationCents),
  reason: reasonSchema,
  note: clearedText(500),
  direction: z.enum(cashOperationDirections).nullable().default(null),
  ...managerFields,
});
export type CashOperationInput = z.input<typeof createCashOperationSchema>;
/**
 * The request after trimming and defaults: a direction left out is null here, while the input type
 * allows it to be missing.
 */
export type CashOperationRequest = z.output<typeof createCashOperationSchema>;

export const cancelCashOperationSchema = z.object({ operationId: idSchema, reason: reasonSchema, ...managerFields });
export type CashOperationCancellation = z.input<typeof cancelCashOperationSchema>;

export function parseCashOperation(input: CashOperationInput): CashOperationRequest {
  const request = createCashOperationSchema.parse(input);
  const { type, direction, clientRequestId, cashSessionId, expectedCashCents } = request;
  // Looks for undefined and not for falsy values, because an expected balance of 0 is a valid
  // confirmation.
  if (type === "WITHDRAWAL" && [clientRequestId, cashSessionId, expectedCashCents].includes(undefined)) {
    throw new AppError(
      "CASH_OPERATION_CONFIRMATION_REQUIRED",
      "Vérifiez le montant et le solde de caisse avant de confirmer le retrait.",
    );
  }
  // Only a correction can go either way. The other types have a fixed sign, so a direction sent
  // with them is refused below and not ignored; null passes.
  if (type === "CORRECTION" && !direction) {
    throw new AppError("CASH_OPERATION_DIRECTION_REQUIRED", "La direction est obligatoire pour une correction caisse.");
  }
  if (type !== "CORRECTION" && direction) {
    throw new AppError("CASH_OPERATION_DIRECTION_NOT_ALLOWED", "La direction est réservée aux corrections caisse.");
  }
  return request;
}
