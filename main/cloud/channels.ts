import type { Operations } from "../../bridge/types.ts";
import { listSyncConflicts, resolveSyncConflict } from "./console/conflicts.ts";
import { testCloudConnection } from "./console/connection-test.ts";
import { exportCloudAuditCsv } from "./console/diagnostics-export.ts";
import { listSyncInbox, listSyncLogs, listSyncOutbox } from "./console/queues.ts";
import { retrySyncInbox, retrySyncOutbox } from "./console/retries.ts";
import { getCloudSettings, updateCloudSettings } from "./console/settings.ts";
import { getCloudStatus } from "./console/status.ts";

export const channels = {
  "cloudApi:getStatus": getCloudStatus,
  "cloudApi:getSettings": getCloudSettings,
  "cloudApi:updateSettings": updateCloudSettings,
  "cloudApi:testConnection": testCloudConnection,
  "cloudApi:listOutbox": listSyncOutbox,
  "cloudApi:listInbox": listSyncInbox,
  "cloudApi:listLogs": listSyncLogs,
  "cloudApi:retryOutbox": retrySyncOutbox,
  "cloudApi:retryInbox": retrySyncInbox,
  "cloudApi:listConflicts": listSyncConflicts,
  "cloudApi:resolveConflict": resolveSyncConflict,
  "cloudApi:exportAuditCsv": exportCloudAuditCsv,
} satisfies Operations;
