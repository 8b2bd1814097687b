// The quantities that are entered when goods arrive.
import { findByCode } from "../../../shared/catalog/codes.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { TranslatedError } from "../../shell/errors.ts";
import { readWholeNumber, requireNumber } from "../../shell/typed-numbers.ts";
import { codesOf } from "../catalog/products/product-of-code.ts";
import { type Purchase, type PurchaseLine, remainingQuantity } from "./purchase-rules.ts";

/** What was typed, by the ids of the lines. Of every other line, all that is still expected has arrived. */
export type ReceiptEntries = Readonly<Record<string, string>>;

export const everythingArrived: ReceiptEntries = {};

export const nothingArrived = ({ items }: Purchase): ReceiptEntries =>
  Object.fromEntries(items.map(({ id }) => [id, "0"]));

/** A line that has been received in full meanwhile takes nothing more, whatever was typed for it. */
export const entryOf = (line: PurchaseLine, entries: ReceiptEntries): string =>
  remainingQuantity(line) === 0 ? "0" : (entries[line.id] ?? String(remainingQuantity(line)));

export const areSameEntries = ({ items }: Purchase, one: ReceiptEntries, other: ReceiptEntries): boolean =>
  items.every((line) => entryOf(line, one) === entryOf(line, other));

const readEntry = (line: PurchaseLine, entries: ReceiptEntries, texts: { invalid: string; tooHigh: string }) =>
  readWholeNumber(entryOf(line, entries), { max: remainingQuantity(line), empty: 0, ...texts });

/** The line of a scanned article that still expects goods, or the text that says why there is none. */
export function lineOfCode({ items }: Purchase, code: string) {
  const { found, isUnclear } = findByCode(items, code, codesOf);
  if (found.length === 0) return "purchases.receive.notOrdered";
  if (isUnclear) return "errors.PRODUCT_SCAN_AMBIGUOUS";
  return found.find((line) => remainingQuantity(line) > 0) ?? "serviceSentences.purchases.lineReceived";
}

/** What is wrong with the entry of a line, short enough for its cell. */
export function entryFault(line: PurchaseLine, entries: ReceiptEntries, t: Translate): string | undefined {
  const tooHigh = t("purchases.receive.atMost", { max: remainingQuantity(line) });
  return readEntry(line, entries, { invalid: t("purchases.lines.quantityWhole"), tooHigh }).fault;
}

export function readReceipt(order: Purchase, entries: ReceiptEntries, t: Translate) {
  const isComplete = order.items.every((line) => remainingQuantity(line) === 0);
  if (isComplete) throw new TranslatedError(t("serviceSentences.purchases.alreadyReceived"));
  const texts = { invalid: t("validation.wholeNumber"), tooHigh: t("purchases.validation.receiveTooHigh") };
  const items = order.items
    .map((line) => ({
      purchaseItemId: line.id,
      quantityReceived: requireNumber(line.id, readEntry(line, entries, texts)),
    }))
    .filter(({ quantityReceived }) => quantityReceived > 0);
  if (items.length === 0) throw new TranslatedError(t("purchases.validation.receiveRequired"));
  return { purchaseId: order.id, items };
}
