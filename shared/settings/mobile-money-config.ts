/*
 * Turns any stored or submitted value into a complete mobile-money document and checks the ids,
 * names and phones around it. The JSON functions both go through the normalizer, which reads the
 * built-in and the custom networks from the same candidate list, sorts them by first mention and
 * then builds one account for each network that is left. Bad parts are dropped or replaced by
 * empty values rather than reported, so a caller that wants to tell the user must check
 * beforehand.
 */
import { isRecord, type JsonObject, readJson, recordOrEmpty } from "../untrusted.ts";
import { imageDataUrlError, imageMimeTypes, maxImageBytes } from "./image-data-url.ts";

/**
 * This order is also the fallback order for networks that a document doesn't mention.
 */
export const mobileMoneyProviderIds = ["m-kesh", "e-mola", "mtn-momo", "m-pesa", "airtel-money"] as const;
export type BuiltInMobileMoneyProviderId = (typeof mobileMoneyProviderIds)[number];

export const mobileMoneyProviderNames: Record<BuiltInMobileMoneyProviderId, string> = {
  "m-kesh": "M-Kesh",
  "e-mola": "e-Mola",
  "mtn-momo": "MTN MoMo",
  "m-pesa": "M-Pesa",
  "airtel-money": "Airtel Money",
};

/**
 * Includes the built-in networks, which leaves 45 places for custom ones.
 */
export const maxMobileMoneyProviders = 50;
export const maxMobileMoneyQrCodeBytes = maxImageBytes;
export const mobileMoneyQrCodeMimeTypes = imageMimeTypes;
export const mobileMoneyNameMaxLength = 60;
export const merchantNumberMaxLength = 120;
export const merchantPhoneMaxLength = 80;

/** One network, in the order in which the till offers them. */
export interface MobileMoneyProvider {
  /**
   * A built-in id, or "custom-" with 8 to 80 lower-case letters, digits or hyphens.
   */
  id: string;
  name: string;
  enabled: boolean;
  /** Null for a built-in network: the page has its logo. */
  iconDataUrl: string | null;
}

/** The shop's account on one network, where customers pay. */
export interface MobileMoneyMerchantAccount {
  merchantNumber: string;
  merchantPhone: string;
  qrCodeDataUrl: string | null;
}

/** The networks that the shop offers, and one account for each of them. */
export interface MobileMoneyConfig {
  /**
   * Keyed by provider id.
   */
  accounts: Record<string, MobileMoneyMerchantAccount>;
  providers: MobileMoneyProvider[];
}

/**
 * One shared object that stands in for a missing account, so it must not be changed in place.
 */
export const emptyMobileMoneyAccount: MobileMoneyMerchantAccount = {
  merchantNumber: "",
  merchantPhone: "",
  qrCodeDataUrl: null,
};

export const mobileMoneyQrCodeDataUrlError = imageDataUrlError;
export const isMobileMoneyImage = (value: unknown): value is string => imageDataUrlError(value) === null;

export function isBuiltInMobileMoneyProviderId(value: unknown): value is BuiltInMobileMoneyProviderId {
  return mobileMoneyProviderIds.some((id) => id === value);
}

/**
 * Capitals are refused, not lowered, so two ids can't differ by case alone.
 */
export function isMobileMoneyProviderId(value: unknown): value is string {
  return isBuiltInMobileMoneyProviderId(value) || (typeof value === "string" && /^custom-[a-z0-9-]{8,80}$/.test(value));
}

/**
 * Matches the exact spelling: "M-Pesa" is found, "m-pesa" is not.
 */
export function isMobileMoneyProviderName(value: unknown): value is string {
  return Object.values(mobileMoneyProviderNames).some((name) => name === value);
}

export const isControlCharacter = (character: string) => character < " " || character === "\x7f";

/** A complete document from any value: the built-in networks are always there. */
export function normalizeMobileMoneyConfig(value?: unknown): MobileMoneyConfig {
  const root = recordOrEmpty(value);
  // Entries that aren't records are removed first, so the helpers below can read properties
  // without checking again.
  const candidates = Array.isArray(root.providers) ? root.providers.filter(isRecord) : [];
  const providers = inOrderOfMention([...builtInProviders(candidates), ...customProviders(candidates)], candidates);
  const accounts = recordOrEmpty(root.accounts);
  // Accounts are built from the final providers, so an account of an unknown or refused network
  // disappears and a network without one gets empty fields.
  return {
    accounts: Object.fromEntries(providers.map(({ id }) => [id, readAccount(accounts[id])])),
    providers,
  };
}

