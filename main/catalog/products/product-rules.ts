// The checks that run before a product or service is saved.
import type { ItemKind, Row } from "../../../schema/tables.ts";
import { forbidden } from "../../access/identity.ts";
import { can, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import type { ProductInput, VariantInput } from "./product-payload.ts";

/**
 * Where the checks below accept null in its place, null means that the product is new.
 */
export type StoredProduct = Row<"Product"> & { variants: Row<"ProductVariant">[] };

export function assertServiceHasNoStock(input: ProductInput): void {
  const { variants, stockQuantity, lowStockThreshold, purchasePriceCents, supplierId } = input;
  // Zero passes like an absent value, which matters because the form schema fills in 0 for both
  // stock numbers and an empty list for the variants.
  if (variants.length > 0 || stockQuantity || lowStockThreshold || purchasePriceCents || supplierId) {
    throw new AppError(
      "SERVICE_STOCK_NOT_ALLOWED",
      "Un service ne peut pas avoir de stock, de variantes, de fournisseur ou de prix d’achat.",
    );
  }
}

/**
 * The pair is resolved and saved as a whole: a category goes only with a taxable product.
 */
export interface TaxTreatment {
  taxable: boolean;
  taxCategoryId: string | null;
}

/** Takes the treatment from the form, or else the stored one. When taxes are enabled, a choice is required. */
export function resolveTaxTreatment(
  input: Pick<ProductInput, "taxable" | "taxCategoryId">,
  stored: TaxTreatment | null,
  taxesEnabled: boolean,
): TaxTreatment {
  // False is a choice as well; only an absent value means that the form did not answer.
  const isChosen = input.taxable !== undefined;
  const taxable = input.taxable ?? stored?.taxable ?? false;
  // The category comes from the same source as the flag. A form that says taxable without naming a
  // category does not inherit the stored one, and with taxes enabled it is refused.
  const taxCategoryId = (isChosen ? input.taxCategoryId : stored?.taxCategoryId) ?? null;
  // With taxes enabled the stored treatment is not enough, so even an unchanged product must be
  // sent with its choice. Not taxable without a category is complete.
  const isIncomplete = taxesEnabled && (!isChosen || (taxable && !taxCategoryId));
  // Applies with taxes off too: a category sent without the flag is refused, not silently dropped
  // in favour of the stored one.
  const isContradictory = (!isChosen && input.taxCategoryId) || (!taxable && taxCategoryId);
  if (isIncomplete || isContradictory) {
    throw new AppError("PRODUCT_TAX_SELECTION_REQUIRED", "Sélectionnez le régime fiscal du produit.");
  }
  return { taxable, taxCategoryId };
}

export function assertProductRelationsBelongToStore(
  storeId: string,
  kind: ItemKind,
  { categoryId, supplierId }: { categoryId: string | null; supplierId: string | null },
  stored: StoredProduct | null,
): void {
  // Store, kind and deletion are part of the lookup, so a category of another store, a service
  // category on a product and a deleted one all fail in the same way as an unknown id.
  const db = getDatabaseClient();
  // A product may keep a category and a supplier that have since been deactivated.
  const category = categoryId && db.one("Category", { id: categoryId, storeId, kind, deletedAt: null });
  if (categoryId && !(category && (category.active || categoryId === stored?.categoryId))) {
    throw new AppError("PRODUCT_CATEGORY_INVALID", "Catégorie invalide pour ce magasin.");
  }
  if (!supplierId) return;
  const supplier = db.one("Supplier", { id: supplierId, storeId, deletedAt: null });
  if (!supplier || !(supplier.isActive || supplierId === stored?.supplierId)) {
    throw new AppError("PRODUCT_SUPPLIER_INVALID", "Fournisseur invalide pour ce magasin.");
  }
}

/**
 * Unlike the categories and suppliers above, an inactive tax category may stay on a product only
 * while taxes are off. Once they are enabled, saving it again is refused even if nothing changed.
 */
export function assertTaxCategoryUsable(
  storeId: string,
  taxCategoryId: string | null,
  stored: StoredProduct | null,
  taxesEnabled: boolean,
): void {
  if (!taxCategoryId) return;
  const category = getDatabaseClient().one("TaxCategory", { id: taxCategoryId, storeId });
  if (!category) throw new AppError("TAX_CATEGORY_NOT_FOUND", "Catégorie de taxe introuvable.");
  const isKept = !taxesEnabled && stored?.taxCategoryId === taxCategoryId;
  if (!category.active && !isKept) throw new AppError("TAX_CATEGORY_INACTIVE", "Catégorie de taxe inactive.");
}

/** Disabling a product and changing its prices each need their own permission. */
export function assertMayChange(session: SessionContext, input: ProductInput, stored: StoredProduct | null): void {
  const { active, salePriceCents, purchasePriceCents } = input;
  const mayDisable = can(session, "products.disable");
  if (!stored) {
    // Otherwise a user without the right to disable could get the same result by creating the
    // product inactive.
    if (!active && !mayDisable) throw forbidden("Permission insuffisante pour créer un produit inactif.");
    // The prices of a new product need no permission of their own; those checks compare with
    // stored values.
    return;
  }
  if (active !== stored.active && !mayDisable) {
    throw forbidden("Permission insuffisante pour désactiver ou réactiver un produit.");
  }
  if (salePriceCents !== stored.salePriceCents && !can(session, "products.price.update")) {
    throw forbidden("Permission insuffisante pour modifier le prix produit.");
  }
  // An omitted cost is no change, while an explicit 0 against a stored 500 is one.
  const costChanges = purchasePriceCents !== undefined && purchasePriceCents !== stored.purchasePriceCents;
  if (costChanges && !can(session, "products.cost.update")) {
    throw forbidden("Permission insuffisante pour modifier le prix d'achat.");
  }
}

/** The form sends every variant; those that come back as they were need no permission. */
export function assertMayChangeVariant(
  session: SessionContext,
  { id, active, priceCents, imageData, stockQuantity: _, ...fields }: VariantInput,
  stored: StoredProduct | null,
): void {
  // An id that is absent or matches no stored variant is treated here as a new variant.
  const before = stored?.variants.find((variant) => variant.id === id);
  // Covers whatever was not taken out above, so a field added to the variant schema is compared
  // without a change here. Stock is left out and never counts as a change.
  const names = Object.keys(fields) as (keyof typeof fields)[];
  const changesPrice = before !== undefined && priceCents !== before.priceCents;
  // An image is not compared with the stored one: sending data or null counts as a change, and
  // only leaving it out does not.
  const changesFields =
    before !== undefined && (imageData !== undefined || names.some((name) => fields[name] !== before[name]));
  if (!before && !can(session, "variants.create")) {
    throw forbidden("Permission insuffisante pour créer une variante.");
  }
  if (before && active !== before.active && !can(session, "variants.disable")) {
    throw forbidden("Permission insuffisante pour désactiver ou réactiver une variante.");
  }
  // A new price needs this permission and the price permission below. Going from null, the
  // product's price, to 10 is such a change; the price of a new variant is not.
  if ((changesFields || changesPrice) && !can(session, "variants.update")) {
    throw forbidden("Permission insuffisante pour modifier une variante.");
  }
  if (changesPrice && !can(session, "products.price.update")) {
    throw forbidden("Permission insuffisante pour modifier le prix produit.");
  }
}

/** A product with variants has no stock of its own. */
export function assertStockFitsVariants(input: ProductInput, stored: StoredProduct | null): void {
  if (input.variants.length === 0) return;
  if (input.stockQuantity) {
    throw selectVariant("Le stock initial doit être enregistré sur les variantes, pas sur le produit principal.");
  }
  // A product that already has variants is exempt, since its stock is that of the variants. A
  // simple one with 3 in stock must first be brought to zero.
  if (stored && !stored.hasVariants && stored.stockQuantity > 0) {
    throw selectVariant("Ajustez le stock simple à zéro avant d’ajouter des variantes à ce produit.");
  }
}

const selectVariant = (message: string) => new AppError("PRODUCT_HAS_VARIANTS_SELECT_VARIANT", message);
