// Creating and changing tax categories, and choosing the rates that they group.
import { z } from "zod";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuthToChange } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { ifGiven, is } from "../../database/layer/index.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { idSchema, optionalText, requiredText } from "../../runtime/schemas.ts";
import { mapTaxCategory, type TaxCategoryDto, taxCategoryInclude } from "./tax-categories.ts";
import { taxCodeSchema } from "./tax-rates.ts";

/**
 * Used for creating and for updating, so an update replaces the description too: left out, it
 * becomes null. `active` has no default here, which lets an update leave the stored value as it
 * is.
 */
const taxCategorySchema = z.object({
  name: requiredText("Nom", 120),
  code: taxCodeSchema,
  description: optionalText(300).default(null),
  active: z.boolean().optional(),
});
export type TaxCategoryInput = z.input<typeof taxCategorySchema>;

/**
 * An empty list is valid and removes all rates from the category.
 */
const assignRatesSchema = z.object({ categoryId: idSchema, rateIds: z.array(idSchema).max(20) });

const entityType = "TaxCategory";

export function createTaxCategory(token: string, category: TaxCategoryInput): TaxCategoryDto {
  const { storeId, userId } = requireAuthToChange(token, "taxes.create", "taxes.read");
  const fields = taxCategorySchema.parse(category);
  // The check of the code, the insert and the audit row share one transaction: if one of them
  // throws, none of it stays.
  const categoryId = transaction(() => {
    ensureUniqueTaxCategoryCode(storeId, fields.code);
    const { id, name, code, active } = getDatabaseClient().insert("TaxCategory", { ...fields, storeId });
    const after = { id, name, code, active };
    writeAuditLog({ storeId, userId, action: "taxes.category.created", entityType, entityId: id, after });
    return id;
  });
  // The inserted row comes without links, so the category is loaded again in the shape that the
  // answer needs.
  return loadTaxCategory(storeId, categoryId);
}

/** Products of a category that is made inactive keep it, and are no longer taxed. */
export function updateTaxCategory(token: string, categoryId: string, category: TaxCategoryInput): TaxCategoryDto {
  const { storeId, userId } = requireAuthToChange(token, "taxes.update", "taxes.read");
  const fields = taxCategorySchema.parse(category);
  const id = idSchema.parse(categoryId);
  transaction(() => {
    const db = getDatabaseClient();
    // Besides giving the audit its state before, this makes sure that the category belongs to the
    // store: the update below looks for the id alone.
    const before = loadTaxCategory(storeId, id);
    ensureUniqueTaxCategoryCode(storeId, fields.code, id);
    // Taken from the stored row and not from the input, where `active` may be missing.
    const { active } = db.updateOne("TaxCategory", { id }, fields);
    // Changes the settings just when this category is their default, so that the default is never
    // left pointing to a category made inactive here.
    if (!active) db.update("CompanySettings", { storeId, defaultTaxCategoryId: id }, { defaultTaxCategoryId: null });
    const after = loadTaxCategory(storeId, id);
    writeAuditLog({ storeId, userId, action: "taxes.category.updated", entityType, entityId: id, before, after });
  });
  return loadTaxCategory(storeId, id);
}

/** Replaces the category's rates; their order is kept. */
export function assignRatesToCategory(token: string, input: z.input<typeof assignRatesSchema>): TaxCategoryDto {
  const { storeId, userId } = requireAuthToChange(token, "taxes.update", "taxes.read");
  const { categoryId, rateIds: chosen } = assignRatesSchema.parse(input);
  // A set keeps the first place of each id, so [b, a, b] becomes [b, a]. The count below relies on
  // this: with [a, a] it would find one rate for two ids and refuse them.
  const rateIds = [...new Set(chosen)];
  transaction(() => {
    const db = getDatabaseClient();
    const { rates } = loadTaxCategory(storeId, categoryId);
    // Rates of another store aren't counted and so are refused like unknown ones. Inactive rates
    // are accepted. For an empty list, 0 < 0 is false and the change goes on.
    if (db.count("TaxRate", { storeId, id: is({ in: rateIds }) }) < rateIds.length) {
      throw new AppError("TAX_RATE_NOT_FOUND", "Un ou plusieurs taux sont introuvables.");
    }
    db.delete("TaxCategoryRate", { taxCategoryId: categoryId });
    // One at a time and in the order chosen: links are read back oldest first, so the order of
    // these inserts is the order of the rates.
    for (const taxRateId of rateIds) db.insert("TaxCategoryRate", { taxCategoryId: categoryId, taxRateId });
    writeAuditLog({
      storeId,
      userId,
      action: "taxes.category.rates.assigned",
      entityType,
      entityId: categoryId,
      before: { categoryId, rateIds: rates.map(({ id }) => id) },
      after: { categoryId, rateIds },
    });
  });
  return loadTaxCategory(storeId, categoryId);
}

/**
 * Asks for the store along with the id, so a category of another store is reported as not found.
 */
function loadTaxCategory(storeId: string, id: string): TaxCategoryDto {
  const category = getDatabaseClient().one("TaxCategory", { storeId, id }, { with: taxCategoryInclude });
  return mapTaxCategory(assertFound(category, "Catégorie de taxe introuvable."));
}

/**
 * Inactive categories count as well, so their codes stay taken. An update passes its own id,
 * without which a category that keeps its code would conflict with itself.
 */
function ensureUniqueTaxCategoryCode(storeId: string, code: string, currentCategoryId?: string): void {
  const others = { storeId, code, id: is({ not: ifGiven(currentCategoryId) }) };
  if (getDatabaseClient().count("TaxCategory", others) === 0) return;
  throw new AppError("TAX_CATEGORY_CODE_CONFLICT", "Ce code de catégorie existe déjà.");
}
