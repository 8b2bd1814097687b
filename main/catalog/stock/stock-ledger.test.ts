/*
 * Tests the stock ledger against a real test shop and its database. Supplies and adjustments go
 * through the shop's requests, so permissions and input checks are covered too, while sales and
 * returns call the ledger directly inside a transaction. The outcome is read back from the
 * movement returned, the product's stock, the number of movements and the audit log. The tests
 * share one shop and run in order: the shirt's stock, for example, carries over from one test to
 * the next.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { insertProduct, stockOf, storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import type { AdjustmentInput, SupplyInput } from "./stock-changes.ts";
import {
  adjustStockInternal,
  createMovementInTransaction,
  decreaseStockForSale,
  increaseStockForReturn,
  supplyStockInternal,
} from "./stock-ledger.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  insertProduct({ id: "rice" });
  insertProduct({ id: "cut", name: "Coupe", kind: "SERVICE" });
  // The product's 12 is the sum of M and L. L counts although it is inactive, and the 50 of the
  // deleted variant doesn't.
  insertProduct({ id: "shirt", name: "Chemise", stockQuantity: 12 }, [
    { id: "M", name: "M", stockQuantity: 2 },
    { id: "L", name: "L", stockQuantity: 10, active: false },
    { id: "old", name: "Ancienne", stockQuantity: 50, deletedAt: new Date() },
  ]);
});
afterAll(() => shop.close());

/**
 * Both helpers use the shop's own token unless a test passes one with fewer permissions.
 */
const supply = (supplied: SupplyInput, token = shop.token) => shop.request("stock:supply", { token, supply: supplied });
const adjust = (adjustment: AdjustmentInput, token = shop.token) => shop.request("stock:adjust", { token, adjustment });
/**
 * Movements of a variant are counted too, because they also carry their product's id.
 */
const movementsOf = (productId: string) => getDatabaseClient().count("StockMovement", { productId });

test("a supply raises the stock and is written down twice, in the ledger and in the audit log", async () => {
  // An inactive product can still be supplied.
  const { id } = insertProduct({ name: "Riz", stockQuantity: 3, active: false });
  // The empty variantId must become null, the blank reason must give way to the default one, and
  // the supplier must end up in sourceId. The stock goes from 3 to 7.
  const movement = await supply({ productId: id, variantId: "", quantity: 4, reason: "  ", supplierId: "S1" });
  expect(movement).toMatchObject({
    productName: "Riz",
    variantId: null,
    variantName: null,
    type: "IN",
    sourceType: "MANUAL",
    sourceId: "S1",
    quantity: 4,
    previousStock: 3,
    newStock: 7,
    reason: "Approvisionnement manuel",
  });
  expect(stockOf(id)).toBe(7);
  const entry = getDatabaseClient().get("AuditLog", { entityType: "STOCK_MOVEMENT", entityId: movement.id });
  expect(entry).toMatchObject({ action: "stock.supplied", userId: movement.createdById });
  // The whole content is compared, so this also shows that unset links are logged as null and that
  // the movement's id, store, user, sync status and time are left out.
  expect(JSON.parse(entry.after ?? "")).toEqual({
    productId: id,
    variantId: null,
    type: "IN",
    sourceType: "MANUAL",
    sourceId: "S1",
    quantity: 4,
    previousStock: 3,
    newStock: 7,
    reason: "Approvisionnement manuel",
    reference: null,
    saleId: null,
    saleItemId: null,
    purchaseId: null,
    returnId: null,
    returnItemId: null,
  });
});

test("stock is put right by what was counted or by a difference, never below nothing", async () => {
  const { id } = insertProduct({ name: "Sel", stockQuantity: 5 });
  const change = { productId: id, reason: "Inventaire" };
  // Counting 5 where 5 are recorded gives a difference of 0, which is refused.
  await expect(adjust({ ...change, countedStock: 5 })).rejects.toThrow("Aucune différence de stock à enregistrer.");
  await expect(adjust({ ...change, delta: -6 })).rejects.toThrow(
    "STOCK_INSUFFICIENT: Ajustement impossible pour Sel. Stock disponible : 5, résultat calculé : -1.",
  );
  // The count is turned into a signed difference: 0 - 5 = -5.
  expect(await adjust({ ...change, countedStock: 0 })).toMatchObject({
    type: "ADJUSTMENT",
    quantity: -5,
    absoluteQuantity: 5,
    previousStock: 5,
    newStock: 0,
  });
  // The other name for a difference works as well: 0 + 2 = 2.
  expect(await adjust({ ...change, quantityDelta: 2 })).toMatchObject({ newStock: 2 });
  // In turn: neither a count nor a difference, both at once, a difference of zero, a blank reason,
  // and a number one above the 32-bit range. The schema refuses them before the ledger is reached.
  for (const wrong of [
    {},
    { countedStock: 1, delta: 1 },
    { delta: 0 },
    { delta: 1, reason: " " },
    { delta: 2 ** 31 },
  ]) {
    await expect(adjust({ ...change, ...wrong })).rejects.toThrow("VALIDATION_ERROR: Données invalides.");
  }
  // Only the two adjustments that succeeded have left a movement.
  expect(movementsOf(id)).toBe(2);

  // With stock.adjust alone a difference is accepted, but a count and a supply each need another
  // permission.
  const token = shop.signInWith(["stock.adjust"]);
  await adjust({ ...change, delta: 1 }, token);
  await expect(adjust({ ...change, countedStock: 1 }, token)).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
  await expect(supply({ productId: id, quantity: 1 }, token)).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
});

