// Realistic receipts for checking the layout on every paper size.
import { readFileSync } from "node:fs";
import { priceCartWithPromotions } from "../../shared/pricing/price-cart.ts";
import type { PromotionRecord } from "../../shared/pricing/promotion.ts";
import { calculateCartTaxes, type TaxedRate, type TaxMode } from "../../shared/pricing/taxes.ts";
import type { ReceiptSettings } from "../../shared/printing/receipt-parts.ts";
import { type ReceiptReturn, returnReceiptHtml } from "../../shared/printing/return-receipt.ts";
import { type ReceiptSale, receiptHtml } from "../../shared/printing/sale-receipt.ts";
import { buildReceiptPreviewSale } from "../../shared/printing/sample-sale.ts";
import type { Language } from "../../shared/translations/index.ts";
import { samplePromotion } from "../../test/fixtures/pricing.ts";
import { wares } from "../fill/wares.ts";

/**
 * The width goes into the receipt's appearance settings; peripheralConfig is left out for papers
 * that need no printer profile.
 */
type Paper = Pick<ReceiptSettings, "peripheralConfig"> & { width: string };

export interface ReceiptSample {
  name: string;
  print(language: Language, paper: Paper): string;
}

/**
 * A fixed moment keeps dates and promotions the same from run to run. The text has no zone, so it
 * is read as local time, and toISOString below turns it into UTC.
 */
const soldAt = new Date("2026-12-21T18:20:00");

/**
 * The settings common to the samples. settingsFor adds the language and lets a sample replace
 * single values, such as the currency or the missing logo.
 */
const shop: Omit<ReceiptSettings, "displayLanguage"> = {
  companyName: "Alimentation Bel Air",
  logoPath: null,
  address: "Carré 412, rue des Cheminots\nCotonou",
  phone: "01 97 00 12 34",
  currency: "XOF",
  receiptFooterMessage: "Échange sous 8 jours avec ce reçu.",
};

/**
 * The image is embedded as a data URL, so the receipt needs no file beside it. Being a function,
 * it reads the file only when a receipt with a logo is printed.
 */
const logo = () => {
  const image = readFileSync(new URL("../../resources/branding/orvela-pos-logo.png", import.meta.url));
  return `data:image/png;base64,${image.toString("base64")}`;
};

/**
 * The price is for one unit, in hundredths. Without a quantity one unit is sold, and without a
 * discount none is given; the discount is passed on as the line's manual discount.
 */
interface Article {
  name: string;
  priceCents: number;
  quantity?: number;
  discountCents?: number;
}

/**
 * Only the articles are required. The rates apply to every article alike, and the tax mode is
 * "DISABLED" unless given, so rates alone do not choose a mode.
 */
interface Ticket {
  articles: readonly Article[];
  promotions?: readonly PromotionRecord[];
  taxMode?: TaxMode;
  rates?: readonly TaxedRate[];
}

