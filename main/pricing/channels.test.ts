/*
 * Checks that a session which may change promotions and taxes but not read them is refused, and
 * that the refusal comes before any write. A token with wider rights first creates a promotion and
 * a tax category, so that the later requests have something real to aim at. The narrow token then
 * tries the changes one by one, and the number of audit rows must stay the same after each.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { addPromotion, promotionForm } from "../../test/fixtures/promotion-form.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("whoever may change but not read is refused before anything is written", async () => {
  const { id: promotionId } = await addPromotion(shop, { triggerType: "CODE" });
  const category = { name: "Réduit", code: "REDUIT" };
  const { id: categoryId } = await shop.request("taxes:createCategory", { token: shop.token, category });
  const token = shop.signInWith([
    "promotions.create",
    "promotions.update",
    "promotions.disable",
    "taxes.create",
    "taxes.update",
  ]);
  const batch = { promotionId, name: "Marché", quantity: 1, expiresAt: "2099-01-01T00:00:00.000Z" };
  // Functions rather than started requests, so that each is sent after the previous one was
  // checked.
  const changes = [
    () => shop.request("promotions:create", { token, promotion: promotionForm() }),
    () => shop.request("promotions:update", { token, promotionId, promotion: promotionForm() }),
    () => shop.request("promotions:activate", { token, promotionId }),
    () => shop.request("promotions:pause", { token, promotionId }),
    () => shop.request("promotions:archive", { token, promotionId }),
    () => shop.request("promotion-codes:generate-batch", { token, batch }),
    () => shop.request("taxes:createCategory", { token, category: { name: "Plein", code: "PLEIN" } }),
    () => shop.request("taxes:updateCategory", { token, categoryId, category }),
    () => shop.request("taxes:assignRatesToCategory", { token, input: { categoryId, rateIds: [] } }),
  ];
  const writes = () => getDatabaseClient().count("AuditLog");
  const before = writes();
  for (const change of changes) {
    // The function's source text serves as the message and tells which change failed.
    await expect(change(), String(change)).rejects.toThrow("FORBIDDEN: ");
    expect(writes(), String(change)).toBe(before);
  }
});
