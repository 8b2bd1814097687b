/*
 * Checks the order of the two promotion lists and the mapping of stored rows to pricing records.
 * One test inserts rows straight into a test shop's database, past the form and its checks, then
 * reads them through the list functions. A code with its batch is added last, to compare the
 * promotion reached through a code with the same one from the pricing list.
 */
import { afterAll, expect, test } from "vitest";
import { openTestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import {
  listPricablePromotions,
  listPromotionsByStore,
  mapPromotionCodeToContext,
  mapPromotionToRecord,
  promotionInclude,
} from "./promotion-records.ts";

const shop = await openTestShop();
afterAll(() => shop.close());

test("promotions come in the order of their lists, with their targets", () => {
  const db = getDatabaseClient();
  const { id: storeId } = db.get("Store", {});
  // Months count from 0, so 5 is June.
  const day = (date: number) => new Date(2026, 5, date);
  const add = (name: string, row: object) =>
    db.insert("Promotion", { storeId, name, type: "PERCENTAGE", status: "ACTIVE", ...row });
  add("later", { createdAt: day(2) });
  add("earlier", { createdAt: day(1) });
  const urgent = add("urgent", { priority: 5, createdAt: day(3) });
  add("switched off", { active: false, priority: 1, createdAt: day(1) });
  add("draft", { status: "DRAFT", createdAt: day(1) });
  const target = db.insert("PromotionTarget", { promotionId: urgent.id });

  const names = (rows: { name: string }[]) => rows.map((row) => row.name);
  // Priority 5 goes first although it was created last; the other two share a priority and go
  // oldest first.
  expect(names(listPricablePromotions(storeId))).toEqual(["urgent", "earlier", "later"]);
  // Here the status sorts first, which puts "draft" last, and equal priorities go newest first.
  expect(names(listPromotionsByStore(storeId))).toEqual(["switched off", "urgent", "later", "earlier", "draft"]);

  const batch = db.insert("PromotionCodeBatch", { promotionId: urgent.id, name: "June", expiresAt: day(30) });
  const code = { promotionId: urgent.id, batchId: batch.id, codeHash: "hash", codeMasked: "****", expiresAt: day(20) };
  const { id } = db.insert("PromotionCode", code);
  const stored = db.get("PromotionCode", { id }, { with: { batch: true, promotion: { with: promotionInclude } } });
  const context = mapPromotionCodeToContext(stored);
  // The batch and the code expire on different days, so a mix-up of the two dates would show.
  expect(context).toMatchObject({ batchStatus: "DRAFT", batchExpiresAt: day(30), expiresAt: day(20) });
  const [first] = listPricablePromotions(storeId);
  expect(first && mapPromotionToRecord(first)).toEqual(context.promotion);
  expect(context.promotion.targets).toEqual([{ id: target.id, productId: null, variantId: null, categoryId: null }]);
});
