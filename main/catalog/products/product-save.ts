// Creates or changes a product or service with its variants, images and first stock, all or nothing.
import type { ItemKind } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { findSettingsByStore } from "../../access/settings/stored-settings.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { type CatalogImageChange, type NextImagePath, withCatalogImageChanges } from "../images/image-changes.ts";
import { supplyStockInternal, syncProductAggregateStock } from "../stock/stock-ledger.ts";
import { mapProduct, type ProductDetail } from "./product-detail.ts";
import {
  assertNewCodesCanBeScanned,
  assertStoreProductIdentifiersAvailable,
  collectIdentifierCandidates,
  mapProductPersistenceError,
  proposeBarcode,
} from "./product-identifiers.ts";
import { type ProductInput, type ProductPayload, parseProductInput, type VariantInput } from "./product-payload.ts";
import { canSeeCost } from "./product-queries.ts";
import {
  assertMayChange,
  assertMayChangeVariant,
  assertProductRelationsBelongToStore,
  assertServiceHasNoStock,
  assertStockFitsVariants,
  assertTaxCategoryUsable,
  resolveTaxTreatment,
  type StoredProduct,
} from "./product-rules.ts";
import { findProductById, type Product } from "./products.ts";

/**
 * Checks what needs no write first, then prepares the images and runs persist in a transaction.
 * requireAuth gets no permission name, because the right one depends on the kind of the stored
 * row, which is known only after findStored.
 */
export async function saveProduct(token: string, payload: ProductPayload): Promise<ProductDetail> {
  const session = requireAuth(token);
  const input = parseProductInput(payload);
  const stored = findStored(session.storeId, input.id);
  // The stored kind wins over the sent one, and a new item without a kind is a PRODUCT. A stored
  // service sent as "PRODUCT" therefore still needs services.manage, and is then refused because
  // the kinds differ.
  const kind = stored?.kind ?? input.kind ?? "PRODUCT";
  if (!can(session, neededPermission(kind, stored))) throw forbidden();
  if (input.kind !== undefined && input.kind !== kind) throw kindIsImmutable();
  if (kind === "SERVICE") assertServiceHasNoStock(input);
  try {
    // The callback receives one next path for each entry of imageChanges, in the same order. The
    // transaction opens inside it, so the database work starts only once those paths are known.
    const product = await withCatalogImageChanges(imageChanges(input, stored), (imagePaths) =>
      transaction(() => persist(session, kind, input, imagePaths)),
    );
    return mapProduct(product, canSeeCost(session));
  } catch (error) {
    // Errors thrown inside persist, its own AppErrors included, pass through this mapping; those
    // thrown before the try block reach the caller unchanged.
    throw mapProductPersistenceError(error);
  }
}

/**
 * Only proposes a code: no product is written here, and saveProduct checks the identifiers again
 * when the code is sent back.
 */
export function generateBarcode(token: string): { barcode: string } {
  return { barcode: proposeBarcode(requireAuth(token, "products.create").storeId) };
}

/** Includes deleted variants, which keep their identifiers and image paths. */
function findStored(storeId: string, id: string | undefined): StoredProduct | null {
  // Without an id the save is a creation. An id that is unknown, deleted or of another store ends
  // in the same error, so it can't turn into a creation.
  if (id === undefined) return null;
  const stored = getDatabaseClient().one("Product", { id, storeId, deletedAt: null }, { with: { variants: true } });
  return assertFound(stored, "Produit introuvable.");
}

/**
 * One permission covers both creating and changing services, while products have one for each.
 */
function neededPermission(kind: ItemKind, stored: StoredProduct | null) {
  if (kind === "SERVICE") return "services.manage";
  return stored ? "products.update" : "products.create";
}

const kindIsImmutable = () =>
  new AppError("PRODUCT_KIND_IMMUTABLE", "Le type produit ou service ne peut pas être modifié.");

/**
 * The product's own image comes first, then one entry per sent variant in the order of the input.
 * persist takes the paths apart by position, so both must change together. A new variant has no
 * id, matches no stored one and gets an undefined currentPath.
 */
const imageChanges = (input: ProductInput, stored: StoredProduct | null): CatalogImageChange[] => [
  { imageData: input.imageData, scope: "product", currentPath: stored?.imagePath },
  ...input.variants.map(({ id, imageData }) => ({
    imageData,
    scope: "variant" as const,
    currentPath: stored?.variants.find((variant) => variant.id === id)?.imagePath,
  })),
];

/**
 * Does all the writing of a save, inside the transaction of saveProduct: an error at any step,
 * even after the last write, undoes the earlier ones. The product row comes first, since variants
 * and stock movements need its id.
 */
