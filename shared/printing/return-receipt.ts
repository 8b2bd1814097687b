/*
 * Builds the HTML page for a return, from the settings and the recorded amounts. One writer, made
 * from the settings, carries translation, money formatting and configuration to each section
 * builder, and the finished body goes to receiptPage with the style. Whether taxes were included
 * in the prices is decided from the tax lines, and that answer shapes both the article amounts and
 * the place of the tax rows, so the two must stay in step. Totals are printed as recorded and
 * never added up again here. Sections that don't apply yield null or false, which leaves them out.
 */
import type { TaxMode } from "../pricing/taxes.ts";
import { storedKey } from "../translations/index.ts";
import { type Html, type HtmlPart, html } from "./html.ts";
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
  trainingReceiptNotice,
} from "./receipt-parts.ts";
import { receiptStyle } from "./receipt-style.ts";

/** What a receipt reads of a return. */
export interface ReceiptReturn {
  returnNumber: string;
  saleNumber: string;
  createdAt: string;
  cashierName: string;
  cashSessionReference: string | null;
  cashSessionId: string | null;
  customer: { name: string } | null;
  /**
   * CANCELLED also changes the heading. The value becomes part of a translation key, as type does.
   */
  status: string;
  type: string;
  refundMethods: readonly string[];
  subtotalCents: number;
  discountAmountCents: number;
  promotionReturnedCents: number;
  /**
   * The tax of the whole return. It is the printed sum, so the tax lines only add detail to it.
   */
  taxAmountCents: number;
  refundAmountCents: number;
  items: readonly {
    productName: string;
    sku: string | null;
    barcode: string | null;
    quantity: number;
    unitPriceCents: number;
    discountAmountCents: number;
    promotionAmountCents: number;
    taxAmountCents: number;
    /**
     * Includes the line's tax in either tax mode. buildItems takes the tax off again when it was
     * added to the price.
     */
    totalAmountCents: number;
  }[];
  /**
   * A single INCLUDED line makes the whole receipt count as having taxes in its prices.
   */
  taxLines: readonly { taxName: string; rateBps: number; taxAmountCents: number; taxMode?: TaxMode | null }[];
  /**
   * Listed with amounts only if payment details are enabled, whereas refundMethods are named in
   * the top block regardless.
   */
  refunds: readonly { method: string; refundAmountCents: number; reference: string | null }[];
}

export interface ReturnReceiptOptions {
  /** Overrides the logo of the settings; null prints none. */
  logoSrc?: string | null;
  training?: boolean;
}

/** The whole receipt of a return. */
export function returnReceiptHtml(
  returned: ReceiptReturn,
  settings: ReceiptSettings,
  { logoSrc, training = false }: ReturnReceiptOptions = {},
): string {
  const writer = receiptWriter(settings);
  const { config, language } = writer;
  // False outside training, so both places that insert it stay empty. In training the notice
  // stands above the header and below the footer.
  const notice = training && html`<p class="training-notice">${trainingReceiptNotice(language)}</p>`;
  // The class attribute is a nested html template because a plain string would have its quotes
  // escaped.
  const body = html`<body data-receipt-root${!config.appearance.showSeparators && html` class="no-separators"`}>
${notice}
${receiptHeader(writer, settings, logoSrc)}
${buildReturnBlock(writer, returned)}
${buildItems(writer, returned)}
${buildTotals(writer, returned)}
${buildRefunds(writer, returned)}
${receiptFooter(writer, settings)}
${notice}
</body>`;
  const style = receiptStyle(config, settings.peripheralConfig?.printer?.receipt58Profile, {
    storeNamePx: 17,
    rules: returnRules,
  });
  return receiptPage({ writer, settings, training, style, body });
}

function buildReturnBlock({ t, dateTime, config: { content } }: ReceiptWriter, returned: ReceiptReturn): Html {
  // The id replaces only a null reference. An empty reference is kept by ?? and then drops the
  // session line altogether.
  const session = returned.cashSessionReference ?? returned.cashSessionId;
  // Several methods share one line, joined by a plus sign, in the order they are recorded.
  const methods = returned.refundMethods.map((method) => paymentLabel(t, method));
  return html`<section>
<h2>${t(returned.status === "CANCELLED" ? "returnReceipt.cancelledTitle" : "returnReceipt.title")}</h2>
${fact(t("returnReceipt.returnReference"), returned.returnNumber)}
${fact(t("returnReceipt.statusLabel"), t(storedKey("returnReceipt.status", returned.status)))}
${fact(t("returnReceipt.typeLabel"), t(storedKey("returnReceipt.type", returned.type)))}
${fact(t("returnReceipt.originalSale"), returned.saleNumber)}
${fact(t("receiptDocument.date"), dateTime(returned.createdAt))}
${content.showCashSession && session && fact(t("returnReceipt.cashSession"), session)}
${content.showCashier && fact(t("receiptDocument.cashier"), returned.cashierName)}
${content.showCustomer && returned.customer && fact(t("receiptDocument.customer"), returned.customer.name)}
${fact(t("returnReceipt.refund"), methods.join(" + "))}
</section>`;
}

