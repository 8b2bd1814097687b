/*
 * Runs cart quotes and promotion code checks against a test shop and compares prices, taxes,
 * reasons and audit rows with worked amounts. Requests go through the shop's channels with a
 * session token, so permissions and input validation are exercised along with pricing. The tests
 * share one catalog and one cashier, made once, while each test adds the promotions and codes it
 * needs. Those promotions and the tax mode are reset after every test, so a test must set up its
 * own.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import type { Row } from "../../../schema/tables.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { insertTaxCategory, setTaxMode } from "../../../test/fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { hashPromotionCode } from "../codes/code-lookup.ts";
import type { PriceCartInput } from "./quote.ts";

let shop: TestShop;
let cashier: string;
// The cashier holds a single permission, so tests that need more use `shop.token` or sign in
// again. The odd entries serve edge cases: "OLD" is an inactive rate beside an active one,
// "reduced" has a rate without a code, and "oil" sits in an inactive category.
beforeAll(async () => {
  shop = await openTestShop();
  cashier = shop.signInWith(["sales.create"]);
  insertTaxCategory("normal", [{ code: "TVA" }, { code: "OLD", active: false }]);
  insertTaxCategory("reduced", [{ id: "rate-abc123", rateBps: 500 }]);
  insertTaxCategory("retired", [{ code: "RETIRED" }], false);
  insertProduct({ id: "rice", salePriceCents: 1000, taxable: true });
  insertProduct({ id: "milk", salePriceCents: 2000, taxable: true, taxCategoryId: "reduced" });
  insertProduct({ id: "bread", salePriceCents: 300, taxable: false, taxCategoryId: "normal" });
  insertProduct({ id: "oil", salePriceCents: 700, taxable: true, taxCategoryId: "retired" });
  insertProduct({ id: "off", active: false });
  insertProduct({ id: "haircut", kind: "SERVICE", salePriceCents: 1500 });
  // "small" has no price of its own and falls back to 4000, "sample" has a price of zero that must
  // not be taken for a missing one, and "gone" can't be sold.
  insertProduct({ id: "shirt", name: "Chemise", salePriceCents: 4000 }, [
    { id: "small" },
    { id: "sample", priceCents: 0 },
    { id: "gone", active: false },
  ]);
});
// An automatic promotion left behind would lower the prices of the next test. Audit rows are not
// deleted here, which is why `lastAudit` looks at the newest one.
afterEach(() => {
  getDatabaseClient().delete("Promotion", { storeId: storeId() });
  setTaxMode("DISABLED");
});
afterAll(() => shop.close());

type Item = PriceCartInput["items"][number];
/**
 * The changes are spread last, so they can replace the quantity too.
 */
const one = (productId: string, changes: Partial<Item> = {}): Item => ({ productId, quantity: 1, ...changes });
const quote = (items: Item[], rest: Partial<PriceCartInput> = {}, token = cashier) =>
  shop.request("promotions:price-cart", { token, input: { items, ...rest } });
const check = (items: Item[], code: string, rest: Partial<PriceCartInput> = {}, token = cashier) =>
  shop.request("promotion-codes:validate-code", { token, input: { items, code, ...rest } });

/** 10 % off the cart unless the changes say otherwise. */
const addPromotion = (changes: Partial<Row<"Promotion">> = {}) =>
  getDatabaseClient().insert("Promotion", {
    storeId: storeId(),
    name: "Promo",
    type: "PERCENTAGE",
    status: "ACTIVE",
    discountValue: 1000,
    ...changes,
  });

/**
 * Adds a promotion, a batch and a code that share one promotion id and one expiry. The trigger
 * type keeps the promotion out of the automatic ones, so it takes effect through its code alone.
 * The row holds a hash and a mask instead of the typed text, and `code` is spread last so that a
 * test can replace the hash and make the lookup miss. The returned row has the id that the audit
 * log names.
 */
function addCode(promotion: Partial<Row<"Promotion">> = {}, code: Partial<Row<"PromotionCode">> = {}) {
  const db = getDatabaseClient();
  const link = {
    promotionId: addPromotion({ triggerType: "CODE", ...promotion }).id,
    expiresAt: new Date("2099-01-01"),
  };
  const batchId = db.insert("PromotionCodeBatch", { ...link, name: "Campagne", status: "ACTIVE" }).id;
  const codeHash = hashPromotionCode("ABCD-EFGH");
  return db.insert("PromotionCode", { ...link, batchId, codeHash, codeMasked: "****-EFGH", ...code });
}

