// Records a sale exactly once: all of it in one transaction, or nothing.
// Nothing in here waits, so two sends of one sale cannot overlap. The second finds the first one's sale and replays it.
import type { Row } from "../../../schema/tables.ts";
import { ensureSalePaymentPermissions } from "../../../shared/sales/payment-permissions.ts";
import { type NormalizedPayments, normalizeSalePayments } from "../../../shared/sales/payments.ts";
import type { SaleDetail } from "../../../shared/sales/sale-detail.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getEnabledPaymentMethodsForStore, getMobileMoneyConfigForStore } from "../../access/settings/settings.ts";
import { activeRegister, requireOpenCashSession } from "../../cash/sessions/open-session.ts";
import { decreaseStockForSale } from "../../catalog/stock/stock-ledger.ts";
import { transaction } from "../../database/client.ts";
import { isBusy, isTaken } from "../../database/layer/index.ts";
import { ensureGlobalDiscountPermission } from "../../pricing/quotes/ticket-pricing.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { assertIdempotencyRequestMatches, throwIdempotencyPayloadMismatch } from "../../runtime/idempotency.ts";
import { storageTroubleOf } from "../../runtime/storage-trouble.ts";
import { enqueueSaleCreated } from "../../sync/sale-created.ts";
import {
  applyCustomerSaleAdjustments,
  ensureCustomerCanUseCredit,
  ensureCustomerCanUseLoyalty,
} from "../customers/account-movements.ts";
import { loadCustomerById } from "../customers/customer-record.ts";
import { loadSaleByClientRequestId, loadSaleById, mapSale } from "../history/sale-records.ts";
import { redeemPromotionCode } from "./code-redemption.ts";
import { auditPromotions, auditSale, loadSaleRequestHash } from "./sale-audit.ts";
import { type SaleInput, saleInputSchema, saleRequestHash } from "./sale-input.ts";
import { ensureSaleLineSecurityPermissions } from "./sale-lines.ts";
import { generateSaleReference } from "./sale-reference.ts";
import { type WrittenSale, writeSaleRows } from "./sale-rows.ts";
import { calculateSale } from "./sale-totals.ts";

/**
 * Takes a checkout request from permission check to stored sale. A request whose key is already
 * known gets its stored sale back before lines, register and cash session are looked at. Otherwise
 * those are checked and carried in one object into the transaction, which works everything out
 * afresh and writes the rows, stock, accounts and audit entries. The transaction is run again as a
 * whole, up to three times, when the storage is busy or the sale reference is taken; other
 * failures end the checkout at once.
 */
const maxAttempts = 3;

interface Checkout {
  session: SessionContext;
  input: SaleInput;
  requestHash: string;
  register: Row<"Register">;
  cashSessionId: string;
  /**
   * Null and undefined both mean that no total was shown. Zero is a real total and is compared.
   */
  shownTotalCents: number | null | undefined;
}

/** With the total that the cashier has seen, the sale is refused when it comes to another one. */
export function createSale(token: string, sale: SaleInput, shownTotalCents?: number | null): SaleDetail {
  const session = requireAuth(token, "sales.create");
  return createSaleWithInput(session, saleInputSchema.parse(sale), shownTotalCents);
}

/**
 * Expects input that has already been through the schema, and a session whose right to create
 * sales the caller has checked; neither is repeated here.
 */
export function createSaleWithInput(
  session: SessionContext,
  input: SaleInput,
  shownTotalCents?: number | null,
): SaleDetail {
  const { storeId } = session;
  const requestHash = saleRequestHash(input);
  ensureGlobalDiscountPermission(session, input.globalDiscountCents);
  // Comes before the checks on lines, register and cash session, so a resend still gets its sale
  // after a product was withdrawn or the cash session closed.
  const replayed = replaySale(storeId, input.clientRequestId, requestHash);
  if (replayed) return replayed;

  ensureSaleLineSecurityPermissions(session, input.items);
  const register = activeRegister(storeId);
  // Only the id is kept. The transaction compares it with the session that is open by then.
  const cashSessionId = requireOpenCashSession(storeId, register.id).id;
  return commitSale({ session, input, requestHash, register, cashSessionId, shownTotalCents });
}

/** The sale that already has this key, in its current state. */
function replaySale(storeId: string, clientRequestId: string, requestHash: string): SaleDetail | null {
  const sale = loadSaleByClientRequestId(storeId, clientRequestId);
  if (!sale) return null;
  assertIdempotencyRequestMatches(loadSaleRequestHash(sale), requestHash);
  return mapSale(sale);
}

/**
 * Each attempt calls recordSale from the start, so time, prices and reference are worked out anew.
 * If the first attempt meets a taken reference and the second succeeds, only the second leaves
 * rows.
 */
