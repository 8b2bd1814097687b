/*
 * Sends purchase requests to a test shop and follows orders through creation, delivery, cancelling
 * and listing. Answers are checked first, then the database is read directly for stock, prices,
 * movements and audit entries. One shop is opened for the whole run and is not emptied between
 * tests, so orders, stock and the clock carry over. A test that counts on absolute figures, such
 * as the stock of shirts, therefore depends on what ran before it.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import type { PurchaseInput } from "./purchase-orders.ts";

let shop: TestShop;
let supplierId: string;
beforeAll(async () => {
  shop = await openTestShop();
  const db = getDatabaseClient();
  supplierId = db.insert("Supplier", { storeId: storeId(), supplierCode: "F001", name: "Grossiste" }).id;
  // This inactive supplier, the service and the inactive variant L below are there to be refused
  // in orders.
  db.insert("Supplier", { id: "closed", storeId: storeId(), supplierCode: "F002", name: "Fermé", isActive: false });
  insertProduct({ id: "rice", name: "Riz", sku: "RIZ", purchasePriceCents: 900 });
  insertProduct({ id: "cut", kind: "SERVICE" });
  // M gets a barcode but no sku of its own, so an order line for it shows the product's sku beside
  // the variant's barcode.
  insertProduct({ id: "shirt", name: "Chemise", sku: "CH", barcode: "111", purchasePriceCents: 700 }, [
    { id: "M", name: "M", barcode: "222" },
    { id: "L", name: "L", active: false },
  ]);
});
afterAll(() => shop.close());

const start = Date.now();
const riceLine = { productId: "rice", quantityOrdered: 10, unitCostCents: 250 };
const shirtLine = { productId: "shirt", variantId: "M", quantityOrdered: 3, unitCostCents: 1000 };

/**
 * Only goes up, so no two orders made by create share a creation time and the latest one heads the
 * list.
 */
let seconds = 0;
function create(purchase: Partial<PurchaseInput> = {}, token = shop.token) {
  // Lists are ordered by the time of creation.
  shop.setTime(new Date(start + ++seconds * 1000));
  return shop.request("purchases:create", {
    token,
    purchase: { supplierId, items: [riceLine, shirtLine], ...purchase },
  });
}
const cancel = (purchaseId: string) =>
  shop.request("purchases:cancel", { token: shop.token, purchase: { purchaseId } });
/**
 * Quantities are keyed by line id, so this helper can't name a line twice; the test for duplicates
 * builds its request by hand.
 */
const receive = (purchaseId: string, quantities: Record<string, number>, token = shop.token) =>
  shop.request("purchases:receive", {
    token,
    receipt: {
      purchaseId,
      items: Object.entries(quantities).map(([purchaseItemId, quantityReceived]) => ({
        purchaseItemId,
        quantityReceived,
      })),
    },
  });
/**
 * Follows the order of the items. For an order with a single line the second id is undefined,
 * whatever the cast says.
 */
const lineIds = ({ items }: { items: { id: string }[] }) => items.map(({ id }) => id) as [string, string];

test("an order keeps its lines and what they cost", async () => {
  const order = await create({ note: " Vite " });
  // 10 × 250 for the rice and 3 × 1000 for the shirts make 5500.
  expect(order).toMatchObject({ supplierName: "Grossiste", status: "DRAFT", subtotalCents: 5500, note: "Vite" });
  expect(order.reference).toMatch(/^P-/);
  expect(order.items).toMatchObject([
    { productName: "Riz", variantName: null, sku: "RIZ", quantityReceived: 0, lineTotalCents: 2500 },
    { productName: "Chemise - M", variantName: "M", sku: "CH", barcode: "222", lineTotalCents: 3000 },
  ]);
  const [newest] = await shop.request("purchases:list", { token: shop.token });
  // Creating and listing must answer with the same shape and values.
  expect(newest).toEqual(order);
  const entry = getDatabaseClient().get("AuditLog", { entityId: order.id });
  expect(JSON.parse(entry.after ?? "")).toMatchObject({
    status: "DRAFT",
    itemCount: 2,
    items: [{ productId: "rice" }, {}],
  });
});

// The refusals are matched as part of the message, so an entry that ends after the colon checks
// the code and leaves the wording open.
test.each<[Partial<PurchaseInput>, string]>([
  [{ supplierId: " " }, "PURCHASE_SUPPLIER_REQUIRED: Un fournisseur actif est obligatoire pour créer un achat."],
  [{ supplierId: "closed" }, "PURCHASE_SUPPLIER_INVALID: Fournisseur invalide pour cette commande."],
  [{ items: [] }, "PURCHASE_VALIDATION_ERROR: "],
  [
    { items: [{ ...riceLine, quantityOrdered: 1001, unitCostCents: 10 ** 9 }] },
    "PURCHASE_VALIDATION_ERROR: Achat invalide.",
  ],
  [{ items: [riceLine, { ...riceLine, productId: "cut" }] }, "SERVICE_HAS_NO_STOCK: "],
  [{ items: [{ ...shirtLine, variantId: null }] }, "PRODUCT_HAS_VARIANTS_SELECT_VARIANT: "],
  [{ items: [{ ...shirtLine, variantId: "L" }] }, "PRODUCT_INACTIVE: La variante L est inactive."],
])("%j can't be ordered", async (purchase, refusal) => {
  await expect(create(purchase)).rejects.toThrow(refusal);
});

