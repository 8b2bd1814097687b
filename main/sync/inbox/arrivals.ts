// Finds the events whose missing record has arrived. Many can wait for one record, which is looked up once for all.
import { parseMissingDependency } from "../../../shared/cloud/messages.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { aliasingDevice } from "../contract/event-types.ts";
import { canResolveDomainSyncDependency } from "../identity/dependencies.ts";
import type { InboxRow } from "../queue/rows.ts";

type WaitingGroup = Pick<InboxRow, "changeType" | "sourceDeviceId"> & { lastError: string };

/** The groups of waiting rows with this status whose record is here. All rows of a group lack the same record. */
export const groupsWithArrivals = (cloudStoreId: string, status: "FAILED" | "QUARANTINED"): WaitingGroup[] =>
  getDatabaseClient()
    .query<WaitingGroup>(sql`
      SELECT DISTINCT changeType, sourceDeviceId, lastError FROM SyncInbox
      WHERE status = ${status} AND failureClass = 'DEPENDENCY' AND lastError IS NOT NULL`)
    .filter(({ changeType, sourceDeviceId, lastError }) => {
      const dependency = parseMissingDependency(lastError);
      const sender = { cloudStoreId, sourceDeviceId: aliasingDevice(changeType, sourceDeviceId) };
      return dependency !== null && canResolveDomainSyncDependency({ ...dependency, ...sender });
    });