/**
 * Metadata is stored as JSON text; a row without any reads as null.
 */
function lastAudit() {
  const { action, entityId, metadata } = getDatabaseClient().get("AuditLog", {}, { orderBy: { id: "desc" } });
  return [action, entityId, JSON.parse(metadata ?? "null")];
}

describe("lines", () => {
  test("take the sent price, else the variant's, else the product's, and ask for no permission", async () => {
    const { items, totalCents } = await quote([
      one("rice", { unitPriceCents: 900, quantity: 2 }),
      one("rice", { discountCents: 5000 }),
      one("shirt", { variantId: "small" }),
      one("shirt", { variantId: "sample" }),
    ]);
    // The discount of 5000 is cut to the 1000 that its line costs. The position at the end of the
    // key tells the two rice lines apart.
    expect(items.map((item) => [item.lineKey, item.unitPriceCents, item.manualDiscountCents])).toEqual([
      ["rice:default:0", 900, 0],
      ["rice:default:1", 1000, 1000],
      ["shirt:small:2", 4000, 0],
      ["shirt:sample:3", 0, 0],
    ]);
    // 2 × 900 + 0 + 4000 + 0.
    expect(totalCents).toBe(5800);
  });

  // The inactive "gone" is answered as a missing choice because the shirt has variants; rice has
  // none, so there the same kind of mistake is an unknown variant.
  test.each([
    [one("off"), "NOT_FOUND", "Produit introuvable."],
    [one("haircut", { unitPriceCents: 1499 }), "SERVICE_PRICE_FIXED", "Le tarif de ce service est fixé"],
    [one("shirt", { variantId: "gone" }), "VARIANT_REQUIRED", "Le produit Chemise nécessite une variante."],
    [one("rice", { variantId: "small" }), "VARIANT_NOT_FOUND", "Variante introuvable."],
  ])("%j fails the quote and is a rejection in the check", async (item, code, message) => {
    // The quote throws, but the check builds its lines inside its `try` and turns the same error
    // into a reply. The code is not looked up by then, so mask and entity id are null and the log
    // keeps just the last four characters, normalized.
    await expect(quote([item])).rejects.toThrow(`${code}: ${message}`);
    const reason = expect.stringContaining(message);
    expect(await check([item], "abcd-efgh")).toMatchObject({ valid: false, codeMasked: null, reason });
    expect(lastAudit()).toEqual(["promotionCodes.rejected", null, { reason, attemptedCode: "EFGH" }]);
  });

  // Validation and the permission come before the check's `try`, so here the check throws as the
  // quote does and returns no rejection.
  test("an empty variant id and a global discount without its permission are refused", async () => {
    await expect(quote([one("rice", { variantId: "" })])).rejects.toThrow("VALIDATION_ERROR");
    await expect(quote([one("rice")], { globalDiscountCents: 1 })).rejects.toThrow("GLOBAL_DISCOUNT_FORBIDDEN");
    await expect(check([one("rice")], "X", { globalDiscountCents: 1 })).rejects.toThrow("GLOBAL_DISCOUNT_FORBIDDEN");
    // With the permission, 5000 is cut to the 1000 that the ticket costs.
    expect((await quote([one("rice")], { globalDiscountCents: 5000 }, shop.token)).globalDiscountCents).toBe(1000);
  });
});

