// Tax rates. One that is no longer owed is deactivated, never deleted.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { wholeBps } from "../../../shared/pricing/amounts.ts";
import { rateCodeValue, taxCodePattern } from "../../../shared/pricing/taxes.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { ifGiven, is } from "../../database/layer/index.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { idSchema, requiredText } from "../../runtime/schemas.ts";

export interface TaxRateDto {
  id: string;
  name: string;
  code: string;
  rateBps: number;
  active: boolean;
  createdAt: Date;
  updatedAt: Date;
}

/** The code of a rate or of a category. */
export const taxCodeSchema = z
  .string()
  .trim()
  .min(1, "Code obligatoire.")
  .max(40, "Code trop long.")
  .toUpperCase()
  .regex(taxCodePattern, "Le code doit contenir uniquement lettres, chiffres, tirets ou underscore.");

/**
 * Takes whole basis points from 0 to 100 %, both included, so 12.5 is refused. There is no
 * `active` here: zod drops unknown keys, so an update leaves that state as it was.
 */
const taxRateSchema = z.object({
  name: requiredText("Nom", 120),
  code: taxCodeSchema,
  rateBps: z.int().min(0).max(wholeBps, "Le taux de taxe ne peut pas dépasser 100 %."),
});
export type TaxRateInput = z.input<typeof taxRateSchema>;

/**
 * A stored rate may lack a code; `rateCodeValue` then makes one from the id. The audit rows use
 * this mapping too, so they describe a rate by the same fields as the answers do.
 */
export const mapTaxRate = ({ id, name, code, rateBps, active, createdAt, updatedAt }: Row<"TaxRate">): TaxRateDto => ({
  id,
  name,
  code: rateCodeValue(code, id),
  rateBps,
  active,
  createdAt,
  updatedAt,
});

/** Active ones first. */
export function listTaxRates(token: string): TaxRateDto[] {
  const { storeId } = requireAuth(token, "taxes.read");
  const orderBy = { active: "desc", name: "asc", id: "asc" } as const;
  return getDatabaseClient().many("TaxRate", { storeId }, { orderBy }).map(mapTaxRate);
}

export function createTaxRate(token: string, rate: TaxRateInput): TaxRateDto {
  const { storeId, userId } = requireAuth(token, "taxes.create");
  // Parsed before the uniqueness check, which must compare the trimmed code in upper case:
  // "tva-18" has to meet a stored "TVA-18".
  const fields = taxRateSchema.parse(rate);
  return transaction(() => {
    ensureUniqueTaxRateCode(storeId, fields.code);
    const after = mapTaxRate(getDatabaseClient().insert("TaxRate", { ...fields, storeId }));
    writeAuditLog({ storeId, userId, action: "taxes.rate.created", entityType: "TaxRate", entityId: after.id, after });
    return after;
  });
}

export function updateTaxRate(token: string, rateId: string, rate: TaxRateInput): TaxRateDto {
  const session = requireAuth(token, "taxes.update");
  const fields = taxRateSchema.parse(rate);
  return transaction(() => {
    // Read before the write, because this row becomes the audit's state before the change.
    const stored = loadTaxRate(session.storeId, rateId);
    ensureUniqueTaxRateCode(session.storeId, fields.code, stored.id);
    return changeTaxRate(session, stored, fields, "taxes.rate.updated");
  });
}

/** The rate stays linked to its categories, but counts in none of them. */
export function deactivateTaxRate(token: string, rateId: string): TaxRateDto {
  // Deactivating has a permission of its own; the one for updating isn't asked for here.
  const session = requireAuth(token, "taxes.disable");
  // The present state isn't looked at, so deactivating an inactive rate succeeds and is audited
  // again.
  return transaction(() =>
    changeTaxRate(session, loadTaxRate(session.storeId, rateId), { active: false }, "taxes.rate.deactivated"),
  );
}

/**
 * Checks the form of the id as well, so callers can pass it on as they got it. A rate of another
 * store is reported as not found.
 */
const loadTaxRate = (storeId: string, id: string) =>
  assertFound(getDatabaseClient().one("TaxRate", { storeId, id: idSchema.parse(id) }), "Taux de taxe introuvable.");

/**
 * The common end of updating and deactivating. Call it inside a transaction, so that the change
 * and its audit row are kept or dropped together. `stored` must come from `loadTaxRate`, since the
 * update looks for the id alone and doesn't check the store.
 */
function changeTaxRate(
  { storeId, userId }: SessionContext,
  stored: Row<"TaxRate">,
  changes: Partial<Row<"TaxRate">>,
  action: string,
): TaxRateDto {
  const after = mapTaxRate(getDatabaseClient().updateOne("TaxRate", { id: stored.id }, changes));
  writeAuditLog({
    storeId,
    userId,
    action,
    entityType: "TaxRate",
    entityId: stored.id,
    before: mapTaxRate(stored),
    after,
  });
  return after;
}

/**
 * Deactivated rates count too, so a code is not freed by deactivating its rate. An update passes
 * the rate's own id to be left out, so that it can keep its code. Call it in the transaction that
 * writes.
 */
function ensureUniqueTaxRateCode(storeId: string, code: string, currentRateId?: string): void {
  if (getDatabaseClient().count("TaxRate", { storeId, code, id: is({ not: ifGiven(currentRateId) }) }) === 0) return;
  throw new AppError("TAX_RATE_CODE_CONFLICT", "Ce code de taux existe déjà.");
}
