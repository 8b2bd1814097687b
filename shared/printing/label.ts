// The rules of a shelf label that the printed sheet and the preview on the screen share.
import { exactMoney } from "../money.ts";
import { type Language, localeForLanguage, translateStoredWords } from "../translations/index.ts";

export const labelFormatIds = ["COMPACT_40X30", "STANDARD_50X30", "LARGE_70X40"] as const;
export type LabelFormatId = (typeof labelFormatIds)[number];

export interface LabelFormat {
  widthMm: number;
  heightMm: number;
  gapMm: number;
  paddingMm: number;
  nameSizePt: number;
  priceSizePt: number;
  barcodeHeightMm: number;
  codeSizePt: number;
}

/** Chosen so that a full label fits: shop, a name on two lines, price, barcode, code and SKU. */
export const productLabelFormats: Readonly<Record<LabelFormatId, LabelFormat>> = {
  COMPACT_40X30: {
    widthMm: 40,
    heightMm: 30,
    gapMm: 0.5,
    paddingMm: 1.5,
    nameSizePt: 7.5,
    priceSizePt: 12,
    barcodeHeightMm: 9,
    codeSizePt: 6.5,
  },
  STANDARD_50X30: {
    widthMm: 50,
    heightMm: 30,
    gapMm: 0.5,
    paddingMm: 1.5,
    nameSizePt: 8,
    priceSizePt: 13,
    barcodeHeightMm: 9,
    codeSizePt: 7,
  },
  LARGE_70X40: {
    widthMm: 70,
    heightMm: 40,
    gapMm: 0.7,
    paddingMm: 2,
    nameSizePt: 10.5,
    priceSizePt: 19,
    barcodeHeightMm: 12,
    codeSizePt: 8.5,
  },
};

export const labelJobLimits = { items: 100, copiesPerItem: 100, labels: 500 } as const;

/** What a label shows besides its barcode and code. */
export interface LabelContent {
  showCompanyName: boolean;
  showProductName: boolean;
  showVariant: boolean;
  showPrice: boolean;
  showSku: boolean;
}

/** A product or variant, and how many labels it gets. */
export interface LabelRenderItem {
  productName: string;
  variantName: string | null;
  sku: string | null;
  barcode: string | null;
  priceCents: number;
  quantity: number;
}

type Codes = Pick<LabelRenderItem, "sku" | "barcode">;

/** The text in the barcode; null when the item has neither a barcode nor a SKU. */
export const labelScanCode = ({ barcode, sku }: Codes): string | null => barcode || sku || null;

/** The SKU, where it isn't already the scan code. */
export const labelExtraSku = (codes: Codes): string | null =>
  codes.sku && codes.sku !== labelScanCode(codes) ? codes.sku : null;

export const labelCompanyName = (companyName: string | undefined, language: Language): string =>
  translateStoredWords(language, companyName?.trim() ?? "") || "Orvela POS";

export const labelPriceText = (cents: number, language: Language, currency: string): string =>
  exactMoney(cents, localeForLanguage(language), currency);

/** Long texts are set smaller, so that they keep to one line. */
export const lengthClassScales = { normal: 1, long: 0.86, veryLong: 0.72 } as const;
export type LengthClass = keyof typeof lengthClassScales;

export const priceLengthClass = (text: string): LengthClass => lengthClass(text, 15, 20);
export const codeLengthClass = (text: string): LengthClass => lengthClass(text, 20, 32);

function lengthClass(text: string, longFrom: number, veryLongFrom: number): LengthClass {
  const { length } = [...text];
  if (length >= veryLongFrom) return "veryLong";
  return length >= longFrom ? "long" : "normal";
}
