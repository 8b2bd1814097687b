import { createRequire } from "node:module";
import { homedir } from "node:os";
import { startHelperProcess } from "../../runtime/helper-process.ts";
import { remoteModule } from "../../runtime/worker.ts";
import type { System } from "../system.ts";
import { findBrowser } from "./find-browser.js";
import { printers } from "./printers.ts";

type Shell = typeof import("./shell.ts");

// Loaded on first use, because it needs libraries that only Windows has.
const shell = (): Shell => createRequire(import.meta.url)("./shell.ts");

export const windows: System = {
  findBrowser,
  // Without them the browser may restart itself, and the new process would not have our pipes.
  browserFlags: ["--edge-skip-compat-layer-relaunch", "--do-not-de-elevate"],
  instanceAddress: (name) => `\\\\.\\pipe\\${name}`,
  openAddress,
  documentsFolder: () => shell().documentsFolder() ?? homedir(),
  drives: () => shell().drives(),
  secrets: {
    isAvailable: async () => shell().canProtect(),
    protect: async (secret) => shell().protect(secret),
    reveal: async (protectedSecret) => shell().reveal(protectedSecret),
  },
  printers,
};

/** In a helper process, because the shell loads other programs' extensions and may wait for the user to choose one. */
function openAddress(address: string): void {
  const helper = startHelperProcess();
  const opening = remoteModule<Shell>(new URL("./shell.ts", import.meta.url), helper.send).openAddress(address);
  void opening.then(helper.stop, helper.stop);
}
