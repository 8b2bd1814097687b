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
  findSaleIdByDayAndNumber,
  findSaleIdByExactReference,
  normalizeSearchCandidates,
} from "./sale-references.ts";

const referencesInWorker = readInWorker<typeof saleReferences>(new URL("./sale-references.ts", import.meta.url));

const searchSchema = z.object({ query: searchTextSchema.pipe(z.string().min(1)) });

interface NumberedSale extends SaleForReturn {
  isCancelled: boolean;
}

/** With all sales whose receipts carry the number that was searched, if there are several. */
export interface FoundSale extends SaleForReturn {
  sameNumber: NumberedSale[];
}

export async function searchSaleForReturn(
  token: string,
  input: z.input<typeof searchSchema>,
): Promise<FoundSale | null> {
  const { storeId } = requireAuth(token, "returns.create");
  const candidates = normalizeSearchCandidates(searchSchema.parse(input).query);
  const saleId =
    findSaleIdByExactReference(storeId, candidates) ??
    findSaleIdByDayAndNumber(storeId, candidates) ??
    (await findOnlyPartialMatch(storeId, candidates));
  if (!saleId) return null;
  const sale = loadSaleWithReturns(storeId, saleId);
  // A payment's reference names one sale alone.
  const isFoundByNumber = candidates.some((candidate) => sale.reference.includes(candidate));
  const namesakes = isFoundByNumber ? findNamesakeIds(storeId, sale.reference) : [];
  if (namesakes.length === 0) assertNotCancelled(sale);
  const sameNumber = [sale, ...namesakes.map((id) => loadSaleWithReturns(storeId, id))];
  return { ...mapSaleForReturn(sale), sameNumber: namesakes.length > 0 ? sameNumber.map(mapNumberedSale) : [] };
}

const mapNumberedSale = (sale: ReturnableSale): NumberedSale => ({
  ...mapSaleForReturn(sale),
  isCancelled: sale.status === "CANCELLED",
});

async function findOnlyPartialMatch(storeId: string, candidates: string[]): Promise<string | null> {
  const [saleId = null, another] = await referencesInWorker.findSaleIdsByPartOfReference(storeId, candidates);
  if (another) {
    throw new AppError("SALE_QUERY_AMBIGUOUS", "Plusieurs ventes correspondent. Utilisez le numéro exact de facture.");
  }
  return saleId;
}