test("a variant takes its own movements, and its product shows the sum of those that live", async () => {
  expect(await supply({ productId: "shirt", variantId: "M", quantity: 1 })).toMatchObject({
    variantName: "M",
    previousStock: 2,
    newStock: 3,
  });
  // L is inactive and is supplied all the same, from 10 to 15. With M at 3 the product shows 18,
  // still without the deleted variant's 50.
  await supply({ productId: "shirt", variantId: "L", quantity: 5 });
  expect(stockOf("shirt")).toBe(18);
});

test("neither a stock nor the sum over variants passes the cap", async () => {
  const { id: productId } = insertProduct({ stockQuantity: 1 });
  const refusal = "STOCK_QUANTITY_INVALID: La quantité de stock dépasse le maximum autorisé.";
  // 1 + (2 ** 31 - 1) is one more than the cap.
  await expect(supply({ productId, quantity: 2 ** 31 - 1 })).rejects.toThrow(refusal);
  // M alone would stay within the cap, at 2 ** 31 - 7. The 15 of L take the sum to 2 ** 31 + 8, so
  // it is the product's total that is refused. That happens after M was updated, and the rollback
  // must undo it.
  await expect(supply({ productId: "shirt", variantId: "M", quantity: 2 ** 31 - 10 })).rejects.toThrow(refusal);
  expect([stockOf(productId), stockOf("shirt")]).toEqual([1, 18]);
});

test.each<[string, string | null, string]>([
  ["nothing", null, "NOT_FOUND: Produit introuvable."],
  ["cut", null, "SERVICE_HAS_NO_STOCK: Les services ne disposent pas de stock et ne peuvent pas être approvisionnés."],
  [
    "shirt",
    null,
    "PRODUCT_HAS_VARIANTS_SELECT_VARIANT: Le produit Chemise utilise des variantes. Sélectionnez une variante pour modifier son stock.",
  ],
  ["shirt", "old", "VARIANT_NOT_FOUND: Variante introuvable."],
  ["rice", "M", "VARIANT_DOES_NOT_BELONG_TO_PRODUCT: La variante sélectionnée n’appartient pas au produit."],
])("%s with variant %s takes no stock", async (productId, variantId, refusal) => {
  // The quantity is valid in each case, so the refusal comes from the product or variant chosen.
  await expect(supply({ productId, variantId, quantity: 1 })).rejects.toThrow(refusal);
});

