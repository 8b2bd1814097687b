// What can be ordered, and how a typed or scanned text finds it.
import type { ProductDetail } from "../../catalog/records.ts";
import { normalizeSearch } from "../purchase-rules.ts";

/** A simple product or one variant. */
export interface ProductChoice {
  key: string;
  productId: string;
  variantId: string | null;
  productName: string;
  variantName: string | null;
  /** Product and variant together. */
  name: string;
  sku: string | null;
  barcode: string | null;
  stockQuantity: number;
  lowStockThreshold: number;
  salePriceCents: number;
}

const shownResults = 10;

export function flattenProductChoices(products: readonly ProductDetail[]): ProductChoice[] {
  return products.filter(({ active }) => active).flatMap(choicesOf);
}

function choicesOf(product: ProductDetail): ProductChoice[] {
  const { id, name, sku, barcode, stockQuantity, lowStockThreshold, salePriceCents } = product;
  const names = { productId: id, productName: name };
  if (!product.hasVariants && product.variants.length === 0) {
    return [
      {
        ...names,
        key: id,
        variantId: null,
        variantName: null,
        name,
        sku,
        barcode,
        stockQuantity,
        lowStockThreshold,
        salePriceCents,
      },
    ];
  }
  return product.variants
    .filter(({ active }) => active)
    .map((variant) => ({
      ...names,
      key: `${id}:${variant.id}`,
      variantId: variant.id,
      variantName: variant.name,
      name: `${name} - ${variant.name}`,
      sku: variant.sku ?? sku,
      barcode: variant.barcode ?? barcode,
      stockQuantity: variant.stockQuantity,
      lowStockThreshold: variant.lowStockThreshold,
      salePriceCents: variant.priceCents ?? salePriceCents,
    }));
}

/** The ten best: an exact code first, then what begins with the text, then what contains it. */
export function rankProductChoices(choices: readonly ProductChoice[], text: string): ProductChoice[] {
  const query = normalizeSearch(text);
  if (query === "") return choices.slice(0, shownResults);
  return choices
    .map((choice) => ({ choice, score: scoreOf(choice, query) }))
    .filter(({ score }) => score >= 0)
    .sort((a, b) => a.score - b.score || a.choice.name.localeCompare(b.choice.name))
    .slice(0, shownResults)
    .map(({ choice }) => choice);
}

const codesOf = ({ sku, barcode }: ProductChoice) => [sku, barcode].map(normalizeSearch);

/** Lower is better; -1 for no match. */
function scoreOf(choice: ProductChoice, query: string): number {
  const codes = codesOf(choice);
  const names = [choice.name, choice.productName, choice.variantName].map(normalizeSearch);
  return [
    codes.includes(query),
    codes.some((code) => code.startsWith(query)),
    names.some((name) => name.startsWith(query)),
    [...codes, ...names].some((text) => text.includes(query)),
  ].indexOf(true);
}

/** What has exactly this code. Variants without a code of their own share that of their product. */
export function choicesWithCode(choices: readonly ProductChoice[], text: string): ProductChoice[] {
  const query = normalizeSearch(text);
  return query === "" ? [] : choices.filter((choice) => codesOf(choice).includes(query));
}
