import { applyBps, sumOf, wholeBps } from "./amounts.ts";

export type TaxMode = "DISABLED" | "ADDED" | "INCLUDED";

export interface ResolvedTaxRate {
  id: string;
  name: string;
  code: string;
  rateBps: number;
}

export type TaxedRate = Pick<ResolvedTaxRate, "name" | "code" | "rateBps">;

export interface TaxLine {
  taxName: string;
  taxCode: string;
  rateBps: number;
  /** The amount without tax that the rate was applied to. */
  baseAmountCents: number;
  taxAmountCents: number;
}

export interface TaxResult {
  subtotalBeforeTaxCents: number;
  taxTotalCents: number;
  totalCents: number;
  taxLines: TaxLine[];
}

export interface CartTaxLine {
  lineKey: string;
  amountCents: number;
  rates: readonly TaxedRate[];
}

export interface CartTaxResult extends TaxResult {
  lines: (TaxResult & { lineKey: string })[];
}

/** Null for an unknown mode. Older databases hold "ADVANCED", which behaves like INCLUDED. */
export function mapStoredTaxMode(text: string | null | undefined): TaxMode | null {
  if (text === "ADDED" || text === "INCLUDED" || text === "DISABLED") return text;
  return text === "ADVANCED" ? "INCLUDED" : null;
}

export const normalizeConfiguredTaxMode = (text: string | null | undefined): TaxMode =>
  mapStoredTaxMode(text) ?? "DISABLED";

/** What the code of a rate or of a category is made of. */
export const taxCodePattern = /^[A-Z0-9_-]+$/;

/** The code of a rate; older rates have none and are told apart by their id. */
export const rateCodeValue = (code: string | null, id: string): string => code || `UNSET-${id.slice(-6).toUpperCase()}`;

/** Returns the rates that produce tax, in the order of their tax lines. */
export function sortRates<Rate extends TaxedRate>(rates: readonly Rate[]): Rate[] {
  return rates
    .filter((rate) => rate.rateBps > 0)
    .sort((one, other) => one.code.localeCompare(other.code) || one.name.localeCompare(other.name));
}

export function calculateTaxes({
  amountCents,
  mode,
  rates,
}: {
  amountCents: number;
  mode: TaxMode;
  rates: readonly TaxedRate[];
}): TaxResult {
  const amount = Math.max(0, amountCents);
  const sorted = sortRates(rates);
  if (mode === "DISABLED" || amount === 0 || sorted.length === 0) {
    return { subtotalBeforeTaxCents: amount, taxTotalCents: 0, totalCents: amount, taxLines: [] };
  }
  if (mode === "ADDED") {
    const taxLines = sorted.map((rate) => taxLine(rate, amount, calculateAddedTax(amount, rate.rateBps)));
    const taxTotalCents = sumOf(taxLines, "taxAmountCents");
    return { subtotalBeforeTaxCents: amount, taxTotalCents, totalCents: amount + taxTotalCents, taxLines };
  }
  const rateTotalBps = sumOf(sorted, "rateBps");
  const subtotalBeforeTaxCents = withoutIncludedTax(amount, rateTotalBps);
  const taxTotalCents = amount - subtotalBeforeTaxCents;
  return {
    subtotalBeforeTaxCents,
    taxTotalCents,
    totalCents: amount,
    taxLines: allocateIncludedTaxes(subtotalBeforeTaxCents, taxTotalCents, sorted),
  };
}

export const withoutIncludedTax = (amountCents: number, rateTotalBps: number): number =>
  Math.round((amountCents * wholeBps) / (wholeBps + rateTotalBps));

const calculateAddedTax = (baseCents: number, rateBps: number): number =>
  baseCents <= 0 || rateBps <= 0 ? 0 : applyBps(baseCents, rateBps);

/**
 * Splits the tax included in an amount over its rates: each gets its whole cents, and the largest remainders one more.
 * With rates near 100 % the whole cents can exceed the tax, in which case nothing is taken back.
 */
function allocateIncludedTaxes(baseAmountCents: number, taxTotalCents: number, rates: readonly TaxedRate[]): TaxLine[] {
  if (baseAmountCents <= 0 || taxTotalCents <= 0) return [];
  const lines = rates.map((rate) =>
    taxLine(rate, baseAmountCents, Math.floor((baseAmountCents * rate.rateBps) / wholeBps)),
  );
  const remainder = (line: TaxLine) => (baseAmountCents * line.rateBps) % wholeBps;
  const ranked = lines.toSorted((one, other) => remainder(other) - remainder(one));
  const left = Math.max(0, taxTotalCents - sumOf(lines, "taxAmountCents"));
  for (const [rank, line] of ranked.entries()) {
    line.taxAmountCents += Math.ceil(Math.max(0, left - rank) / ranked.length);
  }
  return lines;
}

const taxLine = (rate: TaxedRate, baseAmountCents: number, taxAmountCents: number): TaxLine => ({
  taxName: rate.name,
  taxCode: rate.code,
  rateBps: rate.rateBps,
  baseAmountCents,
  taxAmountCents,
});

/** Every line is taxed and rounded by itself; the cart only adds up. */
export function calculateCartTaxes({ mode, lines }: { mode: TaxMode; lines: readonly CartTaxLine[] }): CartTaxResult {
  const taxed = lines.map((line) => ({ lineKey: line.lineKey, ...calculateTaxes({ ...line, mode }) }));
  return {
    lines: taxed,
    subtotalBeforeTaxCents: sumOf(taxed, "subtotalBeforeTaxCents"),
    taxTotalCents: sumOf(taxed, "taxTotalCents"),
    totalCents: sumOf(taxed, "totalCents"),
    taxLines: mergeTaxLines(taxed.flatMap((line) => line.taxLines)),
  };
}

/** One line for each code and rate, as a receipt shows them. */
function mergeTaxLines(taxLines: readonly TaxLine[]): TaxLine[] {
  const merged = new Map<string, TaxLine>();
  for (const line of taxLines) {
    const key = `${line.rateBps} ${line.taxCode}`;
    const known = merged.get(key);
    if (known) {
      known.baseAmountCents += line.baseAmountCents;
      known.taxAmountCents += line.taxAmountCents;
    } else {
      merged.set(key, { ...line });
    }
  }
  return [...merged.values()].sort(
    (one, other) => one.taxCode.localeCompare(other.taxCode) || one.taxName.localeCompare(other.taxName),
  );
}
