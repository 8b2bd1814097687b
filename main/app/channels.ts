/*
 * Pairs the channel names for the running mode, logging and updates with the functions that answer
 * them.
 */
import type { Operations } from "../../bridge/types.ts";
import { getRuntimeMode } from "../runtime/profile.ts";
import { rendererErrorReporter } from "./interface-errors.ts";
import { exportTechnicalLogs } from "./log-export.ts";
import { resetTrainingProfile, switchRuntimeMode } from "./profile-switch/relaunch.ts";
import { checkForUpdates, downloadUpdate, getUpdateStatus, installDownloadedUpdate } from "./updates/updates.ts";

/**
 * "satisfies" checks the table against Operations and still keeps the exact type of each function,
 * which an annotation would widen.
 */
export const channels = {
  "runtime:getMode": getRuntimeMode,
  "runtime:switchMode": switchRuntimeMode,
  "runtime:resetTrainingProfile": resetTrainingProfile,
  "logging:reportRendererError": rendererErrorReporter.report,
  "logging:export": exportTechnicalLogs,
  "updates:getStatus": getUpdateStatus,
  "updates:check": checkForUpdates,
  "updates:download": downloadUpdate,
  "updates:install": installDownloadedUpdate,
} satisfies Operations;
