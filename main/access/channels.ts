import type { Operations } from "../../bridge/types.ts";
import { completeInitialSetup, getSetupStatus } from "./initial-setup.ts";
import { getMyPermissions, listPermissionGroups } from "./permission-groups.ts";
import { getCurrentUser, lockSession, logout, reportSessionActivity, unlockWithPin } from "./session-life.ts";
import { getLoginKeyboardPreferences, getRuntimeSettings, getSettings } from "./settings.ts";
import { updateSettings } from "./settings-update.ts";
import { loginWithPassword, loginWithPin } from "./sign-in.ts";

export const channels = {
  "auth:getSetupStatus": getSetupStatus,
  "auth:completeInitialSetup": completeInitialSetup,
  "auth:loginWithPassword": loginWithPassword,
  "auth:loginWithPin": loginWithPin,
  "auth:lockSession": lockSession,
  "auth:reportActivity": reportSessionActivity,
  "auth:unlockWithPin": unlockWithPin,
  "auth:getCurrentUser": getCurrentUser,
  "auth:logout": logout,
  "settings:get": getSettings,
  "settings:getLoginKeyboardPreferences": getLoginKeyboardPreferences,
  "settings:getRuntime": getRuntimeSettings,
  "settings:update": updateSettings,
  "permissions:listGrouped": listPermissionGroups,
  "permissions:getMyPermissions": getMyPermissions,
} satisfies Operations;
