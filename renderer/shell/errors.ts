import type { UserIssue } from "../../shared/access/user-issues.ts";
import { isPrinterErrorCode, printerErrorText } from "../../shared/printing/printer-errors.ts";
import { isStorageTrouble } from "../../shared/runtime/storage-trouble.ts";
import {
  type LabelKey,
  type Language,
  readText,
  storedKey,
  translate,
  translateSentence,
} from "../../shared/translations/index.ts";
import { activeLanguage } from "./language.ts";
import { parseUserValidationError, userIssuesText } from "./user-issues.ts";

/** A failure whose text the interface has already put into the reader's language. */
export class TranslatedError extends Error {
  override name = "TranslatedError";
}

/** Stops a form before anything is sent: names the field, and says how to put it right. */
export class FieldError extends TranslatedError {
  override name = "FieldError";
  readonly field: string;
  constructor(field: string, message: string) {
    super(message);
    this.field = field;
  }
}

/** Stops a save once: others have changed what was edited here too. The texts stand at their fields. */
export class ChangedElsewhere extends FieldError {
  override name = "ChangedElsewhere";
  /** A text names a value as its field shows it, which may first have to be opened. */
  readonly readTexts: () => ReadonlyMap<string, string>;
  constructor(readTexts: () => ReadonlyMap<string, string>) {
    const [[field, text] = ["", ""]] = readTexts();
    super(field, text);
    this.readTexts = readTexts;
  }
}

/** A refusal of the service that belongs to one field of the form. Its `cause` is the refusal as it arrived. */
class FieldRefusal extends TranslatedError {
  override name = "FieldRefusal";
  readonly field: string;
  constructor(field: string, refusal: unknown) {
    super(errorMessage(refusal), { cause: refusal });
    this.field = field;
  }
}

/** The name of the field that a failure belongs to. */
export function wrongFieldOf(error: unknown): string | null {
  return error instanceof FieldError || error instanceof FieldRefusal ? error.field : null;
}

/** What a failure says at the fields that it belongs to, by their names. */
export function fieldTexts(error: unknown): ReadonlyMap<string, string> {
  if (error instanceof ChangedElsewhere) return error.readTexts();
  const field = wrongFieldOf(error);
  return new Map(field === null ? [] : [[field, errorMessage(error)]]);
}

/** Gives refusals their field, by code: `await service.products.save(…).catch(refusalsAt({ PRODUCT_SKU_CONFLICT: "sku" }))`. */
export function refusalsAt(fieldsByCode: Readonly<Record<string, string | undefined>>): (error: unknown) => never {
  return (error) => {
    const field = fieldsByCode[applicationErrorCode(error) ?? ""];
    throw field === undefined ? error : new FieldRefusal(field, error);
  };
}

/** The text of a failed request without what the request layer puts in front of it. */
export function applicationErrorMessage(error: unknown): string | null {
  if (error instanceof FieldRefusal) return applicationErrorMessage(error.cause);
  if (!(error instanceof Error)) return null;
  return error.message
    .replace(/^Error invoking remote method '[^']*':\s*/, "")
    .replace(/^(Error:\s*)+/, "")
    .trim();
}

/** The code of a refusal, for pages that do something of their own about it. */
export function applicationErrorCode(error: unknown): string | null {
  return splitCode(applicationErrorMessage(error) ?? "")?.code ?? null;
}

/** The user's role does not allow the request. */
export const isForbidden = (error: unknown): boolean => applicationErrorCode(error) === "FORBIDDEN";

/** What was asked for is gone, or may no longer be read: asking again changes nothing. */
export const isLastingRefusal = (error: unknown): boolean =>
  /(^FORBIDDEN|NOT_FOUND)$/.test(applicationErrorCode(error) ?? "");

/** For a page that reads again by itself: a lasting refusal is an answer, and any other failure is thrown. */
export async function answerOrRefusal<Data>(reading: Promise<Data>): Promise<{ data: Data } | { refusal: unknown }> {
  try {
    return { data: await reading };
  } catch (refusal) {
    if (isLastingRefusal(refusal)) return { refusal };
    throw refusal;
  }
}

/** The till is locked, or has just locked itself. */
export const isRefusedByLock = (error: unknown): boolean => applicationErrorCode(error) === "SESSION_LOCKED";