/** A sale whose figures come from the till's own rules. */
function sell({ articles, promotions = [], taxMode = "DISABLED", rates = [] }: Ticket): ReceiptSale {
  // Pricing runs first because the taxes are worked out on its final line amounts. The index
  // serves as line key, so two articles of the same name stay separate lines, and the name serves
  // as product id, which lets a promotion point at an article by name.
  const pricing = priceCartWithPromotions({
    now: soldAt,
    items: articles.map(({ name, priceCents, quantity = 1, discountCents = 0 }, index) => ({
      lineKey: String(index),
      productId: name,
      variantId: null,
      categoryId: null,
      quantity,
      unitPriceCents: priceCents,
      manualDiscountCents: discountCents,
    })),
    promotions,
    globalDiscountCents: 0,
    codeContext: null,
    allowManagerOverride: false,
  });
  // Lines are passed in the order of pricing.items. The receipt's items below look up their tax by
  // index, so this order must not change.
  const taxes = calculateCartTaxes({
    mode: taxMode,
    lines: pricing.items.map(({ lineKey, finalSubtotalBeforeTaxCents: amountCents }) => ({
      lineKey,
      amountCents,
      rates,
    })),
  });
  // A promotion without a line key belongs to the whole cart. It appears among the sale's
  // snapshots but under no item, because the filter below compares with each item's own key.
  const snapshots = pricing.appliedPromotions.map((applied) => ({
    ...applied,
    promotionCodeMasked: applied.codeMasked,
    applicationLevel: applied.lineKey === null ? ("CART" as const) : ("LINE" as const),
  }));
  // The sale is paid in full and in cash, with no change. The first item gets SKU BEL-101 and
  // barcode 6190001010007, which the return receipt below repeats; the fourth, eighth and so on
  // have no barcode.
  return {
    reference: "TV-MAIN-R1-20261221-000042",
    createdAt: soldAt.toISOString(),
    registerName: "Caisse 1",
    cashSessionReference: "SESSION-20261221-R1",
    cashierName: "Awa Kossou",
    customerName: null,
    customerCode: null,
    subtotalCents: pricing.subtotalCents,
    discountTotalCents: pricing.manualDiscountTotalCents,
    promotionTotalCents: pricing.promotionTotalCents,
    taxTotalCents: taxes.taxTotalCents,
    totalBeforeTaxCents: taxes.subtotalBeforeTaxCents,
    totalCents: taxes.totalCents,
    amountPaidCents: taxes.totalCents,
    changeAmountCents: 0,
    amountRemainingCents: 0,
    returnedAmountCents: 0,
    status: "PAID",
    returnStatus: "NONE",
    taxMode,
    taxLines: taxes.taxLines,
    promotionSnapshots: snapshots,
    items: pricing.items.map((item, index) => ({
      productNameSnapshot: item.productId,
      skuSnapshot: `BEL-${String(index + 101)}`,
      barcodeSnapshot: index % 4 === 3 ? null : `61900010${String(index + 1000)}7`,
      quantity: item.quantity,
      unitPriceCents: item.unitPriceCents,
      discountCents: item.manualDiscountCents,
      promotionTotalCents: item.promotionTotalCents,
      promotionSnapshots: snapshots.filter(({ lineKey }) => lineKey === item.lineKey),
      taxAmountCents: taxes.lines[index]?.taxTotalCents ?? 0,
      totalCents: taxes.lines[index]?.totalCents ?? 0,
    })),
    payments: [{ method: "CASH", amountCents: taxes.totalCents, changeAmountCents: null, reference: null }],
  };
}

/** A week's shopping of a family that has an account. */
function longSale(): ReceiptSale {
  // Takes up to five wares from each shelf, each in the last of its listed sizes. Prices become
  // hundredths. Quantities run 1 to 5 and start again, and the third article, then every eleventh
  // after it, gets a discount of 10000.
  const articles = Object.values(wares)
    .flatMap((shelf) => shelf.slice(0, 5))
    .flatMap(([name, prices]) =>
      Object.entries(prices)
        .slice(-1)
        .map(([size, price]) => ({ name: `${name} ${size}`.trim(), price })),
    )
    .map(({ name, price }, index) => ({
      name,
      priceCents: price * 100,
      quantity: (index % 5) + 1,
      discountCents: index % 11 === 2 ? 10000 : 0,
    }));
  // The first promotion names the first article by its name, because sell uses names as product
  // ids; 500 basis points are 5 %. The second covers the whole cart.
  const promotions = [
    samplePromotion({ id: "rice", name: "Semaine du riz", productId: articles[0]?.name ?? "", percentageBps: 500 }),
    samplePromotion({ id: "feast", name: "Fêtes de fin d’année", scope: "CART", discountValue: 250 }),
  ];
  const sale = sell({ articles, promotions });
  // The rest of the total goes to mobile money, so the sale must come to more than this amount or
  // the second payment would not be positive. With a total of 6,200,000, mobile money would pay
  // 1,200,000.
  const onAccountCents = 5_000_000;
  return {
    ...sale,
    customerName: "Adjovi Hounkpatin-Agbossou",
    customerCode: "CUST-MAIN-000042",
    payments: [
      { method: "CUSTOMER_CREDIT", amountCents: onAccountCents, changeAmountCents: null, reference: null },
      {
        method: "MOBILE_MONEY",
        amountCents: sale.totalCents - onAccountCents,
        changeAmountCents: null,
        reference: "MTN MoMo",
      },
    ],
  };
}

/**
 * Two rates on the same lines, 18 % and 0.5 %, with tax included in the prices. The lamp's line
 * amounts to 8450 - 845 = 7605 and the bread's to 3 × 289 = 867.
 */
const taxedSale = () =>
  sell({
    articles: [
      { name: "Café soluble 200 g", priceCents: 1299 },
      { name: "Lampe de bureau articulée avec abat-jour en métal", priceCents: 8450, discountCents: 845 },
      { name: "Pain de mie 500 g", priceCents: 289, quantity: 3 },
    ],
    taxMode: "INCLUDED",
    rates: [
      { name: "TVA", code: "TVA", rateBps: 1800 },
      { name: "Contribution environnementale", code: "ECO", rateBps: 50 },
    ],
  });

/**
 * The sale that the return below refers to: 4 × 160000 + 120000 = 760000 before tax, with 18 %
 * added on top.
 */
