/*
 * Joins the name of each printing and label request to the function that answers it.
 */
import type { Operations } from "../../bridge/types.ts";
import { previewPromotionCoupons, printPromotionCoupons } from "./coupons.ts";
import { getLabelPrinterSetup, listLabelProducts, printProductLabels } from "./labels.ts";
import { listPrinters, testPrinter } from "./receipts/printer-test.ts";
import { previewReceipt, printReceipt } from "./receipts/sale-receipts.ts";

/**
 * Checked against Operations while each function keeps its own signature: a handler that doesn't
 * fit its channel fails to compile.
 */
export const channels = {
  "printer:list": listPrinters,
  "printer:test": testPrinter,
  "printer:printReceipt": printReceipt,
  "printer:previewReceipt": previewReceipt,
  "printer:printPromotionCoupons": printPromotionCoupons,
  "printer:previewPromotionCoupons": previewPromotionCoupons,
  "labels:listProducts": listLabelProducts,
  "labels:getPrinterSetup": getLabelPrinterSetup,
  "labels:print": printProductLabels,
} satisfies Operations;
