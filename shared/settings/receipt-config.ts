/*
 * Turns any stored value into a complete receipt layout, filling gaps with defaults section by
 * section. Parsing starts from JSON text and stringifying ends in it, but both pass through the
 * normalizer, so what is written has the same shape as what is read. The settings permissions
 * compare these sections separately, so moving a setting to another section also changes which
 * right it needs.
 */
import { booleanValue, enumValue, nullableText, readJson, recordOrEmpty } from "../untrusted.ts";

/**
 * These lists define the interface's types and the values that the normalizer lets through.
 * Removing one makes documents that already hold it fall outside the accepted choices.
 */
const receiptWidthValues = ["58MM", "80MM", "A4_COMPACT", "AUTO"] as const;
const receiptFontSizeValues = ["SMALL", "NORMAL", "LARGE"] as const;
const receiptDensityValues = ["COMPACT", "COMFORTABLE"] as const;
const receiptStoreNameAlignmentValues = ["LEFT", "CENTER"] as const;
const receiptScannableCodeTypeValues = ["NONE", "BARCODE", "QR"] as const;
const receiptScannableCodePositionValues = ["TOP", "BOTTOM"] as const;
const receiptScannableCodeSizeValues = ["NORMAL", "LARGE"] as const;

/** What a receipt shows and how it looks. */
export interface ReceiptConfig {
  /**
   * Nullable texts with a length limit each: 160 for the e-mail and the website, 120 for the tax
   * identifier, 500 for the header and 180 for the thanks.
   */
  identity: {
    email: string | null;
    website: string | null;
    taxIdentifier: string | null;
    headerMessage: string | null;
    /** Null switches the line off. */
    thankYouMessage: string | null;
  };
  /**
   * Compared as a whole for permissions, so a change of width and a change of separators need the
   * same right.
   */
  appearance: {
    width: (typeof receiptWidthValues)[number];
    fontSize: (typeof receiptFontSizeValues)[number];
    density: (typeof receiptDensityValues)[number];
    storeNameAlignment: (typeof receiptStoreNameAlignmentValues)[number];
    showPoweredBy: boolean;
    showSeparators: boolean;
  };
  /**
   * Everything here is shown unless the document says otherwise: all nine flags default to true.
   */
  content: {
    showSku: boolean;
    showCashier: boolean;
    showRegister: boolean;
    showCashSession: boolean;
    showCustomer: boolean;
    showCustomerContact: boolean;
    showTaxDetails: boolean;
    showPaymentDetails: boolean;
    /**
     * Separate from the message itself: this flag can be true while thankYouMessage is null.
     */
    showThankYou: boolean;
  };
  /**
   * Without a stored choice this is a barcode of normal size at the bottom, with its text shown.
   */
  scannableCode: {
    /** QR is kept for later: it prints no code yet. */
    type: (typeof receiptScannableCodeTypeValues)[number];
    position: (typeof receiptScannableCodePositionValues)[number];
    size: (typeof receiptScannableCodeSizeValues)[number];
    showText: boolean;
  };
}

/**
 * Applies only when the message is undefined. A stored null is kept apart from that, because it is
 * the shop's choice to print no thanks; treating both alike would bring the line back at the next
 * read.
 */
const defaultThankYouMessage = "Merci de votre achat.";

/** Returns a complete document for any input. Keep the property order: stored documents are compared as text. */
export function normalizeReceiptConfig(value?: unknown): ReceiptConfig {
  // The four sections are unwrapped one by one, so a document with only an appearance section
  // still gets a full identity, content and scannable code.
  const root = recordOrEmpty(value);
  const identity = recordOrEmpty(root.identity);
  const appearance = recordOrEmpty(root.appearance);
  const content = recordOrEmpty(root.content);
  const code = recordOrEmpty(root.scannableCode);
  return {
    identity: {
      email: nullableText(identity.email, 160),
      website: nullableText(identity.website, 160),
      taxIdentifier: nullableText(identity.taxIdentifier, 120),
      headerMessage: nullableText(identity.headerMessage, 500),
      thankYouMessage:
        identity.thankYouMessage === undefined ? defaultThankYouMessage : nullableText(identity.thankYouMessage, 180),
    },
    appearance: {
      width: enumValue(appearance.width, receiptWidthValues, "80MM"),
      fontSize: enumValue(appearance.fontSize, receiptFontSizeValues, "NORMAL"),
      density: enumValue(appearance.density, receiptDensityValues, "COMFORTABLE"),
      storeNameAlignment: enumValue(appearance.storeNameAlignment, receiptStoreNameAlignmentValues, "CENTER"),
      showPoweredBy: booleanValue(appearance.showPoweredBy, true),
      showSeparators: booleanValue(appearance.showSeparators, true),
    },
    content: {
      showSku: booleanValue(content.showSku, true),
      showCashier: booleanValue(content.showCashier, true),
      showRegister: booleanValue(content.showRegister, true),
      showCashSession: booleanValue(content.showCashSession, true),
      showCustomer: booleanValue(content.showCustomer, true),
      showCustomerContact: booleanValue(content.showCustomerContact, true),
      showTaxDetails: booleanValue(content.showTaxDetails, true),
      showPaymentDetails: booleanValue(content.showPaymentDetails, true),
      showThankYou: booleanValue(content.showThankYou, true),
    },
    scannableCode: {
      type: enumValue(code.type, receiptScannableCodeTypeValues, "BARCODE"),
      position: enumValue(code.position, receiptScannableCodePositionValues, "BOTTOM"),
      size: enumValue(code.size, receiptScannableCodeSizeValues, "NORMAL"),
      showText: booleanValue(code.showText, true),
    },
  };
}

/**
 * Absent text is allowed and ends in the default layout.
 */
export const parseReceiptConfigJson = (text?: string | null): ReceiptConfig => normalizeReceiptConfig(readJson(text));

/**
 * Normalizes before writing, so unknown properties are left out and gaps are stored as explicit
 * defaults.
 */
export const stringifyReceiptConfig = (value: unknown): string => JSON.stringify(normalizeReceiptConfig(value));

/**
 * Equals what an empty document becomes, including the default thanks. It is one shared object, so
 * spread it to make a variant instead of assigning to it.
 */
export const defaultReceiptConfig = normalizeReceiptConfig();
