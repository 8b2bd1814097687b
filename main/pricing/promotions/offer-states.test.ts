/*
 * Checks that the lists, the statistics and the till agree on whether a promotion, its campaign
 * and its code are active. Each case builds one promotion by category with one campaign of one
 * code, then changes the stored rows directly. The three states are read through the list requests
 * and compared with what validating the code answers. All cases share one shop, so each begins by
 * undoing what the previous one left.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { OfferState } from "../../../shared/pricing/offer-state.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { addPromotion } from "../../../test/fixtures/promotion-form.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  for (const id of ["drinks", "sweets"]) {
    getDatabaseClient().insert("Category", { id, storeId: storeId(), name: id });
    insertProduct({ id: `${id}-product` });
  }
});
afterAll(() => shop.close());

/**
 * Returns a function, because the table of cases is built before any promotion exists. The empty
 * filter changes every row of the table, which here means the rows of the current case.
 */
const change = (table: "Promotion" | "PromotionCodeBatch" | "PromotionCode", changes: object) => () =>
  getDatabaseClient().update(table, {}, changes);
/** Whichever till deletes a category, its products lose it. */
const deleteCategories = (ids: string[]) => () => {
  // The promotion's targets stay as they are; the categories merely run out of products, which is
  // what WITHOUT_ITEMS stands for.
  for (const categoryId of ids) getDatabaseClient().update("Product", { categoryId }, { categoryId: null });
};

// States pass downwards and not up: a paused promotion pauses its campaign and code, while an
// archived campaign leaves the promotion ACTIVE. A campaign also follows its codes: with its
// single code REDEEMED, it is REDEEMED although its own row did not change.
test.each<[string, () => unknown, [promotion: OfferState, campaign: OfferState, code: OfferState]]>([
  ["while nothing happens", () => {}, ["ACTIVE", "ACTIVE", "ACTIVE"]],
  ["in a pause", change("Promotion", { status: "PAUSED" }), ["PAUSED", "PAUSED", "PAUSED"]],
  ["before the start", change("Promotion", { startsAt: new Date(2098, 1) }), ["UPCOMING", "UPCOMING", "UPCOMING"]],
  ["after the end", change("Promotion", { endsAt: new Date(2021, 1) }), ["EXPIRED", "EXPIRED", "EXPIRED"]],
  ["of an archived campaign", change("PromotionCodeBatch", { status: "ARCHIVED" }), ["ACTIVE", "ARCHIVED", "ARCHIVED"]],
  ["once used", change("PromotionCode", { status: "REDEEMED" }), ["ACTIVE", "REDEEMED", "REDEEMED"]],
  ["without a code that counts", change("PromotionCode", { status: "DISABLED" }), ["ACTIVE", "DISABLED", "DISABLED"]],
  ["with one category left", deleteCategories(["sweets"]), ["ACTIVE", "ACTIVE", "ACTIVE"]],
  [
    "without its categories",
    deleteCategories(["drinks", "sweets"]),
    ["WITHOUT_ITEMS", "WITHOUT_ITEMS", "WITHOUT_ITEMS"],
  ],
])("a code %s is called and counted active only if the till takes it", async (_, happen, states) => {
  const { token } = shop;
  const db = getDatabaseClient();
  db.delete("Promotion", {});
  // Puts back the categories that an earlier case may have taken from the products.
  for (const id of ["drinks", "sweets"]) db.updateOne("Product", { id: `${id}-product` }, { categoryId: id });
  const targets = [{ categoryId: "drinks" }, { categoryId: "sweets" }];
  const { id: promotionId } = await addPromotion(shop, { triggerType: "CODE", scope: "CATEGORY", targets });
  const { batch, generatedCodes } = await shop.request("promotion-codes:generate-batch", {
    token,
    batch: { promotionId, name: "Marché", quantity: 1, expiresAt: "2099-01-01T00:00:00.000Z" },
  });
  // Runs after the code is generated, so the change meets a complete promotion, campaign and code.
  happen();

  const promotions = await shop.request("promotions:list", { token });
  const campaigns = await shop.request("promotion-codes:list-batches", { token });
  const codes = await shop.request("promotion-codes:list-batch-codes", { token, batchId: batch.id });
  // Each list is expected to hold one item, so the joined states come out in the order promotion,
  // campaign, code.
  expect([...promotions.items, ...campaigns.items, ...codes].map(({ state }) => state)).toEqual(states);

  // The cart holds the drink, so the case that deletes "sweets" still has an item that the code
  // applies to.
  const input = { code: generatedCodes[0]?.code ?? "", items: [{ productId: "drinks-product", quantity: 1 }] };
  const { valid } = await shop.request("promotion-codes:validate-code", { token, input });
  expect(valid).toBe(states[2] === "ACTIVE");
  // Both lists must report the same two counts, each 0 or 1. For an archived campaign they are one
  // active promotion and no active code.
  const counts = { activePromotions: Number(states[0] === "ACTIVE"), activeCodes: Number(valid) };
  expect([promotions.stats, campaigns.stats]).toMatchObject([counts, counts]);
});
