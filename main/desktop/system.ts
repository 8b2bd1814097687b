// The adapter for everything that differs between operating systems.
import type { DesktopPrinter, LayOut, PrintHead, PrintOutcome, SecretProtection, Size } from "./desktop.ts";
import { linux } from "./linux/linux.ts";
import { windows } from "./windows/windows.ts";

export interface System {
  /** Returns the path of the browser's executable, or null if none is installed. */
  findBrowser(): string | null;
  browserFlags: readonly string[];
  /** Returns a socket address on which only one process can listen and which is freed when that process ends. */
  instanceAddress(name: string): string;
  openAddress(address: string): void;
  documentsFolder(): string;
  /** The roots of the drives, on a system that has more than one tree of folders. */
  drives(): string[];
  secrets: SecretProtection;
  printers: Printers;
}

export interface PrintedDocument {
  title: string;
  pdf: Uint8Array;
  /** Defaults to the printer's own paper size. */
  paperMicrons?: Size;
}

export interface Printers {
  list(): Promise<DesktopPrinter[]>;
  defaultPaper(printer: string): Promise<Size | null>;
  printHead(printer: string, rollWidthMicrons?: number): Promise<PrintHead>;
  /** Sent means that the spooler has accepted the whole document and the printer has not stopped. */
  print(printer: string, document: PrintedDocument): Promise<PrintOutcome>;
  dialog: BrowserPrintDialog | SystemPrintDialog;
}

/** The browser's dialog does not report whether anything was printed, so the spooler has to tell. */
export interface BrowserPrintDialog {
  shownBy: "browser";
  /** The number of the last job that this user sent; it grows with each. */
  lastJob(): Promise<number>;
}

export interface SystemPrintDialog {
  shownBy: "system";
  print(order: DialogOrder): Promise<PrintOutcome>;
}

export interface DialogOrder {
  /** The printer to propose. */
  printer: string | null;
  /** The size that the document was laid out for, if it has one. */
  paperMicrons?: Size;
  layOutAgain?: LayOut;
  /** Makes the document once the user has chosen its paper. */
  documentFor(pageMicrons: Size): Promise<PrintedDocument>;
  /** Closes the dialog, which could otherwise still print a job that was reported as failed. */
  givenUp: AbortSignal;
}

export function currentSystem(): System {
  if (process.platform === "linux") return linux;
  if (process.platform === "win32") return windows;
  throw new Error(`Orvela POS has no desktop for ${process.platform}`);
}
