// Two workstations often make the same change. The cloud answers the second with a conflict, which is closed here
// without a person when the stored events prove that both sides are equal. Nothing is deleted.
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { type EventType, eventTypes } from "../contract/event-types.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { convergeCancellations } from "./equal-cancellations.ts";
import { convergeCatalogs } from "./equal-catalogs.ts";
import { provenVersionConflict, type VersionConflict } from "./version-conflict.ts";

const convergences: readonly [EventType, (sides: VersionConflict) => void][] = [
  ["CATALOG_SNAPSHOT_V1", convergeCatalogs],
  ["SALE_AGGREGATE_V1", convergeCancellations],
];

/** A conflict that is not proven stays open, and is looked at again the next time. */
export async function convergeEqualConflicts(cloudStoreId: string | null): Promise<void> {
  if (cloudStoreId && getDatabaseClient().count("SyncConflict", { status: "OPEN" }) > 0) {
    await inSlices(convergeAll(cloudStoreId));
  }
}

function* convergeAll(cloudStoreId: string): Steps {
  const db = getDatabaseClient();
  for (const [eventType, converge] of convergences) {
    const open = db.query<{ id: string }>(sql`
      SELECT id FROM SyncConflict
      WHERE status = 'OPEN' AND eventType = ${eventType} AND aggregateType = ${eventTypes[eventType].aggregateType}
      ORDER BY detectedAt, id`);
    for (const { id } of open) {
      const sides = provenVersionConflict(db.get("SyncConflict", { id }), cloudStoreId);
      if (sides) converge(sides);
      yield;
    }
  }
}