test("a line is taxed after its promotion, by its own category or else the default one, with active rates only", async () => {
  addPromotion({ scope: "PRODUCT", productId: "rice", discountValue: 1250 });
  const items = [one("rice"), one("milk"), one("bread"), one("oil")];
  setTaxMode("ADDED", "normal");
  const added = await quote(items);
  expect(added).toMatchObject({ promotionTotalCents: 125, totalBeforeTaxCents: 3875, totalCents: 4133 });
  // The base of 875 is 1000 less 12.5 %. Bread isn't taxable despite its category, and oil, whose
  // category is inactive, is not taxed by the default one either. `toMatchObject` compares array
  // lengths, so a third tax line would fail this.
  expect(added.taxLines).toMatchObject([
    { taxCode: "TVA", baseAmountCents: 875, taxAmountCents: 158 },
    { taxCode: "UNSET-ABC123", baseAmountCents: 2000, taxAmountCents: 100 },
  ]);
  expect(added.items[0]?.appliedPromotions).toMatchObject([{ lineKey: "rice:default:0", discountValue: "12.50" }]);

  // Here the prices contain the tax: the total stays at 3875 and the 228 is taken out of it,
  // leaving 3647.
  setTaxMode("ADVANCED", "normal");
  expect(await quote(items)).toMatchObject({ totalBeforeTaxCents: 3647, taxTotalCents: 228, totalCents: 3875 });
});

// Rice gets 1 % of 1000, milk 20 % of 2000 and the shirt 50 % of 4000; a line takes its best
// promotion, not the sum. The 90 % one aims at oil, which is not on the ticket. One of its targets
// must still be read, or it would look untargeted and win every line.
test("an automatic promotion reaches its targets only, or every line when it has none", async () => {
  const db = getDatabaseClient();
  const aimAt = (scope: "PRODUCT" | "VARIANT", discountValue: number, targets: Partial<Row<"PromotionTarget">>[]) => {
    const promotionId = addPromotion({ scope, discountValue }).id;
    for (const target of targets) db.insert("PromotionTarget", { ...target, promotionId });
  };
  aimAt("PRODUCT", 100, []);
  aimAt("PRODUCT", 2000, [{ productId: "oil" }, { productId: "milk" }]);
  aimAt("PRODUCT", 9000, [{ productId: "oil" }]);
  aimAt("VARIANT", 5000, [{ variantId: "small" }]);
  const { items } = await quote([one("rice"), one("milk"), one("shirt", { variantId: "small" })]);
  expect(items.map(({ promotionTotalCents }) => promotionTotalCents)).toEqual([10, 400, 2000]);
});

