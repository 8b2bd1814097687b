/*
 * Turns a recorded sale into the HTML document that is both printed and shown. receiptHtml makes
 * one writer from the settings and hands it to a builder for each section, then passes body and
 * style to receiptPage. Builders give null or false for what doesn't apply, and the template
 * leaves that out. Amounts are printed as recorded, apart from the tax taken off article lines,
 * the unnamed rest of promotions and the change added back to payments. The tax mode decides the
 * article amounts, the place of the tax rows and the label of the total, so these have to change
 * together.
 */
import { sumOf } from "../pricing/amounts.ts";
import type { TaxMode } from "../pricing/taxes.ts";
import { creditCents, handedOverCents } from "../sales/payments.ts";
import type { LabelKey, Translate } from "../translations/index.ts";
import { code128BarcodeSvg } from "./code128.ts";
import { Html, type HtmlPart, html } from "./html.ts";
import {
  deductionLine,
  fact,
  grandTotal,
  itemCodes,
  muted,
  paymentLabel,
  type ReceiptSettings,
  type ReceiptWriter,
  receiptFooter,
  receiptHeader,
  receiptPage,
  receiptWriter,
  row,
  sideBySide,
  textLines,
  trainingReceiptNotice,
} from "./receipt-parts.ts";
import { receiptStyle } from "./receipt-style.ts";

export interface ReceiptPromotion {
  promotionName: string;
  promotionCodeMasked: string | null;
  /**
   * At 0 or below the promotion gets no line.
   */
  discountAmountCents: number;
  /**
   * Read only for the snapshots of the sale itself, where just the CART ones are listed.
   */
  applicationLevel: "LINE" | "CART";
}

export interface ReceiptItem {
  productNameSnapshot: string;
  skuSnapshot: string | null;
  barcodeSnapshot: string | null;
  quantity: number;
  unitPriceCents: number;
  discountCents: number;
  /**
   * May be more than the snapshots add up to. The difference is printed as an unnamed promotion.
   */
  promotionTotalCents: number;
  promotionSnapshots: readonly ReceiptPromotion[];
  taxAmountCents: number;
  /**
   * Includes the tax of the line, even when that tax was added to the price.
   */
  totalCents: number;
}

/** What a receipt reads of a sale. */
export interface ReceiptSale {
  reference: string;
  createdAt: string;
  registerName: string | null;
  cashSessionReference: string | null;
  cashierName: string;
  customerName: string | null;
  customerCode: string | null;
  customerPhone?: string | null;
  customerEmail?: string | null;
  subtotalCents: number;
  discountTotalCents: number;
  promotionTotalCents: number;
  taxTotalCents: number;
  /**
   * Printed only when taxes were added.
   */
  totalBeforeTaxCents: number;
  totalCents: number;
  amountPaidCents: number;
  changeAmountCents: number;
  amountRemainingCents: number;
  returnedAmountCents: number;
  status: string;
  returnStatus: string;
  taxMode: TaxMode;
  taxLines: readonly { taxName: string; rateBps: number; taxAmountCents: number }[];
  promotionSnapshots: readonly ReceiptPromotion[];
  items: readonly ReceiptItem[];
  payments: readonly {
    method: string;
    amountCents: number;
    /**
     * Added to amountCents to show what was handed over. Null counts as 0.
     */
    changeAmountCents: number | null;
    reference: string | null;
  }[];
}

export interface ReceiptDocumentOptions {
  /** Printed on reprints. Defaults to the current time. */
  printedAt?: Date;
  /** Overrides the logo of the settings; null prints none. */
  logoSrc?: string | null;
  training?: boolean;
  /**
   * Puts a badge below the header and a dated line at the very end.
   */
  reprint?: boolean;
  /** A frame around the receipt on the screen. */
  preview?: boolean;
}

