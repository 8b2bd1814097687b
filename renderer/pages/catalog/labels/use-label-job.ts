/*
 * Holds the choices for printing a queue of labels (format, content and printer) and sends the
 * queue to the service. The printer list and the default come from the service, and a choice made
 * here goes before that default. On print the queue goes out part by part, each awaited before the
 * next, while the entries that got through are gathered for the toast. If a part fails, the caller
 * is handed those entries and the error travels on to the shared action.
 */
import { useState } from "react";
import { type LabelContent, type LabelFormatId, labelJobLimits } from "../../../../shared/printing/label.ts";
import { partsOf } from "../../../../shared/printing/print-parts.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { usePrintToast } from "../../../shell/contexts/toast.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { type Failure, useReportedError } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { service } from "../../../shell/service.ts";
import { type LabelQueueItem, labelCount } from "./label-selection.ts";

const usualContent: LabelContent = {
  showCompanyName: true,
  showProductName: true,
  showVariant: false,
  showPrice: true,
  showSku: true,
};

export type LabelJob = ReturnType<typeof useLabelJob>;

/** How and where the queue is printed. Printing changes nothing here, so the same job can be sent again. */
export function useLabelJob(
  queue: readonly LabelQueueItem[],
  failure: Failure,
  onPartPrinted: (printed: readonly LabelQueueItem[]) => void,
) {
  const { t } = useI18n();
  const token = useToken();
  const notifyPrinted = usePrintToast();
  const printing = useAction(failure);
  const [format, setFormat] = useState<LabelFormatId>("STANDARD_50X30");
  const [content, setContent] = useState(usualContent);
  // Undefined means nobody has chosen yet, null is a deliberate choice, and a string names a
  // printer. Treating null like undefined would lose that choice.
  const [chosenPrinter, setChosenPrinter] = useState<string | null>();
  // Kept as the array itself because isPending compares by identity: a queue rebuilt with the same
  // entries counts as pending again.
  const [printedQueue, setPrintedQueue] = useState<readonly LabelQueueItem[]>();

  const setup = useLatest(() => service.labels.getPrinterSetup({ token }), [token], { ignoresNews: true });
  useReportedError(setup.error, failure.report);
  // Null is the system's default printer. While nothing is known it is left out, and the service takes the shop's own.
  const printerName = chosenPrinter === undefined ? setup.data?.defaultPrinter : chosenPrinter;

  const hasVariantEntry = queue.some(({ variantName }) => variantName !== null);
  // Setting state during render makes React render again at once. The condition is false by then,
  // so this does not loop.
  if (content.showVariant && !hasVariantEntry) setContent({ ...content, showVariant: false });

  const sendPart = (part: readonly LabelQueueItem[]) => {
    const items = part.map(({ productId, variantId, quantity }) => ({
      productId,
      variantId,
      // Nothing is printed while one is null.
      quantity: quantity ?? 0,
    }));
    return service.labels.print({ token, job: { items, format, printerName, ...content } });
  };

  async function send() {
    const printed: LabelQueueItem[] = [];
    const tellCount = (reply: { warningCode?: string }) =>
      notifyPrinted(reply, t("labels.toasts.sent", { count: labelCount({ queue: printed }) }));
    // Replies are merged, so a warningCode from an early part survives unless a later reply
    // carries that key too.
    let reply = {};
    try {
      for (const part of partsOf(queue, labelJobLimits.items)) {
        reply = { ...reply, ...(await sendPart(part)) };
        printed.push(...part);
      }
    } catch (error) {
      // The next attempt prints only the rest.
      if (printed.length > 0) tellCount(reply);
      // If the third part fails, this gets the entries of the first two. If the first one fails,
      // the list is empty and no toast was shown.
      onPartPrinted(printed);
      throw error;
    }
    setPrintedQueue(queue);
    tellCount(reply);
  }

  return {
    format,
    setFormat,
    content,
    setContent,
    hasVariantEntry,
    printers: setup.data?.printers ?? [],
    arePrintersLoading: setup.isLoading,
    printerName,
    setPrinterName: setChosenPrinter,
    isPrinting: printing.isBusy,
    /** Several articles have been gathered and not printed yet. */
    isPending: queue.length > 1 && queue !== printedQueue,
    print: () => printing.run(send, { failed: errorMessage }),
  };
}
