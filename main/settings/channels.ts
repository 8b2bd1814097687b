/*
 * Maps the names of the settings requests to the functions that answer them, with the table's
 * shape checked against `Operations`.
 */
import type { Operations } from "../../bridge/types.ts";
import { getLoginKeyboardPreferences, getRuntimeSettings, getSettings } from "./settings.ts";
import { updateSettings } from "./settings-update.ts";

export const channels = {
  "settings:get": getSettings,
  "settings:getLoginKeyboardPreferences": getLoginKeyboardPreferences,
  "settings:getRuntime": getRuntimeSettings,
  "settings:update": updateSettings,
} satisfies Operations;
