import { translate } from "../../../shared/translations/index.ts";
import { getDesktop, type OpenWindow } from "../../desktop/desktop.ts";
import { printerError } from "./job-errors.ts";

let lastPreview: Promise<OpenWindow | null> = Promise.resolve(null);

/** Shows a document in the one preview window, in place of the last one. Resolves when it has loaded. */
export async function previewHtmlReceipt(html: string): Promise<void> {
  // Chained, so that a double press can't leave two windows open.
  const preview = lastPreview.then((last) => replacePreview(last, html));
  lastPreview = preview.catch(() => null);
  await preview;
}

async function replacePreview(last: OpenWindow | null, html: string): Promise<OpenWindow> {
  await last?.close();
  requireApplicationWindow();
  return getDesktop().openPreviewWindow({
    title: translate(getDesktop().shopLanguage(), "settings.receipt.previewEyebrow"),
    html,
    size: { width: 520, height: 820 },
    minimumSize: { width: 380, height: 560 },
  });
}

/** Previews and print dialogs open in front of the application's window. */
export function requireApplicationWindow(): void {
  if (getDesktop().hasMainWindow()) return;
  throw printerError(
    "PRINTER_WINDOW_UNAVAILABLE",
    "La fenêtre principale est indisponible pour interroger les imprimantes.",
  );
}
