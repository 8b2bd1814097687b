// The console lists the conflicts, and an operator settles one by keeping the local version or taking the cloud's.
import { z } from "zod";
import { can } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { AppError } from "../../runtime/errors.ts";
import type * as conflictList from "../../sync/conflicts/list.ts";
import { mapConflict } from "../../sync/conflicts/list.ts";
import { resolveConflict } from "../../sync/conflicts/resolution.ts";
import { conflictResolutions, loadConflict, type Resolution } from "../../sync/conflicts/resolvable.ts";
import { requireCloudAccess, requireCloudAction } from "../../sync/connection/permissions.ts";
import { holdingSingleFlight, isSyncInProgress } from "../../sync/run/single-flight.ts";
import { syncRecordIdSchema } from "./retries.ts";

/**
 * The module is named by a URL relative to this file, so moving either file means changing this
 * path. The type-only import gives the calls their types.
 */
const list = readInWorker<typeof conflictList>(new URL("../../sync/conflicts/list.ts", import.meta.url));

export async function listSyncConflicts(token: string) {
  // Access is settled before anything is read. The same session then decides whether purchase
  // prices stay in the page.
  const seesCost = can(requireCloudAccess(token), "products.cost.view");
  const page = await list.readConflicts();
  return seesCost ? page : { ...page, items: page.items.map(withoutCosts) };
}

/**
 * Removes only the `purchasePriceCents` values. The difference itself stays listed, so the
 * operator still sees that something differs, and the conflict passed in is not modified.
 */
function withoutCosts(conflict: ReturnType<typeof mapConflict>) {
  const differences = conflict.comparison.differences.map((difference) => ({
    ...difference,
    values: difference.values?.filter(({ member }) => member !== "purchasePriceCents"),
  }));
  return { ...conflict, comparison: { ...conflict.comparison, differences } };
}

/** A conflict that is already resolved is answered as it stands. */
export async function resolveSyncConflict(token: string, conflictId: string, resolution: Resolution) {
  const session = requireCloudAction(token, "cloud_api.conflicts.resolve");
  const id = syncRecordIdSchema.parse(conflictId);
  const choice = z.enum(conflictResolutions).parse(resolution);
  // Refused even for a conflict that is already resolved, because this test comes before the row
  // is read.
  if (isSyncInProgress()) {
    throw new AppError("CLOUD_SYNC_IN_PROGRESS", "Attendez la fin de la synchronisation avant de résoudre ce conflit.");
  }
  // Only an open conflict is resolved, and under the single flight so that no synchronisation runs
  // beside it. The row is then loaded again, since the one read here predates the resolution.
  if (loadConflict(id).status === "OPEN") await holdingSingleFlight(() => resolveConflict(id, choice, session));
  return mapConflict(loadConflict(id));
}