/** Only signing in again helps. */
export const hasSessionEnded = (error: unknown): boolean =>
  ["SESSION_EXPIRED", "AUTH_REQUIRED"].includes(applicationErrorCode(error) ?? "");

/** What the service found wrong with a user form, for marking the fields; null for any other failure. */
export function userValidationIssues(error: unknown): UserIssue[] | null {
  return parseUserValidationError(applicationErrorMessage(error));
}

function splitCode(text: string): { code: string; message: string } | null {
  const [, code, message] = /^([A-Z0-9_]+):\s*([\s\S]*)$/.exec(text) ?? [];
  return code === undefined || message === undefined ? null : { code, message };
}

/** The sentence that people read about any failure. */
export function errorMessage(error: unknown, languageOverride?: string): string {
  const language = activeLanguage(languageOverride);
  if (error instanceof TranslatedError) return error.message;
  const text = applicationErrorMessage(error);
  if (text === null) return translate(language, "common.messages.unknownError");
  const coded = splitCode(text);
  if (coded) return codedMessage(coded.code, coded.message, text, language);
  const isUnreadable = language !== "fr" && looksFrench(text);
  return isUnreadable ? translate(language, "common.messages.unknownError") : text;
}

/** For an error line, which shows nothing while nothing has failed. */
export const errorMessageIfAny = (error: unknown): string | null => (error ? errorMessage(error) : null);

function codedMessage(code: string, message: string, text: string, language: Language): string {
  if (code === "USER_VALIDATION_ERROR") return userIssuesText(text, language);
  // It says more than the text of the code, such as which article of an order is inactive.
  if (isStorageTrouble(message) || code === "PRODUCT_INACTIVE" || code === "STOCK_INSUFFICIENT") {
    return translateSentence(language, message) ?? message;
  }
  if (isPrinterErrorCode(code))
    return printerErrorText(code, message, (key, ...rest) => translate(language, key, ...rest));
  const key = codesWithTextsElsewhere[code];
  if (key) return translate(language, key);
  if (readText(`errors.${code}`)) return translate(language, storedKey("errors", code));
  const sentence = translateSentence(language, message);
  if (sentence !== undefined) return sentence;
  // The cloud words this refusal itself, so no translation can be prepared for its sentence.
  if (code === "CLOUD_ACTIVATION_FAILED") return translate(language, "errors.activationRefused");
  return translate(language, "errors.operationFailed", { code });
}

/** A French sentence that came in a reply, in the reader's language. Without a translation it reads as `otherwise`. */
export function serviceSentence(french: string, otherwise = french): string {
  return translateSentence(activeLanguage(), french) ?? otherwise;
}

function looksFrench(text: string): boolean {
  const words =
    /(?<!\p{L})(erreur|impossible|invalide|introuvable|obligatoire|annulée|refusée|insuffisante)(?!\p{L})/iu;
  return /[À-ÿ]/.test(text) || words.test(text);
}

/** Refusals whose text stands with the screen they belong to; all others stand under `errors`. */
const codesWithTextsElsewhere: Readonly<Record<string, LabelKey>> = {
  CASH_OPERATION_CONFIRMATION_REQUIRED: "cashOperations.validation.confirmationRequired",
  CASH_OPERATION_INSUFFICIENT_CASH: "cashOperations.validation.insufficientCash",
  CASH_OPERATION_BALANCE_CHANGED: "cashOperations.validation.balanceChanged",
  CASH_OPERATION_REPLAY_UNAVAILABLE: "cashOperations.validation.replayUnavailable",
  PAYMENT_MOBILE_MONEY_FORBIDDEN: "errors.FORBIDDEN",
  MOBILE_MONEY_ORDER_INVALID: "settings.pos.mobileMoney.orderInvalid",
  PRODUCT_KIND_IMMUTABLE: "services.kindImmutable",
  SERVICE_STOCK_NOT_ALLOWED: "services.stockNotAllowed",
  SERVICE_PRICE_FIXED: "services.fixedPriceRequired",
  SERVICE_SECTION_DUPLICATE: "services.sectionDuplicate",
  SERVICE_SECTION_NOT_FOUND: "services.sectionNotFound",
  SERVICES_RESTART_REQUIRED: "services.restartRequired",
  ROLE_NAME_CONFLICT: "users.role.nameConflict",
  ROLE_PROTECTED: "users.role.protectedHint",
  ROLE_IN_USE: "users.role.inUse",
  PERMISSION_INVALID: "users.role.invalidPermission",
};
