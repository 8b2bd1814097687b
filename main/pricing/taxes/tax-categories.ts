// A tax category groups the rates that apply to its products.

import type { Row } from "../../../schema/tables.ts";
import { decimalFromCents, sumOf } from "../../../shared/pricing/amounts.ts";
import { normalizeConfiguredTaxMode } from "../../../shared/pricing/taxes.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth } from "../../access/session/session.ts";
import { findSettingsByStore } from "../../access/settings/stored-settings.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { oldestFirst } from "../../database/layer/index.ts";
import { mapTaxRate, type TaxRateDto } from "./tax-rates.ts";

/** Loads the rates in the order they were added. */
export const taxCategoryInclude = {
  rateLinks: { with: { taxRate: true }, orderBy: oldestFirst },
} as const;

/**
 * The shape that `taxCategoryInclude` loads. A row read without it has no links, and the functions
 * below that look at rates would fail on it.
 */
export interface StoredTaxCategory extends Row<"TaxCategory"> {
  rateLinks: (Row<"TaxCategoryRate"> & { taxRate: Row<"TaxRate"> })[];
}

export interface TaxCategoryDto {
  id: string;
  name: string;
  code: string;
  description: string | null;
  active: boolean;
  createdAt: Date;
  updatedAt: Date;
  /** Active or not. */
  rates: TaxRateDto[];
}

export interface ProductTaxCategoryOption {
  id: string;
  name: string;
  code: string;
  active: boolean;
  isDefault: boolean;
  rateSummary: string;
  /** The tax that prices of this category include; 0 in a store whose prices are without taxes. */
  includedRateBps: number;
}

/** Active ones first. */
const listTaxCategoriesByStore = (storeId: string): StoredTaxCategory[] =>
  getDatabaseClient().many(
    "TaxCategory",
    { storeId },
    { with: taxCategoryInclude, orderBy: { active: "desc", name: "asc", id: "asc" } },
  );

/**
 * Picks the fields one by one, so that `storeId` and the link rows stay out of the answer.
 * Inactive rates are kept here, unlike in the summary and the included tax.
 */
export function mapTaxCategory(category: StoredTaxCategory): TaxCategoryDto {
  const { id, name, code, description, active, createdAt, updatedAt, rateLinks } = category;
  const rates = rateLinks.map(({ taxRate }) => mapTaxRate(taxRate));
  return { id, name, code, description, active, createdAt, updatedAt, rates };
}

export const listTaxCategories = (token: string): TaxCategoryDto[] =>
  listTaxCategoriesByStore(requireAuth(token, "taxes.read").storeId).map(mapTaxCategory);

/** What the forms of products and services offer. */
export function getProductTaxCategoryOptions(token: string): ProductTaxCategoryOption[] {
  const session = requireAuth(token);
  // Either permission is enough, because the forms of products and of services share these
  // options.
  if (!can(session, "products.read") && !can(session, "services.manage")) throw forbidden();
  const defaultId = findSettingsByStore(session.storeId)?.defaultTaxCategoryId;
  // Made once for the whole list, so that the settings and categories aren't read again for each
  // option.
  const includedRateBps = includedRates(session.storeId);
  return listTaxCategoriesByStore(session.storeId).map((category) => ({
    id: category.id,
    name: category.name,
    code: category.code,
    active: category.active,
    isDefault: category.id === defaultId,
    rateSummary: rateSummary(category),
    includedRateBps: includedRateBps({ taxable: true, taxCategoryId: category.id }),
  }));
}

/** Answers how much tax the price of a product includes. */
export function includedRates(
  storeId: string,
): (product: { taxable: unknown; taxCategoryId: string | null }) => number {
  // Settings and categories are read once, when the function is made. The function returned
  // answers from that state, so a later change needs a new one.
  const settings = findSettingsByStore(storeId);
  // In the other modes every product gets 0, and the categories aren't read at all.
  if (normalizeConfiguredTaxMode(settings?.taxMode) !== "INCLUDED") return () => 0;
  const active = listTaxCategoriesByStore(storeId).filter((category) => category.active);
  // An active category with rates of 1800 and 100 comes to 1900. Inactive categories get no entry,
  // and one without active rates comes to 0.
  const rates = new Map(active.map((category) => [category.id, sumOf(activeRates(category), "rateBps")]));
  // The default is used just for a product whose own category is null. One whose own category is
  // inactive finds no entry and gets 0 rather than the default's rates.
  return ({ taxable, taxCategoryId }) =>
    taxable ? (rates.get(taxCategoryId ?? settings?.defaultTaxCategoryId ?? "") ?? 0) : 0;
}

/**
 * Keeps the order of the links, which is the order in which the summary names the rates.
 */
const activeRates = ({ rateLinks }: StoredTaxCategory) =>
  rateLinks.map(({ taxRate }) => taxRate).filter((rate) => rate.active);

function rateSummary(category: StoredTaxCategory): string {
  const active = activeRates(category);
  if (active.length === 0) return "Aucun taux";
  // A basis point is a hundredth of a percent, as a cent is of a unit, so the formatter for cents
  // fits: 1800 becomes "18.00", and two rates read "TVA 18.00 % + CSS 1.00 %".
  return active.map(({ name, rateBps }) => `${name} ${decimalFromCents(rateBps)} %`).join(" + ");
}
