/*
 * Inserts a set of promotions whose dates are relative to today, so that running, coming and past
 * ones exist whenever the shop is filled. All of them go through one local function, which
 * completes the row, links its targets and returns the new id. The id of the welcome promotion
 * then leads to a batch of coupon codes, part of them already redeemed. Products, categories and
 * variants are looked up as targets and must be stored before.
 */
import { getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import type { NewRow } from "../../main/database/layer/types.ts";
import { addCodes } from "../../main/pricing/codes/campaign-storage.ts";
import { now } from "../../main/runtime/clock.ts";
import type { schema } from "../../schema/tables.ts";
import { addDays, dayOf } from "../../shared/days.ts";
import type { Filling } from "./filling.ts";

type Promotion = Omit<NewRow<typeof schema, "Promotion">, "storeId" | "type">;
type Target = Omit<NewRow<typeof schema, "PromotionTarget">, "promotionId">;

/**
 * The value is kept in hundredths of a percent in both fields: 10 becomes 1,000.
 */
const percent = (value: number) =>
  ({ discountType: "PERCENTAGE", discountValue: value * 100, percentageBps: value * 100 }) as const;
/**
 * The value is kept in cents in both fields: 350 francs become 35,000.
 */
const francs = (value: number) =>
  ({ discountType: "FIXED_AMOUNT", discountValue: value * 100, amountCents: value * 100 }) as const;

/** The opening of the day that lies so many days from today. */
const day = (offset: number) => new Date(`${addDays(dayOf(now()), offset)}T07:00`);

/** One promotion in each state, and a campaign of coupons. */
export function fillPromotions(filling: Filling): void {
  const db = getDatabaseClient();
  const storeId = filling.store.id;
  const add = ({ status = "ACTIVE", discountType = "PERCENTAGE", ...promotion }: Promotion, targets: Target[] = []) => {
    // A promotion on products, categories or variants is left out when its lookup found none. That
    // happens in a shop of fewer than 20 products, where the catalog creates no variants for the
    // draft. Only a cart promotion needs no targets.
    if (promotion.scope !== "CART" && targets.length === 0) return null;
    const active = status === "ACTIVE";
    // The flag is derived from the status and the type repeats the kind of discount, so callers
    // can't set them to differ.
    const { id } = db.insert("Promotion", { ...promotion, storeId, status, active, discountType, type: discountType });
    for (const target of targets) db.insert("PromotionTarget", { ...target, promotionId: id });
    return id;
  };
  // The lowest ids come first, and at most five products are taken for each name.
  const first = { orderBy: { id: "asc" }, take: 5 } as const;
  const products = (startsWith: string) =>
    db.many("Product", { name: is({ startsWith }) }, first).map(({ id }) => ({ productId: id }));

  add(
    {
      name: "Semaine du lait",
      description: "Sur le lait en poudre",
      scope: "PRODUCT",
      ...francs(350),
      startsAt: day(-5),
      endsAt: day(2),
    },
    products("Lait en poudre"),
  );
  add(
    {
      name: "Boissons des fêtes",
      description: "Dès 6 bouteilles du même article",
      scope: "CATEGORY",
      ...percent(10),
      minQuantity: 6,
      startsAt: day(-8),
      endsAt: day(7),
    },
    db.many("Category", { name: "Boissons" }).map(({ id }) => ({ categoryId: id })),
  );
  add(
    {
      name: "Formats du mois prochain",
      status: "DRAFT",
      scope: "VARIANT",
      ...percent(15),
      startsAt: day(9),
      endsAt: day(36),
    },
    db.many("ProductVariant", {}, { ...first, take: 2 }).map(({ id }) => ({ variantId: id })),
  );
  // It has no end date: only its status holds it back, though it began 54 days ago.
  add(
    { name: "Pain du soir", status: "PAUSED", scope: "PRODUCT", ...percent(20), startsAt: day(-54) },
    products("Pain"),
  );
  const byCode = { triggerType: "CODE", scope: "CART" } as const;
  // It keeps the default status ACTIVE; the end date, 87 days ago, is what makes it a past
  // promotion.
  add({ name: "Rentrée", ...byCode, ...percent(5), startsAt: day(-116), endsAt: day(-87) });
  const welcome = add({
    name: "Bienvenue au quartier",
    description: "Coupons distribués au marché",
    ...byCode,
    ...francs(500),
    startsAt: day(-25),
  });
  if (welcome) fillCampaign(filling, welcome);
}

function fillCampaign({ user }: Filling, promotionId: string): void {
  const batch = getDatabaseClient().insert("PromotionCodeBatch", {
    promotionId,
    name: "Marché du samedi",
    status: "ACTIVE",
    prefix: "BELAIR",
    expiresAt: day(60),
    createdByUserId: user.id,
  });
  const codes = addCodes(batch, 200);
  // Two codes in every seven are marked as used. Of 200 that makes 58: 56 from the 28 full groups
  // and 2 from the remaining four.
  const used = codes.filter((_, index) => index % 7 < 2).map(({ codeHash }) => codeHash);
  getDatabaseClient().update("PromotionCode", { codeHash: is({ in: used }) }, { status: "REDEEMED", redeemedCount: 1 });
}
