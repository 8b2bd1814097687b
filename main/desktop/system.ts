// The adapter for everything that differs between operating systems.
import type { DesktopPrinter, PrintHead, PrintOutcome, SecretProtection, Size } from "./desktop.ts";
import { linux } from "./linux/linux.ts";

export interface System {
  /** Returns the path of the browser's executable, or null if none is installed. */
  findBrowser(): string | null;
  browserFlags: readonly string[];
  /** Returns a socket address on which only one process can listen and which is freed when that process ends. */
  instanceAddress(name: string): string;
  openAddress(address: string): void;
  documentsFolder(): string;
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
  printHead(printer: string): Promise<PrintHead>;
  /** The number of the last job that this user sent; it grows with each. */
  lastJob(): Promise<number>;
  /** Sent means that the spooler has accepted the whole document and the printer has not stopped. */
  print(printer: string, document: PrintedDocument): Promise<PrintOutcome>;
}

export function currentSystem(): System {
  if (process.platform === "linux") return linux;
  throw new Error(`Orvela POS has no desktop for ${process.platform} yet`);
}