describe("a code", () => {
  test("on the cart is found however it is typed, and belongs to no line", async () => {
    const { id, promotionId } = addCode();
    const quoted = await quote([one("rice")], { promotionCode: " abcd efgh " });
    expect(quoted).toMatchObject({
      totalCents: 900,
      codeMasked: "****-EFGH",
      invalidCodeReason: null,
      items: [{ appliedPromotions: [] }],
      appliedPromotions: [{ lineKey: null, codeMasked: "****-EFGH" }],
    });
    expect(await check([one("rice")], "ABCDEFGH")).toMatchObject({ valid: true, reason: null, appliedItems: [] });
    const metadata = { codeMasked: "****-EFGH", promotionId, discountAmountCents: 100 };
    expect(lastAudit()).toEqual(["promotionCodes.validated", id, metadata]);
    // A blank code counts as none, so there is no reason to show.
    expect(await quote([one("rice")], { promotionCode: "  " })).toMatchObject({
      totalCents: 1000,
      invalidCodeReason: null,
    });
  });

  // Automatically the lines lose 100 + 200. The code takes 500 off the milk in place of the 200,
  // so the total goes from 300 to 600 and the gain is 300.
  test("that takes a line from an automatic promotion gains only the difference", async () => {
    addPromotion({ scope: "PRODUCT" });
    addCode({ scope: "PRODUCT", productId: "milk", discountValue: 2500 });
    const items = [one("rice"), one("milk")];
    expect(await check(items, "ABCD-EFGH")).toMatchObject({
      discountAmountCents: 300,
      appliedItems: ["milk:default:1"],
    });
    expect((await quote(items, { promotionCode: "ABCD-EFGH" })).items[1]?.promotionTotalCents).toBe(500);
  });

  // Both take 100 off, so the gain is 0 and the pricing without the code is returned, whatever the
  // priorities. The check still names the promotion and logs the code's id, because the code
  // itself was resolved.
  test("with the same discount and a better priority gains nothing", async () => {
    addPromotion({ name: "Auto" });
    const { id } = addCode({ priority: 1 });
    const reason = "Une promotion aussi avantageuse s’applique déjà.";
    expect(await quote([one("rice")], { promotionCode: "ABCD-EFGH" })).toMatchObject({
      codeMasked: null,
      invalidCodeReason: reason,
      appliedPromotions: [{ promotionName: "Auto" }],
    });
    expect(await check([one("rice")], "ABCD-EFGH")).toMatchObject({ valid: false, promotionName: "Promo", reason });
    expect(lastAudit()).toEqual(["promotionCodes.rejected", id, { codeMasked: "****-EFGH", reason }]);
  });

  // The line promotion leaves 900 of 1000 and the cart promotion takes 90 more, giving 810. The
  // minimum is compared with 810 + 90 = 900, so 901 is missed and 900 is met. Priced alone, the
  // code would see the full 1000 and pass 901 as well, so the minimum has to be tested before
  // that.
  test.each([
    [901, "Le panier ne respecte pas le minimum requis."],
    [900, "Une promotion aussi avantageuse s’applique déjà."],
  ])(
    "on carts from %i cents, of which promotions leave 900, gains nothing: %s",
    async (minCartSubtotalCents, reason) => {
      addPromotion({ scope: "PRODUCT" });
      addPromotion();
      addCode({ minCartSubtotalCents });
      expect(await quote([one("rice")], { promotionCode: "ABCD-EFGH" })).toMatchObject({
        totalCents: 810,
        invalidCodeReason: reason,
      });
      expect(await check([one("rice")], "ABCD-EFGH")).toMatchObject({ valid: false, reason });
    },
  );

  // In the first four rows the code is resolved but gains nothing; in the others an error is
  // caught and its message becomes the reason. In the second row the amount is met and the
  // quantity isn't, yet a cart promotion gives the same answer for both.
  test.each<[string, Partial<Row<"Promotion">>, Partial<Row<"PromotionCode">>]>([
    ["Le panier ne respecte pas le minimum requis.", { minCartSubtotalCents: 1001 }, {}],
    ["Le panier ne respecte pas le minimum requis.", { minCartSubtotalCents: 1000, minQuantity: 2 }, {}],
    ["L’article en promotion n’atteint pas le minimum requis.", { scope: "PRODUCT", minQuantity: 2 }, {}],
    ["Aucun produit admissible dans le panier.", { scope: "PRODUCT", productId: "oil" }, {}],
    ["Code promo introuvable.", {}, { codeHash: "another" }],
    ["Promotion inactive.", { endsAt: new Date("2020-01-01") }, {}],
    ["Ce code promo n’est pas encore valable.", { startsAt: new Date("2098-01-01") }, {}],
    ["Cette promotion nécessite une autorisation manager.", { requiresManager: true }, {}],
    ["Ce code appartient à un autre client.", {}, { assignedCustomerId: "other" }],
    ["Cette politique de cumul n’est pas supportée en V1.", { stackPolicy: "EXCLUSIVE" }, {}],
  ])("is left out with the reason: %s", async (reason, promotion, code) => {
    setTaxMode("INCLUDED", "normal");
    addCode(promotion, code);
    const quoted = await quote([one("rice")], { promotionCode: "ABCD-EFGH", customerId: "ada" });
    expect(quoted).toMatchObject({ totalCents: 1000, codeMasked: null, invalidCodeReason: reason });
    expect(await check([one("rice")], "ABCD-EFGH", { customerId: "ada" })).toMatchObject({ valid: false, reason });
  });
});

// Without the permission an automatic promotion is passed over silently, whereas a code gives a
// reason.
test("a promotion that requires a manager applies for who may edit promotions", async () => {
  addPromotion({ requiresManager: true });
  expect((await quote([one("rice")])).totalCents).toBe(1000);
  expect((await quote([one("rice")], {}, shop.signInWith(["sales.create", "promotions.update"]))).totalCents).toBe(900);
});

// The automatic promotions are priced before the `try` that protects a ticket from its code, so
// this error reaches the caller. One such promotion on oil therefore stops a quote for rice.
test("an automatic promotion that can't be stacked fails every quote, whatever it aims at", async () => {
  const promotionId = addPromotion({ stackPolicy: "EXCLUSIVE", scope: "PRODUCT" }).id;
  getDatabaseClient().insert("PromotionTarget", { promotionId, productId: "oil" });
  await expect(quote([one("rice")])).rejects.toThrow("PROMOTION_STACK_POLICY_UNSUPPORTED");
});
