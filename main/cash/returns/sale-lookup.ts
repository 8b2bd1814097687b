// A return starts with the customer's receipt.
import { z } from "zod";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { AppError } from "../../runtime/errors.ts";
import { loadReturnableSale, mapSaleForReturn, type SaleForReturn } from "./returnable-sale.ts";
import type * as saleReferences from "./sale-references.ts";
import { findSaleIdByDayAndNumber, findSaleIdByExactReference, normalizeSearchCandidates } from "./sale-references.ts";

const referencesInWorker = readInWorker<typeof saleReferences>(new URL("./sale-references.ts", import.meta.url));

const searchSchema = z.object({ query: z.string().trim().min(1).max(180) });

export async function searchSaleForReturn(
  token: string,
  input: z.input<typeof searchSchema>,
): Promise<SaleForReturn | null> {
  const { storeId } = requireAuth(token, "returns.create");
  const candidates = normalizeSearchCandidates(searchSchema.parse(input).query);
  const saleId =
    findSaleIdByExactReference(storeId, candidates) ??
    findSaleIdByDayAndNumber(storeId, candidates) ??
    (await findOnlyPartialMatch(storeId, candidates));
  return saleId ? mapSaleForReturn(loadReturnableSale(storeId, saleId)) : null;
}

async function findOnlyPartialMatch(storeId: string, candidates: string[]): Promise<string | null> {
  const [saleId = null, another] = await referencesInWorker.findSaleIdsByPartOfReference(storeId, candidates);
  if (another) {
    throw new AppError("SALE_QUERY_AMBIGUOUS", "Plusieurs ventes correspondent. Utilisez le numéro exact de facture.");
  }
  return saleId;
}
