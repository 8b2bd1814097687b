import { cashSessionReference, saleReferenceScope, saleReferenceV2 } from "../../main/catalog/references.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { newId } from "../../main/database/layer/index.ts";
import { now } from "../../main/runtime/clock.ts";
import type { Row } from "../../schema/tables.ts";
import { addDays, dayOf, startOfDay } from "../../shared/days.ts";
import type { PaymentMethod } from "../../shared/settings/payment-methods.ts";
import { type Filling, spread } from "./filling.ts";
import { type Shelf, Shelves } from "./shelves.ts";

const floatCents = 2_000_000;
const hour = 3_600_000;

/** Day after day of sales, each day with its cash session. Today's is still open. */
export function fillSales(filling: Filling): void {
  const { size, random } = filling;
  if (size.sales === 0) return;
  const shelves = new Shelves(filling);
  const customers = getDatabaseClient().many("Customer");
  const sellable = shelves.all.filter(({ product }) => product.active);
  const today = dayOf(now());
  for (let past = size.days - 1; past >= 0; past--) {
    const day = startOfDay(addDays(today, -past));
    const opensAt = new Date(day.getTime() + 8 * hour);
    const closesAt = past > 0 ? new Date(day.getTime() + 19 * hour) : now();
    const count =
      Math.floor(((size.days - past) * size.sales) / size.days) -
      Math.floor(((size.days - past - 1) * size.sales) / size.days);
    const from = opensAt < closesAt ? opensAt : day;
    const session = openSession(filling, from);
    const at = spread(from, closesAt, count + 1);
    let cashCents = 0;
    for (let number = 1; number <= count; number++) {
      const customer = customers.length > 0 && random.happens(0.3) ? random.of(customers) : null;
      const cart = new Map<Shelf, number>();
      for (let line = random.between(1, 5); line > 0; line--) cart.set(random.of(sellable), random.between(1, 3));
      cashCents += sell(filling, shelves, { session, number, customer, cart, createdAt: at(number) });
    }
    countSales(filling, day, count);
    if (past > 0) closeSession(session, closesAt, cashCents);
  }
  shelves.writeCounts();
}

interface Ticket {
  session: Row<"CashSession">;
  /** The sale's number within its day, starting at 1. */
  number: number;
  customer: Row<"Customer"> | null;
  cart: ReadonlyMap<Shelf, number>;
  createdAt: Date;
}

/** Returns the cash that stays in the drawer. */
function sell(filling: Filling, shelves: Shelves, { session, number, customer, cart, createdAt }: Ticket): number {
  const { store, register, user, random } = filling;
  const db = getDatabaseClient();
  const price = ({ product, variant }: Shelf) => variant?.priceCents ?? product.salePriceCents;
  const subtotalCents = [...cart].reduce((sum, [shelf, quantity]) => sum + price(shelf) * quantity, 0);
  const codes = { storeCode: store.code, registerCode: register.code };
  const sale = db.insert("Sale", {
    reference: saleReferenceV2({ ...codes, sequence: number }, createdAt),
    clientRequestId: newId(),
    storeId: store.id,
    registerId: register.id,
    cashSessionId: session.id,
    userId: user.id,
    customerId: customer?.id,
    subtotalCents,
    totalCents: subtotalCents,
    amountPaidCents: subtotalCents,
    status: "PAID",
    taxModeSnapshot: "DISABLED",
    promotionSnapshot: "[]",
    createdAt,
    updatedAt: createdAt,
  });
  for (const [shelf, quantity] of cart) {
    const { product, variant } = shelf;
    const item = db.insert("SaleItem", {
      saleId: sale.id,
      productId: product.id,
      variantId: variant?.id,
      productNameSnapshot: variant ? `${product.name} - ${variant.name}` : product.name,
      skuSnapshot: variant?.sku ?? product.sku,
      barcodeSnapshot: variant?.barcode ?? product.barcode,
      quantity,
      unitPriceCents: price(shelf),
      totalCents: price(shelf) * quantity,
      unitCostSnapshotCents: product.purchasePriceCents,
      costTotalSnapshotCents: product.purchasePriceCents * quantity,
      costSnapshotSource: "PRODUCT_PURCHASE_PRICE",
      costSnapshotCreatedAt: createdAt,
      promotionSnapshot: "[]",
      createdAt,
    });
    if (shelf.stock < quantity) shelves.move(shelf, random.between(20, 60), { createdAt });
    shelves.move(shelf, -quantity, {
      type: "OUT",
      sourceType: "SALE",
      sourceId: item.id,
      reason: `Vente ${sale.reference}`,
      reference: sale.reference,
      saleId: sale.id,
      saleItemId: item.id,
      createdAt,
    });
  }
  const method = random.of<PaymentMethod>(["CASH", "CASH", "CASH", "MOBILE_MONEY", "MOBILE_MONEY", "CARD"]);
  const isCash = method === "CASH";
  const receivedAmountCents = isCash ? Math.ceil(subtotalCents / 50_000) * 50_000 : null;
  db.insert("Payment", {
    saleId: sale.id,
    customerId: customer?.id,
    method,
    amountCents: subtotalCents,
    receivedAmountCents,
    changeAmountCents: receivedAmountCents && receivedAmountCents - subtotalCents,
    createdBy: user.id,
    createdAt,
  });
  return isCash ? subtotalCents : 0;
}

/** The next real sale of that day goes on counting from here. */
function countSales({ store, register }: Filling, day: Date, count: number): void {
  const scope = saleReferenceScope({ storeCode: store.code, registerCode: register.code }, day);
  getDatabaseClient().insert("SaleReferenceSequence", { ...scope, lastSequence: count });
}

function openSession({ store, register, user }: Filling, openedAt: Date): Row<"CashSession"> {
  return getDatabaseClient().insert("CashSession", {
    reference: cashSessionReference(openedAt),
    storeId: store.id,
    registerId: register.id,
    openedById: user.id,
    openingAmountCents: floatCents,
    openingExpectedCashCents: floatCents,
    openingCountedCashCents: floatCents,
    expectedCashCents: floatCents,
    openedAt,
    createdAt: openedAt,
  });
}

/** Closes the day without a cash difference and takes the day's takings out of the drawer. */
function closeSession({ id, openedById }: Row<"CashSession">, closedAt: Date, cashCents: number): void {
  const db = getDatabaseClient();
  if (cashCents > 0) {
    db.insert("CashOperation", {
      cashSessionId: id,
      type: "WITHDRAWAL",
      amountCents: cashCents,
      reason: "Dépôt à la banque",
      createdByUserId: openedById,
      createdAt: closedAt,
    });
  }
  db.update(
    "CashSession",
    { id },
    {
      status: "CLOSED",
      closedAt,
      closedById: openedById,
      expectedCashCents: floatCents,
      countedCashCents: floatCents,
      differenceCents: 0,
      closingExpectedCashCents: floatCents,
      closingCountedCashCents: floatCents,
      closingDifferenceCents: 0,
    },
  );
}
