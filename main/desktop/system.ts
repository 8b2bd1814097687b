// What differs between systems. Everything else of the desktop is the same wherever the browser runs.
import type { DesktopPrinter, PrintOutcome, SecretProtection, Size } from "./desktop.ts";
import { linux } from "./linux/linux.ts";

export interface System {
  /** The browser's own program, or null where none is installed. */
  findBrowser(): string | null;
  browserFlags: readonly string[];
  /** Names a place where only one process can listen, and which frees itself when that process ends. */
  instanceAddress(name: string): string;
  openAddress(address: string): void;
  documentsFolder(): string;
  secrets: SecretProtection;
  printers: Printers;
}

export interface PrintedDocument {
  title: string;
  pdf: Uint8Array;
  /** Without it the printer takes its own paper. */
  paperMicrons?: Size;
}

export interface Printers {
  list(): Promise<DesktopPrinter[]>;
  defaultPaper(printer: string): Promise<Size | null>;
  /** The number of the last job that this user sent; it grows with each. */
  lastJob(): Promise<number>;
  /** Resolves when the printer has taken the whole document, or will not. */
  print(printer: string, document: PrintedDocument): Promise<PrintOutcome>;
}

export function currentSystem(): System {
  if (process.platform === "linux") return linux;
  throw new Error(`Orvela POS has no desktop for ${process.platform} yet`);
}
