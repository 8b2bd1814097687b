// A stock target is a simple product, one variant, or a product with variants as a whole. The page names it by its key.
import type { ReplyOf } from "../../shell/service.ts";

export type InventoryOverview = ReplyOf<"stock:getInventoryOverview">;
export type InventoryTarget = InventoryOverview["targets"][number];

interface TargetIds {
  productId: string;
  variantId: string | null;
}

/** Null for a text that names no target. */
export function parseTargetKey(key: string): TargetIds | null {
  const [scope, productId, variantId] = key.split(":");
  if (scope === "product" && productId) return { productId, variantId: null };
  return scope === "variant" && productId && variantId ? { productId, variantId } : null;
}

/** The targets that the overview must hold, whatever is searched. */
export const overviewSelectedTargets = (keys: readonly string[]): TargetIds[] =>
  [...new Set(keys)].flatMap((key) => parseTargetKey(key) ?? []);

export const variantsOf = ({ productId }: InventoryTarget, targets: readonly InventoryTarget[]) =>
  targets.filter((other) => other.writable && other.productId === productId && other.variantId !== null);

/** What a stock change is booked on: the target itself, or the chosen one of its variants. */
export function writableTarget(
  target: InventoryTarget | undefined,
  chosenKey: string,
  targets: readonly InventoryTarget[],
): InventoryTarget | undefined {
  if (!target || target.writable) return target;
  return variantsOf(target, targets).find(({ key }) => key === chosenKey);
}

/** A stock of twice the threshold fills the bar. */
export function fillPercent(stock: number, threshold: number): number {
  if (threshold <= 0) return stock > 0 ? 100 : 0;
  return Math.min(100, Math.round((stock * 100) / (2 * threshold)));
}