/**
 * Without tax lines, or when no line states a mode, this is false and the taxes count as added.
 */
const includesTaxes = ({ taxLines }: ReceiptReturn): boolean => taxLines.some(({ taxMode }) => taxMode === "INCLUDED");

/** As on the receipt of the sale, a line's amount is without taxes that were added to its price. */
function buildItems(writer: ReceiptWriter, returned: ReceiptReturn): Html {
  const { t, money } = writer;
  // With added taxes, a line of 1150 cents that holds 150 of tax prints as 1000. With included
  // ones it prints as 1150.
  const areTaxesIncluded = includesTaxes(returned);
  return html`<section>
<table><tbody>
${returned.items.map(
  (item) => html`<tr>
<td><strong>${item.productName}</strong>
${itemCodes(writer, item.sku, item.barcode)}
${muted(`${item.quantity} x ${money(item.unitPriceCents)}`)}
${item.discountAmountCents > 0 && deductionLine(writer, t("receiptDocument.lineDiscount"), item.discountAmountCents)}
${item.promotionAmountCents > 0 && deductionLine(writer, t("receiptDocument.promotion"), item.promotionAmountCents)}</td>
<td>${money(item.totalAmountCents - (areTaxesIncluded ? 0 : item.taxAmountCents))}</td>
</tr>`,
)}
</tbody></table>
</section>`;
}

function buildTotals(writer: ReceiptWriter, returned: ReceiptReturn): Html {
  const { t, money, deduction } = writer;
  const { discountAmountCents, promotionReturnedCents } = returned;
  // Added taxes lead up to the total and stand above it. Included ones are already part of it and
  // follow below, so just one of the two taxRows calls prints.
  const areTaxesIncluded = includesTaxes(returned);
  return html`<section>
${row(t("returnReceipt.subtotal"), money(returned.subtotalCents))}
${discountAmountCents > 0 && row(t("returnReceipt.discountsReturned"), deduction(discountAmountCents))}
${promotionReturnedCents > 0 && row(t("returnReceipt.promotionsReturned"), deduction(promotionReturnedCents))}
${!areTaxesIncluded && taxRows(writer, returned, false)}
${grandTotal(t("returnReceipt.total"), money(returned.refundAmountCents))}
${areTaxesIncluded && taxRows(writer, returned, true)}
</section>`;
}

/** Added taxes are always shown, included ones only if details are enabled. A single added one needs no sum above it. */
function taxRows(
  { t, money, taxLabel, config }: ReceiptWriter,
  returned: ReceiptReturn,
  areIncluded: boolean,
): HtmlPart {
  const { showTaxDetails } = config.content;
  if (returned.taxAmountCents <= 0 || (areIncluded && !showTaxDetails)) return null;
  // With details disabled this list is empty, so added taxes come down to the sum row alone.
  const taxes = returned.taxLines.filter((tax) => showTaxDetails && tax.taxAmountCents > 0);
  const [tax] = taxes;
  // Lines of 100 and 0 with a tax of 100 print one named row, as the zero line was filtered out.
  // Lines of 60 and 40 print the sum of 100 and then both as details. Without lines, tax is
  // undefined and the sum row is used.
  if (!areIncluded && tax?.taxAmountCents === returned.taxAmountCents) {
    return row(taxLabel(tax), money(tax.taxAmountCents));
  }
  return [
    row(
      t(areIncluded ? "receiptDocument.includedTaxes" : "returnReceipt.taxesReturned"),
      money(returned.taxAmountCents),
    ),
    taxes.map((part) => row(taxLabel(part), money(part.taxAmountCents), "detail")),
  ];
}

function buildRefunds({ t, money, config }: ReceiptWriter, { refunds }: ReceiptReturn): Html | null {
  // An empty list would otherwise leave a heading with nothing under it.
  if (!config.content.showPaymentDetails || refunds.length === 0) return null;
  return html`<section>
<h2>${t("returnReceipt.refunds")}</h2>
<ul>
${refunds.map(
  (refund) => html`<li>${row(paymentLabel(t, refund.method), money(refund.refundAmountCents))}
${refund.reference && muted(`${t("receiptDocument.reference")} ${refund.reference}`)}</li>`,
)}
</ul>
</section>`;
}

// The total's label needs the whole width: on narrow paper a single large word is wider than half of it.
const returnRules = `
.line:not(.grand) > :first-child { max-width: 55%; }
`;
