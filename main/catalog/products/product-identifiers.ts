// Within a store, each SKU and each barcode belongs to one product or variant. Deleted rows keep theirs.
import { getDatabaseClient } from "../../database/client.ts";
import { ifGiven, is, isTaken } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { internalBarcode } from "./barcode.ts";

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
const conflict = (kind: IdentifierKind) => new AppError(...conflicts[kind]);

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
  for (const candidate of candidates) if (isHeldByAnother(storeId, candidate)) throw conflict(candidate.kind);
}

function assertNoDuplicateProductIdentifiers(candidates: readonly IdentifierCandidate[]): void {
  const seen = { sku: new Set<string>(), barcode: new Set<string>() };
  for (const { kind, value } of candidates) {
    if (seen[kind].has(value)) throw conflict(kind);
    seen[kind].add(value);
  }
}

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
  if (isTaken(error, undefined, "sku")) return conflict("sku");
  return isTaken(error, undefined, "barcode") ? conflict("barcode") : error;
}

/** The barcode is not reserved; saving the product checks it again. */
export function proposeBarcode(storeId: string): string {
  for (let attempt = 0; attempt < 5; attempt++) {
    const barcode = internalBarcode();
    if (!isHeldByAnother(storeId, { kind: "barcode", value: barcode })) return barcode;
  }
  throw new AppError("BARCODE_FAILED", "Impossible de générer un code-barres unique.");
}
