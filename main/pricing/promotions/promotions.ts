// Promotions as the screens read them.

import { z } from "zod";
import { decimalFromCents } from "../../../shared/pricing/amounts.ts";
import type { OfferState } from "../../../shared/pricing/offer-state.ts";
import type { PromotionRecord, PromotionTargetRecord } from "../../../shared/pricing/promotion.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { assertFound } from "../../runtime/errors.ts";
import { idSchema, searchTextSchema } from "../../runtime/schemas.ts";
import { promotionState, promotionsWithItems } from "./offer-states.ts";
import type * as previews from "./price-previews.ts";
import {
  listPromotionsByStore,
  mapPromotionToRecord,
  promotionInclude,
  type StoredPromotion,
} from "./promotion-records.ts";
import type * as stats from "./promotion-stats.ts";

/**
 * Replaces the two numbers by text for display and leaves out productId and categoryId, which the
 * targets of the detail already tell.
 */
export interface PromotionDto
  extends Omit<PromotionRecord, "discountValue" | "minCartSubtotalCents" | "productId" | "categoryId"> {
  /** With two decimals and a point: the percentage, or the amount in currency units. */
  discountValue: string;
  minCartSubtotal: string | null;
  active: boolean;
  /**
   * Worked out on reading by `promotionState`, whereas `active` is the stored flag: a promotion
   * past its end can have the flag set and not be in the state ACTIVE.
   */
  state: OfferState;
  createdAt: Date;
  updatedAt: Date;
  archivedAt: Date | null;
  targetCount: number;
}

/**
 * A target with what it points to. The names and codes are null when the target points to nothing
 * that has them, as a category has no SKU.
 */
export interface PromotionTargetDetail extends PromotionTargetRecord {
  name: string | null;
  /** For a variant, its product's. */
  productName: string | null;
  sku: string | null;
  barcode: string | null;
  active: boolean;
}

export interface PromotionDetail extends PromotionDto {
  targets: PromotionTargetDetail[];
  /** Only when a page of it was asked for. */
  pricePreview?: previews.PromotionPricePreview;
}

/**
 * Both modules are imported as types alone; their code is loaded through these URLs and runs in a
 * worker, which is why calls to them are awaited.
 */
const previewReader = readInWorker<typeof previews>(new URL("./price-previews.ts", import.meta.url));
const statsReader = readInWorker<typeof stats>(new URL("./promotion-stats.ts", import.meta.url));

const pageSchema = z.int().positive();
const activePricesSchema = z.object({ page: pageSchema.default(1), query: searchTextSchema.default("") });

export async function listPromotions(token: string): Promise<{ items: PromotionDto[]; stats: stats.PromotionStats }> {
  const { storeId } = requireAuth(token, "promotions.read");
  // Worked out once for the store and passed to each row, rather than once per promotion.
  const withItems = promotionsWithItems({ storeId });
  const items = listPromotionsByStore(storeId).map((row) => mapPromotionToDto(row, withItems));
  return { items, stats: await statsReader.getPromotionStats(storeId) };
}

export async function getPromotion(token: string, id: string, pricePreviewPage?: number): Promise<PromotionDetail> {
  const { storeId } = requireAuth(token, "promotions.read");
  // A page that is not a positive whole number is refused before anything is loaded. Without a
  // page the reply has no preview, and no worker is called.
  const page = pageSchema.optional().parse(pricePreviewPage);
  const promotion = loadPromotion(storeId, id);
  const detail = describePromotion(promotion);
  if (page === undefined) return detail;
  // The worker gets the plain record and the state already worked out here, so the preview goes by
  // the same state as the detail beside it.
  const record = mapPromotionToRecord(promotion);
  return {
    ...detail,
    pricePreview: await previewReader.buildPromotionPricePreview(storeId, record, detail.state === "ACTIVE", page),
  };
}

export const readPromotionDetail = (storeId: string, id: string): PromotionDetail =>
  describePromotion(loadPromotion(storeId, id));

export async function listActivePromotionPrices(
  token: string,
  page?: number,
  query?: string,
): Promise<previews.ActivePromotionPricePage> {
  const { storeId } = requireAuth(token, "promotions.read");
  // Fills in what was not asked for: page 1 and an empty search.
  const asked = activePricesSchema.parse({ page, query });
  return previewReader.buildActivePromotionPricePage(storeId, asked.page, asked.query);
}

/**
 * The store is part of the condition, so another store's promotion gives the same "not found" as
 * an id that does not exist. The targets come loaded, as the mappers need them.
 */
export const loadPromotion = (storeId: string, id: string): StoredPromotion =>
  assertFound(
    getDatabaseClient().one("Promotion", { storeId, id: idSchema.parse(id) }, { with: promotionInclude }),
    "Promotion introuvable.",
  );

function mapPromotionToDto(row: StoredPromotion, withItems?: ReadonlySet<string>): PromotionDto {
  const { productId, categoryId, minCartSubtotalCents, ...record } = mapPromotionToRecord(row);
  // One function formats both kinds of discount, since percentages too are stored in hundredths:
  // 1250 becomes "12.50". The minimum is compared with null, so that a minimum of 0 is shown as an
  // amount and not taken for none.
  return {
    ...record,
    discountValue: decimalFromCents(row.discountValue),
    minCartSubtotal: minCartSubtotalCents === null ? null : decimalFromCents(minCartSubtotalCents),
    active: row.active,
    state: promotionState(row, withItems),
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
    archivedAt: row.archivedAt,
    targetCount: row.targets.length,
  };
}

/**
 * The described targets must follow the spread, to replace the bare ones that it brings along.
 */
const describePromotion = (row: StoredPromotion): PromotionDetail => ({
  ...mapPromotionToDto(row),
  targets: describeTargets(row.id),
});

/**
 * Reads the targets again, this time with what they point to, in the same order as
 * `promotionInclude` gives.
 */
function describeTargets(promotionId: string): PromotionTargetDetail[] {
  const targets = getDatabaseClient().many(
    "PromotionTarget",
    { promotionId },
    { ...promotionInclude.targets, with: { product: true, variant: { with: { product: true } }, category: true } },
  );
  return targets.map(({ id, productId, variantId, categoryId, product, variant, category }) => {
    // The variant goes first, so a variant target takes its own name, with its product's beside
    // it. A target that names nothing gives null, and then counts as inactive.
    const reached = variant ?? product ?? category;
    return {
      id,
      productId,
      variantId,
      categoryId,
      name: reached?.name ?? null,
      productName: variant?.product.name ?? null,
      sku: variant?.sku ?? product?.sku ?? null,
      barcode: variant?.barcode ?? product?.barcode ?? null,
      active: reached !== null && isOffered(reached) && (!variant || isOffered(variant.product)),
    };
  });
}

/**
 * A variant has to pass this along with its product: variant "M" of a product that is switched off
 * is shown as inactive.
 */
const isOffered = ({ active, deletedAt }: { active: boolean; deletedAt: Date | null }) => active && !deletedAt;
