import { findByCode } from "./codes.ts";

interface StockCodes {
  variantId: string | null;
  productSku: string | null;
  productBarcode: string | null;
  variantSku: string | null;
  variantBarcode: string | null;
}

/** The SKU and the barcode of the product or variant itself. A variant does not answer to those of its product. */
const codesOf = (target: StockCodes) =>
  target.variantId ? [target.variantSku, target.variantBarcode] : [target.productSku, target.productBarcode];

export const withStockCode = <Target extends StockCodes>(targets: readonly Target[], text: string): Target[] =>
  findByCode(targets, text, codesOf).found;