/** The whole receipt of a sale: the same document is printed and shown. */
export function receiptHtml(
  sale: ReceiptSale,
  settings: ReceiptSettings,
  options: ReceiptDocumentOptions = {},
): string {
  const writer = receiptWriter(settings);
  const { config, language, t } = writer;
  const { training = false, reprint = false } = options;
  const notice = training && html`<p class="training-notice">${trainingReceiptNotice(language)}</p>`;
  // The date is worked out only for a reprint. Without printedAt it is the time of rendering, so a
  // caller that needs a repeatable result must pass one.
  const reprinted =
    reprint && t("receiptDocument.reprintedAt", { date: writer.dateTime(options.printedAt ?? new Date()) });
  // The code is asked for in two places, but it prints only in the one that the settings name.
  const body = html`<body>
<main data-receipt-root class="${rootClasses(writer, options.preview)}">
${notice}
${receiptHeader(writer, settings, options.logoSrc, identityLines(writer))}
${reprint && html`<section class="reprint"><p class="badge">${t("receiptDocument.reprintBadge")}</p></section>`}
${buildSaleBlock(writer, sale)}
${buildScannableCode(writer, sale.reference, "TOP")}
${buildCustomer(writer, sale)}
${buildItems(writer, sale)}
${buildTotals(writer, sale)}
${buildPayments(writer, sale)}
${buildStatus(writer, sale)}
${buildScannableCode(writer, sale.reference, "BOTTOM")}
${receiptFooter(writer, settings, { messageClass: "receipt-footer-custom", lastLine: reprinted })}
${notice}
</main>
</body>`;
  // Spreading false adds no property, so other widths keep the padding that receiptStyle gives
  // them.
  const style = receiptStyle(config, settings.peripheralConfig?.printer?.receipt58Profile, {
    ...(config.appearance.width === "A4_COMPACT" && { padding: "16px 18px" }),
    rules: saleRules,
  });
  return receiptPage({ writer, settings, training, style, body, forScreens: true });
}

/**
 * The class names are the settings in lower case: a width of A4_COMPACT gives
 * receipt-width-a4_compact, with its underscore. The style rules must use the same spelling.
 */
function rootClasses({ config: { appearance } }: ReceiptWriter, preview = false): string {
  const classes = [
    "receipt",
    `receipt-width-${appearance.width.toLowerCase()}`,
    `receipt-font-${appearance.fontSize.toLowerCase()}`,
    `receipt-density-${appearance.density.toLowerCase()}`,
  ];
  if (!appearance.showSeparators) classes.push("receipt-no-separators");
  if (preview) classes.push("receipt-preview-mode");
  return classes.join(" ");
}

/**
 * Extra lines for the header: contact, tax number and the store's message. Each is left out if it
 * is empty.
 */
function identityLines({ config: { identity } }: ReceiptWriter): HtmlPart {
  const contact = sideBySide(identity.email, identity.website);
  return [
    contact && html`<p>${contact}</p>`,
    identity.taxIdentifier && html`<p>${identity.taxIdentifier}</p>`,
    textLines(identity.headerMessage, "receipt-note-line"),
  ];
}

/**
 * Reference and date are always printed. The other facts need both their setting and a value. The
 * register's name goes through stored, which shows a default name in the language of the receipt.
 */
function buildSaleBlock({ t, dateTime, stored, config: { content } }: ReceiptWriter, sale: ReceiptSale): Html {
  return html`<section class="detail">
${fact(t("receiptDocument.sale"), sale.reference)}
${fact(t("receiptDocument.date"), dateTime(sale.createdAt))}
${content.showRegister && sale.registerName && fact(t("receiptDocument.register"), stored(sale.registerName))}
${content.showCashSession && sale.cashSessionReference && fact(t("receiptDocument.session"), sale.cashSessionReference)}
${content.showCashier && sale.cashierName && fact(t("receiptDocument.cashier"), sale.cashierName)}
</section>`;
}