test("an order can be worth more than 32 bits hold", async () => {
  // 72 × 30,000,000 is 2,160,000,000, just above 2,147,483,647, the largest signed 32-bit integer,
  // while the unit cost alone still fits.
  const order = await create({ items: [{ ...riceLine, quantityOrdered: 72, unitCostCents: 30_000_000 }] });
  expect(order.subtotalCents).toBe(2_160_000_000);
});

test("costs are shown to those who may see them, and only they order", async () => {
  // Holds every purchase permission the test needs except the one for costs, so the refusal to
  // create comes from that one alone.
  const token = shop.signInWith(["purchases.read", "purchases.create", "purchases.receive"]);
  await expect(create({}, token)).rejects.toThrow(
    "FORBIDDEN: Vous devez avoir la permission de voir les coûts pour créer un achat.",
  );
  // Made with the shop's own token, so that real costs exist to be hidden.
  const order = await create();
  const hidden = { subtotalCents: 0, items: [{ unitCostCents: 0, lineTotalCents: 0 }, { unitCostCents: 0 }] };
  expect((await shop.request("purchases:list", { token }))[0]).toMatchObject(hidden);
  expect(await receive(order.id, { [lineIds(order)[0]]: 1 }, token)).toMatchObject(hidden);
});

describe("a delivery", () => {
  test("raises stock and purchase price, and closes the order with its last piece", async () => {
    const db = getDatabaseClient();
    // Other rice lines cost 250, so a price of 1200 afterwards can only come from this order.
    const order = await create({ invoiceReference: "FA-7", items: [{ ...riceLine, unitCostCents: 1200 }, shirtLine] });
    const [rice, shirt] = lineIds(order);
    // An earlier test already received rice, so its stock is compared with the level found here.
    const stockBefore = db.get("Product", { id: "rice" }).stockQuantity;
    // The shirts are complete with 3 of 3, but 6 pieces of rice are open and keep the order from
    // closing.
    expect(await receive(order.id, { [rice]: 4, [shirt]: 3 })).toMatchObject({
      status: "PARTIALLY_RECEIVED",
      receivedAt: null,
      items: [{ quantityReceived: 4 }, { quantityReceived: 3 }],
    });
    expect(db.get("Product", { id: "rice" })).toMatchObject({
      stockQuantity: stockBefore + 4,
      purchasePriceCents: 1200,
    });
    expect(db.get("Product", { id: "shirt" })).toMatchObject({ stockQuantity: 3, purchasePriceCents: 1000 });
    const movement = db.get("StockMovement", { sourceId: rice });
    expect(movement).toMatchObject({
      type: "IN",
      sourceType: "PURCHASE",
      purchaseId: order.id,
      quantity: 4,
      reason: `Réception achat ${order.reference}`,
      reference: "FA-7",
    });
    // The stock movement has an audit entry of its own, besides that of the order.
    expect(db.get("AuditLog", { entityId: movement.id }).action).toBe("stock.received");

    // None of the three refusals below may add a movement. The last pairs a valid rice line with
    // an unknown one, which shows that all lines are checked before booking.
    const total = db.count("StockMovement");
    await expect(receive(order.id, { [shirt]: 1 })).rejects.toThrow(/^PURCHASE_ITEM_ALREADY_RECEIVED: /);
    // 4 of 10 are in, so 7 is one more than the remaining 6.
    await expect(receive(order.id, { [rice]: 7 })).rejects.toThrow(/^RECEIVE_TOO_HIGH: /);
    await expect(receive(order.id, { [rice]: 1, other: 1 })).rejects.toThrow("NOT_FOUND: Ligne achat introuvable.");
    expect(db.count("StockMovement")).toBe(total);
    // 4 + 6 reaches the 10 ordered, and only now is receivedAt set.
    expect(await receive(order.id, { [rice]: 6 })).toMatchObject({
      status: "RECEIVED",
      receivedAt: expect.any(String),
    });
    await expect(receive(order.id, { [rice]: 1 })).rejects.toThrow(/^PURCHASE_ALREADY_RECEIVED: /);
    // Free shirts raise the stock from 3 to 6 but leave the purchase price at 1000.
    const gift = await create({ items: [{ ...shirtLine, unitCostCents: 0 }] });
    await receive(gift.id, { [lineIds(gift)[0]]: 3 });
    expect(db.get("Product", { id: "shirt" })).toMatchObject({ stockQuantity: 6, purchasePriceCents: 1000 });
    // Ids ascend with time, so the last entry belongs to the delivery that closed the order; the
    // refused attempt after it logged nothing.
    const received = db.many("AuditLog", { entityId: order.id }, { orderBy: { id: "asc" } }).at(-1);
    expect(JSON.parse(received?.after ?? "")).toMatchObject({
      status: "RECEIVED",
      previousStatus: "PARTIALLY_RECEIVED",
      receivedItems: [{ quantityReceived: 6, previousQuantityReceived: 4, nextQuantityReceived: 10 }],
      stockMovementIds: [expect.any(String)],
    });
  });

  test("that can't be booked whole leaves nothing behind", async () => {
    const db = getDatabaseClient();
    insertProduct({ id: "gone" });
    const order = await create({ items: [riceLine, { ...riceLine, productId: "gone" }] });
    // Deleted after it was ordered: the checks look only at the order's lines and pass, so the
    // failure comes during booking, when the rice line listed first has already been written.
    db.update("Product", { id: "gone" }, { deletedAt: new Date() });
    const before = db.get("Product", { id: "rice" });
    const [rice, gone] = lineIds(order);
    await expect(receive(order.id, { [rice]: 1, [gone]: 1 })).rejects.toThrow("NOT_FOUND: Produit introuvable.");
    // The whole product row is compared, which covers both stock and purchase price.
    expect(db.get("Product", { id: "rice" })).toEqual(before);
    expect(db.get("PurchaseItem", { id: rice }).quantityReceived).toBe(0);
    const twice = { purchaseItemId: rice, quantityReceived: 1 };
    await expect(
      shop.request("purchases:receive", {
        token: shop.token,
        receipt: { purchaseId: order.id, items: [twice, twice] },
      }),
    ).rejects.toThrow(/^PURCHASE_RECEIVE_DUPLICATE_ITEM: /);
  });
});