function commitSale(checkout: Checkout): SaleDetail {
  const { session, input, requestHash } = checkout;
  let failure: unknown;
  for (let attempt = 1; attempt <= maxAttempts; attempt++) {
    let saleId: string;
    try {
      saleId = transaction(() => recordSale(checkout));
    } catch (error) {
      // Another attempt would send the same key and collide again, so this case leaves the loop.
      // The replay still compares the hashes: a different sale under the same key is refused.
      if (isTaken(error, "Sale", "clientRequestId")) {
        // When this store has no sale with the key, another store's sale holds it.
        return replaySale(session.storeId, input.clientRequestId, requestHash) ?? throwIdempotencyPayloadMismatch();
      }
      if (!isBusy(error) && !isTaken(error, "Sale", "reference")) throw error;
      failure = error;
      continue;
    }
    // Stands outside the try, so a failure while reading the committed sale is not mistaken for a
    // failure to record it.
    return mapSale(loadSaleById(saleId, session.storeId));
  }
  // Holds the error of the last attempt only. A storage problem gets its own message; otherwise
  // the reference was the obstacle.
  const message = storageTroubleOf(failure) ?? "Impossible de générer un numéro de vente unique.";
  throw new AppError("SALE_REFERENCE_FAILED", message);
}

/** Returns the id of the sale. */
function recordSale({ session, input, requestHash, register, cashSessionId, shownTotalCents }: Checkout): string {
  const { storeId, userId } = session;
  // The cash session was looked up before the transaction. If another one is open now, the sale
  // would be booked on a session that the rest of the checkout did not start with.
  if (requireOpenCashSession(storeId, register.id).id !== cashSessionId) {
    throw new AppError("CASH_SESSION_CHANGED", "La session de caisse a changé. Relancez la vente.");
  }
  const accepted = acceptedPayments(storeId, input);
  // One moment serves the pricing, the reference and the rows, so they cannot disagree about the
  // time of the sale.
  const createdAt = now();
  const customerId = input.customerId ? loadCustomerById(storeId, input.customerId).id : null;
  const calculated = calculateSale(session, input, createdAt);
  // Without a shown total the sum is compared with itself and passes. With 1500 shown and 1400
  // calculated the sale is refused, although it became cheaper.
  if (calculated.totalCents !== (shownTotalCents ?? calculated.totalCents)) {
    throw new AppError("SALE_TOTAL_CHANGED", "Le total de la vente a changé.");
  }
  // Needs the calculated total, so it follows the pricing. The permission and account checks below
  // use its result, not the payments as they were sent.
  const paid = normalizeSalePayments(input.payments, { ...accepted, totalCents: calculated.totalCents, customerId });
  ensureSalePaymentPermissions(session, paid);
  if (customerId) {
    ensureCustomerCanUseCredit(customerId, paid.creditAmountCents, session);
    ensureCustomerCanUseLoyalty(customerId, paid.loyaltyAmountCents, session);
  }

  const reference = generateSaleReference(storeId, register.code, createdAt);
  const { clientRequestId } = input;
  // The later steps work from the returned rows, because stock movements need the item ids and the
  // audit needs the payment ids.
  const written = writeSaleRows(
    { reference, clientRequestId, storeId, registerId: register.id, cashSessionId, userId, customerId, createdAt },
    calculated,
    paid,
  );
  const { sale } = written;
  takeFromStock(written);
  chargeAccounts(sale, paid);
  auditSale(written, requestHash);
  if (calculated.codeContext) redeemPromotionCode(sale, calculated.codeContext, calculated.gainCents);
  auditPromotions(sale, calculated.pricing);
  // Still part of the transaction: if this throws, the sale is undone as well.
  enqueueSaleCreated(sale.id);
  return sale.id;
}

function acceptedPayments(storeId: string, { payments }: SaleInput) {
  // The mobile money document holds images, so it is read only when a payment needs it.
  const usesMobileMoney = payments.some(({ method }) => method === "MOBILE_MONEY");
  return {
    enabledPaymentMethods: getEnabledPaymentMethodsForStore(storeId),
    mobileMoneyConfig: usesMobileMoney ? getMobileMoneyConfigForStore(storeId) : null,
  };
}

/**
 * Services hold no stock and are skipped. Lines are not merged: 2 and 3 of the same product make
 * two movements, each tied to its own sale item.
 */
function takeFromStock({ sale, lines }: WrittenSale): void {
  for (const { line, item } of lines) {
    if (line.product.kind === "SERVICE") continue;
    decreaseStockForSale({
      storeId: sale.storeId,
      saleId: sale.id,
      saleItemId: item.id,
      saleReference: sale.reference,
      productId: item.productId,
      variantId: item.variantId,
      quantity: item.quantity,
      createdById: sale.userId,
      productName: item.productNameSnapshot,
    });
  }
}

/**
 * A sale without a customer has no account to charge.
 */
function chargeAccounts(sale: Row<"Sale">, paid: NormalizedPayments): void {
  if (!sale.customerId) return;
  applyCustomerSaleAdjustments(
    {
      customerId: sale.customerId,
      saleId: sale.id,
      saleReference: sale.reference,
      creditAmountCents: paid.creditAmountCents,
      loyaltyAmountCents: paid.loyaltyAmountCents,
      loyaltyPointsSpent: paid.loyaltyPointsSpent,
      createdById: sale.userId,
    },
    sale,
  );
}
