import { csvForSpreadsheet } from "../../shared/csv.ts";
import { type SavedFile, savedFileEvent } from "../../shared/runtime/saved-file.ts";
import { translate } from "../../shared/translations/index.ts";
import { TranslatedError } from "./errors.ts";
import { activeLanguage } from "./language.ts";

// Tells a spreadsheet that the file is UTF-8. Without it, "é" reads as "Ã©".
const byteOrderMark = "\uFEFF";

/** Hands comma-separated values to the person as a file for a spreadsheet. Rejects if it could not be written. */
export function saveCsvFile(fileName: string, content: string): Promise<void> {
  const table = csvForSpreadsheet(content, activeLanguage());
  const marked = table.startsWith(byteOrderMark) ? table : byteOrderMark + table;
  return saveFile(fileName, new Blob([marked], { type: "text/csv;charset=utf-8" }));
}

export async function saveFile(fileName: string, content: Blob): Promise<void> {
  const address = URL.createObjectURL(content);
  const link = document.createElement("a");
  link.href = address;
  link.download = fileName;
  const written = whenWritten(address);
  link.click();
  const isWritten = await written;
  URL.revokeObjectURL(address);
  if (!isWritten) throw new TranslatedError(translate(activeLanguage(), "common.messages.fileNotSaved"));
}

function whenWritten(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const listener = (event: Event) => {
      const { detail } = event as CustomEvent<SavedFile>;
      if (detail.address !== address) return;
      window.removeEventListener(savedFileEvent, listener);
      resolve(detail.isWritten);
    };
    window.addEventListener(savedFileEvent, listener);
  });
}