function buildScannableCode({ t, config }: ReceiptWriter, reference: string, slot: "TOP" | "BOTTOM"): Html | null {
  const { type, position, size, showText } = config.scannableCode;
  // Any type other than BARCODE prints nothing, in either place.
  if (type !== "BARCODE" || position !== slot) return null;
  const bars = size === "LARGE" ? { height: 58, moduleWidth: 1.2 } : { height: 44, moduleWidth: 1 };
  // The encoder throws on characters it can't represent. Caught here, that costs the receipt its
  // barcode and nothing else.
  try {
    // Html marks the drawing as finished markup. As a plain string it would be escaped and printed
    // as text.
    const svg = new Html(code128BarcodeSvg(reference, { ...bars, ariaLabel: t("receiptDocument.barcodeAria") }));
    return html`<section class="receipt-scan-code receipt-scan-code-${size.toLowerCase()}">
${svg}
${showText && html`<p><strong>${reference}</strong></p>`}
</section>`;
  } catch {
    // A reference that cannot be encoded is printed without a barcode.
    return null;
  }
}

function buildCustomer({ t, config: { content } }: ReceiptWriter, sale: ReceiptSale): Html | null {
  // A phone number or an email address alone isn't enough: without a name or a code the section is
  // left out.
  if (!content.showCustomer || !(sale.customerName || sale.customerCode)) return null;
  const contact = content.showCustomerContact && sideBySide(sale.customerPhone, sale.customerEmail);
  return html`<section>
<h2>${t("receiptDocument.customer")}</h2>
${sale.customerName && html`<p>${sale.customerName}</p>`}
${sale.customerCode && muted(`${t("receiptDocument.code")} ${sale.customerCode}`)}
${contact && muted(contact)}
</section>`;
}

/** Taxes that are added to the prices stand below the lines, so a line's amount is without them. */
function buildItems(writer: ReceiptWriter, { items, taxMode }: ReceiptSale): Html {
  const { t, money } = writer;
  // With 1150 cents in totalCents and 150 of tax, the line shows 1000, or 1150 if taxes are
  // included. Any mode other than INCLUDED takes the tax off.
  const rows = items.map(
    (item) => html`<tr>
<td><strong>${item.productNameSnapshot}</strong>
${itemCodes(writer, item.skuSnapshot, item.barcodeSnapshot)}
${muted(`${item.quantity} x ${money(item.unitPriceCents)}`)}
${item.discountCents > 0 && deductionLine(writer, t("receiptDocument.lineDiscount"), item.discountCents)}
${buildPromotionLines(writer, item.promotionSnapshots, item.promotionTotalCents)}</td>
<td>${money(item.totalCents - (taxMode === "INCLUDED" ? 0 : item.taxAmountCents))}</td>
</tr>`,
  );
  return html`<section>
<table aria-label="${t("receiptDocument.itemsAria")}"><tbody>
${rows}
</tbody></table>
</section>`;
}

/** What the snapshots leave unnamed has a line of its own, such as an article's share of the cart's promotion. */
function buildPromotionLines(
  writer: ReceiptWriter,
  snapshots: readonly ReceiptPromotion[],
  totalCents: number,
): Html[] {
  const { t } = writer;
  const named = snapshots.filter((snapshot) => snapshot.discountAmountCents > 0);
  // With 300 in all and one snapshot of 150, another 150 remain for the unnamed line. A rest of 0
  // or less adds none, which is why buildTotals can pass a total of 0 to get the named lines only.
  const restCents = totalCents - sumOf(named, "discountAmountCents");
  return [
    ...named.map((snapshot) =>
      deductionLine(writer, promotionSnapshotLabel(t, snapshot), snapshot.discountAmountCents),
    ),
    ...(restCents > 0 ? [deductionLine(writer, t("receiptDocument.promotion"), restCents)] : []),
  ];
}

/**
 * With a masked code the label reads like "Été · Code ****-EFGH", otherwise it is the bare name.
 */