describe("sales and returns", () => {
  const userId = () => getDatabaseClient().get("User", { isRootSuperAdmin: true }).id;

  /** A ticket with these products, written as the till writes it: all or nothing. */
  const sell = (lines: { productId: string; variantId?: string; quantity: number }[]) =>
    transaction(() => {
      const db = getDatabaseClient();
      // The number of sales so far makes the reference differ from ticket to ticket. A ticket that
      // is rolled back leaves its number free for the next one.
      const reference = `TV-${db.count("Sale")}`;
      const sale = db.insert("Sale", {
        reference,
        clientRequestId: reference,
        storeId: storeId(),
        registerId: db.get("Register", {}).id,
        userId: userId(),
        subtotalCents: 0,
        totalCents: 0,
        status: "PAID",
      });
      return lines.map((line) => {
        const item = { ...line, saleId: sale.id, productNameSnapshot: "Ticket", unitPriceCents: 0, totalCents: 0 };
        // The sale and the sale item are inserted before the stock is lowered, because the
        // movement refers to both ids.
        return decreaseStockForSale({
          ...line,
          storeId: storeId(),
          saleId: sale.id,
          saleItemId: db.insert("SaleItem", item).id,
          saleReference: reference,
          createdById: userId(),
          productName: "Ticket",
        });
      });
    });

  test("a sale takes what is there and not one more", () => {
    insertProduct({ id: "milk", stockQuantity: 3 });
    const sales = getDatabaseClient().count("Sale");
    // The first line takes 2 of the 3, so the second finds only 1 left.
    expect(() =>
      sell([
        { productId: "milk", quantity: 2 },
        { productId: "milk", quantity: 2 },
      ]),
    ).toThrow("Stock insuffisant pour Ticket. Stock disponible : 1, demandé : 2.");
    // The failure of the second line undoes the first one and the sale itself.
    expect([stockOf("milk"), movementsOf("milk"), getDatabaseClient().count("Sale")]).toEqual([3, 0, sales]);
    // Selling exactly what is there is allowed and leaves 0.
    const [movement] = sell([{ productId: "milk", quantity: 3 }]);
    expect(movement).toMatchObject({ type: "OUT", sourceType: "SALE", quantity: -3, newStock: 0 });
    // No sourceId is passed for a sale, so the ledger falls back on the sale item.
    expect(movement).toMatchObject({ reason: `Vente ${movement?.reference}`, sourceId: movement?.saleItemId });
  });

  test("what is inactive comes back, but isn't sold", () => {
    insertProduct({ id: "tea", name: "Thé", stockQuantity: 3, active: false });
    // Both items have stock, so it is their being inactive that stops the sale.
    expect(() => sell([{ productId: "tea", quantity: 1 }])).toThrow("Le produit Thé est inactif.");
    expect(() => sell([{ productId: "shirt", variantId: "L", quantity: 1 }])).toThrow("La variante L est inactive.");
    const returned = {
      storeId: storeId(),
      productId: "tea",
      quantity: 2,
      reason: " Annulation ",
      createdById: userId(),
    };
    // The given id is kept, and so are the spaces around the reason. Without a return, sale item
    // or sale there is nothing to use as the source, hence the null.
    const movement = transaction(() => increaseStockForReturn({ ...returned, movementId: "fixed" }));
    expect(movement).toMatchObject({
      id: "fixed",
      type: "RETURN",
      newStock: 5,
      reason: " Annulation ",
      sourceId: null,
    });
    // The same call without a transaction is refused before anything is read or written.
    expect(() => increaseStockForReturn(returned)).toThrow(
      "Les mutations de stock doivent être exécutées dans une transaction métier.",
    );
  });

  test("goods from before their product had variants are refused with a way out", () => {
    // The shirt is named without a variant, as in records made before it had any.
    const goods = { storeId: storeId(), productId: "shirt", createdById: userId(), quantity: 1, reason: "Retour" };
    expect(() => transaction(() => increaseStockForReturn(goods))).toThrow(
      "Chemise a reçu des variantes depuis cette vente. Faites un retour sans remise en stock",
    );
    expect(() => transaction(() => supplyStockInternal({ ...goods, purchaseId: "order" }))).toThrow(
      "Chemise a reçu des variantes depuis cette commande. Mettez 0 pour cet article",
    );
    // It is the returnId that brings up this message; the same movement without it would get the
    // general refusal to choose a variant.
    const undone = { ...goods, type: "OUT", quantityChange: -1, sourceType: "RETURN", returnId: "return" } as const;
    expect(() => transaction(() => createMovementInTransaction(undone))).toThrow(
      "Chemise a reçu des variantes depuis ce retour, qui ne peut plus être annulé.",
    );
  });

  test("goods come in after two tills have sold more than there was, but none go out", async () => {
    const { id: productId } = insertProduct({ name: "Sucre", stockQuantity: -5 });
    const target = { storeId: storeId(), productId, createdById: userId(), reason: "Retour" };
    // Goods may come in although the stock stays negative: -5 + 1 + 1 + 1 = -2.
    transaction(() => {
      supplyStockInternal({ ...target, quantity: 1 });
      increaseStockForReturn({ ...target, quantity: 1 });
      adjustStockInternal({ ...target, delta: 1 });
    });
    expect(stockOf(productId)).toBe(-2);
    // Even one piece less is refused while the stock is below zero.
    expect(() => transaction(() => adjustStockInternal({ ...target, delta: -1 }))).toThrow("Ajustement impossible");
    expect(() => sell([{ productId, quantity: 1 }])).toThrow("Stock insuffisant");
  });

  test("taking back a return lowers the stock again", () => {
    const { id } = insertProduct({ name: "Pain", stockQuantity: 1 });
    const undo = (quantityChange: number) =>
      transaction(() =>
        createMovementInTransaction({
          storeId: storeId(),
          productId: id,
          type: "OUT",
          quantityChange,
          reason: "Annulation",
          sourceType: "RETURN",
          createdById: userId(),
        }),
      );
    // 1 - 2 would leave -1. The message shows the quantity without its sign.
    expect(() => undo(-2)).toThrow("Stock insuffisant pour Pain. Stock disponible : 1, demandé : 2.");
    expect(() => undo(0)).toThrow("La quantité de stock doit être un entier non nul.");
    const movement = undo(-1);
    // The pair of type OUT and source RETURN is what gives this action its name.
    expect(getDatabaseClient().get("AuditLog", { entityId: movement.id }).action).toBe("stock.return_cancelled");
  });
});
