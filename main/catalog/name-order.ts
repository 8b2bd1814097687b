interface Named {
  productName: string;
  variantName: string | null;
}

const { compare } = new Intl.Collator();

/** Sorts by product name, then by variant name. A product comes before its variants. */
export const byName = (a: Named, b: Named): number =>
  compare(a.productName, b.productName) || compare(a.variantName ?? "", b.variantName ?? "");
