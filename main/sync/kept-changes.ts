// What is changed on this till and reaches no other, for the pages that change it.
import { parseStoredModules } from "../../shared/cloud/modules.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { eventTypes, mayPush } from "./contract/event-types.ts";

/** Begins the ids of the log entries that say what the cloud allows this workstation. The newest one counts. */
export const capabilityLogPrefix = "cloud-capabilities:";

/** True where the cloud takes no users and roles from this till, or is sent none. */
export function keepsUserChanges(): boolean {
  const connection = getDatabaseClient().one("CloudConnectionSettings", { id: "local" });
  if (!connection?.storeId) return false;
  const { flag } = eventTypes.USERS_RBAC_SNAPSHOT_V1;
  if (flag && !parseStoredModules(connection.modulesJson)[flag]) return true;
  const capabilities = confirmedCapabilities();
  return capabilities !== null && !mayPush("USERS_RBAC_SNAPSHOT_V1", capabilities);
}

/** What the cloud last allowed this workstation; null before it has said so. */
function confirmedCapabilities(): string[] | null {
  const [newest] = getDatabaseClient().query<{ metadataJson: string }>(sql`
    SELECT metadataJson FROM SyncLog WHERE id GLOB ${`${capabilityLogPrefix}*`} ORDER BY createdAt DESC LIMIT 1`);
  return newest ? (JSON.parse(newest.metadataJson) as { capabilities: string[] }).capabilities : null;
}
