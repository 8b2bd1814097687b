// Before each pass, rows whose obstacle is gone become due again, and rows of disabled modules are set aside.
import { dayMs } from "../../../shared/days.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { among, is, type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { payloadRows, payloadSchemaVersion } from "../contract/envelope.ts";
import { bootstrapEventTypeOrder, enabledIncomingEventTypes } from "../contract/event-types.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { itemTableOf } from "../media/image-owners.ts";
import { isOver } from "../queue/due-rows.ts";
import { noFailure } from "../queue/rows.ts";
import { groupsWithArrivals } from "./arrivals.ts";
import { resumeResolvedInboxDependencies } from "./dependency-resume.ts";
import { skipped } from "./persist.ts";

const afresh = { ...noFailure, blockedAt: null };

export function requeueNowApplicableInboxEvents(settings: CloudSettings): void {
  const db = getDatabaseClient();
  const enabled = enabledIncomingEventTypes(settings.modulesJson);
  const disabled = bootstrapEventTypeOrder.filter((type) => !enabled.includes(type));
  transaction(() => {
    retryGivenUpRows();
    resumeResolvedInboxDependencies(settings);
    retryAfterArrivals(settings);
    const setAside = idsOf(sql`status IN ('PENDING', 'FAILED')`, disabled);
    db.update("SyncInbox", { id: is({ in: setAside }) }, { ...afresh, ...skipped });
    const putBack = [
      ...idsOf(sql`status = 'BLOCKED_PROTOCOL' AND schemaVersion = ${payloadSchemaVersion}`, enabled),
      ...idsOf(sql`status = 'SKIPPED' AND ${isOver(sql`nextRetryAt`)}`, enabled),
      ...idsOf(sql`status = 'FAILED' AND failureClass = 'DEPENDENCY'`, ["PRODUCT_IMAGE_ASSET_V1"]).filter(
        hasItsProducts,
      ),
    ];
    db.update("SyncInbox", { id: is({ in: putBack }) }, { ...afresh, status: "PENDING" });
  });
}

let lastRetriedMs = Number.NEGATIVE_INFINITY;

/**
 * Once a day and after each start, since a new version of the application may have mended the cause. A row keeps its count
 * of failures, so one more quarantines it again.
 */
function retryGivenUpRows(): void {
  const startedMs = now().getTime();
  if (Math.abs(startedMs - lastRetriedMs) < dayMs) return;
  lastRetriedMs = startedMs;
  getDatabaseClient().update("SyncInbox", { status: "QUARANTINED" }, { status: "PENDING", nextRetryAt: null });
}

/** A record can arrive long after what names it, as when its till may send it only now. Nothing then waits any longer. */
function retryAfterArrivals({ storeId: cloudStoreId }: CloudSettings): void {
  if (!cloudStoreId) return;
  for (const group of groupsWithArrivals(cloudStoreId, "FAILED")) {
    getDatabaseClient().update("SyncInbox", { status: "FAILED", ...group }, { nextRetryAt: null });
  }
}

const idsOf = (condition: Sql, types: readonly string[]): string[] =>
  getDatabaseClient()
    .query<{ id: string }>(sql`SELECT id FROM SyncInbox WHERE ${condition} AND changeType ${among(types)}`)
    .map(({ id }) => id);

/** An image can arrive before its product, and should not wait for its retry time once that is here. */
function hasItsProducts(id: string): boolean {
  const rows = payloadRows(getDatabaseClient().get("SyncInbox", { id }).payloadJson);
  const isMapped = (row: JsonObject) => {
    const owner = itemTableOf(row.entity);
    return owner && mappedLocalId(owner, row.entityId) !== null;
  };
  return rows.length > 0 && rows.every(isMapped);
}