const promotionSnapshotLabel = (t: Translate, { promotionName, promotionCodeMasked }: ReceiptPromotion): string =>
  promotionCodeMasked ? `${promotionName} · ${t("receiptDocument.code")} ${promotionCodeMasked}` : promotionName;

function buildTotals(writer: ReceiptWriter, sale: ReceiptSale): Html {
  const { t, money, deduction } = writer;
  // Gives false at 0 or below, which prints no row. Deductions pass their own format to get the
  // minus sign.
  const whenAbove0 = (key: LabelKey, cents: number, format = money) => cents > 0 && row(t(key), format(cents));
  // Promotions on single lines already stand under their articles, so naming them again here would
  // show them twice.
  const cartPromotions = sale.promotionSnapshots.filter(({ applicationLevel }) => applicationLevel === "CART");
  const onCreditCents = creditCents(sale);
  // Credit isn't money received, so any of it changes the label from paid total to plain total.
  // With 4000 of 6796 cents on credit and 204 of change, the rows below say 3000 paid, 4000 on
  // credit and 204 returned.
  const isPaidTotal = sale.taxMode === "INCLUDED" && onCreditCents === 0;
  return html`<section>
${row(t("receiptDocument.subtotal"), money(sale.subtotalCents))}
${whenAbove0("receiptDocument.discounts", sale.discountTotalCents, deduction)}
${whenAbove0("receiptDocument.promotions", sale.promotionTotalCents, deduction)}
${buildPromotionLines(writer, cartPromotions, 0)}
${sale.taxMode !== "INCLUDED" && buildTaxes(writer, sale)}
${grandTotal(t(isPaidTotal ? "receiptDocument.paidTotal" : "receiptDocument.total"), money(sale.totalCents), "receipt-grand-total")}
${sale.taxMode === "INCLUDED" && buildTaxes(writer, sale)}
${whenAbove0("receiptDocument.amountPaid", handedOverCents(sale))}
${whenAbove0("receiptDocument.paymentMethods.customerCredit", onCreditCents)}
${whenAbove0("receiptDocument.change", sale.changeAmountCents)}
${whenAbove0("receiptDocument.remaining", sale.amountRemainingCents)}
</section>`;
}

/** Taxes added to the prices are always shown. Included taxes are shown only if details are enabled. */
function buildTaxes(writer: ReceiptWriter, sale: ReceiptSale): HtmlPart {
  const { t, money, config } = writer;
  // Also ends the case without taxes, so no sum before taxes is shown that would merely repeat the
  // total.
  if (sale.taxTotalCents <= 0) return null;
  // A mode that is neither ADDED nor INCLUDED can still come with a recorded tax. That tax is then
  // shown above the total, but only with details enabled and without the sum before taxes.
  if (sale.taxMode !== "ADDED" && !config.content.showTaxDetails) return null;
  return [
    sale.taxMode === "ADDED" && row(t("receiptDocument.beforeTax"), money(sale.totalBeforeTaxCents)),
    row(
      t(sale.taxMode === "INCLUDED" ? "receiptDocument.includedTaxes" : "receiptDocument.taxes"),
      money(sale.taxTotalCents),
    ),
    buildTaxDetails(writer, sale),
  ];
}

/**
 * False when details are disabled, so only the sum remains. Taxes of 0 cents are skipped.
 */
const buildTaxDetails = ({ money, taxLabel, config }: ReceiptWriter, { taxLines }: ReceiptSale): HtmlPart =>
  config.content.showTaxDetails &&
  taxLines
    .filter((tax) => tax.taxAmountCents > 0)
    .map((tax) => row(taxLabel(tax), money(tax.taxAmountCents), "detail"));

