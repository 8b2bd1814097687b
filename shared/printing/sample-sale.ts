/*
 * Builds a finished, fully paid sale in memory out of fixed texts and amounts, with product names
 * in the display language and taxes computed by the same pricing functions as imported here. The
 * discounted line amounts feed both the cart calculation, which gives the sale's totals, and a
 * calculation per item. The subtotal, discounts and cash figures are literals, so they must be
 * changed together with the amounts they were worked out from.
 */
import { calculateCartTaxes, calculateTaxes, normalizeConfiguredTaxMode } from "../pricing/taxes.ts";
import { type Language, translate } from "../translations/index.ts";

const customer = {
  customerName: "Amina Diallo",
  customerPhone: "+221 77 123 45 67",
  customerEmail: "amina@example.com",
};
const cashierName = "Lucas M.";
/**
 * Rates are in basis points: 500 is 5 % and 997.5 is 9.975 %, so a rate need not be a whole
 * number.
 */
const rates = [
  { name: "TPS", code: "TPS", rateBps: 500 },
  { name: "TVQ", code: "TVQ", rateBps: 997.5 },
];
/** What each article comes to after its discounts. */
const amounts = { shirt: 4099, coffee: 2398, bag: 299 };

/** A sample sale that fills every part of a receipt, for previews and test prints. */
export function buildReceiptPreviewSale(
  settings: { displayLanguage: Language; taxMode: string },
  now: Date = new Date(),
) {
  // The union admits only the five names used below, each of which needs a text under
  // `receiptDocument.preview`.
  const text = (name: "register" | "promotion" | "shirt" | "coffee" | "bag") =>
    translate(settings.displayLanguage, `receiptDocument.preview.${name}`);
  // Taken once, so that the sale and both its payments bear the same moment.
  const createdAt = now.toISOString();
  const taxMode = normalizeConfiguredTaxMode(settings.taxMode);
  // Entries keep the order in which `amounts` is written, and its keys serve as line keys.
  const lines = Object.entries(amounts).map(([lineKey, amountCents]) => ({ lineKey, amountCents, rates }));
  const { subtotalBeforeTaxCents, taxTotalCents, totalCents, taxLines } = calculateCartTaxes({ mode: taxMode, lines });

  // Belongs to the coffee line: two at 1299 make 2598, less 200 gives the 2398 in `amounts`. The
  // same object is listed on that item and on the sale, so `saleItemId` must stay equal to the
  // item's id.
  const promotion = {
    saleItemId: "preview-item-2",
    promotionId: "preview-promotion-1",
    promotionCodeId: null,
    promotionCodeBatchId: null,
    promotionCodeMasked: null,
    promotionCodeLabel: null,
    promotionName: text("promotion"),
    scope: "PRODUCT",
    discountType: "FIXED_AMOUNT",
    discountValue: "2.00",
    discountAmountCents: 200,
    applicationLevel: "LINE" as const,
  };
  // Gives the fields that the items share, with tax worked out on the one line alone. The items
  // spread it first and then write their own fields, so a discount or variant set after it
  // replaces the zero or null here.
  const item = (quantity: number, amountCents: number) => {
    const taxed = calculateTaxes({ amountCents, mode: taxMode, rates });
    return {
      variantId: null,
      discountCents: 0,
      promotionTotalCents: 0,
      promotionSnapshots: [],
      quantity,
      quantityAlreadyReturned: 0,
      quantityReturnable: quantity,
      taxAmountCents: taxed.taxTotalCents,
      totalCents: taxed.totalCents,
    };
  };
  // Defaults for both payments, spread before their own fields: cash replaces the received and
  // change amounts, the card its reference.
  const payment = {
    status: "VALIDATED",
    receivedAmountCents: null,
    changeAmountCents: null,
    reference: null,
    mobileMoneyProviderId: null,
    customerPhone: null,
    note: null,
    createdByName: cashierName,
    createdAt,
  };

  // The literals must agree: 4599 + 2598 + 299 is the subtotal of 7496, and taking off 500 and 200
  // leaves 6796, the sum of `amounts`. Cash covers 4000 of the total and the card the rest, so a
  // total below 4000 would make the card amount negative.
  return {
    id: "preview-sale",
    reference: "SALE-MAIN-REG1-000128",
    registerName: text("register"),
    cashSessionId: "preview-session",
    cashSessionReference: "SESSION-2026-001",
    customerId: "preview-customer",
    customerCode: "CUST-ORVELA-MAIN-000042",
    ...customer,
    cashierId: "preview-cashier",
    cashierName,
    subtotalCents: 7496,
    discountTotalCents: 500,
    promotionTotalCents: 200,
    taxTotalCents,
    totalBeforeTaxCents: subtotalBeforeTaxCents,
    totalCents,
    amountPaidCents: totalCents,
    amountRemainingCents: 0,
    changeAmountCents: 1000,
    status: "PAID",
    returnStatus: "NONE",
    returnedAmountCents: 0,
    returnableAmountCents: totalCents,
    returnsCount: 0,
    taxMode,
    createdAt,
    taxLines,
    promotionSnapshots: [promotion],
    items: [
      {
        ...item(1, amounts.shirt),
        id: "preview-item-1",
        productId: "preview-product-1",
        variantId: "preview-variant-1",
        productNameSnapshot: text("shirt"),
        skuSnapshot: "OXF-BLU-M",
        barcodeSnapshot: "628000000101",
        unitPriceCents: 4599,
        discountCents: 500,
      },
      {
        ...item(2, amounts.coffee),
        id: "preview-item-2",
        productId: "preview-product-2",
        productNameSnapshot: text("coffee"),
        skuSnapshot: "CAFE-340",
        barcodeSnapshot: "628000000202",
        unitPriceCents: 1299,
        promotionTotalCents: 200,
        promotionSnapshots: [promotion],
      },
      {
        ...item(1, amounts.bag),
        id: "preview-item-3",
        productId: "preview-product-3",
        productNameSnapshot: text("bag"),
        skuSnapshot: "BAG-001",
        barcodeSnapshot: null,
        unitPriceCents: 299,
      },
    ],
    payments: [
      {
        ...payment,
        id: "preview-payment-1",
        method: "CASH",
        amountCents: 4000,
        receivedAmountCents: 5000,
        changeAmountCents: 1000,
      },
      {
        ...payment,
        id: "preview-payment-2",
        method: "CARD",
        amountCents: totalCents - 4000,
        reference: "AUTH-8F42",
      },
    ],
  };
}
