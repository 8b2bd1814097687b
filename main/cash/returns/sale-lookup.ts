// A return starts with the customer's receipt.
import { z } from "zod";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { AppError } from "../../runtime/errors.ts";
import { searchTextSchema } from "../../runtime/schemas.ts";
import {
  assertNotCancelled,
  loadSaleWithReturns,
  mapSaleForReturn,
  type ReturnableSale,
  type SaleForReturn,
} from "./returnable-sale.ts";
import type * as saleReferences from "./sale-references.ts";
import {
  findNamesakeIds,
  findSaleIdByExactReference,
  findSaleIdsByDayAndNumber,
  normalizeSearchCandidates,
} from "./sale-references.ts";

/**
 * Searching by a part can mean reading every reference, so that search runs in a worker. The quick
 * lookups are called directly from the same module.
 */
const referencesInWorker = readInWorker<typeof saleReferences>(new URL("./sale-references.ts", import.meta.url));

/**
 * The minimum applies to what searchTextSchema leaves, so a query of blanks is refused.
 */
const searchSchema = z.object({ query: searchTextSchema.pipe(z.string().min(1)) });

interface NumberedSale extends SaleForReturn {
  /**
   * Among several sales a cancelled one is shown with this mark instead of refusing the whole
   * search.
   */
  isCancelled: boolean;
}

/** With all sales whose receipts carry the number that was searched, if there are several. */
export interface FoundSale extends SaleForReturn {
  /**
   * Empty when one sale was found. Otherwise it includes the found sale itself, as the first.
   */
  sameNumber: NumberedSale[];
}

export async function searchSaleForReturn(
  token: string,
  input: z.input<typeof searchSchema>,
): Promise<FoundSale | null> {
  const { storeId } = requireAuth(token, "returns.create");
  const candidates = normalizeSearchCandidates(searchSchema.parse(input).query);
  const found = (await findSaleIds(storeId, candidates)).map((id) => loadSaleWithReturns(storeId, id));
  // The number 20250314-000003 finds the sale that ends with it. Its namesake ends with a suffix
  // and is added here.
  const sales = found.flatMap((sale) => [sale, ...namesakesOf(storeId, sale, candidates)]);
  const [sale, another] = sales;
  if (!sale) return null;
  // A single cancelled sale is refused. With several, the cashier may still want another of them.
  if (!another) assertNotCancelled(sale);
  return { ...mapSaleForReturn(sale), sameNumber: another ? sales.map(mapNumberedSale) : [] };
}

/**
 * A later search runs only if the ones before found nothing. An exact match thus wins over longer
 * references that contain it, and the costly search by a part comes last.
 */
async function findSaleIds(storeId: string, candidates: string[]): Promise<string[]> {
  const exact = findSaleIdByExactReference(storeId, candidates);
  if (exact) return [exact];
  const numbered = findSaleIdsByDayAndNumber(storeId, candidates);
  return numbered.length > 0 ? numbered : findOnlyPartialMatch(storeId, candidates);
}

/**
 * Returns the others without the sale itself. A sale that was found by its payment gets none,
 * since no candidate is part of its own reference.
 */
function namesakesOf(storeId: string, { reference }: ReturnableSale, candidates: string[]): ReturnableSale[] {
  // A payment's reference names one sale alone.
  const isFoundByNumber = candidates.some((candidate) => reference.includes(candidate));
  const ids = isFoundByNumber ? findNamesakeIds(storeId, reference) : [];
  return ids.map((id) => loadSaleWithReturns(storeId, id));
}

const mapNumberedSale = (sale: ReturnableSale): NumberedSale => ({
  ...mapSaleForReturn(sale),
  isCancelled: sale.status === "CANCELLED",
});

async function findOnlyPartialMatch(storeId: string, candidates: string[]): Promise<string[]> {
  const saleIds = await referencesInWorker.findSaleIdsByPartOfReference(storeId, candidates);
  // The search stops at two from either source, which is enough to know that the text is
  // ambiguous.
  if (saleIds.length > 1) {
    throw new AppError("SALE_QUERY_AMBIGUOUS", "Plusieurs ventes correspondent. Utilisez le numéro exact de facture.");
  }
  return saleIds;
}
