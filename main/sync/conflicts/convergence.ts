// Two workstations often cancel the same sale. The cloud answers the second with a conflict, which is closed here without
// a person when the stored events prove that both sides are equal. Nothing is deleted.
import { getDatabaseClient } from "../../database/client.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { convergeCancellations } from "./equal-cancellations.ts";
import { provenVersionConflict } from "./version-conflict.ts";

/** A conflict that is not proven stays open, and is looked at again the next time. */
export async function convergeEqualConflicts(cloudStoreId: string | null): Promise<void> {
  if (cloudStoreId && getDatabaseClient().count("SyncConflict", { status: "OPEN" }) > 0) {
    await inSlices(convergeAll(cloudStoreId));
  }
}

function* convergeAll(cloudStoreId: string): Steps {
  const openSales = { status: "OPEN", eventType: "SALE_AGGREGATE_V1", aggregateType: "Sale" } as const;
  const order = { orderBy: { detectedAt: "asc", id: "asc" } } as const;
  for (const conflict of getDatabaseClient().many("SyncConflict", openSales, order)) {
    const sides = provenVersionConflict(conflict, cloudStoreId);
    if (sides) convergeCancellations(sides);
    yield;
  }
}
