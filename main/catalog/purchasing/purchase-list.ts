// Hundreds of orders with all their lines take long to read, so a worker thread does it.
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import type * as purchases from "./purchases.ts";
import { canViewPurchaseCosts, type PurchaseDetail } from "./purchases.ts";

const reader = readInWorker<typeof purchases>(new URL("./purchases.ts", import.meta.url));

export async function listPurchases(token: string): Promise<PurchaseDetail[]> {
  const session = requireAuth(token, "purchases.read");
  return reader.findPurchases(session.storeId, canViewPurchaseCosts(session));
}
