// Which rates tax which line of a ticket, as the store's settings and tax categories stand now.
import {
  normalizeConfiguredTaxMode,
  type ResolvedTaxRate,
  rateCodeValue,
  type TaxMode,
} from "../../../shared/pricing/taxes.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { assertFound } from "../../runtime/errors.ts";
import { productsAwaitingTax } from "../../sync/awaited-links.ts";
import { taxCategoryInclude } from "./tax-categories.ts";

export interface TaxableLine {
  lineKey: string;
  productId: string;
  /** After promotions and discounts. */
  amountCents: number;
  quantity: number;
  taxable: boolean;
  /** The product's own; null stands for the store's default category. */
  taxCategoryId: string | null;
}

export interface TaxConfigurationLine extends Omit<TaxableLine, "productId" | "taxCategoryId"> {
  effectiveTaxCategoryId: string | null;
  rates: ResolvedTaxRate[];
}

/** Can be handed to `calculateCartTaxes` as it is. */
export interface TaxConfiguration {
  mode: TaxMode;
  showTaxOnReceipt: boolean;
  defaultTaxCategoryId: string | null;
  lines: TaxConfigurationLine[];
}

/** A line whose own category is inactive or has not arrived is not taxed: the default doesn't stand in for it. */
export function resolveTaxConfiguration(storeId: string, lines: readonly TaxableLine[]): TaxConfiguration {
  const { taxMode, showTaxOnReceipt, defaultTaxCategoryId } = assertFound(
    getDatabaseClient().one("CompanySettings", { storeId }),
    "Paramètres taxes introuvables.",
  );
  const withoutOwn = lines.filter(({ taxable, taxCategoryId }) => taxable && !taxCategoryId);
  const awaitingTheirs = productsAwaitingTax(withoutOwn.map(({ productId }) => productId));
  const categoryOf = ({ taxable, taxCategoryId, productId }: TaxableLine) =>
    taxable && !awaitingTheirs.has(productId) ? (taxCategoryId ?? defaultTaxCategoryId) : null;
  const ratesByCategory = readActiveRates(storeId, [...new Set(lines.flatMap((line) => categoryOf(line) ?? []))]);
  return {
    mode: normalizeConfiguredTaxMode(taxMode),
    showTaxOnReceipt,
    defaultTaxCategoryId,
    lines: lines.map((line) => {
      const { lineKey, amountCents, quantity, taxable } = line;
      const effectiveTaxCategoryId = categoryOf(line);
      const rates = ratesByCategory.get(effectiveTaxCategoryId) ?? [];
      return { lineKey, amountCents, quantity, taxable, effectiveTaxCategoryId, rates };
    }),
  };
}

/** The active rates of those of the categories that are active. */
function readActiveRates(storeId: string, categoryIds: readonly string[]): Map<string | null, ResolvedTaxRate[]> {
  if (categoryIds.length === 0) return new Map();
  const categories = getDatabaseClient().many(
    "TaxCategory",
    { storeId, active: true, id: is({ in: categoryIds }) },
    { with: taxCategoryInclude },
  );
  return new Map(
    categories.map((category) => [
      category.id,
      category.rateLinks
        .map(({ taxRate }) => taxRate)
        .filter(({ active }) => active)
        .map(({ id, name, code, rateBps }) => ({ id, name, code: rateCodeValue(code, id), rateBps })),
    ]),
  );
}
