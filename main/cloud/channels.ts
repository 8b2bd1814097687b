/*
 * Binds each channel name of the cloud console, activation codes and store devices to the function
 * that answers it. A request arrives under one of these names and its arguments go to that
 * function, which works on its own: no state is shared here and no order of calls is imposed. The
 * handlers for reference users, conflicts and the connection test take the session token first and
 * check permissions themselves, so this table adds no access control of its own.
 */
import type { Operations } from "../../bridge/types.ts";
import { listActivationCodes, revokeActivationCode } from "./activation/codes.ts";
import { generateActivationCode } from "./activation/generation.ts";
import { listReferenceUsers } from "./activation/targets.ts";
import { listSyncConflicts, resolveSyncConflict } from "./console/conflicts.ts";
import { testCloudConnection } from "./console/connection-test.ts";
import { exportCloudAuditCsv } from "./console/diagnostics-export.ts";
import { listSyncInbox, listSyncLogs, listSyncOutbox } from "./console/queues.ts";
import { retrySyncInbox, retrySyncOutbox } from "./console/retries.ts";
import { getCloudSettings, updateCloudSettings } from "./console/settings.ts";
import { getCloudStatus } from "./console/status.ts";
import { listActivatedDevices } from "./devices/activated-devices.ts";
import { blockDeviceActivation } from "./devices/blocking.ts";
import { updateCloudDeviceCapabilities } from "./devices/capabilities.ts";
import { listDevices, saveDevice, setDeviceStatus } from "./devices/registry.ts";
import { rotateCloudDeviceToken } from "./devices/token-rotation.ts";
import { activateInitialDevice } from "./enrolment/enrolment.ts";

/**
 * `satisfies` checks the table against `Operations` without widening it, so each name keeps the
 * exact parameters and result of its handler. The keys are the strings callers send, as the tests
 * do with "cloudApi:updateSettings": renaming one breaks its callers even when the function stays
 * the same.
 */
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
  "cloudApi:rotateDeviceToken": rotateCloudDeviceToken,
  "auth:activateInitialDevice": activateInitialDevice,
  "activationCodes:list": listActivationCodes,
  "activationCodes:generate": generateActivationCode,
  "activationCodes:revoke": revokeActivationCode,
  "stores:referenceUsers": listReferenceUsers,
  "storeDevices:list": listDevices,
  "storeDevices:save": saveDevice,
  "storeDevices:setStatus": setDeviceStatus,
  "storeDevices:blockActivation": blockDeviceActivation,
  "storeDevices:listActivated": listActivatedDevices,
  "storeDevices:updateCapabilities": updateCloudDeviceCapabilities,
} satisfies Operations;
