// Within a store, each SKU and each barcode belongs to one product or variant. Deleted rows keep theirs. A code that is
// one article's SKU and another's barcode can't be scanned, so a form may not create it.
import { getDatabaseClient } from "../../database/client.ts";
import { ifGiven, is, isTaken, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { internalBarcode } from "./barcode.ts";
import { variantsWithProduct } from "./counted-products.ts";
import { namedProducts } from "./searched-text.ts";

type IdentifierKind = "sku" | "barcode";
type Carrier = { id?: string | undefined } & { [Kind in IdentifierKind]?: string | null | undefined };

export interface IdentifierCandidate {
  kind: IdentifierKind;
  value: string;
  /** The row that wants the identifier; absent for a new row. */
  productId?: string | undefined;
  variantId?: string | undefined;
}

const conflicts: Record<IdentifierKind, readonly [code: string, message: string]> = {
  sku: ["PRODUCT_SKU_CONFLICT", "Ce SKU est déjà utilisé par un autre produit ou une variante dans ce magasin."],
  barcode: [
    "PRODUCT_BARCODE_CONFLICT",
    "Ce code-barres est déjà utilisé par un autre produit ou une variante dans ce magasin.",
  ],
};

/** Where a form holds several codes of a kind, the refusal names the one that is taken. */
function conflict({ kind, value }: IdentifierCandidate, candidates: readonly IdentifierCandidate[]): AppError {
  const [code, message] = conflicts[kind];
  const hasSeveral = candidates.filter((other) => other.kind === kind).length > 1;
  return new AppError(code, hasSeveral ? `${message} (${value})` : message);
}

export const cleanProductIdentifier = (value: string | null | undefined): string | null => value?.trim() || null;

export function collectIdentifierCandidates(
  product: Carrier & { variants: readonly Carrier[] },
): IdentifierCandidate[] {
  return [
    ...candidatesOf(product, { productId: product.id }),
    ...product.variants.flatMap((variant) => candidatesOf(variant, { variantId: variant.id })),
  ];
}

const candidatesOf = (carrier: Carrier, owner: Pick<IdentifierCandidate, "productId" | "variantId">) =>
  (["sku", "barcode"] as const).flatMap((kind) => {
    const value = cleanProductIdentifier(carrier[kind]);
    return value ? [{ kind, value, ...owner }] : [];
  });

export function assertStoreProductIdentifiersAvailable(
  storeId: string,
  candidates: readonly IdentifierCandidate[],
): void {
  assertNoDuplicateProductIdentifiers(candidates);
  for (const candidate of candidates) if (isHeldByAnother(storeId, candidate)) throw conflict(candidate, candidates);
}

function assertNoDuplicateProductIdentifiers(candidates: readonly IdentifierCandidate[]): void {
  const seen = { sku: new Set<string>(), barcode: new Set<string>() };
  for (const candidate of candidates) {
    const { kind, value } = candidate;
    if (seen[kind].has(value)) throw conflict(candidate, candidates);
    seen[kind].add(value);
  }
}

/**
 * For a product that has just been written. The codes that it held before are left alone: a product whose code another
 * till has taken meanwhile can still be saved.
 */
export function assertNewCodesCanBeScanned(
  storeId: string,
  candidates: readonly IdentifierCandidate[],
  before: readonly IdentifierCandidate[],
): void {
  const isNew = ({ kind, value }: IdentifierCandidate) =>
    !before.some((held) => held.kind === kind && held.value === value);
  for (const candidate of candidates.filter(isNew)) {
    if (findByIdentifier(storeId, candidate.value).length > 1) throw conflict(candidate, candidates);
  }
}

export interface Identified {
  productId: string;
  variantId: string | null;
}

/** Products and variants with exactly this SKU or barcode. Each column is looked up in its own unique index. */
export const findByIdentifier = (storeId: string, code: string) =>
  getDatabaseClient().query<Identified>(sql`
    SELECT id AS productId, NULL AS variantId FROM Product
    WHERE deletedAt IS NULL AND (storeId = ${storeId} AND sku = ${code} OR storeId = ${storeId} AND barcode = ${code})
    UNION ALL
    SELECT v.productId, v.id FROM ProductVariant v JOIN Product p ON p.id = v.productId
    WHERE v.deletedAt IS NULL AND p.deletedAt IS NULL
      AND (v.storeId = ${storeId} AND v.sku = ${code} OR v.storeId = ${storeId} AND v.barcode = ${code})`);

/**
 * The same for a code in whatever capitals. No index helps to find it, so it reads the one that holds all codes. Of the
 * variants there are fewer.
 */
export const findByIdentifierInAnyCase = (storeId: string, code: string) =>
  getDatabaseClient().query<Identified>(sql`
    SELECT p.id AS productId, NULL AS variantId FROM ${namedProducts}
    WHERE p.storeId = ${storeId} AND p.deletedAt IS NULL AND ${code} COLLATE NOCASE IN (p.sku, p.barcode)
    UNION ALL
    SELECT v.productId, v.id FROM ${variantsWithProduct}
    WHERE v.storeId = ${storeId} AND v.deletedAt IS NULL AND p.deletedAt IS NULL
      AND ${code} COLLATE NOCASE IN (v.sku, v.barcode)`);

function isHeldByAnother(storeId: string, { kind, value, productId, variantId }: IdentifierCandidate): boolean {
  const db = getDatabaseClient();
  const held = { storeId, [kind]: value };
  return (
    db.count("Product", { ...held, id: is({ not: ifGiven(productId) }) }) > 0 ||
    db.count("ProductVariant", { ...held, id: is({ not: ifGiven(variantId) }) }) > 0
  );
}

/** Another save may have taken the value since it was looked up. */
export function mapProductPersistenceError(error: unknown): unknown {
  for (const kind of ["sku", "barcode"] as const)
    if (isTaken(error, undefined, kind)) return new AppError(...conflicts[kind]);
  return error;
}

/** The barcode is not reserved; saving the product checks it again. */
export function proposeBarcode(storeId: string): string {
  for (let attempt = 0; attempt < 5; attempt++) {
    const barcode = internalBarcode();
    if (!isHeldByAnother(storeId, { kind: "barcode", value: barcode })) return barcode;
  }
  throw new AppError("BARCODE_FAILED", "Impossible de générer un code-barres unique.");
}
