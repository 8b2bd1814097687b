// Maps a store's settings row to the settings that callers see. An unreadable value falls back to its default.
import { parseMobileMoneyConfigJson } from "../../../shared/settings/mobile-money-config.ts";
import { isPaymentMethod, type PaymentMethod, paymentMethodCodes } from "../../../shared/settings/payment-methods.ts";
import { parsePeripheralConfigJson } from "../../../shared/settings/peripheral-config.ts";
import { parseReceiptConfigJson, type ReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import {
  defaultQuickAmountsCents,
  type LoginKeyboardPreferences,
  type SettingsDetail,
} from "../../../shared/settings/settings.ts";
import { defaultAutoHideSidebarRoutes, hideableRoutePaths } from "../../../shared/settings/sidebar-routes.ts";
import { normalizeLanguageCode } from "../../../shared/translations/index.ts";
import { readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { isForeignLogo } from "../../printing/receipts/receipt-logo.ts";
import { assertFound } from "../../runtime/errors.ts";

/**
 * Taken from the query, so it includes the store and follows any change to what is loaded with the
 * row.
 */
export type SettingsRow = ReturnType<typeof loadSettingsRow>;

/** Includes the store, which holds the currency. */
export const findSettingsByStore = (storeId: string) =>
  getDatabaseClient().one("CompanySettings", { storeId }, { with: { store: true } });

/**
 * Throws when the store has no settings row. Use `findSettingsByStore` where that is allowed.
 */
export const loadSettingsRow = (storeId: string) =>
  assertFound(findSettingsByStore(storeId), "Paramètres introuvables.");

/**
 * `updateSettings` compares an update with this result and logs it before and after. A change to a
 * fallback here therefore also changes what counts as an edit and what the audit log shows.
 */
export function mapSettings(row: SettingsRow): SettingsDetail {
  return {
    id: row.id,
    storeId: row.storeId,
    companyName: row.companyName,
    // Typed again, it then counts as a change.
    logoPath: row.logoPath && isForeignLogo(row.logoPath) ? null : row.logoPath,
    address: row.address,
    phone: row.phone,
    currency: row.store.currency,
    taxMode: row.taxMode,
    globalTaxRateBps: row.globalTaxRateBps,
    receiptFooterMessage: row.receiptFooterMessage,
    receiptConfig: withReceiptFlags(parseReceiptConfigJson(row.receiptConfig), row),
    showCashierOnReceipt: row.showCashierOnReceipt,
    showTaxOnReceipt: row.showTaxOnReceipt,
    defaultPrinter: row.defaultPrinter,
    peripheralConfig: parsePeripheralConfigJson(row.peripheralConfig),
    backupEnabled: row.backupEnabled,
    posProductTilesEnabled: row.posProductTilesEnabled,
    paymentQuickAmountsCents: parseQuickAmounts(row.paymentQuickAmountsCents),
    enabledPaymentMethods: resolveEnabledPaymentMethods(row.enabledPaymentMethods),
    mobileMoneyConfig: parseMobileMoneyConfigJson(row.mobileMoneyConfig),
    touchKeyboardEnabled: row.touchKeyboardEnabled,
    touchKeyboardLayout: parseTouchKeyboardLayout(row.touchKeyboardLayout),
    autoHideSidebarRoutes: parseAutoHideSidebarRoutes(row.autoHideSidebarRoutes),
    displayLanguage: normalizeLanguageCode(row.displayLanguage),
    sessionIdleTimeoutMinutes: row.sessionIdleTimeoutMinutes,
    sessionAbsoluteTimeoutMinutes: row.sessionAbsoluteTimeoutMinutes,
    defaultTaxCategoryId: row.defaultTaxCategoryId,
  };
}

/**
 * Any signed-in user may get this part, so fields are picked by name and a new setting stays out
 * until it is added here. Address, printer and session limits are left out, and of the tax
 * settings only whether taxes are on is told.
 */
export function mapRuntimeSettings(row: SettingsRow) {
  const settings = mapSettings(row);
  return {
    companyName: settings.companyName,
    currency: settings.currency,
    taxesEnabled: settings.taxMode !== "DISABLED",
    posProductTilesEnabled: settings.posProductTilesEnabled,
    paymentQuickAmountsCents: settings.paymentQuickAmountsCents,
    enabledPaymentMethods: settings.enabledPaymentMethods,
    mobileMoneyConfig: settings.mobileMoneyConfig,
    touchKeyboardEnabled: settings.touchKeyboardEnabled,
    touchKeyboardLayout: settings.touchKeyboardLayout,
    autoHideSidebarRoutes: settings.autoHideSidebarRoutes,
    displayLanguage: settings.displayLanguage,
    peripheralConfig: settings.peripheralConfig,
  };
}

/** The taxes page also writes one of these flags, so the columns take precedence over the document. */
export function withReceiptFlags(
  config: ReceiptConfig,
  { showCashierOnReceipt, showTaxOnReceipt }: { showCashierOnReceipt?: boolean; showTaxOnReceipt?: boolean },
): ReceiptConfig {
  const { content } = config;
  // Builds a new document and leaves the given one unchanged. `??` lets a false flag replace a
  // true value, while an undefined flag keeps what the document says.
  return {
    ...config,
    content: {
      ...content,
      showCashier: showCashierOnReceipt ?? content.showCashier,
      showTaxDetails: showTaxOnReceipt ?? content.showTaxDetails,
    },
  };
}

/**
 * Single bad items are dropped: `[500, "700", 0, 2.5]` gives 500 alone. If nothing is left, as
 * with `["500"]`, the defaults apply.
 */
function parseQuickAmounts(text: string): number[] {
  const isAmount = (item: unknown): item is number => typeof item === "number" && Number.isInteger(item) && item > 0;
  const amounts = readList(text)?.filter(isAmount) ?? [];
  // A copy, so that a caller who changes the list doesn't change the shared defaults.
  return amounts.length ? amounts : [...defaultQuickAmountsCents];
}

/**
 * Falls back to all methods when no known one is left, so a store isn't left without a way to take
 * payment. `["CASH", "CASH"]` gives CASH once, and `["COWRIES"]` gives the full list.
 */
export function resolveEnabledPaymentMethods(text: string): PaymentMethod[] {
  const methods = unique(readList(text)?.filter(isPaymentMethod) ?? []);
  return methods.length ? methods : [...paymentMethodCodes];
}

/**
 * An empty list is a valid choice here and means that no route hides the sidebar. The defaults
 * apply only when the text holds no list at all, so `["/nowhere"]` also gives an empty list.
 */
function parseAutoHideSidebarRoutes(text: string): string[] {
  const routes = readList(text);
  return routes ? hideableRoutes(routes) : [...defaultAutoHideSidebarRoutes];
}

/**
 * Used both before storing and after reading. A route that is no longer hideable thus disappears
 * from old rows too. Items may be of any type, because they can come from stored JSON.
 */
export const hideableRoutes = (routes: readonly unknown[]): string[] =>
  unique(routes.filter((route): route is string => hideableRoutePaths.some((path) => path === route)));

/**
 * Only the exact upper-case text selects AZERTY; "azerty" gives QWERTY. The text may be missing
 * because the sign-in page can ask before there is a row.
 */
export const parseTouchKeyboardLayout = (text?: string): LoginKeyboardPreferences["touchKeyboardLayout"] =>
  text === "AZERTY" ? "AZERTY" : "QWERTY";

/**
 * Keeps the first of equal items and their order, so 500, 500, 700 becomes 500, 700.
 * `reorderProviders` depends on that order. Objects would be compared by identity, not by content.
 */
export const unique = <T>(items: readonly T[]): T[] => [...new Set(items)];

/**
 * Undefined means that the text holds no list, which callers can tell from an empty one. The items
 * are unchecked, so each caller filters them.
 */
function readList(text: string): unknown[] | undefined {
  const value = readJson(text);
  return Array.isArray(value) ? value : undefined;
}
