// The lines of a sale, checked against the catalog and the cashier's permissions.

import type { Row } from "../../../schema/tables.ts";
import type { PricingLine } from "../../../shared/pricing/promotion.ts";
import { assertServicePrice } from "../../../shared/pricing/service-price.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { can, type SessionContext } from "../../access/session/session.ts";
import { findSellableProduct } from "../../catalog/products/products.ts";
import { ticketLineKey } from "../../pricing/quotes/ticket-pricing.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import type { RequestedItem } from "./sale-input.ts";

/**
 * Turns requested items into priced lines and decides whether the cashier may sell them that way.
 * Both passes resolve an item against the catalog, build its line and look for a denial; they
 * differ in what follows one. The early pass writes an audit entry before it throws, while the
 * pass inside the transaction just throws and otherwise returns the lines. The position of an item
 * goes into its line key, so the order of the items matters.
 */
export interface SaleLine extends PricingLine {
  product: Row<"Product">;
  variant: Row<"ProductVariant"> | null;
  /**
   * The catalog price, kept beside the price charged so that an override can still be recognised
   * after the line is built.
   */
  officialUnitPriceCents: number;
  /**
   * Price charged times quantity, before the manual discount.
   */
  grossSubtotalCents: number;
}

/** Runs before the transaction, so that the audit row of a refused price or discount outlives the refused sale. */
export function ensureSaleLineSecurityPermissions(session: SessionContext, items: readonly RequestedItem[]): void {
  const { storeId, userId } = session;
  for (const [index, item] of items.entries()) {
    const line = resolveLine(storeId, item, index);
    const denial = findDenial(session, line);
    if (!denial) continue;
    const { lineKey, productId, variantId } = line;
    writeAuditLog({
      storeId,
      userId,
      action: denial.action,
      entityType: "Product",
      entityId: productId,
      metadata: { lineKey, productId, variantId, ...denial.amounts },
    });
    throw denial.error;
  }
}

/** Repeats every check inside the transaction. Only this pass decides the lines. */
export function prepareLines(session: SessionContext, items: readonly RequestedItem[]): SaleLine[] {
  return items.map((item, index) => {
    const line = resolveLine(session.storeId, item, index);
    const denial = findDenial(session, line);
    if (denial) throw denial.error;
    return line;
  });
}

function resolveLine(storeId: string, item: RequestedItem, index: number): SaleLine {
  const product = assertFound(findSellableProduct(storeId, item.productId), "Produit introuvable.");
  assertServicePrice(product, item.unitPriceCents);
  // An inactive variant counts as not found. The next check then refuses it, so the line does not
  // fall back to the price of the product.
  const variant = product.variants.find(({ id, active }) => id === item.variantId && active) ?? null;
  if (item.variantId && !variant) throw new AppError("VARIANT_NOT_FOUND", "Variante introuvable.");
  if (product.hasVariants && !variant) {
    throw new AppError("VARIANT_REQUIRED", `Le produit ${product.name} nécessite une variante.`);
  }
  return buildSaleLine(product, variant, item, index);
}

/**
 * Checks nothing itself. With a catalog price of 500, a requested price of 450, quantity 3 and a
 * discount of 2000, the gross subtotal is 1350 and the discount is cut to 1350, so a line cannot
 * go below zero.
 */
export function buildSaleLine(
  product: Row<"Product">,
  variant: Row<"ProductVariant"> | null,
  item: Pick<RequestedItem, "quantity" | "unitPriceCents" | "discountCents">,
  index: number,
): SaleLine {
  const officialUnitPriceCents = variant?.priceCents ?? product.salePriceCents;
  // A requested price of zero is kept and counts as an override; only an absent one takes the
  // catalog price.
  const unitPriceCents = item.unitPriceCents ?? officialUnitPriceCents;
  const grossSubtotalCents = unitPriceCents * item.quantity;
  return {
    lineKey: ticketLineKey(product.id, variant?.id ?? null, index),
    productId: product.id,
    variantId: variant?.id ?? null,
    categoryId: product.categoryId,
    quantity: item.quantity,
    unitPriceCents,
    manualDiscountCents: Math.min(item.discountCents ?? 0, grossSubtotalCents),
    product,
    variant,
    officialUnitPriceCents,
    grossSubtotalCents,
  };
}

/**
 * Compares amounts, so sending the catalog price explicitly is no override, while a higher price
 * is one.
 */
export const hasPriceOverride = (line: SaleLine): boolean => line.unitPriceCents !== line.officialUnitPriceCents;

/**
 * Returns the error instead of throwing it, so that the caller can log first. The price is looked
 * at before the discount: a line that breaks both rules reports only the price.
 */
function findDenial(session: SessionContext, line: SaleLine) {
  const { officialUnitPriceCents, unitPriceCents, manualDiscountCents, grossSubtotalCents } = line;
  if (hasPriceOverride(line) && !can(session, "sales.override_price")) {
    return {
      error: new AppError("PRICE_OVERRIDE_FORBIDDEN", "Permission insuffisante pour modifier le prix de ligne."),
      action: "sales.price_override_denied",
      amounts: { officialUnitPriceCents, requestedUnitPriceCents: unitPriceCents },
    };
  }
  if (manualDiscountCents > 0 && !can(session, "sales.apply_line_discount")) {
    return {
      error: new AppError("LINE_DISCOUNT_FORBIDDEN", "Permission insuffisante pour appliquer une remise de ligne."),
      action: "sales.line_discount_denied",
      amounts: { requestedDiscountCents: manualDiscountCents, grossSubtotalCents },
    };
  }
  return null;
}
