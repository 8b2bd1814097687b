/** Sent to the page by the desktop, because a browser does not tell a page whether its file could be written. */
export const savedFileEvent = "orvela-pos-saved-file";

export interface SavedFile {
  /** From where the page let the browser take the file. */
  address: string;
  isWritten: boolean;
}