test("an order is cancelled once, and only before anything has come", async () => {
  const order = await create();
  expect(await cancel(order.id)).toMatchObject({ status: "CANCELLED", cancelledAt: expect.any(String) });
  await expect(cancel(order.id)).rejects.toThrow("PURCHASE_ALREADY_CANCELLED: Cette commande est déjà annulée.");
  await expect(receive(order.id, { [lineIds(order)[0]]: 1 })).rejects.toThrow(/^PURCHASE_LOCKED: /);
  const other = await create();
  // One piece of one line is enough to rule out cancelling.
  await receive(other.id, { [lineIds(other)[0]]: 1 });
  await expect(cancel(other.id)).rejects.toThrow(/^PURCHASE_CANCEL_RECEIVED: /);
  await expect(cancel("nothing")).rejects.toThrow("NOT_FOUND: Commande introuvable.");
});

test("behind 500 newer orders one is still listed while it is open, and in the month that closes it", async () => {
  const order = await create({ items: [riceLine] });
  // An hour after the start is later than the few seconds create has counted up, so these 500
  // orders are all newer than the one under test.
  const createdAt = new Date(start + 3_600_000);
  transaction(() => {
    // Closed in 2020, so neither an open status nor this month's closing can list these orders;
    // they have to be among the newest.
    const closed = { storeId: storeId(), status: "RECEIVED", receivedAt: new Date(2020, 0) } as const;
    getDatabaseClient().insert("PurchaseOrder", { ...closed, reference: "old", createdAt: new Date(2020, 0) });
    for (let number = 0; number < 500; number++) {
      getDatabaseClient().insert("PurchaseOrder", { ...closed, reference: `new-${number}`, createdAt });
    }
  });
  const listed = () => shop.request("purchases:list", { token: shop.token });
  expect(await listed()).toContainEqual(order);
  // Receiving all 10 closes the order. From here it is listed for its receivedAt, which the
  // unchanged clock keeps in the current month.
  const received = await receive(order.id, { [lineIds(order)[0]]: 10 });
  expect(await listed()).toContainEqual(received);
  expect((await listed()).map(({ reference }) => reference)).not.toContain("old");
});

test("a reference that is already taken is drawn again", async () => {
  // Months count from 0, so this is 1 March 2026, 10:20:30, the moment written into the references
  // below.
  shop.setTime(new Date(2026, 2, 1, 10, 20, 30));
  transaction(() => {
    // Takes the endings 1000 to 8999 for that second, so a reference is only accepted here if it
    // ends in 9000 or above.
    for (let digits = 1000; digits < 9000; digits++) {
      const reference = `P-20260301-102030-${digits}`;
      getDatabaseClient().insert("PurchaseOrder", { reference, storeId: storeId(), supplierId, subtotalCents: 0 });
    }
  });
  // Repeated, because a single draw could hit a free ending at once without showing that a taken
  // one is drawn again.
  for (let order = 0; order < 5; order++) {
    const purchase = { supplierId, items: [riceLine] };
    // Sent directly, since create would move the clock and with it the reference's time.
    const { reference } = await shop.request("purchases:create", { token: shop.token, purchase });
    expect(reference).toMatch(/^P-20260301-102030-9\d{3}$/);
  }
});
