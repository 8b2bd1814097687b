// The quantities that are entered when goods arrive.
import type { Translate } from "../../../shared/translations/index.ts";
import { TranslatedError } from "../../shell/errors.ts";
import { type Purchase, type PurchaseLine, remainingQuantity } from "./purchase-rules.ts";
import { parsePositiveInteger } from "./typed-values.ts";

/** The typed text of each line, by its id. */
export type ReceiptEntries = Readonly<Record<string, string>>;

export const everythingArrived = ({ items }: Purchase): ReceiptEntries =>
  Object.fromEntries(items.map((line) => [line.id, String(remainingQuantity(line))]));

/** A line that has been received in full meanwhile takes nothing more, whatever was typed for it. */
export const entryOf = (line: PurchaseLine, entries: ReceiptEntries): string =>
  remainingQuantity(line) === 0 ? "0" : (entries[line.id] ?? "0");

/** A number is kept between 0 and what remains. Any other text stays, so that "2." does not run on into "25". */
export function clampedEntry(text: string, remaining: number): string {
  const typed = Number(text);
  if (!Number.isFinite(typed)) return text;
  const clamped = Math.min(remaining, Math.max(0, typed));
  return clamped === typed && text.includes(".") ? text : String(clamped);
}

/** A text that is not a whole number counts as 0. */
export const enteredQuantity = (entry: string): number => parsePositiveInteger(String(Number(entry))) ?? 0;

export function readReceipt(order: Purchase, entries: ReceiptEntries, t: Translate) {
  const items = order.items.flatMap((line) => {
    const quantityReceived = enteredQuantity(entryOf(line, entries));
    if (quantityReceived > remainingQuantity(line)) throw new TranslatedError(t("purchases.validation.receiveTooHigh"));
    return quantityReceived > 0 ? [{ purchaseItemId: line.id, quantityReceived }] : [];
  });
  if (items.length === 0) throw new TranslatedError(t("purchases.validation.receiveRequired"));
  return { purchaseId: order.id, items };
}
