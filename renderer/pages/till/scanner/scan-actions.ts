import { applicationErrorCode, errorMessage, isRefusedByLock, TranslatedError } from "../../../shell/errors.ts";
import { withColon } from "../../../shell/format.ts";
import type { ReplyOf } from "../../../shell/service.ts";
import { applyPromotionCode, expectArticle } from "../quick-actions/discount-actions.ts";
import { isScannerBlocked, isStarting } from "../store/state.ts";
import { lookUp, type Till, until } from "../store/till.ts";
import { flattenProducts, sellableKey } from "../ticket/sellable.ts";
import { addSellable, reportNotAdded } from "../ticket/ticket-actions.ts";
import { emptyScanField, watchOpenings } from "./scanner-focus.ts";

/**
 * Takes a scanned or typed code; false when it was not taken, so that its field keeps the text. It takes the place of what
 * stands in the scan field, which is not sold.
 */
export function submitScannerValue(till: Till, text: string): boolean {
  const code = text.trim();
  if (isScannerBlocked(till.get())) {
    if (code !== "") reportMissedScan(till);
    return false;
  }
  if (code === "") {
    till.refocusScanner();
    return false;
  }
  const replaced = emptyScanField();
  const { scanEpoch, notAdded } = till.get();
  const named = new Set(replaced ? [...notAdded, replaced] : notAdded);
  named.delete(code);
  till.set({ error: null, notAdded: [...named] });
  const isUndisturbed = watchOpenings(till);
  lookUp(till, () => till.enqueueScan(() => runScannerSearch(till, code, scanEpoch, isUndisturbed))).catch(
    (failure) => {
      reportNotAdded(till, code, `${withColon(code)} ${scanFailureText(till, failure)}`);
      till.refocusScanner();
    },
  );
  return true;
}

/** Without the product cards there is nothing to select a variant from. */
function scanFailureText(till: Till, failure: unknown): string {
  const text = errorMessage(failure);
  const needsCards = applicationErrorCode(failure) === "PRODUCT_SCAN_VARIANT_REQUIRED";
  if (!needsCards || till.get().settings.posProductTilesEnabled) return text;
  return `${text} ${till.t("sales.posUi.scanner.cardsOff")}`;
}

/** The scanner has beeped, so the cashier believes the article is on the ticket. A toast shows above any dialog. */
export const reportMissedScan = (till: Till): void => till.notify(till.t("sales.posUi.scanner.missedScan"), "bad");

async function runScannerSearch(till: Till, code: string, epoch: number, isUndisturbed: () => boolean): Promise<void> {
  await until(till, (state) => !isStarting(state) || state.scanEpoch !== epoch);
  const found = await resolveScannerLookup(
    () => till.service.products.resolveScan({ token: till.token, query: code }),
    () => till.get().scanEpoch === epoch,
  );
  if (found?.isPromotionCode) {
    if (till.get().quickAction === "discounts" && isUndisturbed()) expectArticle(till);
    await applyPromotionCode(till, code);
  } else if (found) applyScan(till, code, found, isUndisturbed());
  else reportInterruptedScan(till);
}

/** The next step may cover the error line with a dialog, or clear it. A toast says the same above everything. */
export function reportInterruptedScan(till: Till): void {
  const error = till.t("sales.posUi.scanner.pausedScan");
  till.set({ error });
  till.notify(error, "bad");
}

/**
 * Null when the screen has moved on, before the look-up or during it: then neither its answer nor its failure counts. The
 * refusal of a locked till comes shortly before the page knows of the lock.
 */
async function resolveScannerLookup<Result>(lookup: () => Promise<Result>, isCurrent: () => boolean) {
  if (!isCurrent()) return null;
  try {
    const result = await lookup();
    return isCurrent() ? result : null;
  } catch (failure) {
    if (isCurrent() && !isRefusedByLock(failure)) throw failure;
    return null;
  }
}

function applyScan(
  till: Till,
  code: string,
  { exactMatch, searchResults }: ReplyOf<"products:resolveScan">,
  mayOpenCards: boolean,
): void {
  if (exactMatch) {
    const key = sellableKey(exactMatch.product.id, exactMatch.variantId);
    const sellable = flattenProducts([exactMatch.product]).find((candidate) => candidate.key === key);
    if (!sellable) throw new TranslatedError(till.t("common.messages.unknownError"));
    addSellable(till, sellable);
  } else if (searchResults.length > 0 && till.get().settings.posProductTilesEnabled) {
    if (!mayOpenCards) throw new TranslatedError(till.t("sales.posUi.scanner.pausedScan"));
    till.set({ products: searchResults, catalogQuery: code, dialog: { kind: "catalog" } });
  } else {
    till.set({ products: searchResults });
    const reason = searchResults.length === 0 ? "common.messages.noResults" : "sales.posUi.scanner.cardsOff";
    throw new TranslatedError(till.t(reason));
  }
}
