// Resolves a scanned code to one product or variant, to the reason why it cannot be sold, or to a coupon.
import { z } from "zod";
import { withoutAccents } from "../../../shared/searchable.ts";
import { requireAuth } from "../../access/session/session.ts";
import { isPromotionCode } from "../../pricing/codes/code-lookup.ts";
import { AppError } from "../../runtime/errors.ts";
import { parseForm } from "../../runtime/schemas.ts";
import { mapProduct, type ProductDetail } from "./product-detail.ts";
import { findByIdentifier, findByIdentifierInAnyCase, type Identified } from "./product-identifiers.ts";
import { canSeeCost } from "./product-queries.ts";
import { findProducts } from "./product-search.ts";
import { findProductById, type Product } from "./products.ts";

type Unsellable = "AMBIGUOUS" | "PRODUCT_INACTIVE" | "VARIANT_REQUIRED" | "VARIANT_INACTIVE";
export type ProductScanResolution =
  { status: "NOT_FOUND" | Unsellable } | { status: "MATCH"; product: Product; variantId: string | null };

export interface ProductScanResult {
  exactMatch: { product: ProductDetail; variantId: string | null } | null;
  /** Products that contain the code, when none has exactly this one. */
  searchResults: ProductDetail[];
  /** Set for the code of a coupon. */
  isPromotionCode?: true;
}

const refusals: Record<Unsellable, readonly [code: string, message: string]> = {
  AMBIGUOUS: ["PRODUCT_SCAN_AMBIGUOUS", "Plusieurs produits ou variantes utilisent exactement ce code."],
  PRODUCT_INACTIVE: ["PRODUCT_INACTIVE", "Ce produit est inactif et ne peut pas être vendu."],
  VARIANT_INACTIVE: ["PRODUCT_VARIANT_INACTIVE", "Cette variante est inactive et ne peut pas être vendue."],
  VARIANT_REQUIRED: ["PRODUCT_SCAN_VARIANT_REQUIRED", "Sélectionnez une variante active de ce produit."],
};

const productScanSchema = z
  .string("Le code scanner doit être une chaîne.")
  .trim()
  .min(1, "Saisissez ou scannez un code produit.")
  .max(120, "Le code scanner ne peut pas dépasser 120 caractères.");

export function resolveProductScan(token: string, query: string): ProductScanResult {
  const session = requireAuth(token, "products.read");
  const { storeId } = session;
  const code = parseForm(productScanSchema, query, "PRODUCT_SCAN_INVALID", "Code scanner invalide.");
  const detail = (product: Product) => mapProduct(product, canSeeCost(session));
  const answer = (found: ProductScanResolution, searchResults: ProductDetail[]): ProductScanResult => {
    if (found.status === "MATCH") {
      return { exactMatch: { product: detail(found.product), variantId: found.variantId }, searchResults: [] };
    }
    if (found.status === "NOT_FOUND" || searchResults.length > 0) return { exactMatch: null, searchResults };
    throw new AppError(...refusals[found.status]);
  };
  const exact = resolveCode(storeId, findByIdentifier(storeId, code));
  if (exact.status !== "NOT_FOUND") return answer(exact, []);
  if (isPromotionCode(storeId, code)) return { exactMatch: null, searchResults: [], isPromotionCode: true };
  const searchResults = findProducts(storeId, { query: code, activeOnly: true }).map(detail);
  const alike = findByIdentifierInAnyCase(storeId, code);
  const hasCode = ({ id }: ProductDetail) => alike.some(({ productId }) => productId === id);
  // A scan with Caps Lock on has other capitals, and so has a typed word, by which other articles may be named.
  const isName = searchResults.some((one) => !hasCode(one) && isNamed(namesOf(one), code));
  if (alike.length === 0 || isName) return { exactMatch: null, searchResults };
  return answer(resolveCode(storeId, alike), searchResults.filter(hasCode));
}

const namesOf = ({ name, variants }: ProductDetail) => [name, ...variants.map((variant) => variant.name)].join(" ");

/** Whether a word of the names begins with the code: "Riz5kg" with "riz", but "P10" not with "p1". */
function isNamed(names: string, code: string): boolean {
  const inWords = (text: string) => ` ${withoutAccents(text).toUpperCase()}`.replaceAll(/[^\p{L}\p{N}]+/gu, " ");
  const [, ...ends] = inWords(names).split(inWords(code));
  return ends.some((end) => !/^\d\d/.test(`${code.at(-1)}${end}`));
}

/** Two rows with the same code are never resolved to one of them. */
function resolveCode(storeId: string, [candidate, ...others]: readonly Identified[]): ProductScanResolution {
  if (others.length > 0) return { status: "AMBIGUOUS" };
  const product = candidate && findProductById(storeId, candidate.productId);
  if (!product) return { status: "NOT_FOUND" };
  if (!product.active) return { status: "PRODUCT_INACTIVE" };
  const { variantId } = candidate;
  if (variantId === null) {
    return product.hasVariants ? { status: "VARIANT_REQUIRED" } : { status: "MATCH", product, variantId };
  }
  const variant = product.variants.find(({ id }) => id === variantId);
  if (!variant) return { status: "NOT_FOUND" };
  return variant.active ? { status: "MATCH", product, variantId } : { status: "VARIANT_INACTIVE" };
}