const soldThenReturned = () =>
  sell({
    articles: [
      { name: "Ampoule LED 12 W", priceCents: 160000, quantity: 4 },
      { name: "Piles AA lot de 4", priceCents: 120000 },
    ],
    taxMode: "ADDED",
    rates: [{ name: "TVA", code: "TVA", rateBps: 1800 }],
  });

/**
 * Written by hand, so its figures must be kept in step with soldThenReturned. Two of the four
 * lamps come back: 2 × 160000 = 320000, plus 18 % tax of 57600, makes 377600. The refunds, 200000
 * in cash and 177600 by mobile money, add up to the same.
 */
const returned: ReceiptReturn = {
  returnNumber: "RET-MAIN-R1-20261222-000003",
  saleNumber: "TV-MAIN-R1-20261221-000042",
  createdAt: "2026-12-22T09:05:00",
  cashierName: "Awa Kossou",
  cashSessionReference: "SESSION-20261222-R1",
  cashSessionId: null,
  customer: { name: "Adjovi Hounkpatin-Agbossou" },
  status: "COMPLETED",
  type: "PARTIAL",
  refundMethods: ["CASH", "MOBILE_MONEY"],
  subtotalCents: 320000,
  discountAmountCents: 0,
  promotionReturnedCents: 0,
  taxAmountCents: 57600,
  refundAmountCents: 377600,
  items: [
    {
      productName: "Ampoule LED 12 W",
      sku: "BEL-101",
      barcode: "6190001010007",
      quantity: 2,
      unitPriceCents: 160000,
      discountAmountCents: 0,
      promotionAmountCents: 0,
      taxAmountCents: 57600,
      totalAmountCents: 377600,
    },
  ],
  taxLines: [{ taxName: "TVA", rateBps: 1800, taxAmountCents: 57600 }],
  refunds: [
    { method: "CASH", refundAmountCents: 200000, reference: null },
    { method: "MOBILE_MONEY", refundAmountCents: 177600, reference: "MTN MoMo" },
  ],
};

/**
 * Later entries win: changes replace the shop's values, but receiptConfig comes last and can be
 * set only through config. Within appearance the paper's width comes last, so a sample cannot
 * override it.
 */
const settingsFor = (
  displayLanguage: Language,
  { width, peripheralConfig }: Paper,
  changes: Partial<ReceiptSettings> = {},
  config: { [group: string]: object } = {},
): ReceiptSettings => ({
  ...shop,
  displayLanguage,
  ...(peripheralConfig && { peripheralConfig }),
  ...changes,
  receiptConfig: { ...config, appearance: { ...config.appearance, width } },
});

/**
 * Each name becomes part of a screenshot's file name, so it must be unique. Note the pair:
 * "returned" is the sale after its return, "return" the receipt of the return itself.
 */
export const receiptSamples: readonly ReceiptSample[] = [
  {
    name: "sample",
    // The sale comes from the shared preview builder and not from sell, so its contents follow the
    // language.
    print: (language, paper) =>
      receiptHtml(
        buildReceiptPreviewSale({ displayLanguage: language, taxMode: "ADDED" }, soldAt),
        settingsFor(language, paper, { currency: "EUR" }),
      ),
  },
  {
    name: "long",
    print: (language, paper) =>
      receiptHtml(longSale(), settingsFor(language, paper), { reprint: true, printedAt: soldAt }),
  },
  {
    name: "taxed",
    print: (language, paper) =>
      receiptHtml(
        taxedSale(),
        settingsFor(
          language,
          paper,
          { currency: "MZN", logoPath: logo() },
          {
            identity: {
              email: "bonjour@belair.example",
              website: "belair.example",
              taxIdentifier: "IFU 3202612345678",
              headerMessage: "Ouvert tous les jours\nde 7 h à 22 h",
            },
            appearance: { fontSize: "LARGE", storeNameAlignment: "LEFT", density: "COMPACT" },
            scannableCode: { position: "TOP", size: "LARGE" },
          },
        ),
      ),
  },
  {
    name: "returned",
    // Takes the refunded amount from the return, so that both receipts agree on 377600.
    print: (language, paper) =>
      receiptHtml(
        {
          ...soldThenReturned(),
          status: "PARTIALLY_REFUNDED",
          returnStatus: "PARTIAL",
          returnedAmountCents: returned.refundAmountCents,
        },
        settingsFor(language, paper, {}, { appearance: { showSeparators: false } }),
        { reprint: true, printedAt: soldAt },
      ),
  },
  {
    name: "return",
    print: (language, paper) => returnReceiptHtml(returned, settingsFor(language, paper), { training: true }),
  },
];
