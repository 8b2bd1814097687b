/*
 * Checks mobile money input and brings it into the form that is stored. Small schemas for an id,
 * an account and a provider are combined into two larger ones: one saves a single provider with
 * its account, the other replaces the whole configuration. The second also compares entries with
 * each other, and what passes comes out normalised.
 */
import { z } from "zod";
import {
  isBuiltInMobileMoneyProviderId,
  isControlCharacter,
  isMobileMoneyAccountConfigured,
  isMobileMoneyImage,
  isMobileMoneyProviderId,
  maxMobileMoneyProviders,
  merchantNumberMaxLength,
  merchantPhoneMaxLength,
  mobileMoneyNameMaxLength,
  mobileMoneyProviderIds,
  mobileMoneyProviderNames,
  normalizeMobileMoneyConfig,
} from "../../../shared/settings/mobile-money-config.ts";

/**
 * Null skips the image check and stands for no image.
 */
const imageSchema = (message: string) => z.string().refine(isMobileMoneyImage, message).nullable();

export const mobileMoneyProviderIdSchema = z
  .string()
  .refine(isMobileMoneyProviderId, "Identifiant de réseau Mobile Money invalide.");

/**
 * Texts are trimmed before they are measured, and an empty phone passes here. Whether one is
 * needed depends on `enabled`, which only the larger schemas can see.
 */
const mobileMoneyMerchantAccountSchema = z.strictObject({
  merchantNumber: z.string().trim().max(merchantNumberMaxLength),
  merchantPhone: z.string().trim().max(merchantPhoneMaxLength),
  qrCodeDataUrl: imageSchema("Image QR Mobile Money invalide ou trop volumineuse."),
});

/**
 * A custom provider must bring an icon. A built-in one must keep its fixed name and have a null
 * icon.
 */
const mobileMoneyProviderSchema = z
  .strictObject({
    id: mobileMoneyProviderIdSchema,
    name: z
      .string()
      .trim()
      .min(1)
      .max(mobileMoneyNameMaxLength)
      .refine((name) => ![...name].some(isControlCharacter)),
    enabled: z.boolean(),
    iconDataUrl: imageSchema("Icône Mobile Money invalide ou trop volumineuse."),
  })
  .refine(({ id, iconDataUrl }) => isBuiltInMobileMoneyProviderId(id) || iconDataUrl !== null, {
    path: ["iconDataUrl"],
    message: "Ajoutez une icône pour ce réseau.",
  })
  .refine(
    ({ id, name, iconDataUrl }) =>
      !isBuiltInMobileMoneyProviderId(id) || (name === mobileMoneyProviderNames[id] && iconDataUrl === null),
    "Le nom et l’icône des réseaux par défaut ne sont pas modifiables.",
  );

/** One provider with its account. An enabled provider needs a merchant phone number. */
export const mobileMoneyProviderUpdateSchema = z
  .strictObject({ provider: mobileMoneyProviderSchema, account: mobileMoneyMerchantAccountSchema })
  .refine(({ provider, account }) => !provider.enabled || isMobileMoneyAccountConfigured(account), {
    path: ["account", "merchantPhone"],
    message: "Le téléphone marchand est obligatoire pour afficher ce réseau en caisse.",
  });

/** The whole configuration. Here a built-in provider may be enabled before it has an account. */
export const mobileMoneyConfigSchema = z
  .strictObject({
    accounts: z.record(mobileMoneyProviderIdSchema, mobileMoneyMerchantAccountSchema),
    providers: z.array(mobileMoneyProviderSchema).max(maxMobileMoneyProviders).default([]),
  })
  .superRefine((config, context) => {
    // An added issue doesn't stop the function, so one parse can report several.
    const refuse = (message: string) => context.addIssue({ code: "custom", message });
    const { accounts, providers } = config;
    const ids = providers.map(({ id }) => id);
    const normalized = normalizeMobileMoneyConfig(config).providers;
    // Lower case makes "Kiosk" and "KIOSK" count as the same name.
    const names = normalized.map(({ name }) => name.toLocaleLowerCase());
    if (hasDuplicates(ids) || hasDuplicates(names)) {
      refuse("Les réseaux doivent avoir des identifiants et des noms uniques.");
    }
    // Built-in providers use up places even when the input leaves them out. The set counts those
    // that were sent only once.
    if (new Set([...mobileMoneyProviderIds, ...ids]).size > maxMobileMoneyProviders) {
      refuse("Maximum 50 réseaux Mobile Money.");
    }
    // The normalised list decides here, not the list as sent.
    if (Object.keys(accounts).some((id) => !normalized.some((provider) => provider.id === id))) {
      refuse("Un compte marchand ne correspond à aucun réseau.");
    }
    for (const { id, enabled } of providers) {
      if (enabled && !isBuiltInMobileMoneyProviderId(id) && !isMobileMoneyAccountConfigured(accounts[id])) {
        refuse("Le téléphone marchand est obligatoire pour les réseaux personnalisés actifs.");
      }
    }
  })
  .transform(normalizeMobileMoneyConfig);

/**
 * A set keeps one of each text, so two equal ids give 1 < 2.
 */
const hasDuplicates = (texts: readonly string[]) => new Set(texts).size < texts.length;
