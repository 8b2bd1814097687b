// The tickets of the filled shop, and two ways of selling one.
import { randomUUID } from "node:crypto";
import type { SessionContext } from "../../main/access/session/session.ts";
import { getMobileMoneyConfigForStore } from "../../main/access/settings/settings.ts";
import { supplyStockInternal } from "../../main/catalog/stock/stock-ledger.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { is, newId } from "../../main/database/layer/index.ts";
import { pricingWithoutCode } from "../../main/pricing/quotes/ticket-pricing.ts";
import { resolveTaxConfiguration } from "../../main/pricing/taxes/tax-configuration.ts";
import { now, setClock } from "../../main/runtime/clock.ts";
import { createSaleWithInput } from "../../main/sales/checkout/create-sale.ts";
import { buildSaleLine } from "../../main/sales/checkout/sale-lines.ts";
import { writeSaleRows } from "../../main/sales/checkout/sale-rows.ts";
import { type CalculatedSale, calculateLines } from "../../main/sales/checkout/sale-totals.ts";
import { availableCreditOf } from "../../main/sales/customers/customer-record.ts";
import type { Row } from "../../schema/tables.ts";
import { allPermissionKeys } from "../../shared/access/permission-catalog.ts";
import { priceCartWithPromotions } from "../../shared/pricing/price-cart.ts";
import { loyaltyPointValueCents } from "../../shared/sales/loyalty.ts";
import {
  normalizeSalePayments,
  type SalePaymentRequest,
  supportedV1PaymentMethods,
} from "../../shared/sales/payments.ts";
import type { Filling } from "./filling.ts";
import type { Shelf, Shelves } from "./shelves.ts";

/**
 * Cash received is rounded up to a multiple of this amount.
 */
const smallestNoteCents = 50_000;

interface Ticket {
  cashierId: string;
  customerId: string | null;
  cart: [Shelf, quantity: number][];
  calculated: CalculatedSale;
}

/**
 * Both ways of selling start with #draw, which picks and prices a random cart. write inserts the
 * rows itself and moves stock only in memory, while sell works on the database and keeps the
 * figures in memory in step. After a series of write calls, the shelves' counts must therefore be
 * written before sell is called.
 */
export class Tickets {
  readonly #filling: Filling;
  readonly #shelves: Shelves;
  readonly #sellable: readonly Shelf[];
  readonly #cashierIds: readonly string[];
  readonly #customerIds: readonly string[];
  readonly #session: SessionContext;
  readonly #pricing;
  readonly #taxes;
  readonly #accepted;

