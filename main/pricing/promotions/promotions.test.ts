/*
 * Tests promotions from the form to the stored row, the reply and the audit rows, by sending
 * requests to one test shop. Two tables give the forms that are stored and those that are refused;
 * the tests after them cover updates, status changes and the figures above the list. All share the
 * shop and the catalog inserted at the start, so promotions pile up from test to test until the
 * last one clears them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Row } from "../../../schema/tables.ts";
import { auditRowsOf, withFailingAudit } from "../../../test/fixtures/audit.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { addPromotion, promotionForm } from "../../../test/fixtures/promotion-form.ts";
import { insertSale } from "../../../test/fixtures/sale-rows.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { PromotionInput } from "./promotion-form.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  getDatabaseClient().insert("Category", { id: "drinks", storeId: storeId(), name: "Boissons" });
  insertProduct({ id: "rice", name: "Riz", sku: "RIZ" });
  // The product is deleted but its variant is not, so "orphan" can be refused only by way of its
  // product.
  insertProduct({ id: "gone", deletedAt: new Date() }, [{ id: "orphan" }]);
  // Switched off but not deleted: its variant can still be chosen as a target, and the reply then
  // shows it as inactive.
  insertProduct({ id: "shirt", name: "Chemise", active: false }, [{ id: "M", name: "M", barcode: "222" }]);
});
afterAll(() => shop.close());

const amount = (discountValue: string) => ({ discountType: "FIXED_AMOUNT", discountValue }) as const;
const rice = { productId: "rice" };

// Each row pairs what differs from the standard form with the columns expected. "1.005" becomes
// 100.5 hundredths and rounds to 101. An empty minimum gives null and "0" gives 0. The same
// product twice leaves productId null, while an empty target beside it is dropped and does not
// count. A cart promotion accepts ids that do not exist, because its targets are thrown away.
test.each<[Partial<PromotionInput>, Partial<Row<"Promotion">>]>([
  [{ discountValue: "12,5" }, { type: "PERCENTAGE", discountValue: 1250, percentageBps: 1250, amountCents: null }],
  [
    { discountValue: "100", minCartSubtotal: "" },
    { discountValue: 10_000, minCartSubtotalCents: null },
  ],
  [
    { ...amount("1.005"), minCartSubtotal: "0" },
    { type: "FIXED_AMOUNT", amountCents: 101, minCartSubtotalCents: 0 },
  ],
  [
    { ...amount("30000000"), priority: 0 },
    { discountValue: 3_000_000_000, priority: 0 },
  ],
  [
    { type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1 },
    { type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1 },
  ],
  [
    { scope: "PRODUCT", targets: [rice, {}] },
    { productId: "rice", categoryId: null },
  ],
  [{ scope: "PRODUCT", targets: [rice, rice] }, { productId: null }],
  [{ scope: "CATEGORY", targets: [{ categoryId: "drinks" }] }, { categoryId: "drinks" }],
  [{ targets: [{ productId: "none", categoryId: "none" }] }, { scope: "CART", productId: null }],
])("%j is stored", async (form, stored) => {
  const { id } = await addPromotion(shop, form);
  expect(getDatabaseClient().get("Promotion", { id })).toMatchObject(stored);
});

// Some rows also fix the order of the checks: with an unsupported stack policy and no start date,
// the policy is reported. "-1" for a percentage is reported as a bad value, not as a percentage
// out of range, because the text is first read as an amount. In the "orphan" and "gone" rows the
// ids exist in the database and are refused all the same.
test.each<[Partial<PromotionInput>, string]>([
  [{ startsAt: "2026-01-01T00:00:00+01:00" }, "VALIDATION_ERROR: "],
  [{ stackPolicy: "EXCLUSIVE", startsAt: null }, "PROMOTION_STACK_POLICY_UNSUPPORTED: "],
  [{ startsAt: null }, "PROMOTION_START_REQUIRED: "],
  [{ endsAt: promotionForm().startsAt }, "PROMOTION_DATE_RANGE_INVALID: "],
  [{ discountValue: "-1" }, "PROMOTION_VALUE_INVALID: "],
  [amount("10000000000,01"), "PROMOTION_VALUE_INVALID: "],
  [{ minCartSubtotal: "1 000" }, "PROMOTION_VALUE_INVALID: "],
  [{ discountValue: "100.001" }, "PROMOTION_PERCENT_INVALID: "],
  [{ scope: "VARIANT", targets: [{ ...rice, variantId: "M" }] }, "PROMOTION_TARGET_INVALID: Les promotions variante"],
  [{ scope: "PRODUCT", targets: [{}] }, "PROMOTION_TARGET_REQUIRED: "],
  [{ scope: "PRODUCT", targets: [rice, { productId: "gone" }] }, "PROMOTION_TARGET_NOT_FOUND: Produit cible"],
  [{ scope: "VARIANT", targets: [{ variantId: "orphan" }] }, "PROMOTION_TARGET_NOT_FOUND: Variante cible"],
  [{ scope: "CATEGORY", targets: [{ categoryId: "none" }] }, "PROMOTION_TARGET_NOT_FOUND: Catégorie cible"],
])("%j is refused", async (form, refusal) => {
  await expect(addPromotion(shop, form)).rejects.toThrow(refusal);
});

test("an update replaces the whole promotion, and the reply names its targets", async () => {
  const created = await addPromotion(shop, {
    scope: "PRODUCT",
    targets: [rice],
    minCartSubtotal: "7,5",
    minQuantity: 3,
    ...amount("5"),
  });
  expect(created).toMatchObject({
    discountValue: "5.00",
    minCartSubtotal: "7.50",
    targets: [{ name: "Riz", sku: "RIZ", active: true }],
  });

  // Leaves out the status, the minimum and the count that the first save had set, to show that
  // they return to their defaults instead of being kept.
  const promotion = promotionForm({ status: undefined, scope: "VARIANT", targets: [{ variantId: "M" }] });
  const update = (promotionId: string) =>
    shop.request("promotions:update", { token: shop.token, promotionId, promotion });
  // The status falls back to DRAFT, which also switches the promotion off. The target is inactive
  // because its product, the shirt, is.
  expect(await update(created.id)).toMatchObject({
    status: "DRAFT",
    active: false,
    minCartSubtotal: null,
    minQuantity: null,
    amountCents: null,
    targetCount: 1,
    targets: [{ name: "M", productName: "Chemise", barcode: "222", active: false }],
  });
  // The first save had one product and filled this column; a single variant must empty it.
  expect(getDatabaseClient().get("Promotion", { id: created.id }).productId).toBeNull();
  // The record before the update still has the old target, though its row is deleted by then. The
  // values are in hundredths: 500 is an amount of 5.00, 1000 is 10 percent.
  expect(auditRowsOf(created.id)).toMatchObject([
    { action: "promotions.created", before: null, after: { discountValue: 500, minQuantity: 3, targets: [rice] } },
    {
      action: "promotions.updated",
      before: { discountValue: 500, status: "ACTIVE", targets: [rice] },
      after: { discountValue: 1000, status: "DRAFT", targets: [{ variantId: "M" }] },
    },
  ]);
  await expect(update("none")).rejects.toThrow("NOT_FOUND: Promotion introuvable.");
});

test("a status changes together with its audit row", async () => {
  const { id: promotionId } = await addPromotion(shop);
  const payload = { token: shop.token, promotionId };
  expect(await shop.request("promotions:archive", payload)).toMatchObject({
    active: false,
    archivedAt: expect.any(String),
  });
  // Activating an archived promotion brings it back and clears its archive date.
  expect(await shop.request("promotions:activate", payload)).toMatchObject({
    status: "ACTIVE",
    active: true,
    archivedAt: null,
  });
  // The audit write fails after the status was updated, so finding ACTIVE below shows that the
  // update was rolled back.
  await withFailingAudit(() => expect(shop.request("promotions:pause", payload)).rejects.toThrow("INTERNAL_ERROR"));
  expect(getDatabaseClient().get("Promotion", { id: promotionId }).status).toBe("ACTIVE");

  // May update but not disable, so the archive is refused and the pause goes through.
  const editor = { token: shop.signInWith(["promotions.read", "promotions.update"]), promotionId };
  await expect(shop.request("promotions:archive", editor)).rejects.toThrow("FORBIDDEN: ");
  await shop.request("promotions:pause", editor);
  // Skips the row of the creation. A single "paused" row follows, as the pause that failed left
  // none.
  expect(auditRowsOf(promotionId).slice(1)).toMatchObject([
    { action: "promotions.archived" },
    { action: "promotions.activated" },
    { action: "promotions.paused", after: { status: "PAUSED" } },
  ]);
});

test("the list counts active promotions, and this month's discounts on sales that stand", async () => {
  // Clears what the earlier tests stored, which would otherwise be listed and counted.
  getDatabaseClient().delete("Promotion", {});
  await addPromotion(shop, { name: "Brouillon", status: "DRAFT" });
  await addPromotion(shop, { name: "Finie", endsAt: "2021-01-01T00:00:00.000Z" });
  await addPromotion(shop, { name: "En cours" });
  const today = new Date();
  const monthStart = new Date(today.getFullYear(), today.getMonth(), 1);
  // Sets the shop's clock to the moment that monthStart was worked out from, so both mean the same
  // month.
  shop.setTime(today);
  // One millisecond before the month begins, so it must not count, while the next sale falls
  // exactly on the limit and must. The amounts 1, 20 and 300 differ so that a wrong total tells
  // which sale slipped in.
  insertSale({ promotionTotalCents: 1, createdAt: new Date(monthStart.getTime() - 1) });
  insertSale({ promotionTotalCents: 20, createdAt: monthStart });
  insertSale({ promotionTotalCents: 300, status: "CANCELLED" });
  const { items, stats } = await shop.request("promotions:list", { token: shop.token });
  // "Finie" has ended but keeps the stored status ACTIVE, so it sorts with "En cours", behind it
  // as the older one. The count below goes by the state worked out from the dates, and so finds
  // one.
  expect(items.map(({ name }) => name)).toEqual(["En cours", "Finie", "Brouillon"]);
  expect(stats).toEqual({ activePromotions: 1, activeCodes: 0, usedCodes: 0, discountThisMonthCents: 20 });
});
