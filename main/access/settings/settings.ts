/*
 * Reads settings for pages and for other modules, and decides which of them a session may edit.
 * Requests with a token take the store from the session, while the functions that are given a
 * store id check no rights, so their callers must. The sign-in page gets its two keyboard
 * preferences without a session, even before a store exists.
 */
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { type MobileMoneyConfig, parseMobileMoneyConfigJson } from "../../../shared/settings/mobile-money-config.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import type { LoginKeyboardPreferences, RuntimeSettings, SettingsDetail } from "../../../shared/settings/settings.ts";
import { canEditSettingsPermission } from "../../../shared/settings/settings-permissions.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { keepsUserChanges } from "../../sync/kept-changes.ts";
import { forbidden } from "../identity.ts";
import { enrolledDeviceId, resolveOperationalStore } from "../operational-store.ts";
import { can, requireAuth, type SessionContext } from "../session/session.ts";
import {
  findSettingsByStore,
  loadSettingsRow,
  mapRuntimeSettings,
  mapSettings,
  parseTouchKeyboardLayout,
  resolveEnabledPaymentMethods,
} from "./stored-settings.ts";

export function getSettings(token: string): SettingsDetail {
  return getSettingsForStore(requireAuth(token, "settings.read").storeId);
}

export function getRuntimeSettings(token: string): RuntimeSettings {
  // No permission is named, so being signed in is enough. `mapRuntimeSettings` limits what such a
  // user gets to see.
  const settings = loadSettingsRow(requireAuth(token).storeId);
  return {
    ...mapRuntimeSettings(settings),
    isEnrolled: enrolledDeviceId(settings.store) !== null,
    keepsUserChanges: keepsUserChanges(),
  };
}

/** Needs no session, because the sign-in page calls it. */
export function getLoginKeyboardPreferences(): LoginKeyboardPreferences {
  // Without a settings row the keyboard is off and its layout is QWERTY.
  const settings = findLoginSettings();
  return {
    touchKeyboardEnabled: settings?.touchKeyboardEnabled ?? false,
    touchKeyboardLayout: parseTouchKeyboardLayout(settings?.touchKeyboardLayout),
  };
}

function findLoginSettings() {
  try {
    // Looks the row up without requiring it, unlike `loadSettingsRow`, so a missing row doesn't
    // keep anyone from signing in.
    return findSettingsByStore(resolveOperationalStore().id);
  } catch (error) {
    const hasNoStore = error instanceof AppError && error.code === "LOCAL_STORE_NOT_FOUND";
    // A database without any store is a normal state here. If stores exist but none can be
    // resolved, the error goes on to the caller.
    if (hasNoStore && getDatabaseClient().count("Store") === 0) return null;
    throw error;
  }
}

export const getSettingsForStore = (storeId: string): SettingsDetail => mapSettings(loadSettingsRow(storeId));

/**
 * Reads one column only, so the other documents in the row aren't parsed.
 */
export const getEnabledPaymentMethodsForStore = (storeId: string): PaymentMethod[] =>
  resolveEnabledPaymentMethods(loadSettingsRow(storeId).enabledPaymentMethods);

export const getMobileMoneyConfigForStore = (storeId: string): MobileMoneyConfig =>
  parseMobileMoneyConfigJson(loadSettingsRow(storeId).mobileMoneyConfig);

/** Like `requireAuth`, but also requires the parent settings permissions of each key. */
export function requireSettingsPermissions(token: string, ...keys: PermissionKey[]): SessionContext {
  // With no keys given, `settings.read` is all that is required.
  const session = requireAuth(token, "settings.read");
  if (!keys.every((key) => canEditSetting(session, key))) throw forbidden();
  return session;
}

/**
 * The shared rule knows which parents a key has and asks about each right through the callback,
 * which ties it to this session.
 */
export const canEditSetting = (session: SessionContext, key: PermissionKey): boolean =>
  canEditSettingsPermission((one) => can(session, one), key);
