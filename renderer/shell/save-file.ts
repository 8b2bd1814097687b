import { type SavedFile, savedFileEvent } from "../../shared/runtime/saved-file.ts";
import { translate } from "../../shared/translations/index.ts";
import { TranslatedError } from "./errors.ts";
import { activeLanguage } from "./language.ts";

/** Hands a text to the person as a file, such as an export for a spreadsheet. Rejects if it could not be written. */
export function saveTextFile(fileName: string, content: string, type = "text/csv;charset=utf-8"): Promise<void> {
  return saveFile(fileName, new Blob([content], { type }));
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
