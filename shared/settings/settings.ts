import { userValidationRules } from "../access/user-issues.ts";
import type { Language } from "../translations/index.ts";
import type { MobileMoneyConfig, MobileMoneyMerchantAccount, MobileMoneyProvider } from "./mobile-money-config.ts";
import type { PaymentMethod } from "./payment-methods.ts";
import type { PeripheralConfig } from "./peripheral-config.ts";
import type { ReceiptConfig } from "./receipt-config.ts";

/** What a new shop has in place of its address. */
export const placeholderAddress = "Adresse principale";

export const touchKeyboardLayouts = ["QWERTY", "AZERTY"] as const;
export type TouchKeyboardLayout = (typeof touchKeyboardLayouts)[number];

export const defaultQuickAmountsCents: readonly number[] = [500, 1000, 2000, 5000];
export const maxQuickAmounts = 5;
export const maxQuickAmountCents = 100_000_000;

export const sessionTimeoutLimits = {
  sessionIdleTimeoutMinutes: {
    min: userValidationRules.sessionIdleTimeoutMin,
    max: userValidationRules.sessionIdleTimeoutMax,
  },
  sessionAbsoluteTimeoutMinutes: { min: 15, max: 1440 },
} as const;

/** What the settings page can change. */
export interface EditableSettings {
  companyName: string;
  logoPath: string | null;
  address: string | null;
  phone: string | null;
  currency: string;
  receiptFooterMessage: string | null;
  receiptConfig: ReceiptConfig;
  showCashierOnReceipt: boolean;
  showTaxOnReceipt: boolean;
  defaultPrinter: string | null;
  peripheralConfig: PeripheralConfig;
  backupEnabled: boolean;
  posProductTilesEnabled: boolean;
  paymentQuickAmountsCents: number[];
  enabledPaymentMethods: PaymentMethod[];
  mobileMoneyConfig: MobileMoneyConfig;
  touchKeyboardEnabled: boolean;
  touchKeyboardLayout: TouchKeyboardLayout;
  autoHideSidebarRoutes: string[];
  displayLanguage: Language;
  sessionIdleTimeoutMinutes: number;
  sessionAbsoluteTimeoutMinutes: number;
}

/** All settings of one store. The tax fields belong to the taxes page. */
export interface SettingsDetail extends EditableSettings {
  id: string;
  storeId: string;
  taxMode: string;
  globalTaxRateBps: number;
  defaultTaxCategoryId: string | null;
}

/** The changes to apply. Null resets the receipt or the peripheral document. */
export interface SettingsUpdate extends Partial<Omit<EditableSettings, "receiptConfig" | "peripheralConfig">> {
  receiptConfig?: ReceiptConfig | null;
  peripheralConfig?: PeripheralConfig | null;
  /** One provider with its account. An update holds at most one of the three mobile money properties. */
  mobileMoneyProvider?: { provider: MobileMoneyProvider; account: MobileMoneyMerchantAccount };
  /** The ids of all networks in their new order. */
  mobileMoneyProviderOrder?: string[];
}

/** What every signed-in page needs of the settings. */
/** Of the path, or of a small image that stands in its place. */
export const maxLogoPathLength = 500;

export interface RuntimeSettings
  extends Pick<
    SettingsDetail,
    | "companyName"
    | "currency"
    | "posProductTilesEnabled"
    | "paymentQuickAmountsCents"
    | "enabledPaymentMethods"
    | "mobileMoneyConfig"
    | "touchKeyboardEnabled"
    | "touchKeyboardLayout"
    | "autoHideSidebarRoutes"
    | "displayLanguage"
    | "peripheralConfig"
  > {
  taxesEnabled: boolean;
  /** Other tills may work for the shop too. */
  isEnrolled: boolean;
  /** Changes of users and roles stay on this till. */
  keepsUserChanges: boolean;
}

export type LoginKeyboardPreferences = Pick<SettingsDetail, "touchKeyboardEnabled" | "touchKeyboardLayout">;
