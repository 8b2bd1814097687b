// What sale receipts, return receipts and the test page share on their way to the receipt printer.
import { shouldPrintReceiptSilently } from "../../../shared/settings/peripheral-config.ts";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { isTrainingMode } from "../../runtime/profile.ts";
import { printHtmlWithSystemPrinter, type SentJob } from "../jobs/print-job.ts";
import { resolveReceiptLogoSrc } from "./receipt-logo.ts";

/** The options that every receipt document of the store takes. */
export async function receiptDocumentOptions(settings: SettingsDetail) {
  return { logoSrc: await resolveReceiptLogoSrc(settings.logoPath), training: isTrainingMode() };
}

export const printsReceiptsSilently = ({ defaultPrinter, peripheralConfig }: SettingsDetail): boolean =>
  shouldPrintReceiptSilently(defaultPrinter, peripheralConfig.printer);

/** Prints a receipt document on the store's receipt printer and paper. */
export function printOnReceiptPrinter(
  html: string,
  settings: SettingsDetail,
  silent = printsReceiptsSilently(settings),
): Promise<SentJob> {
  return printHtmlWithSystemPrinter({
    html,
    deviceName: settings.defaultPrinter,
    silent,
    receiptWidth: settings.receiptConfig.appearance.width,
    receipt58Profile: settings.peripheralConfig.printer.receipt58Profile,
  });
}
