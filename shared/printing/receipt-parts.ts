// What sale and return receipts have in common: formats, header, footer and lines.

import { exactMoney } from "../money.ts";
import type { PaymentMethod } from "../settings/payment-methods.ts";
import { normalizeReceiptConfig, type ReceiptConfig } from "../settings/receipt-config.ts";
import { placeholderAddress } from "../settings/settings.ts";
import {
  dateLocaleForLanguage,
  type Language,
  localeForLanguage,
  type Translate,
  type TranslationKey,
  translate,
  translateStoredWords,
} from "../translations/index.ts";
import { Html, type HtmlPart, html } from "./html.ts";
import { receiptLogoSrcFromPath, storeLogoAddress } from "./receipt-logo.ts";
import type { Receipt58Profile } from "./receipt-paper.ts";

/** What a receipt reads of the store's settings. */
export interface ReceiptSettings {
  displayLanguage: Language;
  companyName: string;
  logoPath: string | null;
  address: string | null;
  phone: string | null;
  currency: string;
  receiptFooterMessage: string | null;
  /** Normalised before use. */
  receiptConfig?: unknown;
  peripheralConfig?: { printer?: { receipt58Profile?: Receipt58Profile } };
}

/** The texts, formats and configuration of one store's receipts. */
export interface ReceiptWriter {
  language: Language;
  config: ReceiptConfig;
  t: Translate;
  money(cents: number): string;
  /** An amount taken off, with its minus sign. */
  deduction(cents: number): string;
  dateTime(instant: Date | string): string;
  taxLabel(tax: { taxName: string; rateBps: number }): string;
  /** Words of the shop, in its language if the system wrote them. */
  stored(words: string | null): string;
}

export function receiptWriter(settings: ReceiptSettings): ReceiptWriter {
  const language = settings.displayLanguage;
  const locale = localeForLanguage(language);
  const rate = new Intl.NumberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  const moment = new Intl.DateTimeFormat(dateLocaleForLanguage(language), { dateStyle: "short", timeStyle: "short" });
  const money = (cents: number) => exactMoney(cents, locale, settings.currency);
  return {
    language,
    config: normalizeReceiptConfig(settings.receiptConfig),
    t: (key, ...parameters) => translate(language, key, ...parameters),
    money,
    deduction: (cents) => `-${money(cents)}`,
    dateTime: (instant) => moment.format(new Date(instant)),
    taxLabel: ({ taxName, rateBps }) => `${taxName} ${rate.format(rateBps / 100)}\u00a0%`,
    stored: (words) => translateStoredWords(language, words?.trim() ?? ""),
  };
}

const trainingReceiptNotices: Readonly<Record<Language, string>> = {
  fr: "MODE FORMATION — AUCUNE VALEUR FISCALE",
  en: "TRAINING MODE — NOT A FISCAL RECEIPT",
  pt: "MODO FORMAÇÃO — SEM VALOR FISCAL",
};
const trainingReceiptPreviewTitles: Readonly<Record<Language, string>> = {
  fr: "Aperçu du reçu — Mode Formation",
  en: "Receipt preview — Training mode",
  pt: "Pré-visualização do recibo — Modo Formação",
};

export const trainingReceiptNotice = (language: Language): string => trainingReceiptNotices[language];
const trainingReceiptPreviewTitle = (language: Language): string => trainingReceiptPreviewTitles[language];

const paymentLabelKeys: Readonly<Record<string, TranslationKey & `receiptDocument.paymentMethods.${string}`>> = {
  CUSTOMER_CREDIT: "receiptDocument.paymentMethods.customerCredit",
  LOYALTY_POINTS: "receiptDocument.paymentMethods.loyaltyPoints",
  BANK_TRANSFER: "receiptDocument.paymentMethods.bankTransfer",
  MOBILE_MONEY: "receiptDocument.paymentMethods.mobileMoney",
  CARD: "receiptDocument.paymentMethods.card",
} as const satisfies Record<Exclude<PaymentMethod, "CASH">, TranslationKey>;

export const paymentLabel = (t: Translate, method: string): string =>
  t(paymentLabelKeys[method] ?? "receiptDocument.paymentMethods.cash");

/** One paragraph for each non-empty line. */
export function textLines(text: string | null | undefined, className?: string): Html[] {
  const lines = (text ?? "").split(/\r?\n/).map((line) => line.trim());
  return lines.filter(Boolean).map((line) => html`<p${className && html` class="${className}"`}>${line}</p>`);
}

