interface Named {
  productName: string;
  variantName: string | null;
}

const { compare } = new Intl.Collator();

/** As people look names up: by product, then by variant. A product comes before its variants. */
export const byName = (a: Named, b: Named): number =>
  compare(a.productName, b.productName) || compare(a.variantName ?? "", b.variantName ?? "");