  constructor(filling: Filling, shelves: Shelves) {
    const db = getDatabaseClient();
    const storeId = filling.store.id;
    this.#filling = filling;
    this.#shelves = shelves;
    // A shelf without a variant gives undefined here, which passes, so only an inactive product or
    // an inactive variant is left out.
    this.#sellable = shelves.all.filter(({ product, variant }) => product.active && variant?.active !== false);
    const cashiers = db.many(
      "User",
      { role: { name: is({ in: ["CASHIER", "MANAGER"] }) } },
      { orderBy: { id: "asc" } },
    );
    this.#cashierIds = [filling.user, ...cashiers].map(({ id }) => id);
    this.#customerIds = db.many("Customer", { active: true }, { orderBy: { id: "asc" } }).map(({ id }) => id);
    this.#session = rootSession(filling.user);
    // Read once for every ticket, so as for a ticket that holds the whole shop.
    const items = this.#sellable.map(({ product, variant }) => buildSaleLine(product, variant, { quantity: 1 }, 0));
    // #draw reuses this result for each ticket and replaces just the items and the time.
    this.#pricing = pricingWithoutCode(this.#session, { items, now: now() });
    this.#taxes = readTaxRates(storeId, this.#sellable);
    this.#accepted = {
      enabledPaymentMethods: supportedV1PaymentMethods,
      mobileMoneyConfig: getMobileMoneyConfigForStore(storeId),
    };
  }

  /** Through the sale transaction itself, at the given time. The stock in the database must be up to date. */
  sell(at: Date): void {
    const { cashierId, customerId, cart, calculated } = this.#draw(at);
    // Code that asks now() during the sale gets the time of the ticket. The previous clock is put
    // back in finally, so a sale that throws doesn't leave the clock in the past.
    const previousClock = setClock(() => at);
    try {
      // Deliveries come after the clock is set and before the sale, so they carry the ticket's
      // time and the stock suffices when the sale takes it.
      for (const [shelf, quantity] of cart) this.#takeFromRealShelf(shelf, quantity);
      createSaleWithInput(
        { ...this.#session, userId: cashierId },
        {
          clientRequestId: randomUUID(),
          customerId,
          items: calculated.lines.map(({ productId, variantId, quantity }) => ({ productId, variantId, quantity })),
          payments: this.#payWithAccounts(customerId, calculated.totalCents),
        },
      );
    } finally {
      setClock(previousClock);
    }
  }

  /** The same rows and stock movements, but no audit log and no customer accounts. */
  write(reference: string, cashSessionId: string, createdAt: Date): void {
    const { store, register, random } = this.#filling;
    const { cashierId: userId, customerId, cart, calculated } = this.#draw(createdAt);
    const { totalCents } = calculated;
    // Uses #pay rather than #payWithAccounts, since credit and loyalty points would need the
    // customer accounts that this way leaves alone.
    const paid = normalizeSalePayments([this.#pay(totalCents)], { ...this.#accepted, totalCents, customerId });
    const place = { storeId: store.id, registerId: register.id, cashSessionId };
    const header = { ...place, reference, clientRequestId: newId(), userId, customerId, createdAt };
    const { sale, lines } = writeSaleRows(header, calculated, paid);
    // Cart and sale lines are matched by position: #draw builds the items in cart order, and each
    // movement has to point to the sale item of its own shelf.
    for (const [index, [shelf, quantity]] of cart.entries()) {
      const saleItemId = lines[index]?.item.id;
      // A ticket takes at most 3 of a shelf and a delivery brings at least 20, so one delivery is
      // enough and the stock never falls below zero here.
      if (shelf.stock < quantity) this.#shelves.move(shelf, random.between(20, 60), { createdAt });
      this.#shelves.move(shelf, -quantity, {
        type: "OUT",
        sourceType: "SALE",
        sourceId: saleItemId,
        reason: `Vente ${reference}`,
        reference,
        saleId: sale.id,
        saleItemId,
        createdById: userId,
        createdAt,
      });
    }
  }

  #draw(at: Date): Ticket {
    const { random } = this.#filling;
    // A shelf drawn twice stays one line with the later quantity. Drawing A × 2, B × 1 and A × 3
    // gives A × 3 and B × 1, so a ticket may have fewer lines than were drawn.
    const quantities = new Map<Shelf, number>();
    for (let line = random.between(1, 5); line > 0; line--)
      quantities.set(random.of(this.#sellable), random.between(1, 3));
    const cart = [...quantities];
    const items = cart.map(([{ product, variant }, quantity], index) =>
      buildSaleLine(product, variant, { quantity }, index),
    );
    // The time of the ticket replaces the one from the constructor, so promotions are judged by
    // the day of the sale.
    const pricing = priceCartWithPromotions({ ...this.#pricing, items, now: at });
    const lines = pricing.items.map(({ lineKey, productId, finalSubtotalBeforeTaxCents: amountCents }) => ({
      lineKey,
      amountCents,
      rates: this.#taxes.ratesByProduct.get(productId) ?? [],
    }));
    const priced = { pricing, codeContext: null, gainCents: 0, reason: null };
    return {
      cashierId: random.of(this.#cashierIds),
      customerId: this.#customerIds.length > 0 && random.happens(0.3) ? random.of(this.#customerIds) : null,
      cart,
      calculated: calculateLines(items, priced, { mode: this.#taxes.mode, lines }),
    };
  }

  /**
   * Doesn't use Shelves.move, which would insert a movement of its own. The delivery goes through
   * the stock ledger and is repeated in memory; the sold quantity is taken off in memory here, and
   * createSaleWithInput does the sale itself afterwards.
   */
  #takeFromRealShelf(shelf: Shelf, quantity: number): void {
    const { store, user, random } = this.#filling;
    if (shelf.stock < quantity) {
      const target = { storeId: store.id, productId: shelf.product.id, variantId: shelf.variant?.id };
      const delivered = random.between(20, 60);
      supplyStockInternal({ ...target, quantity: delivered, createdById: user.id });
      shelf.stock += delivered;
    }
    shelf.stock -= quantity;
  }

  #pay(amountCents: number): SalePaymentRequest {
    const { random } = this.#filling;
    // About three tickets in ten are paid by mobile money. The provider id has to be one of the
    // accounts that fillSales put in the company settings.
    if (random.happens(0.3)) {
      const customerPhone = `0197${random.between(100_000, 999_999)}`;
      return { method: "MOBILE_MONEY", amountCents, mobileMoneyProviderId: "mtn-momo", customerPhone };
    }
    // For 130,000 the division gives 2.6, rounded up to 3, so 150,000 is received and 20,000 is
    // change. An exact multiple is paid without change.
    const receivedAmountCents = Math.ceil(amountCents / smallestNoteCents) * smallestNoteCents;
    return { method: "CASH", amountCents, receivedAmountCents };
  }

  /** Now and then a customer buys on credit, or spends all loyalty points. */
  #payWithAccounts(customerId: string | null, totalCents: number): SalePaymentRequest[] {
    const { random } = this.#filling;
    // Read anew for each ticket, because earlier sales may have changed the customer's credit and
    // points.
    const customer = customerId ? getDatabaseClient().get("Customer", { id: customerId }) : null;
    // Credit is used only if it covers the whole ticket; it is never split with another method.
    if (customer && availableCreditOf(customer) >= totalCents && random.happens(0.4)) {
      return [{ method: "CUSTOMER_CREDIT", amountCents: totalCents }];
    }
    const pointsCents = (customer?.loyaltyPoints ?? 0) * loyaltyPointValueCents;
    // The points must be worth less than the total, so that a positive rest remains for #pay.
    // Points worth 30,000 on a ticket of 130,000 leave 100,000 to pay.
    if (pointsCents > 0 && pointsCents < totalCents && random.happens(0.1)) {
      return [{ method: "LOYALTY_POINTS", amountCents: pointsCents }, this.#pay(totalCents - pointsCents)];
    }
    return [this.#pay(totalCents)];
  }
}

/** Nobody signs in here, so the session exists only in memory. */
export const rootSession = (root: Row<"User">): SessionContext => ({
  token: "",
  sessionId: "",
  userId: root.id,
  storeId: root.storeId,
  roleId: root.roleId,
  roleName: null,
  permissions: [...allPermissionKeys],
  isRootSuperAdmin: true,
  isSessionLocked: false,
  sessionIdleTimeoutMinutes: 0,
  sessionAbsoluteExpiresAt: now(),
});

/**
 * Resolves the rates of all sellable products in one go. The product id serves as line key, so
 * that #draw can look rates up by product; variants of one product share an entry. The amounts are
 * 0 because only the mode and the rates are kept, and calculateLines gets the real amounts later.
 */
function readTaxRates(storeId: string, shelves: readonly Shelf[]) {
  const { mode, lines } = resolveTaxConfiguration(
    storeId,
    shelves.map(({ product: { id, taxable, taxCategoryId } }) => ({
      lineKey: id,
      productId: id,
      amountCents: 0,
      quantity: 1,
      taxable,
      taxCategoryId,
    })),
  );
  return { mode, ratesByProduct: new Map(lines.map(({ lineKey, rates }) => [lineKey, rates])) };
}
