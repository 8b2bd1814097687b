// A code that the cashier has typed is checked against the ticket. Every attempt leaves one row in the audit log.
import { z } from "zod";
import { priceCartWithPromotions } from "../../../shared/pricing/price-cart.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { now } from "../../runtime/clock.ts";
import { normalizePromotionCode } from "../codes/code-lookup.ts";
import { buildPricingLines, ticketSchema } from "./quote-lines.ts";
import {
  ensureGlobalDiscountPermission,
  priceWithCode,
  pricingWithoutCode,
  promotionCodeReason,
  resolveCodeContext,
} from "./ticket-pricing.ts";

const validateCodeSchema = ticketSchema.extend({ code: z.string().trim().min(1).max(120) });
export type ValidateCodeInput = z.input<typeof validateCodeSchema>;

export interface PromotionCodeValidation {
  /** Whether the code lowers the ticket. */
  valid: boolean;
  /** Null, like the name, when the code or the ticket could not be priced at all. */
  codeMasked: string | null;
  promotionName: string | null;
  /** What the ticket gains by the code. */
  discountAmountCents: number;
  reason: string | null;
  /** The keys of the lines that the code lowers; none for a promotion on the whole cart. */
  appliedItems: string[];
}

export function validateCode(token: string, input: ValidateCodeInput): PromotionCodeValidation {
  const session = requireAuth(token, "sales.create");
  const ticket = validateCodeSchema.parse(input);
  ensureGlobalDiscountPermission(session, ticket.globalDiscountCents);
  try {
    return checkCode(session, ticket);
  } catch (error) {
    const reason = promotionCodeReason(error);
    const attemptedCode = normalizePromotionCode(ticket.code).slice(-4);
    auditCheck(session, "promotionCodes.rejected", null, { reason, attemptedCode });
    return { valid: false, codeMasked: null, promotionName: null, discountAmountCents: 0, reason, appliedItems: [] };
  }
}

function checkCode(
  session: SessionContext,
  { code, customerId, globalDiscountCents, items }: z.output<typeof validateCodeSchema>,
): PromotionCodeValidation {
  const lines = buildPricingLines(session.storeId, items);
  const withoutCode = pricingWithoutCode(session, { items: lines, globalDiscountCents, now: now() });
  const context = resolveCodeContext(session.storeId, code, customerId, withoutCode);
  const { pricing, gainCents, reason } = priceWithCode(withoutCode, priceCartWithPromotions(withoutCode), context);

  const { id, codeMasked, promotionId } = context;
  if (reason) auditCheck(session, "promotionCodes.rejected", id, { codeMasked, reason });
  else auditCheck(session, "promotionCodes.validated", id, { codeMasked, promotionId, discountAmountCents: gainCents });
  return {
    valid: !reason,
    codeMasked,
    promotionName: context.promotion.name,
    discountAmountCents: gainCents,
    reason,
    appliedItems: pricing.items
      .filter(({ appliedPromotions }) => appliedPromotions.some((applied) => applied.codeMasked === codeMasked))
      .map(({ lineKey }) => lineKey),
  };
}

function auditCheck({ storeId, userId }: SessionContext, action: string, codeId: string | null, metadata: object) {
  writeAuditLog({ storeId, userId, action, entityType: "PromotionCode", entityId: codeId, metadata });
}
