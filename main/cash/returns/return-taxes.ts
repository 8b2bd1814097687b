// The taxes that a return gives back, rate by rate.
import type { Row } from "../../../schema/tables.ts";
import { sumCents, sumOf } from "../../../shared/pricing/amounts.ts";
import { mapStoredTaxMode } from "../../../shared/pricing/taxes.ts";
import { allocateCentsByWeight, alreadyReturned, nextShareCents, prorateCents, splitCents } from "./proration.ts";
import type { ReturnPreview, ReturnPreviewItem } from "./return-preview.ts";
import type { ReturnableLine, ReturnableSale } from "./returnable-sale.ts";

type ReturnTaxLine = Omit<Row<"ReturnTaxLine">, "id" | "returnId" | "createdAt">;

export function buildReturnTaxLines(sale: ReturnableSale, preview: ReturnPreview): ReturnTaxLine[] {
  const hasLineTaxes = sale.items.some(({ taxLines }) => taxLines.length > 0);
  const lines = hasLineTaxes ? fromLineTaxes(sale, preview) : fromSaleTaxes(sale, preview.taxAmountCents);
  return lines.filter(({ taxAmountCents }) => taxAmountCents > 0);
}

const rateKey = (line: ReturnTaxLine): string =>
  [line.taxCodeSnapshot, line.rateBpsSnapshot, mapStoredTaxMode(line.taxModeSnapshot), line.taxNameSnapshot].join(":");

/**
 * For each rate of the returned lines: what is due once this return is made, less what earlier returns have stored.
 * Three pieces with 10 cents of tax, returned one by one, give back 3, then 7 - 3 = 4, then 10 - 7 = 3.
 */
function fromLineTaxes(sale: ReturnableSale, { items, taxAmountCents }: ReturnPreview): ReturnTaxLine[] {
  const requested = new Map(items.filter((item) => item.quantityToReturn > 0).map((item) => [item.saleItemId, item]));
  const due = sale.items.flatMap((line) => taxesDue(line, requested.get(line.id)));
  const stored = sale.returns.flatMap(({ taxLines }) => taxLines);
  const rates = sale.items.filter(({ id }) => requested.has(id)).flatMap(({ taxLines }) => taxLines);
  const rests = [...new Map(rates.map((rate) => [rateKey(rate), rate]))].map(([key, rate]) => {
    const ofRate = (lines: readonly ReturnTaxLine[]) => lines.filter((line) => rateKey(line) === key);
    const rest = (field: "taxAmountCents" | "taxableAmountCents") =>
      Math.max(0, sumOf(ofRate(due), field) - sumOf(ofRate(stored), field));
    return taxLine(rate, rate.taxModeSnapshot, rest("taxableAmountCents"), rest("taxAmountCents"));
  });
  // After a cancelled return, a rate may already have got a cent more than is due. The others then take that much less.
  const taxes = allocateCentsByWeight(
    taxAmountCents,
    rests.map((line) => line.taxAmountCents),
  );
  return rests
    .map((line, index) => ({ ...line, taxAmountCents: taxes[index] ?? 0 }))
    .sort(
      (one, other) =>
        one.taxCodeSnapshot.localeCompare(other.taxCodeSnapshot) ||
        one.taxNameSnapshot.localeCompare(other.taxNameSnapshot),
    );
}

/** The taxes of everything that is back of a line, this return included. */
function taxesDue(line: ReturnableLine, requested: ReturnPreviewItem | undefined): ReturnTaxLine[] {
  const quantity = alreadyReturned(line, "quantity") + (requested?.quantityToReturn ?? 0);
  const refundedTaxCents = alreadyReturned(line, "taxAmountCents") + (requested?.lineTaxCents ?? 0);
  const taxes = splitCents(
    refundedTaxCents,
    line.taxLines.map((rate) => rate.taxAmountCents),
  );
  return line.taxLines.map((rate, index) => ({
    ...rate,
    taxableAmountCents: prorateCents(rate.taxableAmountCents, line.quantity, quantity),
    taxAmountCents: taxes[index] ?? 0,
  }));
}

/** Older sales know their taxes only for the whole sale: the returned tax is spread over these by weight. */
function fromSaleTaxes(sale: ReturnableSale, returnedTaxCents: number): ReturnTaxLine[] {
  const rates = sale.taxLines.filter(({ taxAmountCents }) => taxAmountCents > 0);
  const weights = rates.map(({ taxAmountCents }) => taxAmountCents);
  const wholeCents = sumCents(weights);
  const earlierCents = sumCents(sale.returns.map(({ taxAmountCents }) => Math.max(0, taxAmountCents)));
  const previousCents = Math.min(earlierCents, wholeCents);
  const nextCents = Math.min(previousCents + returnedTaxCents, wholeCents);
  const [previous, next] = [allocateCentsByWeight(previousCents, weights), allocateCentsByWeight(nextCents, weights)];
  return rates.map((rate, index) => {
    const taxableCents = nextShareCents(rate.baseAmountCents, wholeCents, previousCents, nextCents - previousCents);
    return taxLine(rate, sale.taxModeSnapshot, taxableCents, (next[index] ?? 0) - (previous[index] ?? 0));
  });
}

const taxLine = (
  rate: Pick<ReturnTaxLine, "taxNameSnapshot" | "taxCodeSnapshot" | "rateBpsSnapshot">,
  storedMode: string | null,
  taxableAmountCents: number,
  taxAmountCents: number,
): ReturnTaxLine => ({
  taxNameSnapshot: rate.taxNameSnapshot,
  taxCodeSnapshot: rate.taxCodeSnapshot,
  rateBpsSnapshot: rate.rateBpsSnapshot,
  taxableAmountCents,
  taxAmountCents,
  taxModeSnapshot: mapStoredTaxMode(storedMode),
});
