// The print queue, and which of its entries the preview shows.
import { findByCode } from "../../../../shared/catalog/codes.ts";
import { targetKey } from "../../../../shared/catalog/stock-target-key.ts";
import type { LabelRenderItem } from "../../../../shared/printing/label.ts";
import { codesOf } from "../products/product-of-code.ts";
import type { ProductDetail, ProductVariantDetail } from "../records.ts";

/** A copy of what the list showed. The printed label takes the product as it is then. */
export interface LabelQueueItem extends Omit<LabelRenderItem, "quantity"> {
  /**
   * Made by targetKey from the two ids and unique within the queue, since "add" does not append a
   * key that is already there. Rows, preview and actions all find an entry by it.
   */
  key: string;
  productId: string;
  /**
   * Null for a simple product.
   */
  variantId: string | null;
  /** Null while the field holds no possible number. */
  quantity: number | null;
}

export function labelTarget(product: ProductDetail, variant?: ProductVariantDetail): LabelQueueItem {
  const ids = { productId: product.id, variantId: variant?.id ?? null };
  // Both codes come from the same source: a variant without a barcode does not borrow the
  // product's. The price does fall back: with a product at 1000 cents, a variant price of null
  // gives 1000, while a variant price of 0 stays 0.
  const { sku, barcode } = variant ?? product;
  return {
    key: targetKey(ids),
    ...ids,
    productName: product.name,
    variantName: variant?.name ?? null,
    sku,
    barcode,
    priceCents: variant?.priceCents ?? product.salePriceCents,
    quantity: 1,
  };
}

/** The simple product or the variant that has this code. */
export function targetOfCode(products: readonly ProductDetail[], code: string): LabelQueueItem | undefined {
  // A product with variants is no target itself, only its active variants are. flatMap accepts the
  // array of the one case and the single item of the other.
  const targets = products.flatMap((product) =>
    product.hasVariants
      ? product.variants.filter(({ active }) => active).map((variant) => labelTarget(product, variant))
      : labelTarget(product),
  );
  // A code that is unclear gives undefined just like one that is not found, so callers cannot tell
  // the two apart.
  const { found, isUnclear } = findByCode(targets, code, codesOf);
  return isUnclear ? undefined : found[0];
}

export interface LabelSelection {
  queue: readonly LabelQueueItem[];
  /**
   * May be null or name an entry that has left the queue, so read it through previewItem.
   */
  previewKey: string | null;
}

export const emptySelection: LabelSelection = { queue: [], previewKey: null };

export type LabelAction =
  | { type: "clear" | "retain-preview" }
  | { type: "replace" | "add" | "toggle"; target: LabelQueueItem }
  | { type: "preview" | "remove"; key: string }
  | { type: "move-preview"; direction: -1 | 1 }
  | { type: "set-quantity"; key: string; quantity: number | null };

/** Falls back to the first entry when the preview key matches none. */
export const previewItem = ({ queue, previewKey }: LabelSelection): LabelQueueItem | undefined =>
  queue.find(({ key }) => key === previewKey) ?? queue[0];

export const labelCount = ({ queue }: Pick<LabelSelection, "queue">): number =>
  queue.reduce((sum, item) => sum + (item.quantity ?? 0), 0);

/**
 * Builds new objects and never changes the old selection. Where nothing is to be done, such as
 * previewing or removing a key that is not queued, the same selection is returned, which lets
 * React skip the update.
 */
export function labelSelectionReducer(selection: LabelSelection, action: LabelAction): LabelSelection {
  const { queue } = selection;
  const shown = previewItem(selection);
  const queued = (key: string) => queue.find((item) => item.key === key);
  switch (action.type) {
    case "clear":
      return emptySelection;
    case "replace":
      // Takes the fresh copy of the product but the old quantity: chosen again at 5 it stays at 5.
      // An entry that is new, or whose quantity is null, starts at 1.
      return only({ ...action.target, quantity: queued(action.target.key)?.quantity ?? 1 });
    case "add": {
      const { target } = action;
      // For a queued key the older copy and its quantity stay, and only the preview moves.
      return { queue: queued(target.key) ? queue : [...queue, target], previewKey: target.key };
    }
    case "toggle":
      return queued(action.target.key)
        ? without(selection, action.target.key)
        : labelSelectionReducer(selection, { ...action, type: "add" });
    case "retain-preview":
      return shown ? only(shown) : emptySelection;
    case "preview":
      return queued(action.key) ? { queue, previewKey: action.key } : selection;
    case "move-preview": {
      // With three entries, forwards from the last is (2 + 1) % 3 = 0, the first; backwards from
      // the first is (0 - 1) % 3 = -1, which at() reads as the last. An empty queue has no shown
      // entry, so the remainder by 0 is never reached.
      const next = shown && queue.at((queue.indexOf(shown) + action.direction) % queue.length);
      return next ? { queue, previewKey: next.key } : selection;
    }
    case "set-quantity": {
      const { key, quantity } = action;
      return { ...selection, queue: queue.map((item) => (item.key === key ? { ...item, quantity } : item)) };
    }
    case "remove":
      return without(selection, action.key);
  }
}

const only = (item: LabelQueueItem): LabelSelection => ({ queue: [item], previewKey: item.key });

/** When the previewed entry is removed, the preview moves to the entry that takes its place. */
function without(selection: LabelSelection, key: string): LabelSelection {
  const position = selection.queue.findIndex((item) => item.key === key);
  if (position === -1) return selection;
  const queue = selection.queue.toSpliced(position, 1);
  // Read from the old selection, because the new queue no longer holds the removed entry.
  const shown = previewItem(selection);
  // Removing b from a, b, c leaves a, c, and position 1 is now c. Removing c leaves nothing at
  // position 2, so the last entry, b, is taken. After the only entry the key becomes null.
  const next = shown?.key === key ? (queue[position] ?? queue.at(-1)) : shown;
  return { queue, previewKey: next?.key ?? null };
}