/**
 * Only the enabled flag comes from the document, from the first entry with the id. A missing entry
 * leaves the network enabled.
 */
function builtInProviders(candidates: readonly JsonObject[]): MobileMoneyProvider[] {
  return mobileMoneyProviderIds.map((id) => ({
    id,
    name: mobileMoneyProviderNames[id],
    enabled: candidates.find((candidate) => candidate.id === id)?.enabled !== false,
    iconDataUrl: null,
  }));
}

function customProviders(candidates: readonly JsonObject[]): MobileMoneyProvider[] {
  const accepted = new Map<string, MobileMoneyProvider>();
  for (const { id, name: givenName, enabled, iconDataUrl } of candidates) {
    // Counts accepted entries only, so refused ones use up no places.
    if (accepted.size === maxMobileMoneyProviders - mobileMoneyProviderIds.length) break;
    // The first valid entry with an id wins; later duplicates are ignored.
    if (!isMobileMoneyProviderId(id) || isBuiltInMobileMoneyProviderId(id) || accepted.has(id)) continue;
    // Control characters go after the cut to 60, so they count towards the limit. A name made of
    // nothing else ends up empty and is refused below.
    const name = [...readText(givenName, mobileMoneyNameMaxLength)].filter((one) => !isControlCharacter(one)).join("");
    if (!name) continue;
    // A bad icon costs the network its icon, not its place.
    accepted.set(id, {
      id,
      name,
      enabled: enabled !== false,
      iconDataUrl: isMobileMoneyImage(iconDataUrl) ? iconDataUrl : null,
    });
  }
  return [...accepted.values()];
}

/** An invalid entry still reserves its position for a later valid entry with the same id. */
function inOrderOfMention(providers: MobileMoneyProvider[], candidates: readonly JsonObject[]): MobileMoneyProvider[] {
  // The set keeps the first position of each id, whether or not its entry was accepted.
  const mentioned = [...new Set(candidates.map(({ id }) => id))];
  // Unmentioned networks share the last rank, and the stable sort keeps them in the order they
  // came in.
  const rank = ({ id }: MobileMoneyProvider) => (mentioned.includes(id) ? mentioned.indexOf(id) : mentioned.length);
  return providers.toSorted((a, b) => rank(a) - rank(b));
}

function readAccount(value: unknown): MobileMoneyMerchantAccount {
  const account = recordOrEmpty(value);
  return {
    merchantNumber: readText(account.merchantNumber, merchantNumberMaxLength),
    merchantPhone: readText(account.merchantPhone, merchantPhoneMaxLength),
    qrCodeDataUrl: isMobileMoneyImage(account.qrCodeDataUrl) ? account.qrCodeDataUrl : null,
  };
}

/**
 * Trims before cutting, so leading spaces don't use up the allowed length.
 */
const readText = (value: unknown, maxLength: number) =>
  typeof value === "string" ? value.trim().slice(0, maxLength) : "";

export const parseMobileMoneyConfigJson = (text?: string | null): MobileMoneyConfig =>
  normalizeMobileMoneyConfig(readJson(text));

export const stringifyMobileMoneyConfig = (value: unknown): string => JSON.stringify(normalizeMobileMoneyConfig(value));

/** The customer pays to the merchant phone: without it the network can't be used. */
export function isMobileMoneyAccountConfigured(account?: { merchantPhone?: unknown } | null): boolean {
  // Takes loose input, so text of spaces alone counts as missing.
  return typeof account?.merchantPhone === "string" && account.merchantPhone.trim() !== "";
}

/**
 * A plus sign and letters stay, which lets the validity check refuse them where they don't belong.
 */
export const normalizeMobileMoneyCustomerPhone = (phone: string) => phone.replaceAll(/[\s().-]/g, "");

/**
 * Passing doesn't change the value: it may still hold spaces and punctuation, so normalize it
 * before using the bare number.
 */
export function isValidMobileMoneyCustomerPhone(value: unknown): value is string {
  return (
    typeof value === "string" && value.length <= 80 && /^\+?[0-9]{6,15}$/.test(normalizeMobileMoneyCustomerPhone(value))
  );
}
