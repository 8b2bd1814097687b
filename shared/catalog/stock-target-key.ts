/** Names a simple product, a product with variants as a whole, or one variant. */
export const targetKey = ({ productId, variantId }: { productId: string; variantId?: string | null }): string =>
  variantId ? `variant:${productId}:${variantId}` : `product:${productId}`;