function persist(
  session: SessionContext,
  kind: ItemKind,
  sent: ProductInput,
  [imagePath, ...variantImagePaths]: readonly NextImagePath[],
): Product {
  const { storeId, userId } = session;
  // Read again: it may have changed while the images were written.
  const stored = findStored(storeId, sent.id);
  // Whoever may not see the cost was given 0 instead, and sends that back.
  const input = stored && !canSeeCost(session) ? { ...sent, purchasePriceCents: undefined } : sent;
  // saveProduct compared the kind with its own earlier read; this compares it with the row just
  // read in the transaction.
  if (stored && stored.kind !== kind) throw kindIsImmutable();
  const values = checkedValues(session, kind, input, stored);

  const product = writeProduct(storeId, stored, { ...values, imagePath });
  // For an existing product the sent stockQuantity creates no movement, so a form that sends its
  // old figure back doesn't add it again.
  if (!stored) supplyFirstStock(session, { productId: product.id }, input.stockQuantity, "Stock initial produit");
  // The index pairs each variant with its path, because the product's path was already split off:
  // variant 0 has the second entry of imageChanges.
  input.variants.forEach((variant, index) => {
    saveVariant(session, product.id, variant, variantImagePaths[index], stored);
  });
  // Must follow the loop, so that the new variants and their first stock are already there.
  syncProductAggregateStock(product.id);
  // `stored` was read before the writes, so it still has the old codes. A creation has none, which
  // leaves every sent code to count as new.
  const codesBefore = stored ? collectIdentifierCandidates(stored) : [];
  assertNewCodesCanBeScanned(storeId, collectIdentifierCandidates(input), codesBefore);

  // Read back with its relations, since the row from writeProduct predates the variants and the
  // stock written after it.
  const saved = assertFound(findProductById(storeId, product.id), "Produit introuvable après sauvegarde.");
  writeAuditLog({
    storeId,
    userId,
    action: `${kind === "SERVICE" ? "services" : "products"}.${stored ? "updated" : "created"}`,
    entityType: "Product",
    entityId: product.id,
    before: stored && auditSnapshot(stored),
    after: auditSnapshot(saved),
  });
  return saved;
}

/** What the product form can change. Stock has movements, and audit rows, of its own. */
const auditSnapshot = (product: StoredProduct) => ({
  kind: product.kind,
  name: product.name,
  description: product.description,
  sku: product.sku,
  barcode: product.barcode,
  salePriceCents: product.salePriceCents,
  purchasePriceCents: product.purchasePriceCents,
  categoryId: product.categoryId,
  supplierId: product.supplierId,
  taxCategoryId: product.taxCategoryId,
  taxable: product.taxable,
  lowStockThreshold: product.lowStockThreshold,
  active: product.active,
  imagePath: product.imagePath,
  variants: product.variants
    .filter(({ deletedAt }) => !deletedAt)
    .map(({ productId, storeId, stockQuantity, createdAt, updatedAt, deletedAt, syncStatus, ...variant }) => variant),
});

/** Runs every check and returns the column values to write. */
function checkedValues(session: SessionContext, kind: ItemKind, input: ProductInput, stored: StoredProduct | null) {
  const { storeId } = session;
  const { taxMode } = assertFound(findSettingsByStore(storeId), "Paramètres taxes introuvables.");
  const taxesEnabled = taxMode !== "DISABLED";
  const tax = resolveTaxTreatment(input, stored, taxesEnabled);
  // A service sent without categoryId keeps its section, while a product sent without one loses
  // its category. With "c1" stored, undefined gives "c1" for a service and null for a product; an
  // explicit null clears both.
  const keepsSection = kind === "SERVICE" && input.categoryId === undefined;
  const categoryId = (keepsSection ? stored?.categoryId : input.categoryId) ?? null;
  assertProductRelationsBelongToStore(storeId, kind, { categoryId, supplierId: input.supplierId }, stored);
  assertStoreProductIdentifiersAvailable(storeId, collectIdentifierCandidates(input));
  assertTaxCategoryUsable(storeId, tax.taxCategoryId, stored, taxesEnabled);
  if (kind === "PRODUCT") assertMayChange(session, input, stored);
  for (const variant of input.variants) assertMayChangeVariant(session, variant, stored);
  assertStockFitsVariants(input, stored);
  // Takes out what isn't a column to write from the form: the id, the image data, the variants,
  // and the stock, which goes through supplyFirstStock. `kind` and `categoryId` come last so that
  // the resolved values replace the sent ones.
  const { id: _, imageData, stockQuantity, variants, ...fields } = input;
  return { ...fields, ...tax, kind, categoryId };
}

type ProductValues = ReturnType<typeof checkedValues> & { imagePath: NextImagePath };

/** Never changes existing stock; only stock movements do that. */
function writeProduct(storeId: string, stored: StoredProduct | null, values: ProductValues) {
  const db = getDatabaseClient();
  if (!stored) return db.insert("Product", { ...values, storeId });
  // undefined leaves the stock column as it is, whereas a service is set to 0 on each change.
  const stockQuantity = values.kind === "SERVICE" ? 0 : undefined;
  return db.updateOne("Product", { id: stored.id }, { ...values, stockQuantity });
}

/**
 * Changes the variant when an id is sent, otherwise adds one. The sent stock counts only for an
 * added variant, even when the product itself already existed.
 */
function saveVariant(
  session: SessionContext,
  productId: string,
  { id, imageData: _, stockQuantity, ...fields }: VariantInput,
  imagePath: NextImagePath,
  stored: StoredProduct | null,
): void {
  const db = getDatabaseClient();
  if (id !== undefined) {
    // The id is looked up among the variants of the stored product, because the update below
    // selects by id alone and would otherwise reach a variant of another product. In a creation
    // `stored` is null, so there is nothing to find.
    assertFound(
      stored?.variants.some((variant) => variant.id === id),
      "Variante introuvable.",
    );
    db.updateOne("ProductVariant", { id }, { ...fields, imagePath });
    return;
  }
  const variant = db.insert("ProductVariant", { ...fields, imagePath, productId, storeId: session.storeId });
  supplyFirstStock(session, { productId, variantId: variant.id }, stockQuantity, "Stock initial variante");
}

function supplyFirstStock(
  { storeId, userId }: SessionContext,
  target: { productId: string; variantId?: string },
  quantity: number,
  reason: string,
): void {
  // An item that starts empty gets no movement at all.
  if (quantity === 0) return;
  supplyStockInternal({ ...target, storeId, quantity, reason, reference: "INITIAL_STOCK", createdById: userId });
}
