import type { Operations } from "../../bridge/types.ts";
import { exportAuditLogsCsv } from "./audit-export.ts";
import { listAuditLogDtos } from "./audit-journal.ts";
import { completeInitialSetup, getSetupStatus } from "./initial-setup.ts";
import { getMyPermissions, listPermissionGroups } from "./permission-groups.ts";
import { createRole, deleteRole, disableRole, duplicateRole, updateRole } from "./role-changes.ts";
import { updateRolePermissions } from "./role-permissions.ts";
import { saveRole } from "./role-save.ts";
import { getRoleById, listRoles } from "./roles.ts";
import { getCurrentUser, lockSession, logout, reportSessionActivity, unlockWithPin } from "./session-life.ts";
import { getLoginKeyboardPreferences, getRuntimeSettings, getSettings } from "./settings/settings.ts";
import { updateSettings } from "./settings/settings-update.ts";
import { loginWithPassword, loginWithPin } from "./sign-in.ts";
import { assignRole, createUser, disableUser, reactivateUser, updateUser } from "./user-changes.ts";
import { resetPassword, resetPin } from "./user-credentials.ts";
import { getUserById, listUsers } from "./users.ts";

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
