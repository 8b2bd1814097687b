interface StockCodes {
  variantId: string | null;
  productSku: string | null;
  productBarcode: string | null;
  variantSku: string | null;
  variantBarcode: string | null;
}

/** Whether this is the SKU or the barcode of the product or variant itself. A variant does not answer to its product's. */
export function hasStockCode(target: StockCodes, code: string): boolean {
  const codes = target.variantId
    ? [target.variantSku, target.variantBarcode]
    : [target.productSku, target.productBarcode];
  return codes.some((own) => own?.toLowerCase() === code.toLowerCase());
}
