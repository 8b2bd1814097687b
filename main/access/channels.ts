/*
 * Binds the channels for sign-in, settings, users, roles, permissions and the audit log to the
 * functions that carry them out. It holds no logic of its own: a function here receives positional
 * arguments, which the channel's row in the request table describes, and does its own work from
 * there. The types of the page's methods are derived from the signatures of such operations, so
 * changing a parameter or a return value changes what the page may send or gets back.
 */
import type { Operations } from "../../bridge/types.ts";
import { exportAuditLogsCsv, listAuditLogDtos } from "./audit/audit-requests.ts";
import { getMyPermissions, listPermissionGroups } from "./roles/permission-groups.ts";
import { createRole, deleteRole, disableRole, duplicateRole, saveRole, updateRole } from "./roles/role-changes.ts";
import { updateRolePermissions } from "./roles/role-permissions.ts";
import { getRoleById, listRoles } from "./roles/roles.ts";
import { getCurrentUser, lockSession, logout, reportSessionActivity, unlockWithPin } from "./session/session-life.ts";
import { loginWithPassword, loginWithPin } from "./session/sign-in.ts";
import { getLoginKeyboardPreferences, getRuntimeSettings, getSettings } from "./settings/settings.ts";
import { updateSettings } from "./settings/settings-update.ts";
import { completeInitialSetup, getSetupStatus } from "./users/initial-setup.ts";
import { assignRole, createUser, disableUser, reactivateUser, updateUser } from "./users/user-changes.ts";
import { resetPassword, resetPin } from "./users/user-credentials.ts";
import { getUserById, listUserNames, listUsers } from "./users/users.ts";

/**
 * `satisfies` refuses a name that isn't a channel, yet keeps the exact signature of each function,
 * which a plain type annotation would lose. Channels are optional in `Operations`, so leaving one
 * out is no type error here.
 */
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
  "users:list": listUsers,
  "users:names": listUserNames,
  "users:getById": getUserById,
  "users:create": createUser,
  "users:update": updateUser,
  "users:assignRole": assignRole,
  "users:disable": disableUser,
  "users:reactivate": reactivateUser,
  "users:resetPassword": resetPassword,
  "users:resetPin": resetPin,
  "roles:save": saveRole,
  "roles:list": listRoles,
  "roles:getById": getRoleById,
  "roles:create": createRole,
  "roles:update": updateRole,
  "roles:disable": disableRole,
  "roles:delete": deleteRole,
  "roles:duplicate": duplicateRole,
  "roles:updatePermissions": updateRolePermissions,
  "permissions:listGrouped": listPermissionGroups,
  "permissions:getMyPermissions": getMyPermissions,
  "audit:list": listAuditLogDtos,
  "audit:exportCsv": exportAuditLogsCsv,
} satisfies Operations;
