// What promotions do to the catalog's prices, twenty products at a time. Runs in a worker thread.
import { offerState } from "../../../shared/pricing/offer-state.ts";
import type { PromotionRecord, PromotionScope, PromotionTriggerType } from "../../../shared/pricing/promotion.ts";
import { aggregateTargets } from "../../../shared/pricing/promotion-rules.ts";
import { variantsWithProduct } from "../../catalog/products/counted-products.ts";
import { productsMentioning, variantContaining } from "../../catalog/products/searched-text.ts";
import { type Filter, getDatabaseClient } from "../../database/client.ts";
import { anything, is, type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { pageCount, pageWindow } from "../../runtime/schemas.ts";
import { type PreviewProduct, type PreviewVariant, type PromotionPriceItem, quotePreviewItem } from "./preview-item.ts";
import { listPricablePromotions, mapPromotionToRecord } from "./promotion-records.ts";

interface PricePage<Item> {
  /** The last page, if a later one was requested. */
  page: number;
  totalPages: number;
  items: Item[];
}

/**
 * Here activeNow speaks for the promotion as a whole. The items are priced the same when it is
 * false.
 */
export interface PromotionPricePreview extends PricePage<PromotionPriceItem> {
  activeNow: boolean;
}

export interface ActivePromotionPrice extends PromotionPriceItem {
  promotionId: string;
  promotionName: string;
  triggerType: PromotionTriggerType;
  requiresManager: boolean;
}
export type ActivePromotionPricePage = PricePage<ActivePromotionPrice>;

/** A promotion with the ids of what it is for. */
interface Offer {
  promotion: PromotionRecord;
  targets: ReadonlySet<string>;
}

/**
 * Counts products, not prices: a page can hold more than 20 items when products have several
 * variants or promotions.
 */
const pageSize = 20;
const sellable = { active: true, deletedAt: null };
const emptyPage = { page: 1, totalPages: 1, items: [] };

/**
 * Passing "ACTIVE" leaves out the question whether the promotion still has items to sell. The
 * product filters settle that, as a promotion without any adds no prices.
 */
const isRunning = (promotion: PromotionRecord) =>
  promotion.stackPolicy === "BEST_PRICE" && offerState(promotion, "ACTIVE", now()) === "ACTIVE";

/** The prices that one promotion reaches, also while it does not run. */
export function buildPromotionPricePreview(
  storeId: string,
  promotion: PromotionRecord,
  isActive: boolean,
  page: number,
): PromotionPricePreview {
  const activeNow = isActive && promotion.stackPolicy === "BEST_PRICE";
  // A cart promotion has no targets among the products, so there is no price to show whatever page
  // was asked for.
  if (promotion.scope === "CART") return { activeNow, ...emptyPage };
  const targets = aggregateTargets(promotion);
  const targeted = is({ in: [...targets] });
  // For a promotion on variants, the untargeted ones of the same product must not be listed, so
  // the ids narrow the variants as well as the products.
  const variants = promotion.scope === "VARIANT" ? { ...sellable, id: targeted } : sellable;
  // CART has returned above, so the remaining scopes each have their entry here.
  const reached = { PRODUCT: { id: targeted }, CATEGORY: { categoryId: targeted }, VARIANT: { variants } }[
    promotion.scope
  ];
  // A product must be sold by itself or have at least one variant that fits. Without this
  // condition, a product with nothing but inactive variants would be quoted as if it had none.
  const products = { storeId, ...sellable, ...reached, or: [{ hasVariants: false }, { variants }] };
  const { items, ...paged } = readPreviewProducts(products, variants, page);
  return {
    activeNow,
    ...paged,
    items: items.map(({ product, variant }) => quotePreviewItem(promotion, product, variant, targets)),
  };
}

/** The prices that any running promotion reaches: one item for each price and promotion. */
export function buildActivePromotionPricePage(storeId: string, page: number, query: string): ActivePromotionPricePage {
  const offers = listOffers(storeId);
  // With no running offer there is nothing to search, and the catalog is not read at all.
  if (offers.length === 0) return emptyPage;
  const { products, variants } = activePriceFilters(offers, query);
  const { items, ...paged } = readPreviewProducts({ storeId, ...sellable, or: products }, variants, page);
  // The page is cut by product before the offers are quoted, so the number of items differs from
  // page to page.
  return { ...paged, items: items.flatMap(({ product, variant }) => quoteOffers(offers, product, variant)) };
}

/** In the order in which they are shown under a price. */
const listOffers = (storeId: string): Offer[] =>
  listPricablePromotions(storeId)
    .map(mapPromotionToRecord)
    .filter(isRunning)
    .sort((a, b) => a.priority - b.priority || a.id.localeCompare(b.id))
    .map((promotion) => ({ promotion, targets: aggregateTargets(promotion) }))
    .filter(({ targets }) => targets.size > 0);

/**
 * Builds two filters that belong together: which products make up the pages, and which of their
 * variants are loaded with them. The second does not look at the targets, so quoteOffers still has
 * to drop variants that no offer reaches.
 */
function activePriceFilters(offers: readonly Offer[], query: string) {
  // Merges the targets of all offers with one scope, so that a single query serves every running
  // promotion.
  const targeted = (scope: PromotionScope) =>
    is({ in: offers.flatMap(({ promotion, targets }) => (promotion.scope === scope ? [...targets] : [])) });
  // The text search runs first and is reduced to ids, which can then be combined with the other
  // conditions of a filter.
  const idsFrom = (source: Sql) => {
    const found = getDatabaseClient().query<{ id: string }>(source);
    return [{ id: is({ in: found.map(({ id }) => id) }) }];
  };
  const variants: Filter<"ProductVariant"> = {
    ...sellable,
    or: query ? idsFrom(sql`SELECT v.id FROM ${variantsWithProduct} WHERE ${variantContaining(query)}`) : anything,
  };
  const matches = query ? idsFrom(productsMentioning(query)) : anything;
  // A product without variants must match the query itself. One with variants counts through a
  // variant that matches, so "moyen" finds the shirt by its variant M.
  const listed: Filter<"Product">[] = [{ hasVariants: false, or: matches }, { variants }];
  // One entry for each way to be reached. In the last, the targeted ids sit beside the other
  // conditions, so one and the same variant has to be sellable, match the query and be targeted.
  const products: Filter<"Product">[] = [
    { id: targeted("PRODUCT"), or: listed },
    { categoryId: targeted("CATEGORY"), or: listed },
    { variants: { ...variants, id: targeted("VARIANT") } },
  ];
  return { products, variants };
}

/**
 * Gives an item for each offer that reaches this price, in the order of the offers, and none when
 * no offer does. With Rayon on the category and Taille on M, the variant M yields two items and L
 * one.
 */
function quoteOffers(
  offers: readonly Offer[],
  product: PreviewProduct,
  variant: PreviewVariant | null,
): ActivePromotionPrice[] {
  // The id that each scope compares with its targets. It is empty for a cart, a product without a
  // category or a price without a variant, and such an offer is then skipped.
  const ids = { CART: null, PRODUCT: product.id, CATEGORY: product.categoryId, VARIANT: variant?.id };
  return offers.flatMap(({ promotion, targets }) => {
    const targetId = ids[promotion.scope];
    if (!targetId || !targets.has(targetId)) return [];
    const { id: promotionId, name: promotionName, triggerType, requiresManager } = promotion;
    return {
      ...quotePreviewItem(promotion, product, variant, targets),
      promotionId,
      promotionName,
      triggerType,
      requiresManager,
    };
  });
}

/** One page of products: each with each of its variants that fit, or once by itself when none does. */
function readPreviewProducts(
  where: Filter<"Product">,
  variants: Filter<"ProductVariant">,
  askedPage: number,
): PricePage<{ product: PreviewProduct; variant: PreviewVariant | null }> {
  const db = getDatabaseClient();
  // Counted with the same filter as the query below, so that the page can be lowered to the last
  // one before it is read: page 5 of 2 becomes 2.
  const totalPages = pageCount(db.count("Product", where), pageSize);
  const page = Math.min(askedPage, totalPages);
  // The id settles equal names. Otherwise their order could change between two requests, and a
  // product could appear on two pages or on none.
  const orderBy = { name: "asc", id: "asc" } as const;
  const products = db.many("Product", where, {
    orderBy,
    ...pageWindow({ page, pageSize }),
    with: { variants: { where: variants, orderBy } },
  });
  // The null stands for the product itself. Both callers let a product with variants through on
  // condition that one of them fits, so this is left to products sold without variants.
  const items = products.flatMap((product) =>
    (product.variants.length > 0 ? product.variants : [null]).map((variant) => ({ product, variant })),
  );
  return { page, totalPages, items };
}
