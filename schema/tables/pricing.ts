// Taxes and promotions.
import { boolean, id, insertedAt, int, name, origin, table, text, time, writtenAt } from "../columns.ts";

/**
 * Rates are in basis points, hundredths of a percent: 1850 is 18.5%, which on 10000 cents makes
 * 10000 * 1850 / 10000 = 1850 cents. A rate can name a product or a category directly, or be
 * reached from a TaxCategory through TaxCategoryRate.
 */
export const TaxRate = table(
  {
    id: id(),
    storeId: text().references("Store"),
    name: name(),
    code: text().optional(),
    rateBps: int(),
    active: boolean().default(true),
    productId: text().optional().references("Product"),
    categoryId: text().optional().references("Category"),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["storeId", "code"]], indexes: [["storeId", "active"]] },
);

/**
 * Holds no rate itself: the rates hang on it through TaxCategoryRate, so one category can combine
 * several. Product.taxCategoryId and CompanySettings.defaultTaxCategoryId point here. The code is
 * required, whereas that of a TaxRate may be null.
 */
export const TaxCategory = table(
  {
    id: id(),
    storeId: text().references("Store"),
    name: name(),
    code: text(),
    description: text().optional(),
    active: boolean().default(true),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["storeId", "code"]], indexes: [["storeId", "active"]] },
);

/**
 * The unique pair keeps a rate from being linked, and so counted, twice in one category. Deleting
 * either end removes the link but leaves the other end in place.
 */
export const TaxCategoryRate = table(
  {
    id: id(),
    taxCategoryId: text().references("TaxCategory", "CASCADE"),
    taxRateId: text().references("TaxRate", "CASCADE"),
    createdAt: insertedAt(),
  },
  { unique: [["taxCategoryId", "taxRateId"]], indexes: [["taxCategoryId"], ["taxRateId"]] },
);

/**
 * discountValue can be read only together with discountType: 1500 is 15% for "PERCENTAGE" but 1500
 * cents for "FIXED_AMOUNT", so change the two together. A new row is a "DRAFT" for the whole cart
 * with a value of 0, although active is already true; status and active are separate columns, and
 * one does not follow the other. The user ids are plain texts without a foreign key.
 */
export const Promotion = table(
  {
    id: id(),
    storeId: text().references("Store"),
    name: name(),
    description: text().optional(),
    type: text<
      "PERCENTAGE" | "FIXED_AMOUNT" | "SPECIAL_PRICE" | "BUY_X_GET_Y" | "CATEGORY_DISCOUNT" | "QUANTITY_DISCOUNT"
    >(),
    triggerType: text<"AUTOMATIC" | "CODE">().default("AUTOMATIC"),
    status: text<"DRAFT" | "ACTIVE" | "PAUSED" | "ARCHIVED">().default("DRAFT"),
    scope: text<"CART" | "PRODUCT" | "VARIANT" | "CATEGORY">().default("CART"),
    discountType: text<"PERCENTAGE" | "FIXED_AMOUNT">().default("PERCENTAGE"),
    /** Basis points for a percentage, cents otherwise. */
    discountValue: int().default(0),
    minCartSubtotalCents: int().optional(),
    startsAt: time().optional(),
    endsAt: time().optional(),
    active: boolean().default(true),
    priority: int().default(100),
    stackPolicy: text<"BEST_PRICE" | "EXCLUSIVE" | "STACKABLE">().default("BEST_PRICE"),
    requiresManager: boolean().default(false),
    percentageBps: int().optional(),
    amountCents: int().optional(),
    specialPriceCents: int().optional(),
    buyQuantity: int().optional(),
    getQuantity: int().optional(),
    minQuantity: int().optional(),
    createdByUserId: text().optional(),
    updatedByUserId: text().optional(),
    archivedAt: time().optional(),
    productId: text().optional().references("Product"),
    categoryId: text().optional().references("Category"),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { indexes: [["storeId", "active"], ["startsAt", "endsAt"], ["status"], ["triggerType"], ["priority"]] },
);

/**
 * Lets one promotion name many targets, where Promotion itself has room for one product and one
 * category and none for a variant. All three target columns are optional, so a reader must see
 * which one is filled. Each has its own index, to find the promotions of a given product, variant
 * or category.
 */
export const PromotionTarget = table(
  {
    id: id(),
    promotionId: text().references("Promotion", "CASCADE"),
    productId: text().optional().references("Product"),
    variantId: text().optional().references("ProductVariant"),
    categoryId: text().optional().references("Category"),
    createdAt: insertedAt(),
  },
  { indexes: [["promotionId"], ["productId"], ["variantId"], ["categoryId"]] },
);

/**
 * The defaults agree with each other: "SINGLE_USE" goes with one redemption per code. Choosing
 * "LIMITED_USE" does not raise maxRedemptionsPerCode, so set both. An expiry is required, while
 * the start may be null. Deleting a batch deletes its codes, and deleting the promotion deletes
 * both.
 */
export const PromotionCodeBatch = table(
  {
    id: id(),
    promotionId: text().references("Promotion", "CASCADE"),
    name: name(),
    description: text().optional(),
    status: text<"ACTIVE" | "PAUSED" | "ARCHIVED" | "DRAFT">().default("DRAFT"),
    generationMode: text<"RANDOM">().default("RANDOM"),
    prefix: text().optional(),
    quantityGenerated: int().default(0),
    usagePolicy: text<"SINGLE_USE" | "LIMITED_USE">().default("SINGLE_USE"),
    maxRedemptionsPerCode: int().default(1),
    startsAt: time().optional(),
    expiresAt: time(),
    createdByUserId: text().optional(),
    updatedByUserId: text().optional(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    archivedAt: time().optional(),
  },
  { indexes: [["promotionId"], ["status"], ["startsAt"], ["expiresAt"]] },
);

/**
 * The hash is unique over all promotions and batches, so one hash leads to at most one row.
 * codeEncrypted may be null, so nothing can count on getting the full code back. The limit is
 * stored for each code: changing the batch's limit later does not reach codes already made. With
 * maxRedemptions 3 and redeemedCount 2, one use is left. promotionId repeats that of the batch and
 * must agree with it.
 */
export const PromotionCode = table(
  {
    id: id(),
    promotionId: text().references("Promotion", "CASCADE"),
    batchId: text().references("PromotionCodeBatch", "CASCADE"),
    codeHash: text(),
    /** Only for codes made at this till. */
    codeEncrypted: text().optional(),
    codeMasked: text(),
    status: text<"ACTIVE" | "REDEEMED" | "DISABLED">().default("ACTIVE"),
    startsAt: time().optional(),
    expiresAt: time(),
    maxRedemptions: int().default(1),
    redeemedCount: int().default(0),
    assignedCustomerId: text().optional(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  {
    unique: [["codeHash"]],
    indexes: [["promotionId"], ["batchId"], ["status"], ["expiresAt"], ["assignedCustomerId"]],
  },
);
