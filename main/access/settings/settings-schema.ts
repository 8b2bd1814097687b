/*
 * Describes a valid settings update as one strict object whose keys may all be left out. Parsing
 * also converts: the currency is upper-cased, and the receipt, peripheral and mobile money
 * documents come out normalised. The three mobile money keys exclude each other, so one update
 * carries a provider, an order or a whole configuration.
 */
import { z } from "zod";
import { isSupportedCurrencyCode } from "../../../shared/settings/currencies.ts";
import { paymentMethodCodes } from "../../../shared/settings/payment-methods.ts";
import { normalizePeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import { normalizeReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import {
  maxLogoPathLength,
  maxQuickAmountCents,
  maxQuickAmounts,
  sessionTimeoutLimits,
  touchKeyboardLayouts,
} from "../../../shared/settings/settings.ts";
import { supportedLanguageCodes } from "../../../shared/translations/index.ts";
import {
  mobileMoneyConfigSchema,
  mobileMoneyProviderIdSchema,
  mobileMoneyProviderUpdateSchema,
} from "./mobile-money-schemas.ts";

/**
 * Spaces at the ends don't count towards the length. An empty text stays an empty text and doesn't
 * become null.
 */
const nullableText = (maxLength: number) => z.string().trim().max(maxLength).nullable();
/**
 * Both limits are themselves accepted, and fractions of a minute are refused.
 */
const minutes = ({ min, max }: { min: number; max: number }) => z.int().min(min).max(max);

/** The payload of `settings:update`. Invalid receipt and peripheral documents are normalised, not refused. */
export const settingsSchema = z
  .strictObject({
    companyName: z.string().trim().min(1).max(180),
    logoPath: nullableText(maxLogoPathLength),
    address: nullableText(500),
    phone: nullableText(80),
    currency: z.string().trim().toUpperCase().refine(isSupportedCurrencyCode, "Devise non supportée."),
    receiptFooterMessage: nullableText(500),
    receiptConfig: z.unknown().transform(normalizeReceiptConfig),
    showCashierOnReceipt: z.boolean(),
    showTaxOnReceipt: z.boolean(),
    defaultPrinter: nullableText(200),
    peripheralConfig: z.unknown().transform(normalizePeripheralConfig),
    backupEnabled: z.boolean(),
    posProductTilesEnabled: z.boolean(),
    paymentQuickAmountsCents: z.array(z.int().min(1).max(maxQuickAmountCents)).min(1).max(maxQuickAmounts),
    enabledPaymentMethods: z.array(z.enum(paymentMethodCodes)).min(1),
    mobileMoneyConfig: mobileMoneyConfigSchema,
    mobileMoneyProvider: mobileMoneyProviderUpdateSchema,
    mobileMoneyProviderOrder: z.array(mobileMoneyProviderIdSchema).min(1).max(50),
    touchKeyboardEnabled: z.boolean(),
    touchKeyboardLayout: z.enum(touchKeyboardLayouts),
    autoHideSidebarRoutes: z.array(z.string()),
    displayLanguage: z.enum(supportedLanguageCodes),
    sessionIdleTimeoutMinutes: minutes(sessionTimeoutLimits.sessionIdleTimeoutMinutes),
    sessionAbsoluteTimeoutMinutes: minutes(sessionTimeoutLimits.sessionAbsoluteTimeoutMinutes),
  })
  .partial()
  .refine(
    ({ mobileMoneyConfig, mobileMoneyProvider, mobileMoneyProviderOrder }) =>
      [mobileMoneyConfig, mobileMoneyProvider, mobileMoneyProviderOrder].filter((given) => given !== undefined)
        .length <= 1,
    "Enregistrez séparément un réseau, leur ordre ou la configuration complète.",
  );

/**
 * The type after parsing, not the type of the payload: `receiptConfig` is a full document here,
 * while the input may be anything. A key that was left out is undefined, and the code that writes
 * the settings uses that to tell what to leave alone.
 */
export type ValidatedSettings = z.output<typeof settingsSchema>;
