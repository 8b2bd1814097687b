import { createRequire } from "node:module";
import { homedir } from "node:os";
import type { System } from "../system.ts";
import { findBrowser } from "./find-browser.js";
import { printers } from "./printers.ts";

// Loaded on first use, because it needs libraries that only Windows has.
const shell = (): typeof import("./shell.ts") => createRequire(import.meta.url)("./shell.ts");

export const windows: System = {
  findBrowser,
  // Without them the browser may restart itself, and the new process would not have our pipes.
  browserFlags: ["--edge-skip-compat-layer-relaunch", "--do-not-de-elevate"],
  instanceAddress: (name) => `\\\\.\\pipe\\${name}`,
  openAddress: (address) => shell().openAddress(address),
  documentsFolder: () => shell().documentsFolder() ?? homedir(),
  drives: () => shell().drives(),
  secrets: {
    isAvailable: async () => shell().canProtect(),
    protect: async (secret) => shell().protect(secret),
    reveal: async (protectedSecret) => shell().reveal(protectedSecret),
  },
  printers,
};
