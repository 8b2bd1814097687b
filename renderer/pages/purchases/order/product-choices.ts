// What can be ordered, and how a typed or scanned text finds it.
import { findByCode } from "../../../../shared/catalog/codes.ts";
import { compareNames } from "../../../../shared/name-order.ts";
import { nameRankFor, searchFor } from "../../../../shared/searchable.ts";
import { codesOf } from "../../catalog/products/product-of-code.ts";
import type { ProductDetail } from "../../catalog/records.ts";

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
  if (!product.hasVariants) {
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

/** The ten best: an exact code first, then the exact name, then what begins with the text. */
export function rankProductChoices(choices: readonly ProductChoice[], text: string): ProductChoice[] {
  if (text.trim() === "") return choices.slice(0, shownResults);
  const [isFound, scoreOf] = [searchFor(text), scoreFor(text, choicesWithCode(choices, text))];
  return choices
    .filter(({ name, sku, barcode }) => isFound(name, sku, barcode))
    .map((choice) => ({ choice, score: scoreOf(choice) }))
    .sort((a, b) => a.score - b.score || compareNames(a.choice.name, b.choice.name))
    .slice(0, shownResults)
    .map(({ choice }) => choice);
}

/** Lower is better. */
function scoreFor(text: string, meant: readonly ProductChoice[]): (choice: ProductChoice) => number {
  const rank = nameRankFor(text);
  const best = (...texts: (string | null)[]) => Math.min(...texts.map((one) => rank(one ?? "")));
  return (choice) => {
    const ofName = best(choice.name, choice.productName, choice.variantName);
    const ofCode = best(choice.sku, choice.barcode);
    return [meant.includes(choice), ofName === 0, ofCode <= 1, ofName === 1, true].indexOf(true);
  };
}

/** What this code can mean. Variants without a code of their own share that of their product. */
export const choicesWithCode = (choices: readonly ProductChoice[], text: string): ProductChoice[] =>
  findByCode(choices, text, codesOf).found;

/** What Enter chooses: the best result. A number only means the article that has it as its whole code. */
export function choicesMeant(results: readonly ProductChoice[], text: string): ProductChoice[] {
  const withCode = choicesWithCode(results, text);
  return withCode.length > 0 || !/\p{L}/u.test(text) ? withCode : results.slice(0, 1);
}
