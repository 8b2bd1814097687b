// What differs between systems. Everything else of the desktop is the same wherever the browser runs.
import type { SecretProtection } from "./desktop.ts";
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
}

export function currentSystem(): System {
  if (process.platform === "linux") return linux;
  throw new Error(`Orvela POS has no desktop for ${process.platform} yet`);
}
