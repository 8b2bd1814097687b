// Whether and how a store charges taxes.
import { z } from "zod";
import { normalizeConfiguredTaxMode, type TaxMode } from "../../../shared/pricing/taxes.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { optionalIdSchema } from "../../runtime/schemas.ts";

/**
 * `enabled` and `mode` tell the same thing twice: taxes are enabled exactly when the mode isn't
 * "DISABLED".
 */
export interface TaxSettingsDto {
  enabled: boolean;
  mode: TaxMode;
  showTaxOnReceipt: boolean;
  defaultTaxCategoryId: string | null;
  defaultTaxCategoryName: string | null;
}

/**
 * "DISABLED" can't be sent as a mode; `enabled: false` is the way to it. A mode is required even
 * then.
 */
const taxSettingsSchema = z.object({
  enabled: z.boolean(),
  mode: z.enum(["ADDED", "INCLUDED"]),
  showTaxOnReceipt: z.boolean(),
  /** Leaving it out clears the default. */
  defaultTaxCategoryId: optionalIdSchema,
});
export type TaxSettingsInput = z.input<typeof taxSettingsSchema>;

export const getTaxSettings = (token: string): TaxSettingsDto =>
  mapTaxSettings(loadTaxSettings(requireAuth(token, "taxes.read").storeId));

export function updateTaxSettings(token: string, settings: TaxSettingsInput): TaxSettingsDto {
  const { storeId, userId } = requireAuth(token, "taxes.update");
  const { enabled, mode, ...fields } = taxSettingsSchema.parse(settings);
  return transaction(() => {
    const stored = loadTaxSettings(storeId);
    // Skipped when no default is given, which is how the default gets cleared.
    if (fields.defaultTaxCategoryId) assertCanBeDefault(storeId, fields.defaultTaxCategoryId);
    // The mode sent is not kept while taxes are off: `enabled: false` with "INCLUDED" stores
    // "DISABLED", so switching them on again needs the mode anew.
    const taxMode = enabled ? mode : "DISABLED";
    getDatabaseClient().updateOne("CompanySettings", { id: stored.id }, { ...fields, taxMode });
    // Loaded again because the answer names the default category, and that name comes from the
    // joined row.
    const after = mapTaxSettings(loadTaxSettings(storeId));
    writeAuditLog({
      storeId,
      userId,
      action: "taxes.settings.updated",
      entityType: "CompanySettings",
      entityId: stored.id,
      before: mapTaxSettings(stored),
      after,
    });
    return after;
  });
}

/**
 * Joins the default category for its name. A store without a settings row gets an error; no row is
 * created for it.
 */
const loadTaxSettings = (storeId: string) =>
  assertFound(
    getDatabaseClient().one("CompanySettings", { storeId }, { with: { defaultTaxCategory: true } }),
    "Paramètres taxes introuvables.",
  );

/**
 * Derives `enabled` from the stored mode, so the two can't disagree. The name is null when there
 * is no default category.
 */
function mapTaxSettings(row: ReturnType<typeof loadTaxSettings>): TaxSettingsDto {
  const mode = normalizeConfiguredTaxMode(row.taxMode);
  return {
    enabled: mode !== "DISABLED",
    mode,
    showTaxOnReceipt: row.showTaxOnReceipt,
    defaultTaxCategoryId: row.defaultTaxCategoryId,
    defaultTaxCategoryName: row.defaultTaxCategory?.name ?? null,
  };
}

/**
 * Looks within the store, so another store's category counts as not found. A missing category and
 * an inactive one give different errors. Call it before the settings are written.
 */
function assertCanBeDefault(storeId: string, id: string): void {
  const category = getDatabaseClient().one("TaxCategory", { storeId, id });
  if (assertFound(category, "Catégorie de taxe par défaut introuvable.").active) return;
  throw new AppError("TAX_CATEGORY_INACTIVE", "La catégorie de taxe par défaut doit être active.");
}
