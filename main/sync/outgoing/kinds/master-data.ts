// The records of the mixed collections. Within each list, a kind comes after the kinds that it refers to.
import { compareCollated } from "../../../../shared/canonical-json.ts";
import type { JsonObject } from "../../../../shared/untrusted.ts";
import { compareCodeUnits } from "../../contract/projections.ts";
import type { LocalRecord, RecordKind } from "../record-kind.ts";
import { readRows, tableKind } from "./table-kind.ts";

export const registerKinds = [
  tableKind("Register", { entity: "REGISTER" }),
  tableKind("StoreDevice", { entity: "DEVICE" }),
];

/** Stock travels as movements, and images as events of their own. */
const withoutStock = ({ stockQuantity: _, ...row }: JsonObject): JsonObject => ({ ...row, imagePath: null });

export const catalogKinds: RecordKind[] = [
  { ...tableKind("Category", { entity: "CATEGORY" }), arrange: categoriesParentFirst },
  tableKind("Product", { shape: withoutStock, entity: "PRODUCT" }),
  {
    ...tableKind("ProductVariant", { shape: withoutStock, entity: "VARIANT" }),
    arrange: (variants) => variants.toSorted((one, other) => compareCodeUnits(productOf(one), productOf(other))),
  },
];

const productOf = ({ row }: LocalRecord) => row.productId as string;

/** By depth, then by id. A chain of parents ends where it leaves the list or loops. */
function categoriesParentFirst(categories: LocalRecord[]): LocalRecord[] {
  const parentOf = new Map<unknown, unknown>(categories.map(({ id, row }) => [id, row.parentId]));
  const depthOf = (id: string) => {
    const chain = new Set<unknown>();
    for (let link: unknown = id; parentOf.has(link) && !chain.has(link); link = parentOf.get(link)) chain.add(link);
    return chain.size;
  };
  return categories
    .map((category) => ({ category, depth: depthOf(category.id) }))
    .sort((one, other) => one.depth - other.depth || compareCollated(one.category.id, other.category.id))
    .map(({ category }) => category);
}

const defaultTaxCategoryKind: RecordKind = {
  name: "DefaultTaxCategory",
  entity: "DEFAULT_TAX_CATEGORY",
  table: "Store",
  markings: [{ table: "CompanySettings", id: "ROW.storeId" }],
  read(ids, storeId) {
    if (!ids.includes(storeId)) return [];
    const taxCategoryId = readRows("CompanySettings", { storeId })[0]?.defaultTaxCategoryId ?? null;
    return [{ id: storeId, row: { id: storeId, entity: "DEFAULT_TAX_CATEGORY", taxCategoryId } }];
  },
};

export const taxKinds = [
  tableKind("TaxCategory", { entity: "TAX_CATEGORY" }),
  tableKind("TaxRate", { entity: "TAX_RATE" }),
  tableKind("TaxCategory", {
    name: "TaxCategoryLinks",
    children: { rateLinks: {} },
    shape: ({ id, rateLinks }) => ({ id, rateLinks }),
    entity: "TAX_CATEGORY_LINKS",
    // Two tills that link a category to the same rate give the link an id each.
    comparedPart: ({ id, rateLinks }) => ({
      id,
      rateIds: (rateLinks as JsonObject[]).map((link) => link.taxRateId).sort(),
    }),
  }),
  tableKind("Product", {
    name: "ProductTaxCategory",
    shape: ({ id, taxCategoryId }) => (taxCategoryId ? { id, taxCategoryId } : null),
    entity: "PRODUCT_TAX_CATEGORY",
  }),
  defaultTaxCategoryKind,
];

const ofStorePromotions = (storeId: string) => ({ promotion: { storeId } });

export const promotionKinds = [
  tableKind("Promotion", { children: { targets: {} }, entity: "PROMOTION" }),
  tableKind("PromotionCodeBatch", { where: ofStorePromotions, entity: "PROMOTION_CODE_BATCH" }),
  // Only a code's digest and its masked form leave the workstation.
  tableKind("PromotionCode", {
    where: ofStorePromotions,
    shape: (row) => ({ ...row, codeEncrypted: null }),
    entity: "PROMOTION_CODE",
    comparedPart: ({ redeemedCount: _, status, ...row }) => ({
      ...row,
      status: status === "REDEEMED" ? "ACTIVE" : status,
    }),
  }),
];
