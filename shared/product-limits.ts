/** How many characters the texts of a product may have. The forms take no more, and the service refuses more. */
export const productTextLimits = {
  name: 180,
  variantName: 120,
  description: 1000,
  /** A SKU or a barcode. */
  code: 80,
  /** A size, a colour, a format or a model. */
  attribute: 80,
} as const;