/** Joins the non-empty texts on one line, which wraps between them first. Null when all are empty. */
export function sideBySide(...texts: (string | null | undefined | false)[]): HtmlPart {
  const present = texts.filter((text) => text && text.trim() !== "");
  return present.length === 0 ? null : present.map((text, index) => html`${index > 0 && " / "}${unit(text)}`);
}

/** A text that moves to the next line as a whole. */
const unit = (text: HtmlPart): Html => html`<span class="unit">${text}</span>`;

/** A label at the left, its amount at the right. */
export const row = (label: string, value: string, className = ""): Html =>
  html`<div class="line ${className}"><span>${label}</span><strong>${value}</strong></div>`;

/** The total. Its style needs the length of the amount to keep it on narrow paper. */
export const grandTotal = (label: string, value: string, className = ""): Html =>
  html`<div class="line grand ${className}" style="--characters: ${value.length}"><span>${label}</span><strong>${value}</strong></div>`;

/** A label at the left, its value at the right. */
export const fact = (label: string, value: string): Html =>
  html`<div class="fact"><span>${label}</span><span>${value}</span></div>`;

export const muted = (...parts: HtmlPart[]): Html => html`<p class="muted">${parts}</p>`;

/** What was taken off an article. In English the minus sign stands before the currency, where a line could break. */
export const deductionLine = ({ deduction }: ReceiptWriter, label: string, cents: number): Html =>
  muted(label, " ", unit(deduction(cents)));

/** The SKU and barcode of an item, as far as the configuration shows them. */
export function itemCodes({ t, config }: ReceiptWriter, sku: string | null, barcode: string | null): Html | null {
  const codes = sideBySide(sku && `SKU ${sku}`, barcode && `${t("receiptDocument.code")} ${barcode}`);
  return config.content.showSku && codes ? muted(codes) : null;
}

export function receiptHeader(
  { t, stored }: ReceiptWriter,
  settings: ReceiptSettings,
  logoSrc: string | null | undefined,
  more?: HtmlPart,
): Html {
  const source = logoSrc === undefined ? settings.logoPath : logoSrc;
  const address = settings.address === placeholderAddress ? null : settings.address;
  const isOnScreen = logoSrc === storeLogoAddress;
  const logo = isOnScreen ? logoSrc : receiptLogoSrcFromPath(source);
  // Without a text, the browser leaves out a logo that it can't load, as the printed receipt does.
  const logoText = isOnScreen ? "" : t("receiptDocument.logoAlt");
  return html`<header>
${logo && html`<img class="logo" src="${logo}" alt="${logoText}">`}
<h1>${stored(settings.companyName)}</h1>
${textLines(stored(address))}
${settings.phone && html`<p>${settings.phone}</p>`}
${more}
</header>`;
}

/** Null when the footer would be empty. */
export function receiptFooter(
  { t, config, stored }: ReceiptWriter,
  settings: ReceiptSettings,
  { messageClass, lastLine }: { messageClass?: string; lastLine?: string | false | undefined } = {},
): Html | null {
  const thanks = config.content.showThankYou && config.identity.thankYouMessage;
  // A new shop has the same sentence in both settings.
  const message = settings.receiptFooterMessage?.trim() === thanks ? null : settings.receiptFooterMessage;
  const lines = [
    ...(thanks ? [html`<p class="thanks">${stored(thanks)}</p>`] : []),
    ...textLines(stored(message), messageClass),
    ...(config.appearance.showPoweredBy ? [muted(t("receiptDocument.poweredBy"))] : []),
    ...(lastLine ? [muted(lastLine)] : []),
  ];
  return lines.length > 0 ? html`<footer>${lines}</footer>` : null;
}

export interface ReceiptPage {
  writer: ReceiptWriter;
  settings: ReceiptSettings;
  training: boolean;
  style: string;
  /** The body with the element that gets printed, marked by data-receipt-root. */
  body: Html;
  forScreens?: boolean;
}

export function receiptPage({ writer, settings, training, style, body, forScreens }: ReceiptPage): string {
  const title = training ? trainingReceiptPreviewTitle(writer.language) : writer.stored(settings.companyName);
  return html`<!doctype html>
<html lang="${writer.language}"${training && html` class="training-preview-root"`}>
<head>
<meta charset="utf-8">
${forScreens && html`<meta name="viewport" content="width=device-width, initial-scale=1">`}
<title>${title}</title>
<style>${new Html(style)}</style>
</head>
${body}
</html>
`.markup;
}