function buildPayments({ t, money, config }: ReceiptWriter, { payments }: ReceiptSale): Html | null {
  if (!config.content.showPaymentDetails || payments.length === 0) return null;
  // Counts distinct methods before payments of 0 are filtered out below. Two cash payments aren't
  // mixed, while cash with a card payment of 0 is.
  const isMixed = new Set(payments.map(({ method }) => method)).size > 1;
  // Each row shows what was handed over: 4000 cents with 1000 of change prints as 5000.
  return html`<section>
<h2>${t("receiptDocument.payments")}</h2>
${isMixed && html`<p class="note">${t("receiptDocument.mixedPayment")}</p>`}
<ul>
${payments
  .filter((payment) => payment.amountCents > 0)
  .map(
    (
      payment,
    ) => html`<li>${row(paymentLabel(t, payment.method), money(payment.amountCents + (payment.changeAmountCents ?? 0)))}
${payment.reference && muted(`${t("receiptDocument.reference")} ${payment.reference}`)}</li>`,
  )}
</ul>
</section>`;
}

/**
 * A status that isn't listed here gives no badge, which is how an ordinary paid sale stays without
 * one.
 */
const saleStatusKeys: Readonly<Record<string, LabelKey>> = {
  CANCELLED: "receiptDocument.saleStatus.cancelled",
  REFUNDED: "receiptDocument.saleStatus.refunded",
  PARTIALLY_REFUNDED: "receiptDocument.saleStatus.partiallyRefunded",
  PARTIAL: "receiptDocument.saleStatus.partial",
  UNPAID: "receiptDocument.saleStatus.unpaid",
};
const returnStatusKeys: Readonly<Record<string, LabelKey>> = {
  TOTAL: "receiptDocument.returnStatus.total",
  PARTIAL: "receiptDocument.returnStatus.partial",
};

/** The status lines of a sale that is not simply paid. */
function buildStatus({ t, money }: ReceiptWriter, sale: ReceiptSale): Html | null {
  // Either lookup may give undefined, though the type of the tables doesn't say so. The filter
  // below has to stay, or t would be called without a key.
  const labels = [saleStatusKeys[sale.status], returnStatusKeys[sale.returnStatus]];
  const lines = labels.filter((key) => key !== undefined).map((key) => t(key));
  if (sale.amountRemainingCents > 0) {
    lines.push(`${t("receiptDocument.amountDue")} ${money(sale.amountRemainingCents)}`);
  }
  // Independent of the statuses: an amount above 0 is printed even if neither status has a label.
  if (sale.returnedAmountCents > 0) {
    lines.push(`${t("receiptDocument.alreadyReturned")} ${money(sale.returnedAmountCents)}`);
  }
  // No lines means no section, so a plain sale doesn't end with an empty block.
  return lines.length > 0 ? html`<section>${lines.map((line) => html`<p class="badge">${line}</p>`)}</section>` : null;
}

/**
 * The selectors match class names written in the builders above and must be renamed along with
 * them. The footer message keeps its own line breaks through pre-wrap. In print, a barcode isn't
 * split across pages, and the reprint badge stays with what follows it.
 */
const saleRules = `
.badge { font-weight: 800; text-align: center; text-transform: uppercase; }
.note {
  display: inline-block;
  margin-bottom: 4px;
  padding: 1px 6px;
  border: 1px solid currentColor;
  border-radius: 3px;
  font-size: calc(var(--text) - 1px);
}
.receipt-footer-custom { white-space: pre-wrap; }
.receipt-scan-code { text-align: center; }
.receipt-scan-code:not(:has(*)) { display: none; }
.receipt-barcode-svg { display: block; width: 100%; max-width: 270px; height: auto; margin: 0 auto 4px; fill: #111; }
.receipt-scan-code-large .receipt-barcode-svg { max-width: 340px; }
@media screen {
  .receipt-preview-mode { border: 1px solid #d5d5d5; box-shadow: 0 2px 12px rgb(0 0 0 / 14%); }
}
@media print {
  .receipt-barcode-svg { fill: #000; }
  .receipt-scan-code { break-inside: avoid; }
  .reprint { break-after: avoid; }
}
`;
